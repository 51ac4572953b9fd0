/** What stands in the editor of a stored text. */
export interface TextEdit {
  draft: string
  /** The stored text that the writer knows of. Edits of earlier versions have none. */
  seen?: string
}

/** An editor in which nothing was typed shows what has been stored since. */
export function followStored<Edit extends TextEdit>(edit: Edit, stored: string): Edit & { seen: string } {
  const { draft, seen = stored } = edit
  return draft === seen ? { ...edit, draft: stored, seen: stored } : { ...edit, seen }
}
