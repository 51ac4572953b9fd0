import { beforeEach, expect, test } from 'vitest'
import type { ReadingMemoryEntry } from '#core/reading-memory/entries.ts'
import { getDatabase } from '#main/db/connection.ts'
import { readShellStore } from '#main/store/store-snapshot.ts'
import { readArticle, saveArticle } from '#main/store/store-articles.ts'
import { freshLibraryPerTest, selectValues } from '#tests/fixtures/database.ts'
import { makeAnnotation, makeArticle, minute } from '#tests/fixtures/library-records.ts'
import { searchReadingMemoryEntries, type ReadingMemorySearch } from './entry-search.ts'
import { upsertReadingMemoryEntries } from './entry-store.ts'

const entry = (id: string, text: string, fields: Partial<ReadingMemoryEntry> = {}): ReadingMemoryEntry => ({
  id,
  articleId: 'a',
  kind: 'trace',
  scope: 'agent',
  visibility: 'default',
  payloadVersion: 1,
  sourceType: 'comment',
  sourceEntryIds: [],
  payload: { nested: [{ text }] },
  createdAt: minute(0),
  updatedAt: minute(0),
  ...fields,
})
const write = (...entries: ReadingMemoryEntry[]) => upsertReadingMemoryEntries(entries, getDatabase())
const found = (search: Partial<ReadingMemorySearch>) =>
  searchReadingMemoryEntries(getDatabase(), { articleId: 'a', query: 'tide', ...search }).map(({ id }) => id)
const range = (textStart: number, textEnd: number) => ({ textStart, textEnd })

freshLibraryPerTest()
beforeEach(() => {
  for (const id of ['a', 'b']) saveArticle(getDatabase(), makeArticle(id))
  write(
    entry('mine', 'the tide comes in, 潮水涨落, Прилив', { textRange: range(5, 15) }),
    entry('lin', 'tide tide', { agentId: 'lin' }),
    entry('hidden', 'tide turns', { agentId: 'mo', visibility: 'hidden', textRange: range(18, 30) }),
    entry('elsewhere', 'tide 潮水', { articleId: 'b' }),
  )
})

test.for<[Partial<ReadingMemorySearch>, string[]]>([
  [{}, ['lin', 'hidden', 'mine']],
  [{ limit: 1 }, ['lin']],
  [{ query: '"comes" (tide*' }, ['mine']],
  [{ agentId: 'lin' }, ['lin']],
  [{ excludeAgentId: 'lin' }, ['hidden']],
  [{ requireAgentId: true, visibility: ['default'] }, ['lin']],
  [{ visibleRanges: [range(0, 10), range(10, 20)] }, ['mine']],
  [{ visibleRanges: [] }, []],
  [{ query: '潮水' }, []],
  [{ query: '潮水', fallbackToSubstring: true }, ['mine']],
  [{ query: 'При', fallbackToSubstring: true }, ['mine']],
  [{ query: ',', fallbackToSubstring: true }, []],
])('%j finds %j', ([search, ids]) => {
  expect(found(search)).toEqual(ids)
})

test('an entry that is rewritten, deleted or superseded is no longer found', () => {
  write(
    entry('mine', 'ebb'),
    entry('lin', 'tide', { deletedAt: minute(1) }),
    entry('correction', 'ebb', { supersedesEntryId: 'hidden' }),
  )
  expect([found({}), found({ query: 'ebb' }).sort()]).toEqual([[], ['correction', 'mine']])

  getDatabase().run("delete from articles where id = 'a'")
  expect(selectValues('select entry_id from reading_memory_entry_fts')).toEqual(['elsewhere'])
})

test('one invalid entry fails its whole batch', () => {
  expect(() => write(entry('good', 'ebb'), entry('bad', 'ebb', { textRange: range(3, 3) }))).toThrow('无效')
  expect(found({ query: 'ebb' })).toEqual([])
})

test('notes without a mirror get it at the first start, those of a PDF when it is read', async () => {
  const pdf = { metadata: { fileName: 'b.pdf', fileSize: 1, pageCount: 1 } }
  saveArticle(getDatabase(), makeArticle('a', { annotations: [makeAnnotation('web')] }))
  saveArticle(
    getDatabase(),
    makeArticle('b', { sourceType: 'pdf', pdf, annotations: [makeAnnotation('pdf')] }),
  )
  getDatabase().run('delete from reading_memory_entries')
  const mirrored = () => selectValues('select source_id from reading_memory_entries order by 1')

  readShellStore(getDatabase())
  expect(mirrored()).toEqual(['web'])
  await readArticle(getDatabase(), 'b')
  expect(mirrored()).toEqual(['pdf', 'web'])
})
