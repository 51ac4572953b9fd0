import { useSyncExternalStore } from 'react'

export interface ThoughtEdit {
  draft: string
  saving: boolean
}

// By comment, and above the cards: those come and go with their page.
const edits = new Map<string, ThoughtEdit>()
const listeners = new Set<() => void>()

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Null ends the edit. */
export function setThoughtEdit(commentId: string, edit: ThoughtEdit | null): void {
  if (edit) edits.set(commentId, edit)
  else edits.delete(commentId)
  for (const listener of listeners) listener()
}

/** The open edit of a thought. */
export function useThoughtEdit(commentId: string | undefined): ThoughtEdit | undefined {
  return useSyncExternalStore(subscribe, () => (commentId ? edits.get(commentId) : undefined))
}

export function useIsEdited(comments: readonly { id: string }[]): boolean {
  return useSyncExternalStore(subscribe, () => comments.some(({ id }) => edits.has(id)))
}
