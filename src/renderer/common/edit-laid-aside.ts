import { draftAt, type DraftPlace } from '#renderer/app/state/drafts.ts'

/** What stood in a message's editor when Escape closed it, for the next time it opens. */
export function editLaidAside(place: DraftPlace, { id, content }: { id: string; content: string }) {
  const kept = draftAt(place, `edit-laid-aside-${id}`)
  return {
    remove: kept.remove,
    text: () => kept.read() ?? content,
    /** False when there is no room for it. */
    keep(text: string): boolean {
      if (text !== content) return kept.write(text)
      kept.remove()
      return true
    },
  }
}
