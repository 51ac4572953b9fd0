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

interface FocusedCard {
  element: Element
  slot: number
  /** The keys of the cards after it, as long as it was there. */
  following: (string | undefined)[]
}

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
  const focused = useRef<FocusedCard>(null)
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
    const held = focused.current
    if (held?.element.isConnected) focused.current = focusedCard(held.element, slots)
    const focusLost = place || held?.element.isConnected === false
    if (!focusLost || dialogOpen || document.activeElement !== document.body) return
    const slot = arrived
      ? (slots.find(({ dataset }) => dataset.libraryItem === place?.itemKey) ?? slots[0])
      : (firstOf(held?.following ?? [], slots) ?? slots[held?.slot ?? 0] ?? slots.at(-1))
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
    focused.current = focusedCard(target, shelves(bodyRef.current).slots)
  }

  return { bodyRef, onFocus, rememberPlace }
}

function focusedCard(element: Element, slots: HTMLElement[]): FocusedCard {
  const slot = slots.findIndex((each) => each.contains(element))
  return {
    element,
    slot: Math.max(0, slot),
    following: slot < 0 ? [] : slots.slice(slot + 1).map(({ dataset }) => dataset.libraryItem),
  }
}

/** Several cards may go at once, and what follows may have moved up. */
function firstOf(keys: readonly (string | undefined)[], slots: HTMLElement[]): HTMLElement | undefined {
  const left = new Map(slots.map((slot) => [slot.dataset.libraryItem, slot]))
  return left.get(keys.find((key) => left.has(key)))
}

function shelves(body: HTMLElement | null) {
  // The inert panel is the picture of a page that is leaving.
  const scroller = body?.querySelector(':not([inert]) > .library-entity-scroll')
  return { scroller, slots: [...(scroller?.querySelectorAll<HTMLElement>('[data-library-item]') ?? [])] }
}
