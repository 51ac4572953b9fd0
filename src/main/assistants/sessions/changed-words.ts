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
  const prints = new Map(messages.map((message) => [message.id, fingerprint(message)]))
  const threadOf = new Map(messages.map(({ id, replyTo }) => [id, replyTo ?? id]))
  const threads = Map.groupBy(prints.keys(), (id) => threadOf.get(id))
  const agentIds = messages.flatMap(({ author }) => (author.kind === 'agent' ? author.agentId : []))
  for (const agentId of new Set(agentIds)) {
    const told: Told = {}
    for (const { commentId, told: news } of await readExchanges(store, agentId)) {
      Object.assign(told, news)
      const thread = threadOf.get(commentId)
      if (thread === undefined || thread === commentId) continue
      for (const id of threads.get(thread) ?? []) {
        if ((told[id] ?? prints.get(id)) === prints.get(id)) continue
        changed.add(id)
        outdated.add(commentId)
      }
    }
  }
  return { changed, outdated }
}
