import { eq } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/connection.ts'
import { executorOf } from '#main/db/executor.ts'
import { agents, articles } from '#main/db/schema.ts'
import { rowToAgent } from '#main/store/normalizers/agent.ts'
import { normalizeArticleReadingProgress } from '#main/store/normalizers/reading-progress.ts'
import { readSettings } from '#main/store/settings-repository.ts'
import { resolveAgentPublicIdentity } from '#shared/agents/agent-presentations.ts'
import type { Annotation } from '#shared/annotations.ts'
import type { ArticleReaderChatStatePatch } from '#shared/library.ts'
import type { ReaderChatMessage, ReaderChatSession } from '#shared/sources/reader-chat.ts'
import { readChatState, writeArticleReaderChatStateRows } from './reading-state.ts'
import { readArticleAnnotation, readCommentRow } from './thread-reads.ts'

export function readArticleMetaRows(db: StoreDatabase, articleId: string) {
  const { title, sourceType, readingProgress } = articles
  const row = db
    .select({ title, sourceType, readingProgress })
    .from(articles)
    .where(eq(articles.id, articleId))
    .get()
  return row && { ...row, readingProgress: normalizeArticleReadingProgress(row.readingProgress) }
}

/** As the reader knows the agent: a persona has another name in each language. */
export function readAgentNameRows(db: StoreDatabase, agentId: string) {
  const row = db.select().from(agents).where(eq(agents.id, agentId)).get()
  if (!row) return undefined
  const { username, nickname } = resolveAgentPublicIdentity(rowToAgent(row), readSettings(db).uiLanguage)
  return { username, nickname }
}

export function readChatSessionRows(
  db: StoreDatabase,
  articleId: string,
  sessionId: string,
): ReaderChatSession | undefined {
  return readChatState(db, articleId)?.sessions.find(({ id }) => id === sessionId)
}

/** Null when the session is gone; no patch when it holds the message already. */
export function appendChatMessageRows(
  db: StoreDatabase,
  { articleId, sessionId, message }: { articleId: string; sessionId: string; message: ReaderChatMessage },
): { patch?: ArticleReaderChatStatePatch } | null {
  return executorOf(db).transaction(() => {
    const state = readChatState(db, articleId)
    const session = state?.sessions.find(({ id }) => id === sessionId)
    if (!state || !session) return null
    if (session.messages.some(({ id }) => id === message.id)) return {}
    const updatedAt = message.createdAt
    const sessions = state.sessions.map((other) =>
      other === session ? { ...session, messages: [...session.messages, message], updatedAt } : other,
    )
    return { patch: writeArticleReaderChatStateRows(db, articleId, { ...state, sessions, updatedAt }) }
  })
}

/** Those of the ids that name neither a comment nor a message of the item's chat. */
export function findDeletedMessageRows(db: StoreDatabase, articleId: string, ids: string[]): Set<string> {
  const sql = 'select value as id from json_each(?) where value not in (select id from comments)'
  const deleted = new Set(
    executorOf(db)
      .all<{ id: string }>(sql, JSON.stringify(ids))
      .map(({ id }) => id),
  )
  for (const { messages } of readChatState(db, articleId)?.sessions ?? [])
    for (const { id } of messages) deleted.delete(id)
  return deleted
}

/** The item's annotation that has this id, or holds a comment that has it. */
export function findDiscussionRows(db: StoreDatabase, articleId: string, id: string): Annotation | null {
  return (
    readArticleAnnotation(db, articleId, id) ??
    readArticleAnnotation(db, articleId, readCommentRow(db, id)?.annotation_id ?? '')
  )
}
