import type { TextOverlay } from '#shared/agents/assistant-runtime-types.ts'

export interface Size {
  width: number
  height: number
}

/** In page units: the page as it is seen, turned and cropped, at scale 1, from its top left corner. */
export interface PdfGlyph extends Size {
  x: number
  y: number
}

/** The way a text is read on the screen. */
export type TextFlow = 'right' | 'left' | 'down' | 'up'

export interface PdfTextRun {
  /** The offset of its first glyph in the page's text. */
  charStart: number
  flow: TextFlow
  /** In page units. */
  fontSize?: number
  /** Runs askew over the page, as a watermark does. */
  slanted: boolean
  /** One for each character; null for those that take no room, such as the end of a line. */
  glyphs: (PdfGlyph | null)[]
}

export interface PdfPageText {
  /** Its offsets are indexes of the geometry. */
  text: string
  /** What the text leaves to the layout: 10⁶, where it has 106. Each takes as many signs as it covers. */
  figures: TextOverlay[]
}

export interface PdfPageTextGeometry {
  runs: PdfTextRun[]
}

export interface PdfBookmark {
  title: string
  /** Null when it leads nowhere inside the file. */
  pageIndex: number | null
  children: PdfBookmark[]
}

export interface PageImageOptions {
  pageIndex: number
  pixels: Size
  /** The colour that the page is printed on; without one, white. */
  paper?: string
}

export interface PageImageRequest extends PageImageOptions {
  /** Takes back a request that still waits. */
  signal: AbortSignal
  /** Of the waiting requests, the one with the lowest figure is drawn next. */
  distance: () => number
}

/** An open file. */
export interface PdfFile {
  pages: readonly Size[]
  bookmarks: () => Promise<PdfBookmark[]>
  pageText: (pageIndex: number) => Promise<PdfPageText>
  pageGeometry: (pageIndex: number) => Promise<PdfPageTextGeometry>
  pageImage: (request: PageImageRequest) => Promise<ImageBitmap>
}

/** The messages with which opening a file fails. */
export const PDF_FILE_LOCKED = 'PDF_FILE_LOCKED'
export const PDF_FILE_DAMAGED = 'PDF_FILE_DAMAGED'
