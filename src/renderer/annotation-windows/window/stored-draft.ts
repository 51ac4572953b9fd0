import type { StoreApi } from 'zustand'
import { draftKey } from '#renderer/app/state/draft-keys.ts'
import type { AnnotationIds } from '#shared/annotations.ts'

export type DraftStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>
export type StoredDraft = ReturnType<typeof storedDraft>

/** The copy of a text that outlives its window. `name` tells the texts of one annotation apart. */
export function storedDraft(storage: DraftStorage, ids: AnnotationIds, name: string) {
  const key = draftKey(name, ids)
  return {
    read: () => storage.getItem(key),
    remove: () => storage.removeItem(key),
    /** False when the storage is full. */
    write(draft: string): boolean {
      try {
        storage.setItem(key, draft)
        return true
      } catch (error) {
        console.warn(`[annotation-window] the ${name} draft could not be stored`, error)
        return false
      }
    },
  }
}

/** Keeps a copy of each text that `textsOf` names, for as long as it is not empty. */
export function keepDrafts<State>(
  store: Pick<StoreApi<State>, 'subscribe'>,
  draftNamed: (name: string) => StoredDraft,
  textsOf: (state: State) => Record<string, string>,
): void {
  store.subscribe((state, previous) => {
    const [texts, before] = [textsOf(state), textsOf(previous)]
    for (const name of Object.keys({ ...before, ...texts })) {
      const text = texts[name]
      if (text === before[name]) continue
      if (text) draftNamed(name).write(text)
      else draftNamed(name).remove()
    }
  })
}
