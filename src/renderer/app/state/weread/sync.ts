import { appToast } from '#renderer/app/state/notices.ts'
import { t, type TextKey } from '#renderer/app/texts/i18n.ts'
import { errorMessageOrFallback } from '#shared/runtime-guards.ts'
import type { WeReadBook, WeReadState } from '#shared/sources/weread.ts'

const failureTexts = new Map<string, TextKey>([
  ['WEREAD_API_KEY_REQUIRED', 'settings.weread.apiKeyRequired'],
  ['WEREAD_CREDENTIAL_CHANGED', 'wereadBook.keyChanged'],
  ['DATA_MANAGEMENT_DATABASE_REPLACING', 'wereadBook.libraryRestored'],
])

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
  appToast.error(title, { description: weReadFailureText(error, title) })
  return null
}

/** Why a request to WeRead failed, in words also where the main process answers with a code. */
export function weReadFailureText(error: unknown, fallback: string) {
  const message = errorMessageOrFallback(error, fallback)
  const key = failureTexts.get(message)
  return key ? t(key) : message
}

export function weReadOpenErrorMessage(error: unknown) {
  const message = errorMessageOrFallback(error, '')
  if (/No application found|weread:/.test(message)) return t('wereadBook.nativeAppMissing')
  return message || t('wereadBook.openFailed')
}

function weReadSyncSummary(books: readonly WeReadBook[]) {
  const total = (field: 'bookmarkCount' | 'reviewCount') => books.reduce((sum, book) => sum + book[field], 0)
  return {
    books: t('library.weReadSynced.books', { count: books.length }),
    bookmarks: t('library.weReadSynced.bookmarks', { count: total('bookmarkCount') }),
    reviews: t('library.weReadSynced.reviews', { count: total('reviewCount') }),
  }
}
