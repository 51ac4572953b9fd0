import { annotationAuthorName } from '#core/reader/authors.ts'
import { findMentionedAgents, mentionsIn, type NamedAgent } from '#core/reader/mentions.ts'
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
  /** Of a PDF file whose text has yet to be read: the page of the quote, from 1. */
  pageNumber?: number
  /** Of a question without a quote: what the reader has on screen. */
  shownPlace?: string
  /** All that a message can call by name. */
  agents: NamedAgent[]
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

const CUT_INSTRUCTION_LENGTH = 4000

const REVIEW_REQUEST =
  '先判断它在原文里有没有依据、推理有没有缺口、措辞有没有风险、有没有值得保留的价值，再给出可以照着做的意见；不要替读者改写这条想法。'

export function formatDelivery(input: DeliveryInput): string {
  const { agentId, channel, agents, messages, shownPlace, reviewTargetCommentId } = input
  const asked = wordsWithoutNames(input.instruction ?? '', agents)
  const instruction = messages.some((message) => repeats(asked, message, agents))
    ? ''
    : asked && input.instruction
  const newest = channel.kind === 'thread' && messages.findLast(({ author }) => author.kind !== 'agent')
  const alsoAsked = (newest ? findMentionedAgents(newest.content, agents) : [])
    .filter(({ id }) => id !== agentId)
    .map(agentLabel)
  const messageLabel = channel.kind === 'annotation' ? '这条批注已有的想法' : '新消息'
  return [
    deliveryHeader(input),
    // The header still names the last selection, which this question is not about.
    shownPlace &&
      `${input.quote?.trim() ? '这次提问没有选中原文。' : ''}读者此刻看到的是：${shownPlace}。问题里没有指明的“这里”“他”“这一段”，多半就在其中。`,
    messages.length > 0 && `${messageLabel}：\n${formatMessages(messages, agentId)}`,
    alsoAsked.length > 0 && `最后一条消息也问了${alsoAsked.join('、')}。各答各的，不要替对方回答。`,
    reviewTargetCommentId && `请复核想法 [${reviewTargetCommentId}]：${REVIEW_REQUEST}`,
    instruction && `读者的具体要求：${instruction}`,
    replyRequests[channel.kind],
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** A window also hands over what its new message says, without the names of those it asks, and cut when it is long. */
function repeats(asked: string, { author, content }: Comment, agents: NamedAgent[]): boolean {
  if (author.kind === 'agent') return false
  const said = wordsWithoutNames(content, agents)
  return said === asked || (asked.length > CUT_INSTRUCTION_LENGTH && said.startsWith(asked))
}

function wordsWithoutNames(text: string, agents: NamedAgent[]): string {
  let position = 0
  let words = ''
  for (const mention of mentionsIn(text, agents)) {
    words += text.slice(position, mention.start)
    position = mention.start + mention.text.length
  }
  return (words + text.slice(position)).replace(/\s+/g, '')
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

function deliveryHeader({ channel, quote = '', anchorBlockId, pageNumber }: DeliveryInput): string {
  const page = pageNumber ? `（第 ${pageNumber} 页）` : ''
  const place = anchorBlockId ? `（段落 ${anchorBlockId}）` : page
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
  return author.agentId === selfAgentId ? `你（@${author.username}）` : agentLabel(author)
}

export function agentLabel(agent: { username: string; nickname?: string }): string {
  return `${agent.nickname || agent.username}（@${agent.username}）`
}
