import type { Size, VisibleArea } from '#renderer/reader/view/visible-area.ts'

export interface ComposerPosition {
  left: number
  top: number
  placement: 'above' | 'below'
}

const GAP = 10
const PADDING = 12

/** Below its point where there is room, else above it; always inside the visible area. */
export function composerPosition(
  { x, y }: { x: number; y: number },
  card: Size,
  area: VisibleArea,
): ComposerPosition {
  const minTop = area.top + PADDING
  const maxTop = area.bottom - card.height - PADDING
  const tops = { above: y - card.height - GAP, below: y + GAP }
  const placement = tops.below > maxTop && tops.above >= minTop ? 'above' : 'below'
  return {
    left: Math.max(PADDING, Math.min(x, area.width - card.width - PADDING)),
    top: Math.max(minTop, Math.min(tops[placement], maxTop)),
    placement,
  }
}
