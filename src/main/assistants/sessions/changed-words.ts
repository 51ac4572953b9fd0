import type { Comment } from '#shared/annotations.ts'
import type { ConversationStore } from './conversations.ts'
import { fingerprint, readExchanges } from './main-conversation.ts'
import type { Told } from './session-documents.ts'

export interface ChangedWords {
  /** The messages that an agent has answered in other words. */
  changed: ReadonlySet<string>
  /** The answers to the former words. */
  outdated: ReadonlySet<string>
}

/** Whoever reads an answer to words that have been changed since would take it for an answer to the new ones. */
export async function findChangedWords(
  store: ConversationStore,
  messages: readonly Pick<Comment, 'id' | 'author' | 'content' | 'replyTo'>[],
): Promise<ChangedWords> {
  const [changed, outdated] = [new Set<string>(), new Set<string>()]
  const byId = new Map(messages.map((message) => [message.id, message]))
  const agentIds = messages.flatMap(({ author }) => (author.kind === 'agent' ? author.agentId : []))
  for (const agentId of new Set(agentIds)) {
    const told: Told = {}
    for (const exchange of await readExchanges(store, agentId)) {
      Object.assign(told, exchange.told)
      const threadId = byId.get(exchange.commentId)?.replyTo
      for (const [id, print] of Object.entries(threadId ? told : {})) {
        const message = byId.get(id)
        const isInThread = id === threadId || message?.replyTo === threadId
        if (!message || !isInThread || fingerprint(message) === print) continue
        changed.add(id)
        outdated.add(exchange.commentId)
      }
    }
  }
  return { changed, outdated }
}
