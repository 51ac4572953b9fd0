import type { AssistantMessage, Message } from '#ai/model-layer.ts'
import { contextWindowOf } from '#ai/article-budget.ts'
import { piModelRef, piThinkingLevel } from '#ai/routes.ts'
import type { ResolvedAgent } from './agent-models.ts'
import type { Conversation, ConversationStore, RunSetup } from './conversations.ts'
import { messageContent } from './conversation-limits.ts'
import { formatRetraction } from './delivery-text.ts'
import {
  AgentConversationsDoc,
  agentOfCursor,
  ChannelCursorsDoc,
  RunContextDoc,
  type RunContext,
} from './session-documents.ts'
import { approximateTokens, fitTexts } from './text-room.ts'

// An agent's memory of an article. Every run is a fork of it, and only what was asked and answered is written back.

/** Of the model's window: the rest is for the instructions, and for all that a run reads. */
const MEMORY_SHARE = 0.4
const EXCHANGE_SHARE = 0.2

export async function forkForRun(
  store: ConversationStore,
  { agent, provider }: ResolvedAgent,
  context: Omit<RunContext, 'agentId' | 'toolCalls'>,
  setup: Pick<RunSetup, 'instructions' | 'extensions'> & Partial<Pick<RunSetup, 'init'>>,
): Promise<Conversation> {
  const mainId = await store.transact(async (tx) => {
    const { conversations } = await tx.doc(AgentConversationsDoc)
    return (conversations[agent.id] ??= await tx.createConversation())
  })
  const main = await store.conversation(mainId)
  if (!main) throw new Error('ASSISTANT_SESSION_MISSING_AGENT')
  return main.fork({
    ...setup,
    // What differs from item to item comes last, so that a service can reuse all before it.
    instructions: `${setup.instructions}\n\n${itemLine(context)}`.trim(),
    model: piModelRef(provider, agent),
    contextWindow: contextWindowOf(provider),
    thinkingLevel: piThinkingLevel(provider),
    async init(tx, forkId) {
      Object.assign(await tx.docOf(RunContextDoc, forkId), context, { agentId: agent.id })
      await setup.init?.(tx, forkId)
    },
  })
}

function itemLine({
  articleTitle,
  articleAuthor,
}: Pick<RunContext, 'articleTitle' | 'articleAuthor'>): string {
  if (!articleTitle) return ''
  return `当前读物：《${articleTitle}》${articleAuthor ? `，作者：${articleAuthor}` : ''}`
}

export async function findMainConversation(
  store: ConversationStore,
  agentId: string,
): Promise<Conversation | undefined> {
  const id = (await store.read(AgentConversationsDoc)).conversations[agentId]
  return id === undefined ? undefined : store.conversation(id)
}

export async function writeExchange(
  main: Conversation,
  exchange: {
    requestId: string
    channel: string
    commentId: string | null
    asked: string
    answer: AssistantMessage
    text: string
    contextWindow: number
  },
): Promise<void> {
  const { requestId, channel, commentId, answer, contextWindow } = exchange
  const [asked = '', text = ''] = fitTexts([exchange.asked, exchange.text], contextWindow * EXCHANGE_SHARE)
  const remembered = approximateTokens(asked + text) + (await memorySize(main))
  const messages: Message[] = [
    userMessage(asked),
    // The run's own usage counts all that it read, which is not remembered.
    { ...answer, content: [{ type: 'text', text }], usage: { ...answer.usage, ...usageOf(remembered) } },
  ]
  await main.write({ kind: 'varelith.exchange', data: { channel, commentId }, messages, requestId })
}

const usageOf = (tokens: number) => ({
  input: tokens,
  output: 0,
  cacheRead: 0,
  cacheWrite: 0,
  totalTokens: tokens,
})

async function memorySize(main: Conversation): Promise<number> {
  return (await main.messages()).reduce((sum, message) => sum + approximateTokens(messageContent(message)), 0)
}

/** Tells every agent which of the messages it has received were deleted since. */
export async function reconcileRetractions(
  store: ConversationStore,
  findDeleted: (ids: string[]) => Promise<Set<string>>,
): Promise<void> {
  const cursors = Object.entries((await store.read(ChannelCursorsDoc)).delivered)
  const deleted =
    cursors.length > 0 ? await findDeleted(cursors.flatMap(([, ids]) => ids)) : new Set<string>()
  const touched = cursors.filter(([, ids]) => ids.some((id) => deleted.has(id)))
  if (touched.length === 0) return

  for (const [agentId, own] of Map.groupBy(touched, ([key]) => agentOfCursor(key))) {
    const messageIds = [...new Set(own.flatMap(([, ids]) => ids)).intersection(deleted)]
    const messages = [userMessage(formatRetraction(messageIds))]
    await (
      await findMainConversation(store, agentId)
    )?.write({ kind: 'varelith.retraction', data: { messageIds }, messages })
  }
  await store.transact(async (tx) => {
    const { delivered } = await tx.doc(ChannelCursorsDoc)
    for (const [key] of touched) delivered[key] = delivered[key]?.filter((id) => !deleted.has(id)) ?? []
  })
}

/** The shortened memory is kept: a run that had to shorten it for itself would do so again at every question. */
export async function compactWhenLarge(
  main: Conversation,
  { agent, provider }: Omit<ResolvedAgent, 'uiLanguage'>,
): Promise<void> {
  const contextWindow = contextWindowOf(provider)
  if ((await memorySize(main)) > contextWindow * MEMORY_SHARE)
    await main.compact(piModelRef(provider, agent), contextWindow)
}

const userMessage = (content: string): Message => ({ role: 'user', content, timestamp: Date.now() })
