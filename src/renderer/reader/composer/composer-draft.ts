import type { ComposerRequest } from '#renderer/reader/contract.ts'

/** A thought that was begun on a passage, and is neither saved nor cancelled. */
export interface ComposerDraft {
  request: ComposerRequest
  note: string
}

// By article, and above the readers: leaving one is no reason to lose a thought.
const drafts = new Map<string, ComposerDraft>()

export function composerDraft(articleId: string): ComposerDraft | undefined {
  return drafts.get(articleId)
}

/** A blank note is no draft. */
export function keepComposerDraft(articleId: string, draft: ComposerDraft): void {
  if (draft.note.trim()) drafts.set(articleId, draft)
  else drafts.delete(articleId)
}

export function dropComposerDraft(articleId: string): void {
  drafts.delete(articleId)
}
