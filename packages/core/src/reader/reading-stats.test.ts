import { expect, it } from 'vitest'
import { articleActivityDates, articleCounts } from './article-counts.ts'
import { computeReadingActivityDays, computeReadingStats } from './reading-stats.ts'
import { agentRef, annotation, comment, NOON, quoteAt, readerRef } from './test-records.ts'
import { activeTocIndexForOffset, buildTocAnnotationStats } from './toc.ts'

const march = (day: number, hour = 12) => new Date(2026, 2, day, hour).toISOString()
const sunday = new Date(2026, 2, 8, 15)
const highlightedAt = (...times: string[]) => times.map((createdAt) => annotation({ createdAt }))

it('counts thoughts, discussion and what agents wrote in comments and reviews', () => {
  const messages = [agentRef, readerRef].map((author) => ({ id: 'm', author, content: '', createdAt: NOON }))
  const session = { id: 's', agentId: 'agent_1', messages, createdAt: NOON, updatedAt: NOON }
  const annotations = [
    annotation({
      comments: [
        comment('note'),
        comment('reply', { author: agentRef, replyTo: 'note' }),
        comment('thought', { author: agentRef }),
      ],
      distillation: { status: 'published', content: 'x', reviewSessions: [session] },
    }),
    annotation({ author: agentRef, comments: [comment('primary', { author: agentRef })] }),
  ]
  expect(articleCounts({ annotations })).toEqual({
    annotationCount: 2,
    thoughtCount: 3,
    discussionCommentCount: 2,
    aiCommentCount: 4,
    distillationCount: 1,
  })
})

it('counts from local midnight and Monday; a summary without dates counts on its last change', () => {
  const annotations = highlightedAt(march(1, 23), march(2, 0), march(8, 0), 'damaged')
  const summary = { updatedAt: march(8), counts: articleCounts({ annotations }) }
  const periods = (article: typeof summary) => {
    const { today, week, total } = computeReadingStats([article], sunday)
    return [today.annotations, week.annotations, total.annotations]
  }
  const dated = { ...summary, activityDates: articleActivityDates({ annotations }) }
  expect(periods(dated)).toEqual([1, 2, 4])
  expect(periods(summary)).toEqual([4, 4, 4])
})

it('levels the days of the calendar by the busiest one and drops what lies outside', () => {
  const perDay = { 2: 50, 4: 1, 5: 2, 6: 3, 7: 6, 8: 7, 9: 50 }
  const times = Object.entries(perDay).flatMap(([day, count]) =>
    Array<string>(count).fill(march(Number(day))),
  )
  const article = { updatedAt: march(8), annotations: highlightedAt(...times, 'damaged') }
  const days = computeReadingActivityDays([article], 6, sunday)
  expect(days.map((day) => day.level)).toEqual([0, 1, 1, 2, 3, 4])
  expect(days.at(-1)).toMatchObject({
    date: '2026-03-08',
    label: '3/8',
    articles: 1,
    annotations: 7,
    score: 8,
  })
})

const toc = [
  { index: 0, text: 'Chapter', depth: 0, start: 10, end: 50 },
  { index: 1, text: 'Section', depth: 1, start: 20, end: 30 },
]

it('finds the deepest item at an offset, else the last one begun', () => {
  expect([5, 10, 25, 30, 99].map((offset) => activeTocIndexForOffset(toc, offset))).toEqual([
    null,
    0,
    1,
    0,
    1,
  ])
})

it('counts a highlight for its section and its chapter', () => {
  const annotations = [20, 30, 31, 50].map((start) =>
    annotation({ anchor: quoteAt(start), color: `c${start % 2}` }),
  )
  expect([...buildTocAnnotationStats(toc, annotations).values()]).toEqual([
    { count: 3, colors: ['c0', 'c1'], distillationCount: 0 },
    { count: 1, colors: ['c0'], distillationCount: 0 },
  ])
})
