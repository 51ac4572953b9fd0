/** What stands in the editor of a stored text. */
export interface TextEdit {
  draft: string
  /** The stored text that the writer knows of. Edits of earlier versions have none. */
  seen?: string
  /** When its save was refused because of a newer text. */
  refusedAt?: number
}

/** An editor in which nothing was typed shows what has been stored since. */
export function followStored<Edit extends TextEdit>(edit: Edit, stored: string): Edit & { seen: string } {
  const { draft, seen = stored } = edit
  return draft === seen ? { ...edit, draft: stored, seen: stored } : { ...edit, seen }
}

const SECOND_PRESS_MS = 1000

/** The second half of a double click on "Save" must not replace the newer text: nobody can have read of it yet. */
export const isJustRefused = ({ refusedAt = 0 }: TextEdit) => Date.now() - refusedAt < SECOND_PRESS_MS
