import { annotationAuthorName } from '#core/reader/authors.ts'
import type { AssistantChannel } from '#shared/agents/assistant-runtime-types.ts'
import type { Annotation, Comment } from '#shared/annotations.ts'

// What is written for a model is Chinese in every interface language; the instructions name the reply's language.

export interface DeliveryInput {
  /** The agent that receives it. */
  agentId: string
  channel: AssistantChannel
  quote?: string
  /** The block of the article's text that holds the quote. */
  anchorBlockId?: string
  messages: Comment[]
  instruction?: string
  reviewTargetCommentId?: string
}

const replyRequests: Record<AssistantChannel['kind'], string> = {
  thread: '请在这个讨论串里回复。',
  chat: '请直接回答读者的问题。',
  annotation:
    '请针对这段原文写一条新的想法，它会作为一个新的讨论串发布：只给出一个读者能带走的观点或判断框架，不要写成对话式的回复，也不要 @ 任何人。',
}

const REVIEW_REQUEST =
  '先判断它在原文里有没有依据、推理有没有缺口、措辞有没有风险、有没有值得保留的价值，再给出可以照着做的意见；不要替读者改写这条想法。'

export function formatDelivery(input: DeliveryInput): string {
  const { agentId, channel, messages, instruction, reviewTargetCommentId } = input
  const messageLabel = channel.kind === 'annotation' ? '这条批注已有的想法' : '新消息'
  return [
    deliveryHeader(input),
    messages.length > 0 && `${messageLabel}：\n${formatMessages(messages, agentId)}`,
    reviewTargetCommentId && `请复核想法 [${reviewTargetCommentId}]：${REVIEW_REQUEST}`,
    instruction && `读者的具体要求：${instruction}`,
    replyRequests[channel.kind],
  ]
    .filter(Boolean)
    .join('\n\n')
}

export function formatRetraction(messageIds: string[]): string {
  return `【系统通知】以下消息已被读者删除，视为作废，之后不要再引用：${messageIds.map((id) => `[${id}]`).join('、')}`
}

/** Without a thread id, every thread of the annotation. */
export function formatThread(
  annotation: Annotation,
  threadId: string | undefined,
  selfAgentId: string,
): string {
  const threads = annotation.comments
    .filter(({ id, replyTo }) => !replyTo && (!threadId || id === threadId))
    .map(({ id }) => `讨论串 ${id}：\n${formatMessages(threadComments(annotation, id), selfAgentId)}`)
  return [`批注 ${annotation.id} 的原文：「${annotation.anchor.exact.trim()}」`, ...threads].join('\n\n')
}

export function threadComments({ comments }: Annotation, threadId: string): Comment[] {
  return comments.filter(
    ({ id, replyTo, content }) => content.trim() && (id === threadId || replyTo === threadId),
  )
}

function deliveryHeader({ channel, quote = '', anchorBlockId }: DeliveryInput): string {
  const place = anchorBlockId ? `（段落 ${anchorBlockId}）` : ''
  const quoted = quote.trim() && `划线原文：「${quote.trim()}」${place}`
  switch (channel.kind) {
    case 'thread':
      return `【讨论串 ${channel.threadId}｜批注 ${channel.annotationId}】${quoted}`
    case 'annotation':
      return `【批注 ${channel.annotationId}】${quoted}`
    case 'chat':
      return `【问一问｜会话 ${channel.sessionId}】${quoted && `读者最近选中的${quoted}`}`
  }
}

function formatMessages(messages: Comment[], selfAgentId: string): string {
  return messages
    .map(({ id, author, content }) => `[${id}] ${authorLabel(author, selfAgentId)}：${content.trim()}`)
    .join('\n')
}

function authorLabel(author: Comment['author'], selfAgentId: string): string {
  if (author.kind !== 'agent') return `${annotationAuthorName(author)}（读者）`
  return `${author.agentId === selfAgentId ? '你' : annotationAuthorName(author)}（@${author.username}）`
}
