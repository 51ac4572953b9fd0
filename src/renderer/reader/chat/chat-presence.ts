import type { ReaderQuestionContext } from '#shared/sources/reader-chat.ts'

/** By keyboard the panel comes and goes without motion. */
export type ChatActivationSource = 'pointer' | 'keyboard'

export interface UnsentQuestion {
  draft: string
  /** The passage that it is about. */
  context?: ReaderQuestionContext
}

/** Whether the chat is open, and what stands in its composer. */
export interface ChatPresence extends UnsentQuestion {
  open: boolean
  /** Undefined until the chat is first opened. */
  source?: ChatActivationSource
}
