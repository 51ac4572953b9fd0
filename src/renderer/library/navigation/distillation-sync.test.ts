import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DistillationCommittedEvent } from '#shared/annotation-windows.ts'
import type { AnnotationDistillation } from '#shared/annotations.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { makeAnnotation, makeArticle, minute } from '#tests/fixtures/library-records.ts'
import { createLibraryNavigation } from './library-navigation.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const version = (minutes: number, status?: AnnotationDistillation['status']) =>
  makeArticle('a', {
    updatedAt: minute(minutes),
    annotations: [makeAnnotation('n', { distillation: status && { status, content: 'Gist' } })],
  })

async function setUp(readArticle: () => Promise<Article | null>) {
  const sounds: string[] = []
  const navigation = createLibraryNavigation({
    readArticle,
    findSummary: () => undefined,
    onReadFailed() {},
    playSound: (id) => void sounds.push(id),
  })
  await navigation.openArticle(version(1))
  const sync = navigation.distillations
  const shown = () => {
    const route = navigation.getRoute()
    return route.type === 'article' ? route.article : undefined
  }
  const card = () =>
    [shown()?.annotations[0]?.distillation?.status, sync.animation.getState()?.phase].join(' ').trim()
  const commit = (transition: DistillationCommittedEvent['transition'] = 'publish') =>
    sync.onCommitted({ articleId: 'a', annotationId: 'n', transition, distillation: undefined })
  return { navigation, sync, sounds, shown, card, commit }
}

it.each([
  ['publish', 'published', ['unpublished', 'unpublished morph-out', 'published morph-in'], ['flipped']],
  ['unpublish', 'unpublished', ['published', 'published morph-out', 'unpublished morph-in'], []],
  ['update', 'published', ['published', 'published update', 'published update'], ['committed']],
] as const)(
  'acts out %s, then shows the copy that came meanwhile',
  async (transition, status, steps, played) => {
    const { navigation, sync, sounds, shown, card, commit } = await setUp(async () => version(2, status))
    await commit(transition)
    const seen = [card()]
    navigation.consumeArticleFocus()
    seen.push(card())
    sync.acceptExternalArticle(version(3, status))
    vi.advanceTimersByTime(16)
    expect([...seen, card()]).toEqual(steps)
    vi.advanceTimersByTime(850)
    expect([card(), shown()?.updatedAt]).toEqual([status, minute(3)])
    expect(sounds).toEqual(played.map((name) => `reader.distillation_${name}`))
  },
)

it('holds back a changed distillation for its event, but no other change', async () => {
  const { sync, shown, card } = await setUp(async () => null)
  sync.acceptExternalArticle(version(2))
  expect(shown()?.updatedAt).toBe(minute(2))
  sync.acceptExternalArticle(version(3, 'published'))
  expect(card()).toBe('')
  vi.advanceTimersByTime(320)
  expect(card()).toBe('published')
})

it('shows the held copy when the committed article cannot be read', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const { sync, card, commit } = await setUp(() => Promise.reject(new Error('Broken')))
  sync.acceptExternalArticle(version(2, 'published'))
  await commit()
  expect(card()).toBe('published')
})

it('leaves a reader alone who has gone elsewhere during the read', async () => {
  const read = Promise.withResolvers<Article>()
  const { navigation, shown, commit } = await setUp(() => read.promise)
  const committed = commit()
  await navigation.openArticle(makeArticle('b'))
  read.resolve(version(2, 'published'))
  await committed
  expect(shown()?.id).toBe('b')
})
