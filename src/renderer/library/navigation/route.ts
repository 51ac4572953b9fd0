import type { Reader } from '#renderer/reader/reader.ts'
import type { WeReadBookDetail } from '#shared/sources/weread.ts'

/** What the library surface shows. */
export type LibraryRoute =
  | { type: 'library' }
  | { type: 'weread'; detail: WeReadBookDetail }
  | { type: 'article'; reader: Reader }

export const libraryRoute = { type: 'library' } as const
