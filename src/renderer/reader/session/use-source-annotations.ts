import { useLayoutEffect, useMemo, useRef } from 'react'
import { sortAnnotations } from '#core/reader/annotations.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { Annotation } from '#shared/annotations.ts'
import {
  createAnnotationOperations,
  createAnnotationsRef,
  type AnnotationHost,
} from './annotation-operations.ts'

/** The open article's annotations in reading order, and their edits, which keep their identity per article. */
export function useSourceAnnotations(input: AnnotationHost & { annotations: Annotation[] }) {
  const annotations = useMemo(() => sortAnnotations(input.annotations), [input.annotations])
  const host = useStableCallback(() => input)
  const hostList = useStableCallback(() => annotations)
  const annotationsRef = useMemo(() => createAnnotationsRef(hostList), [hostList])

  const mounted = useRef(true)
  useLayoutEffect(() => {
    mounted.current = true
    return () => {
      mounted.current = false
    }
  }, [])
  const articleId = input.article.id
  const isCurrentArticle = useStableCallback((id: string) => mounted.current && id === articleId)

  const operations = useMemo(
    () => createAnnotationOperations(articleId, { host, annotationsRef, isCurrentArticle }),
    [articleId, host, annotationsRef, isCurrentArticle],
  )
  return { annotations, annotationsRef, isCurrentArticle, ...operations }
}
