import { useLayoutEffect, useRef, type FocusEvent } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import type { LibraryCatalogResult } from '#shared/library.ts'

interface ShelfPlace {
  page: number
  scrollTop: number
  itemKey: string
}

/** Where the reader left each list: the library, or a collection by its id. */
export type ShelfPlaces = Map<string, ShelfPlace>

interface ShelfPlaceInputs {
  places: ShelfPlaces
  listId: string
  result: LibraryCatalogResult | null
  /** The card that a dialog was opened from may be gone by the time it closes. */
  dialogOpen: boolean
}

/**
 * Keeps the reader's place on the shelves. Coming back from an item or a collection finds the same view and
 * the same card, and when the focused card goes away its neighbour takes the focus.
 */
export function useShelfPlace({ places, listId, result, dialogOpen }: ShelfPlaceInputs) {
  const bodyRef = useRef<HTMLDivElement>(null)
  const focused = useRef<{ element: Element; slot: number }>(null)
  const shownListId = useRef<string>(null)

  useLayoutEffect(() => {
    // On new shelves it would only cost a layout.
    if (shownListId.current !== null) shelves(bodyRef.current).scroller?.scrollTo(0, 0)
  }, [result?.query, result?.pageSize])

  useLayoutEffect(() => {
    const body = bodyRef.current
    if (!result || !body) return
    const { scroller, slots } = shelves(body)
    const arrived = shownListId.current !== listId
    const place = arrived ? places.get(listId) : undefined
    shownListId.current = listId
    if (arrived) places.delete(listId)

    if (place?.page === result.page) scroller?.scrollTo(0, place.scrollTop)
    const focusLost = place || focused.current?.element.isConnected === false
    if (!focusLost || dialogOpen || document.activeElement !== document.body) return
    const slot = arrived
      ? (slots.find(({ dataset }) => dataset.libraryItem === place?.itemKey) ?? slots[0])
      : (slots[focused.current?.slot ?? 0] ?? slots.at(-1))
    const target = slot?.querySelector('button') ?? body
    // After a closing dialog's own try, which falls back on whatever had the focus long ago.
    queueMicrotask(() => target.focus({ preventScroll: true }))
  }, [places, listId, result, dialogOpen])

  const rememberPlace = useStableCallback((itemKey: string) => {
    const scrollTop = shelves(bodyRef.current).scroller?.scrollTop ?? 0
    if (result) places.set(listId, { page: result.page, scrollTop, itemKey })
  })

  function onFocus({ target, currentTarget }: FocusEvent) {
    // Menus and dialogs stand outside the home, and give the focus back to where they were opened.
    if (!currentTarget.contains(target)) return
    const slot = shelves(bodyRef.current).slots.findIndex((element) => element.contains(target))
    focused.current = { element: target, slot: Math.max(0, slot) }
  }

  return { bodyRef, onFocus, rememberPlace }
}

function shelves(body: HTMLElement | null) {
  // The inert panel is the picture of a page that is leaving.
  const scroller = body?.querySelector(':not([inert]) > .library-entity-scroll')
  return { scroller, slots: [...(scroller?.querySelectorAll<HTMLElement>('[data-library-item]') ?? [])] }
}
