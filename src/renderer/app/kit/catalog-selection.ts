import { contentRefKey, type ContentRef } from '#shared/library.ts'

/** A new selection without the reference if it was in, else with it at the end. */
export function toggleCatalogSelection<Item>(
  selection: ReadonlyMap<string, Item>,
  ref: ContentRef,
  item: Item,
): Map<string, Item> {
  const next = new Map(selection)
  const key = contentRefKey(ref)
  if (!next.delete(key)) next.set(key, item)
  return next
}
