import { createStore } from 'zustand'
import type { ReaderQuestionContext } from '#shared/sources/reader-chat.ts'

/** By keyboard the panel comes and goes without motion. */
export type ChatActivationSource = 'pointer' | 'keyboard'

interface ChatPresenceState {
  open: boolean
  /** Undefined until the chat is first opened. */
  source?: ChatActivationSource
  /** The passage that the next question is about. */
  draftContext?: ReaderQuestionContext
}

export type ChatPresence = ReturnType<typeof createChatPresence>

/** Whether the chat is open, and about what. A store, so that the reader around it is not drawn again for it. */
export function createChatPresence() {
  const store = createStore<ChatPresenceState>(() => ({ open: false }))
  return {
    store,
    toggle: (source: ChatActivationSource) => store.setState(({ open }) => ({ open: !open, source })),
    ask: (draftContext: ReaderQuestionContext, source: ChatActivationSource) =>
      store.setState({ open: true, source, draftContext }),
    setDraftContext: (draftContext: ReaderQuestionContext | undefined) => store.setState({ draftContext }),
  }
}
