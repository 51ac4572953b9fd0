import { expect, it, vi } from 'vitest'
import type { Article, ArticleSummary } from '#shared/sources/article-types.ts'
import { summary, TIME } from '#tests/fixtures/window-state.ts'
import { createLibraryNavigation } from './library-navigation.ts'
import { articleHasReadableBody, articleUpdateCanReplace } from './route.ts'

const LATER = '2026-05-02T08:00:00.000Z'

function article(id: string, fields: Partial<Article> = {}): Article {
  const { counts: _counts, ebook: _ebook, ...base } = summary(id)
  return { ...base, contentHtml: '<p>Text</p>', annotations: [], ...fields }
}

/** A navigation whose reads wait until the test answers them. */
function setUp() {
  const reads: PromiseWithResolvers<Article | null>[] = []
  const summaries = new Map<string, ArticleSummary>()
  const onReadFailed = vi.fn<() => void>()
  const navigation = createLibraryNavigation({
    readArticle() {
      const read = Promise.withResolvers<Article | null>()
      reads.push(read)
      return read.promise
    },
    findSummary: (id) => summaries.get(id),
    onReadFailed,
    playSound() {},
  })
  async function shown() {
    await new Promise((resolve) => setTimeout(resolve))
    const route = navigation.getRoute()
    return route.type === 'article' ? route.article : null
  }
  return { navigation, reads, summaries, onReadFailed, shown }
}

it('shows only the item opened last, and is silent about an overtaken read', async () => {
  const { navigation, reads, onReadFailed, shown } = setUp()
  for (const id of ['a', 'b', 'c']) void navigation.openArticle(id)
  reads[2]?.resolve(article('c'))
  reads[1]?.resolve(null)
  reads[0]?.resolve(article('a'))
  expect((await shown())?.id).toBe('c')
  expect(onReadFailed).not.toHaveBeenCalled()
})

it('reports an item that cannot be read and keeps what was shown', async () => {
  const { navigation, reads, onReadFailed, shown } = setUp()
  await navigation.openArticle(article('a'))
  void navigation.openArticle('b')
  reads[0]?.resolve(null)
  expect((await shown())?.id).toBe('a')
  expect(onReadFailed).toHaveBeenCalledOnce()
})

it('does not open an item that was deleted while it was read', async () => {
  const { navigation, reads, shown } = setUp()
  void navigation.openArticle('a')
  navigation.currentArticleSink.apply({ type: 'delete', articleId: 'a' })
  reads[0]?.resolve(article('a'))
  expect(await shown()).toBeNull()
})

it('reads the open item again after a change from elsewhere, but not after its own', async () => {
  const { navigation, reads, summaries, shown } = setUp()
  await navigation.openArticle(article('a', { updatedAt: '2026-04-01T08:00:00.000Z' }))

  summaries.set('a', summary('a'))
  void navigation.refreshArticle()
  navigation.currentArticleSink.apply({ type: 'update', articleId: 'a', update: () => article('a') })
  await shown()
  expect(reads).toHaveLength(0)

  summaries.set('a', summary('a', { updatedAt: LATER }))
  void navigation.refreshArticle()
  await shown()
  reads[0]?.resolve(article('a', { title: 'Renamed', updatedAt: LATER }))
  expect((await shown())?.title).toBe('Renamed')
})

it('reads only once when the stored item never agrees with its summary', async () => {
  const { navigation, reads, summaries, shown } = setUp()
  summaries.set('a', summary('a', { updatedAt: LATER }))
  await navigation.openArticle(article('a'))
  await shown()
  reads[0]?.resolve(article('a'))
  await shown()
  expect(reads).toHaveLength(1)
})

it.each([
  [TIME, 0, false],
  [TIME, 1, true],
  [LATER, 0, true],
  ['2026-04-01T08:00:00.000Z', 1, false],
  ['no time', 1, false],
])('a summary of %s with %i thoughts replaces the open item: %s', (updatedAt, thoughtCount, replaces) => {
  const candidate = summary('a', { updatedAt, counts: { ...summary('a').counts, thoughtCount } })
  expect(articleUpdateCanReplace(article('a'), candidate)).toBe(replaces)
})

it('reads summaries, PDF files and e-books without chapters from the store', () => {
  const items = [summary('a'), article('a', { sourceType: 'pdf' }), article('a', { sourceType: 'ebook' })]
  expect(items.filter(articleHasReadableBody)).toEqual([])
})
