import { afterEach, expect, it, vi } from 'vitest'
import type { ReadingLibrarySearchRequest } from '#shared/reading-memory-requests.ts'
import { libraryScope } from '#shared/reading-memory-search.ts'
import { makeEvidence, makeFound } from '#tests/fixtures/evidence-results.ts'
import { citedSections, formatReadingLibraryAnswerMarkdown } from './cited-claims.ts'
import { createReadingLibraryQuestionController } from './question-controller.ts'

afterEach(() => void vi.unstubAllGlobals())

it('copies only the claims whose citations all stand, each citation on one line', () => {
  const { source } = makeEvidence('')
  const evidence = [
    makeEvidence('a', { content: ' Two\nlines ' }),
    makeEvidence('b', { content: '', source: { ...source, title: ' ' } }),
  ]
  const claim = (text: string, ...evidenceIds: string[]) => ({ text, evidenceIds })
  const sections = citedSections(
    {
      kind: 'library-answer',
      judgments: [claim('Uncited'), claim('Twice', 'a', 'a'), claim('Half', 'a', 'x'), claim(' ', 'a')],
      supporting: [claim(' Sound ', 'b', 'a')],
      opposingOrLimiting: [],
      gaps: [],
    },
    evidence,
  )
  expect(
    formatReadingLibraryAnswerMarkdown({
      question: 'Why? ',
      sections,
      sectionTitle: String,
      fallbackSourceTitle: 'Untitled',
    }),
  ).toBe('# Why?\n\n## supporting\n- Sound\n  > **Untitled**：quote of b\n  > **Essay**：Two lines')
})

it('keeps twenty questions, asks with the destination last shown, and ends with its last listener', async () => {
  const library = {
    context: async () => makeFound(),
    search: vi.fn<(request: ReadingLibrarySearchRequest) => Promise<object>>(async () =>
      makeFound({ providerChanged: true, routeRevision: 'second' }),
    ),
    cancel: vi.fn<() => void>(),
  }
  vi.stubGlobal('window', { varelithDesktop: { readingMemory: { library, recordUsage() {} } } })
  const controller = createReadingLibraryQuestionController(libraryScope)
  const unsubscribe = controller.subscribe(() => {})
  await expect.poll(() => controller.getState().contextState?.phase).toBe('ready')

  for (let number = 0; number <= 20; number++) await controller.ask(` ${number} `)
  const questions = controller.getState().history.map(({ request }) => request.question)
  expect([questions.length, questions[0], questions.at(-1)]).toEqual([20, '20', '1'])
  expect(library.search.mock.calls.slice(0, 2).map(([request]) => request.expectedRouteRevision)).toEqual([
    'first',
    'second',
  ])

  unsubscribe()
  expect(library.cancel).toHaveBeenCalledTimes(21)
})
