import { appToast } from '#renderer/app/state/notices.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import { errorMessageOrFallback } from '#shared/runtime-guards.ts'
import type { WeReadBook, WeReadState } from '#shared/sources/weread.ts'

/** Runs the library-wide sync and announces its outcome; null after a failure. */
export async function syncWeReadLibraryState(sync: () => Promise<WeReadState>): Promise<WeReadState | null> {
  try {
    const { settings, books } = await sync()
    appToast.success(t('library.weReadSyncSuccess'), {
      description: t('library.weReadSyncSuccessDescription', weReadSyncSummary(books)),
    })
    return { settings, books }
  } catch (error) {
    return notifyWeReadSyncFailed(error)
  }
}

/** Answers null, so that a failing sync can hand it on as its result. */
export function notifyWeReadSyncFailed(error: unknown) {
  const title = t('library.weReadSyncFailed')
  const message = errorMessageOrFallback(error, title)
  const description = message === 'WEREAD_API_KEY_REQUIRED' ? t('settings.weread.apiKeyRequired') : message
  appToast.error(title, { description })
  return null
}

export function weReadOpenErrorMessage(error: unknown) {
  const message = errorMessageOrFallback(error, '')
  if (/No application found|weread:/.test(message)) return t('wereadBook.nativeAppMissing')
  return message || t('wereadBook.openFailed')
}

function weReadSyncSummary(books: readonly WeReadBook[]) {
  return {
    books: books.length,
    bookmarks: books.reduce((sum, book) => sum + book.bookmarkCount, 0),
    reviews: books.reduce((sum, book) => sum + book.reviewCount, 0),
  }
}
