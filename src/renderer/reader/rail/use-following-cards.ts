import { useDeferredValue, useMemo } from 'react'
import type { HighlightBox } from '#core/page/highlight-boxes.ts'
import type { Annotation } from '#shared/annotations.ts'

/**
 * What the rail shows. Where cards follow, they come a frame after their highlights, and those of a page that
 * was `left` are only hidden until then.
 */
export function useFollowingCards(
  annotations: readonly Annotation[],
  boxes: readonly HighlightBox[],
  cardsFollow = false,
) {
  const current = useMemo(() => ({ annotations, boxes, left: false }), [annotations, boxes])
  const drawn = useDeferredValue(cardsFollow && annotations.length > 0 ? current : null)
  return useMemo(() => {
    if (!cardsFollow || drawn === current) return current
    const staying = current.annotations.filter(({ id }) => drawn?.annotations.some((one) => one.id === id))
    return drawn && staying.length === 0 ? { ...drawn, left: true } : { ...current, annotations: staying }
  }, [cardsFollow, current, drawn])
}
