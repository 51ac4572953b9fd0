import { beforeEach, expect, test } from 'vitest'
import { getDatabase } from '#main/db/connection.ts'
import { deleteArticle } from '#main/store/store-articles.ts'
import { makeThought, saveProjectedArticle } from '#tests/fixtures/evidence.ts'
import { makeAnnotation } from '#tests/fixtures/library-records.ts'
import { makeOwner, readingMemoryPerTest } from '#tests/fixtures/reading-memory.ts'

const memory = readingMemoryPerTest()
const selected = makeAnnotation('here')
const context = {
  sourceType: 'web',
  quote: 'quote of here',
  anchor: selected.anchor,
  nearbyText: 'Around it',
} as const

const search = (question?: string) =>
  memory.runtimes.relations.search(makeOwner(), { requestId: 'r', articleId: 'reading', context, question })
const judge = () => memory.runtimes.relations.judge(1, 'r')

beforeEach(() => {
  saveProjectedArticle('reading', selected)
  saveProjectedArticle('earlier', makeThought('there', 'I doubt the quote of here'))
  memory.server.fallback = JSON.stringify({
    relations: [
      { evidenceId: 'e1', relation: 'opposite', explanation: 'You doubted it' },
      { evidenceId: 'e9', relation: 'same', explanation: 'Invented' },
    ],
  })
})

test('a passage finds other notes, also with a question added, and they are judged only after the consent', async () => {
  expect((await search('Is it so?')).evidence[0]).toMatchObject({ content: 'I doubt the quote of here' })
  await expect(judge()).rejects.toThrow('READING_MEMORY_PRIVACY_CONFIRMATION_REQUIRED')
  expect(memory.sent()).toEqual([])

  await memory.runtimes.confirmPrivacy()
  const [first, second] = await Promise.allSettled([judge(), judge()])
  expect(first).toMatchObject({ reason: { name: 'AbortError' } })
  expect(second).toMatchObject({ value: { judgment: { output: { relations: [{ relation: 'opposite' }] } } } })
  expect(memory.sent().map((message) => JSON.parse(message).input)).toEqual([
    { selection: 'quote of here', question: 'Is it so?', paragraph: 'Around it' },
  ])
})

test('a changed provider is shown first, and used by the next judge', async () => {
  await search().then(memory.runtimes.confirmPrivacy)
  await memory.routeTo('second')
  expect(await judge()).toMatchObject({ providerChanged: true, provider: { name: 'second' } })
  expect(memory.sent()).toEqual([])
  expect(await judge()).not.toHaveProperty('providerChanged')
  expect(memory.server.requests).toMatchObject([{ model: 'second' }])
})

test('the request ends with its article', async () => {
  await search().then(memory.runtimes.confirmPrivacy)
  deleteArticle(getDatabase(), 'reading')
  await expect(judge()).rejects.toThrow('READING_MEMORY_SESSION_EXPIRED')
  await expect(search()).rejects.toThrow('READING_MEMORY_SEARCH_FAILED')
})
