import { escapeText } from 'entities'
import type { BookSource } from '#core/ebook/book-source.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import { ADDED } from './formulas.ts'

const STYLE = 'margin-top: 30vh; text-align: center; color: var(--reader-muted); user-select: none'

/**
 * Used instead of the book for a section that can't be read. Whichever file is requested, `loadText` returns a page
 * with an error message.
 */
export const unreadableSections: Pick<BookSource, 'findResource' | 'loadText' | 'loadBlob'> = {
  findResource: () => undefined,
  loadBlob: async () => null,
  loadText: async () =>
    `<html xmlns="http://www.w3.org/1999/xhtml"><body><p ${ADDED}="" role="alert" style="${STYLE}">` +
    `${escapeText(t('ebookReader.sectionUnreadable'))}</p></body></html>`,
}
