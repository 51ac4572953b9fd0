import { annotationRailLayoutForWidth, type AnnotationRailLayout } from '#renderer/reader/rail/rail-layout.ts'

export interface SpreadLayout {
  columns: 1 | 2
  railLayout: AnnotationRailLayout
  /** What the book and its notes take of the desk, in whose middle they stand. */
  canvasWidth: number
}

const EBOOK_ANNOTATION_RAIL_STACK_OVERFLOW_RESERVE = 56

/** Two pages side by side where they and the notes fit on the desk without being narrowed. */
export function ebookSpreadLayout(deskWidth: number, contentWidth: number): SpreadLayout {
  function layoutFor(columns: 1 | 2, available: number): SpreadLayout {
    const railLayout = annotationRailLayoutForWidth({
      canvasWidth: available,
      targetArticleWidth: columns * contentWidth,
    })
    const { mode, railWidth, rightRailLeft } = railLayout
    return {
      columns,
      railLayout,
      canvasWidth: mode === 'right' ? rightRailLeft + railWidth : Math.max(0, available),
    }
  }
  const spread = layoutFor(2, deskWidth - EBOOK_ANNOTATION_RAIL_STACK_OVERFLOW_RESERVE)
  const { articleWidth, mode } = spread.railLayout
  return mode !== 'stacked' && articleWidth === 2 * contentWidth ? spread : layoutFor(1, deskWidth)
}
