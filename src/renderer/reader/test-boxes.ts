import type { HighlightBox } from '#core/page/highlight-boxes.ts'

export function box(annotationId: string, top: number, fields: Partial<HighlightBox> = {}): HighlightBox {
  return {
    id: `${annotationId}_${top}`,
    annotationId,
    color: 'gold',
    top,
    left: 0,
    width: 200,
    height: 20,
    ...fields,
  }
}
