import { createStore } from 'zustand'
import type { ReaderQuestionContext } from '#shared/sources/reader-chat.ts'

/** By keyboard the panel comes and goes without motion. */
export type ChatActivationSource = 'pointer' | 'keyboard'

interface UnsentQuestion {
  draft: string
  /** The passage that it is about. */
  draftContext?: ReaderQuestionContext
}

interface ChatPresenceState extends UnsentQuestion {
  open: boolean
  /** Undefined until the chat is first opened. */
  source?: ChatActivationSource
}

export type ChatPresence = ReturnType<typeof createChatPresence>

// By article, and above the readers: leaving one is no reason to lose a question.
const unsent = new Map<string, UnsentQuestion>()

/** Whether the chat is open, and about what. A store, so that the reader around it is not drawn again for it. */
export function createChatPresence(articleId: string) {
  const store = createStore<ChatPresenceState>(() => ({ open: false, draft: '', ...unsent.get(articleId) }))
  store.subscribe(({ draft, draftContext }) => {
    if (draft.trim()) unsent.set(articleId, { draft, draftContext })
    else unsent.delete(articleId)
  })
  return {
    store,
    toggle: (source: ChatActivationSource) => store.setState(({ open }) => ({ open: !open, source })),
    ask: (draftContext: ReaderQuestionContext, source: ChatActivationSource) =>
      store.setState({ open: true, source, draftContext }),
    setDraft: (draft: string) => store.setState({ draft }),
    setDraftContext: (draftContext: ReaderQuestionContext | undefined) => store.setState({ draftContext }),
  }
}
