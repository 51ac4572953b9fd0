import { useMountEffect } from '#renderer/app/kit/use-mount-effect.ts'
import type { LibraryNavigation } from '#renderer/library/navigation/library-navigation.ts'
import { contentRefKey, type ContentRef } from '#shared/library.ts'
import {
  coverReaderArrival,
  startReaderCloseTransition,
  startReaderOpenTransition,
  stopReaderOpenTransition,
  stopReaderTransition,
} from './reader-transition.ts'

/** Plays the opening of an item whose loading has just begun and answers something when it is shown. */
export function showOpening(item: ContentRef, opening: Promise<unknown>): void {
  const transition = startReaderOpenTransition(contentRefKey(item))
  void opening.then((opened) => transition?.settle(Boolean(opened)))
}

/** No transition outlives its reader or the library, at a lock for one. */
export function useReaderTransitions(navigation: LibraryNavigation): void {
  useMountEffect(() => {
    const unsubscribe = navigation.subscribe(({ route }) => {
      if (route.type === 'library') stopReaderOpenTransition()
      else coverReaderArrival()
    })
    return () => {
      unsubscribe()
      stopReaderTransition()
    }
  })
}

/** The open item goes back to its place on the shelf. */
export function closeReader(navigation: LibraryNavigation): void {
  const { route } = navigation.getState()
  if (route.type === 'library') return
  const item: ContentRef =
    route.type === 'article'
      ? { kind: 'article', id: route.reader.articleId }
      : { kind: 'weread', id: route.detail.book.bookId }
  startReaderCloseTransition(contentRefKey(item), navigation.returnToLibrary)
}
