import type { WritableDatabase } from '#main/db/handle.ts'
import { randomUUID } from 'node:crypto'
import type { AnnotationRow, AuthorRow, CommentRow } from '#main/store/normalizers/annotation.ts'
import { serializeAnnotationDistillationReviewSessions } from '#main/store/normalizers/review-sessions.ts'
import type { Annotation, AnnotationAuthorRef, AnnotationDistillation, Comment } from '#shared/annotations.ts'

/** A row to write. Null clears a column; a column without a value is not written and keeps what it holds. */
type Written<Row> = { [Column in keyof Row]: Row[Column] | undefined }

const jsonOf = (value: unknown) => (value === undefined ? undefined : JSON.stringify(value))
const flagOf = (value: boolean | undefined) => (value === undefined ? undefined : Number(value))

export function annotationToRow(
  articleId: string,
  annotation: Annotation,
  stored: AnnotationRow | undefined,
): Written<AnnotationRow> {
  return {
    id: annotation.id,
    article_id: articleId,
    anchor: JSON.stringify(annotation.anchor),
    ...annotationAuthorToRow(annotation.author),
    annotation_type: annotation.annotationType,
    reading_intent: annotation.readingIntent,
    move_type: annotation.moveType,
    why_here: annotation.whyHere,
    evidence_used: jsonOf(annotation.evidenceUsed),
    confidence: annotation.confidence,
    should_show: flagOf(annotation.shouldShow),
    color: annotation.color,
    ...distillationToRow(annotation.distillation, stored),
    created_at: annotation.createdAt,
    updated_at: annotation.updatedAt,
  }
}

/** Reviews are tied to the revision, so it changes with the status or the content and with nothing else. */
export function distillationToRow(
  distillation: AnnotationDistillation | undefined,
  stored: AnnotationRow | undefined,
) {
  const status = distillation?.status ?? null
  const content = distillation?.content ?? null
  const sessions = distillation?.reviewSessions
  const unchanged = stored?.distillation_status === status && stored.distillation_content === content
  return {
    distillation_status: status,
    distillation_content: content,
    distillation_revision: unchanged ? stored.distillation_revision : randomUUID(),
    distillation_published_at: distillation?.publishedAt ?? null,
    distillation_updated_at: distillation?.updatedAt ?? null,
    distillation_review_sessions: sessions
      ? JSON.stringify(serializeAnnotationDistillationReviewSessions(sessions))
      : null,
  }
}

export function commentToRow(
  annotationId: string,
  comment: Comment,
  stored: CommentRow | undefined,
): Written<CommentRow> {
  const author = annotationAuthorToRow(comment.author)
  const unchanged =
    stored?.annotation_id === annotationId &&
    stored.content === comment.content &&
    (stored.pending === 1) === (comment.pending === true) &&
    stored.author === author.author &&
    authorIdentity(stored) === authorIdentity(author)
  return {
    id: comment.id,
    annotation_id: annotationId,
    ...author,
    content: comment.content,
    asset_revision: unchanged ? stored.asset_revision : randomUUID(),
    created_at: comment.createdAt,
    reply_to: comment.replyTo,
    reading_intent: comment.readingIntent,
    review_label: comment.reviewLabel,
    assistant_progress: jsonOf(comment.assistantProgress),
    pending: flagOf(comment.pending) ?? null,
  }
}

/** Avatars are never stored: windows take them from the agents and the profile. */
function annotationAuthorToRow(author: AnnotationAuthorRef): Written<AuthorRow> {
  const agent = author.kind === 'agent' ? author : undefined
  const user = author.kind === 'user' ? author : undefined
  return {
    author: agent ? 'ai' : 'user',
    agent_id: agent?.agentId ?? null,
    agent_username: agent?.username ?? null,
    agent_nickname: agent ? agent.nickname : null,
    agent_avatar: null,
    agent_annotation_color: agent?.annotationColor ?? null,
    user_id: user?.userId ?? null,
    user_username: user?.username ?? null,
    user_nickname: user ? user.nickname : null,
    user_avatar: null,
    user_annotation_color: user?.annotationColor ?? null,
  }
}

function authorIdentity(row: Written<AuthorRow>): string {
  const [id, username] =
    row.author === 'ai' ? [row.agent_id, row.agent_username] : [row.user_id, row.user_username]
  return id ? `id:${id}` : `username:${username ?? ''}`
}

type ThreadTable = 'annotations' | 'comments'
type ThreadRow = Partial<AnnotationRow> | Partial<CommentRow>

/** Fails when the id is taken, so that a write never moves a row out of another thread or item. */
export function insertThreadRow(db: WritableDatabase, table: ThreadTable, row: ThreadRow): void {
  const { columns, values } = writtenColumns(row)
  db.run(`insert into ${table} (${columns.join()}) values (${columns.map(() => '?').join()})`, ...values)
}

export function updateThreadRow(db: WritableDatabase, table: ThreadTable, { id, ...row }: ThreadRow): void {
  const { columns, values } = writtenColumns(row)
  db.run(`update ${table} set ${columns.map((column) => `${column} = ?`).join()} where id = ?`, ...values, id)
}

function writtenColumns(row: ThreadRow) {
  const written = Object.entries(row).filter(([, value]) => value !== undefined)
  return { columns: written.map(([column]) => column), values: written.map(([, value]) => value) }
}
