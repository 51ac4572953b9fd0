import type { FileImportItem } from './file-batch.ts'

/** An animation in which a rabbit walks along the shelf and puts these books on it. */
export interface ImportShelfTrip {
  id: number
  itemIds: string[]
}

export interface ImportShelfState {
  placedIds: string[]
  trip: ImportShelfTrip | null
  nextTripId: number
}

export const emptyImportShelf: ImportShelfState = { placedIds: [], trip: null, nextTripId: 1 }

function unplacedIds({ placedIds }: ImportShelfState, items: FileImportItem[]): string[] {
  return items
    .filter(({ id, status }) => status === 'imported' && !placedIds.includes(id))
    .map(({ id }) => id)
}

/**
 * Starts the animation that puts newly imported books on the shelf. Books that are imported while it runs wait for the
 * next one.
 */
export function queueImportShelfTrip(shelf: ImportShelfState, items: FileImportItem[]): ImportShelfState {
  const itemIds = unplacedIds(shelf, items)
  if (shelf.trip || itemIds.length === 0) return shelf
  return { ...shelf, trip: { id: shelf.nextTripId, itemIds }, nextTripId: shelf.nextTripId + 1 }
}

export function finishImportShelfTrip(
  shelf: ImportShelfState,
  tripId: number,
  items: FileImportItem[],
): ImportShelfState {
  if (shelf.trip?.id !== tripId) return shelf
  return queueImportShelfTrip(
    { ...shelf, placedIds: [...shelf.placedIds, ...shelf.trip.itemIds], trip: null },
    items,
  )
}

export function isImportShelfSettled(shelf: ImportShelfState, items: FileImportItem[]): boolean {
  return !shelf.trip && unplacedIds(shelf, items).length === 0
}
