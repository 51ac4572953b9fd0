import { expect, it, vi } from 'vitest'
import { createDesktopIpcInvokeApi } from '#preload/invoke-api.ts'
import type { Annotation, Comment } from '#shared/annotations.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { createTextAnchor } from '#shared/text-anchor.ts'
import { desktopStoreWith, snapshot, summary, TIME } from '#tests/fixtures/window-state.ts'
import { draftKey } from '#renderer/app/state/draft-keys.ts'
import { createArticleActions } from './article-actions.ts'

// The bridge listens for the menu's shortcuts.
vi.stubGlobal('addEventListener', () => {})
vi.stubGlobal(
  'localStorage',
  Object.create({ removeItem: (key: string) => Reflect.deleteProperty(localStorage, key) }),
)

const LATER = '2026-05-02T08:00:00.000Z'
const saved = { type: 'article-upsert', article: summary('a', { updatedAt: LATER }) }
const author = { kind: 'user', username: 'me' } as const
const times = { createdAt: TIME, updatedAt: TIME }
const thought = (id: string): Comment => ({ id, author, content: id, createdAt: TIME })
const note = (id: string, start: number): Annotation => ({
  id,
  author,
  anchor: createTextAnchor('One two three four', start, start + 3),
  color: '#f4c95d',
  comments: [],
  ...times,
})
const progress = (value: number) => ({ kind: 'scroll', progress: value, updatedAt: LATER }) as const

/** Article `a` is open in the reader, and every request is answered by `answer`. */
function openArticle(answer: (argument: unknown) => unknown) {
  const desktop = desktopStoreWith(snapshot({ articles: [summary('a')] })).getState()
  const reader: { article: Article | null } = {
    article: { ...summary('a'), ebook: undefined, annotations: [] },
  }
  desktop.articleStore.registerCurrentArticleSink({
    isCurrent: (id) => id === reader.article?.id,
    apply(change) {
      reader.article = change.type === 'update' && reader.article ? change.update(reader.article) : null
    },
  })
  const bridge = createDesktopIpcInvokeApi({
    platform: 'linux',
    invoke: async (_channel, argument) => ({ ok: true, value: await answer(argument) }),
    send() {},
    on: () => () => {},
    onConnection: () => () => {},
  })
  return {
    actions: createArticleActions(desktop.articleStore, {
      ...bridge.article,
      onPatched: vi.fn(),
      translation: { ...bridge.article.translation, onUpdated: vi.fn() },
    }),
    reader,
    getStore: desktop.getStore,
  }
}

it('keeps the open article in step with saved notes, in reading order, without undoing later edits', async () => {
  const { actions, reader, getStore } = openArticle(() => saved)
  expect(await actions.saveArticleAnnotation('a', note('second', 8))).toBe(LATER)
  await actions.saveArticleAnnotation('a', note('first', 0))
  await actions.saveArticleComment('a', 'first', thought('kept'))
  await actions.saveArticleComment('a', 'first', thought('dropped'))
  await actions.saveArticleAnnotationColor('a', 'first', '#8ab6d6', LATER)
  await actions.saveArticleAnnotation('a', note('first', 0))
  await actions.deleteArticleComment('a', 'first', 'dropped')

  expect(reader.article).toMatchObject({
    updatedAt: LATER,
    annotations: [{ id: 'first', color: '#8ab6d6', comments: [{ id: 'kept' }] }, { id: 'second' }],
  })
  expect(getStore()?.articles).toEqual([saved.article])
})

it.each([
  ['was not stored', null],
  ['belongs to another article', { ...saved, article: summary('b') }],
])('leaves the open article alone when a note %s', async (_name, reply) => {
  const { actions, reader } = openArticle(() => reply)
  await actions.saveArticleAnnotation(reply?.article.id ?? 'a', note('first', 0))
  expect(reader.article?.annotations).toEqual([])
})

it('closes the open article when it is deleted', async () => {
  const { actions, reader, getStore } = openArticle((articleId) => ({ articleId }))
  await actions.deleteArticle('a')
  expect([reader.article, getStore()?.articles]).toEqual([null, []])
})

it('forgets the unsent messages of a deleted note or article, and no others', async () => {
  const keys = [
    draftKey('discussion-edit-c1', { articleId: 'a', annotationId: 'n' }),
    draftKey('review', { articleId: 'a', annotationId: 'n2' }),
    draftKey('discussion-reply', { articleId: 'a2', annotationId: 'n' }),
  ]
  for (const key of keys) localStorage[key] = 'unsent'
  await openArticle(() => saved).actions.deleteArticleAnnotation('a', 'n')
  expect(Object.keys(localStorage)).toEqual(keys.slice(1))
  await openArticle((articleId) => ({ articleId })).actions.deleteArticle('a')
  expect(Object.keys(localStorage)).toEqual(keys.slice(2))
})

it('saves reading progress one after another, and goes on after a failure', async () => {
  const replies: PromiseWithResolvers<unknown>[] = []
  const { actions, reader } = openArticle(() => {
    const reply = Promise.withResolvers()
    replies.push(reply)
    return reply.promise
  })
  const first = actions.saveArticleReadingProgress('a', progress(0.2))
  const second = actions.saveArticleReadingProgress('a', progress(0.6))
  await vi.waitUntil(() => replies.length > 0)
  expect([replies.length, reader.article?.readingProgress]).toEqual([1, progress(0.2)])

  replies[0]?.reject(new Error('disk full'))
  await expect(first).rejects.toThrow('disk full')
  await vi.waitUntil(() => replies.length === 2)
  replies[1]?.resolve({ articleId: 'a', readingProgress: progress(0.6), updatedAt: LATER })
  await second
  expect(reader.article?.readingProgress).toEqual(progress(0.6))
})

it.each([
  [{ status: 'imported', patch: { ...saved, article: summary('b') } }, ['b', 'a']],
  [{ status: 'duplicate', article: summary('b') }, ['a']],
  [{ status: 'canceled' }, ['a']],
])('adds only what was imported: $status', async (reply, ids) => {
  const { actions, getStore } = openArticle(() => reply)
  expect(await actions.importArticleUrl('https://example.com/b', '1')).toEqual(reply)
  expect(getStore()?.articles.map(({ id }) => id)).toEqual(ids)
})
