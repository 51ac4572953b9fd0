/** Where a quote sits in a text. Offsets count UTF-16 code units; spans are half-open. */
export interface TextAnchor {
  exact: string
  prefix: string
  suffix: string
  start: number
  end: number
  paragraphId?: string
  chapterId?: string
  segmentId?: string
  textStartInParagraph?: number
  textEndInParagraph?: number
  textStartInBook?: number
  textEndInBook?: number
  quoteHash?: string
}

/** A rectangle in fractions of the page's width and height. */
export interface PdfRect {
  x: number
  y: number
  width: number
  height: number
}

/** An anchor whose offsets count in the text of one PDF page. */
export interface PdfTextAnchor extends TextAnchor {
  kind: 'pdf-text'
  pageIndex: number
  pageWidth: number
  pageHeight: number
  rects: PdfRect[]
}

export type AnnotationAnchor = TextAnchor | PdfTextAnchor

export interface TextSpan {
  start: number
  end: number
}
