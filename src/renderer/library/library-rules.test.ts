import { expect, it } from 'vitest'
import { createLibraryQuerySessionState } from '#renderer/app/state/library/query-session.ts'
import { formatLibraryShortDate } from '#renderer/common/library-item.ts'
import { uiLanguages } from '#shared/settings-types.ts'
import type { ArticleReadingProgress, ArticleSummary } from '#shared/sources/article-types.ts'
import { summary, TIME } from '#tests/fixtures/window-state.ts'
import { libraryEmptyReason, pagerPages } from './home/home-rules.ts'
import { libraryArticleAuthorLabel, libraryArticleProgress } from './shelf/card-rules.ts'

it.each([
  [1, 10, [1, 2, 3, 4, 5]],
  [5, 10, [3, 4, 5, 6, 7]],
  [10, 10, [6, 7, 8, 9, 10]],
  [3, 3, [1, 2, 3]],
])('page %i of %i offers %j', (page, pageCount, pages) => {
  expect(pagerPages(page, pageCount)).toEqual(pages)
})

it.each([
  [{}, 0, 'first-use'],
  [{ searchQuery: 'tide' }, 3, 'no-match'],
  [{ selectedTypes: ['weread'], searchQuery: 'tide' }, 3, 'weread-setup'],
  [{ activeCollectionId: 'c', searchQuery: ' ' }, 0, 'collection'],
  [{ activeCollectionId: 'c', searchQuery: 'tide' }, 0, 'no-match'],
  [{ activeCollectionId: 'c', selectedTypes: ['pdf'] }, 0, 'no-match'],
  // The search was just cleared, and the page is still the old one.
  [{ activeCollectionId: 'c' }, 3, 'no-match'],
] as const)('an empty page for %j over %i items is %s', (query, unfilteredCount, reason) => {
  expect(libraryEmptyReason(createLibraryQuerySessionState(query), { unfilteredCount }, false)).toBe(reason)
})

it.each<[Partial<ArticleSummary>, string]>([
  [{}, 'example.com'],
  [{ canonicalUrl: 'not an address' }, 'not an address'],
  [{ canonicalUrl: '', url: '' }, '未知作者'],
  [{ sourceType: 'text' }, ''],
  [
    { sourceType: 'ebook', ebook: { metadata: { format: 'epub', fileName: 'a.epub', fileSize: 1 } } },
    'a.epub',
  ],
  [
    { sourceType: 'pdf', pdf: { metadata: { author: 'ANN LEE', fileName: '', fileSize: 1, pageCount: 1 } } },
    'Ann Lee',
  ],
])('the author line of %j is "%s"', (fields, label) => {
  expect(libraryArticleAuthorLabel(summary('a', fields))).toBe(label)
})

const updatedAt = '2026-06-01T08:00:00.000Z'

it.each<[ArticleReadingProgress | undefined, number]>([
  [undefined, 0],
  [{ kind: 'scroll', progress: 0.456, updatedAt }, 46],
  [{ kind: 'scroll', progress: 1.3, updatedAt }, 100],
  [{ kind: 'scroll', progress: Number.NaN, updatedAt }, 0],
  [{ kind: 'page', pageIndex: 2, pageCount: 5, updatedAt }, 50],
  [{ kind: 'page', pageIndex: 0, pageCount: 1, updatedAt }, 100],
  [{ kind: 'page', pageIndex: 0, pageCount: 1, updatedAt: TIME }, 0],
])('%j fills %i percent of the bar', (readingProgress, percent) => {
  expect(libraryArticleProgress(summary('a', { sourceType: 'pdf', readingProgress }))).toBe(percent)
})

it.each(uiLanguages)('writes a short date as %s does', (language) => {
  const date = new Date(2024, 2, 7, 23, 30)
  const expected = date.toLocaleDateString(language, { month: '2-digit', day: '2-digit' })
  expect([date.toISOString(), 'someday'].map(formatLibraryShortDate)).toEqual([expected, 'someday'])
})
