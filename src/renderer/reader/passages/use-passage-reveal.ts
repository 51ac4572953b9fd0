import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react'
import { findQuotedWords } from '#core/articles/quoted-words.ts'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import { useOptionalAppSessionStoreApi } from '#renderer/app/state/session/session-context.tsx'
import { useReader } from '#renderer/reader/reader-context.ts'
import type { ReaderSearchMatch } from '#renderer/reader/search/text-search.ts'
import type { ReaderSource } from '#renderer/reader/source.ts'
import { READ_ON_SCREENS, screensBetween, type WayRead } from './way-read.ts'

const PASSAGE_FLASH_DURATION_MS = 1650

const noBoxes: readonly HighlightBox[] = []
const withoutSession = () => () => {}
const flashMark = {
  annotationId: '__passage_flash__',
  contributorId: '__passage_flash__',
  color: 'var(--app-reader-primary)',
}

/**
 * Brings a passage that an answer cites into view, and gives the boxes that flash over it and the way back to where
 * the first of several such ways began, unless the reader has read on since.
 */
export function useAssistantPassageReveal({
  keepPlace,
  passages: { ready, prepare, reveal },
  text: { text },
  wayRead,
}: Pick<ReaderSource, 'keepPlace' | 'passages' | 'text' | 'wayRead'>) {
  const { articleId } = useReader()
  const session = useOptionalAppSessionStoreApi()
  const asked = useSyncExternalStore(
    session?.subscribe ?? withoutSession,
    () => session?.getState().pendingRevealPassage,
  )
  const request = asked?.articleId === articleId ? asked : null
  const [passage, setPassage] = useState<ReaderSearchMatch>()
  const [flash, setFlash] = useState<{ of: ReaderSearchMatch; boxes: readonly HighlightBox[] }>()

  const leftPlace = useRef<() => void>(undefined)
  const [wayBack, setWayBack] = useState<{ go: () => void }>()
  /** Where the last way has led, once the reader stands there. */
  const landedAt = useRef<WayRead>(undefined)
  const [taken, setTaken] = useState<typeof request>(null)
  if (request && ready && request !== taken) {
    setTaken(request)
    const words = findQuotedWords(text, request, request.link ?? '')
    setPassage({ id: `passage-${request.token}`, ...words })
  }

  const take = useEffectEvent(() => {
    if (!request) return
    if (!ready) return prepare?.()
    leftPlace.current = keepPlace()
    const { current: landed } = landedAt
    if (landed && screensBetween(landed, wayRead()) >= READ_ON_SCREENS) setWayBack(undefined)
    landedAt.current = undefined
    session?.getState().actions.consumePendingRevealPassage(request.token)
  })
  useEffect(() => take(), [request, ready])

  // Asked again when the reader gives a new function, so that the flash follows late pictures and moving pages.
  useEffect(() => {
    if (!passage) return undefined
    let superseded = false
    const show = (boxes: readonly HighlightBox[]) => {
      const marked = boxes.map((box, index) => ({ ...box, ...flashMark, id: `${passage.id}-${index}` }))
      if (superseded) return
      setFlash({ of: passage, boxes: marked })
      const go = leftPlace.current
      leftPlace.current = undefined
      if (go) setWayBack((known) => known ?? { go })
    }
    Promise.try(reveal, passage).then(show, () => show(noBoxes))
    return () => {
      superseded = true
    }
  }, [passage, reveal])

  const flashing = flash?.of
  const land = useEffectEvent(() => {
    landedAt.current = wayRead()
  })
  useEffect(() => {
    if (!flashing) return undefined
    const timer = setTimeout(() => {
      land()
      setPassage((current) => (current === flashing ? undefined : current))
      setFlash(undefined)
    }, PASSAGE_FLASH_DURATION_MS)
    return () => clearTimeout(timer)
  }, [flashing])

  return { boxes: flash?.boxes ?? noBoxes, wayBack, forgetWayBack: () => setWayBack(undefined) }
}
