import { expect, it, vi } from 'vitest'
import { agentRef, annotation, comment, NOON, quoteAt, reader } from '#core/reader/test-records.ts'
import type { Annotation } from '#shared/annotations.ts'
import { makeArticle } from '#tests/fixtures/library-records.ts'
import { createAnnotationOperations, createAnnotationsRef } from './annotation-operations.ts'

const comments = [
  comment('mine'),
  comment('reply', { replyTo: 'mine' }),
  comment('theirs', { author: agentRef }),
]

/** A reader whose host renders nothing new while the saves run. */
function openReader() {
  const annotations = [annotation({ id: 'old', anchor: quoteAt(10), comments })]
  const article = makeArticle('article')
  const host = { annotations, open: true }
  const request = vi.fn(async (): Promise<string | undefined> => NOON)
  const shown: Annotation[][] = []
  const annotationsRef = createAnnotationsRef(() => host.annotations)
  const operations = createAnnotationOperations(article.id, {
    annotationsRef,
    isCurrentArticle: () => host.open,
    host: () => ({
      annotationAgents: [],
      article,
      articleActions: {
        deleteArticleAnnotation: request,
        deleteArticleComment: request,
        saveArticleAnnotation: request,
        saveArticleAnnotationColor: request,
        saveArticleComment: request,
        saveArticleReaderChatState: vi.fn(),
      },
      userProfile: reader,
      onArticleChange: (next) => shown.push(next.annotations),
    }),
  })
  return { ...operations, annotationsRef, host, request, shown }
}

it('adds up saves that end before the host renders, until the host has a new list', async () => {
  const { annotationsRef, deleteComment, host, saveAnnotation, shown } = openReader()
  await Promise.all([saveAnnotation(annotation({ id: 'new' })), deleteComment('old', 'mine')])
  expect(shown.at(-1)).toMatchObject([{ id: 'new' }, { id: 'old', comments: [{ id: 'theirs' }] }])
  host.annotations = []
  expect(annotationsRef.current).toEqual([])
})

it('shows nothing of a save that fails, or that ends after the reader has closed', async () => {
  const { changeAnnotationColor, deleteAnnotation, host, request, saveAnnotation, shown } = openReader()
  request.mockRejectedValueOnce(new Error('disk full'))
  await expect(deleteAnnotation('old')).rejects.toThrow('disk full')
  request.mockResolvedValueOnce(undefined)
  await expect(saveAnnotation(annotation({ id: 'unstored' }))).rejects.toThrow(Error)
  request.mockResolvedValueOnce(undefined)
  await expect(changeAnnotationColor('old', '#123456')).rejects.toThrow(Error)
  const saving = saveAnnotation(annotation({ id: 'new' }))
  host.open = false
  await saving
  expect(shown).toEqual([])
})

it('edits a thought in its place', async () => {
  const { editComment, shown } = openReader()
  await editComment('old', 'mine', ' better ')
  expect(shown[0]?.[0]?.comments.map(({ content }) => content)).toEqual(['better', 'reply', 'theirs'])
})

it.each<[string, (operations: ReturnType<typeof openReader>) => Promise<void>]>([
  ['a blank comment', ({ addComment }) => addComment('old', ' ')],
  ['a comment on a deleted highlight', ({ addComment }) => addComment('gone', 'text')],
  ["an edit of an agent's comment", ({ editComment }) => editComment('old', 'theirs', 'text')],
  ['an edit that changes nothing', ({ editComment }) => editComment('old', 'mine', ' mine ')],
  ['deleting a deleted comment', ({ deleteComment }) => deleteComment('old', 'gone')],
])('sends no request for %s', async (_, act) => {
  const operations = openReader()
  await act(operations)
  expect(operations.request).not.toHaveBeenCalled()
})
