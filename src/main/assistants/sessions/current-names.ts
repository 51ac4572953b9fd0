import { findAgentIdentity, findUserIdentity } from '#core/reader/authors.ts'
import type { ReadableDatabase } from '#main/db/connection.ts'
import { readAgentNames } from '#main/store/articles/assistant-channels.ts'
import { readUserProfile } from '#main/store/settings-repository.ts'
import type { Comment } from '#shared/annotations.ts'

/** Returns the comments with the current author names. Otherwise, a renamed author would look like two people. */
export function withCurrentNames<Message extends Pick<Comment, 'author'>>(
  db: ReadableDatabase,
  messages: Message[],
): Message[] {
  const reader = readUserProfile(db)
  const agents = readAgentNames(db)
  return messages.map((message) => {
    const { author } = message
    const { username, nickname } =
      (author.kind === 'agent'
        ? findAgentIdentity(author.agentId, author.username, agents)
        : findUserIdentity(author.userId, reader)) ?? author
    return { ...message, author: { ...author, username, nickname } }
  })
}
