import { sleep } from '#shared/waiting.ts'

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

const SECOND_PRESS_MS = 1000

/**
 * An edit that was refused, once its writer can have read why: the second half of a double click on "Save" must not
 * replace the newer text.
 */
export async function afterRefusal<Edit extends TextEdit>(edit: Edit, stored?: string): Promise<Edit> {
  await sleep(SECOND_PRESS_MS)
  return { ...edit, seen: stored }
}
