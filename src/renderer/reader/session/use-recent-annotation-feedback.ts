import { useEffect, useState } from 'react'
import { playAppSoundEffect } from '#renderer/app/kit/sounds.ts'
import type { AppSettings } from '#shared/settings-types.ts'

const annotationFeedbackDurationMs = 1200
const noIds: ReadonlySet<string> = new Set()

/** Greets a new highlight: plays its sound and keeps it marked while its line is drawn. */
export function useRecentAnnotationFeedback(scopeKey: string, settings?: AppSettings) {
  const [recent, setRecent] = useState({ scopeKey, ids: noIds })
  if (recent.scopeKey !== scopeKey) setRecent({ scopeKey, ids: noIds })
  const [timers] = useState(() => new Map<string, ReturnType<typeof setTimeout>>())
  useEffect(() => () => timers.forEach((timer) => clearTimeout(timer)), [timers])

  function change(update: (ids: ReadonlySet<string>) => ReadonlySet<string>) {
    setRecent((current) => (current.scopeKey === scopeKey ? { scopeKey, ids: update(current.ids) } : current))
  }

  function markAnnotationCreated(annotationId: string) {
    const marked = new Set([annotationId])
    const forget = () => {
      timers.delete(annotationId)
      change((ids) => ids.difference(marked))
    }
    playAppSoundEffect('reader.annotation_created', settings)
    change((ids) => ids.union(marked))
    clearTimeout(timers.get(annotationId))
    timers.set(annotationId, setTimeout(forget, annotationFeedbackDurationMs))
  }

  return { markAnnotationCreated, newAnnotationIds: recent.ids }
}
