import type { ManifestItem, TocNode } from '#core/ebook/book-source.ts'

/** A document or style sheet, with Kindle's own references turned into paths when it is read. */
export interface KindleDocument extends ManifestItem {
  size: number
  read(): string
}

/** What MOBI and AZW3 each make of a book's text. */
export interface KindleDocuments {
  pages: KindleDocument[]
  /** Style sheets and drawings. */
  flows: KindleDocument[]
  toc: TocNode[]
}

export type ResourcePath = (number: number) => string
