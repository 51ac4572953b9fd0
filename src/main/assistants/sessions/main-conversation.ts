import type { AssistantMessage, Message } from '#ai/model-layer.ts'
import { piModelRef, piThinkingLevel, type ModelRef } from '#ai/routes.ts'
import type { ResolvedAgent } from './agent-models.ts'
import type { Conversation, ConversationStore, RunSetup } from './conversations.ts'
import { formatRetraction } from './delivery-text.ts'
import {
  AgentConversationsDoc,
  agentOfCursor,
  ChannelCursorsDoc,
  RunContextDoc,
  type RunContext,
} from './session-documents.ts'

// An agent's memory of an article. Every run is a fork of it, and only what was asked and answered is written back.

const MAIN_COMPACT_CHARS = 200_000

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
    model: piModelRef(provider, agent),
    thinkingLevel: piThinkingLevel(provider),
    async init(tx, forkId) {
      Object.assign(await tx.docOf(RunContextDoc, forkId), context, { agentId: agent.id })
      await setup.init?.(tx, forkId)
    },
  })
}

export async function findMainConversation(
  store: ConversationStore,
  agentId: string,
): Promise<Conversation | undefined> {
  const id = (await store.read(AgentConversationsDoc)).conversations[agentId]
  return id === undefined ? undefined : store.conversation(id)
}

export function writeExchange(
  main: Conversation,
  exchange: {
    requestId: string
    channel: string
    commentId: string | null
    asked: string
    answer: AssistantMessage
    text: string
  },
): Promise<void> {
  const { requestId, channel, commentId, asked, answer, text } = exchange
  const messages: Message[] = [userMessage(asked), { ...answer, content: [{ type: 'text', text }] }]
  return main.write({ kind: 'varelith.exchange', data: { channel, commentId }, messages, requestId })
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

export async function compactWhenLarge(main: Conversation, model: ModelRef): Promise<void> {
  if (JSON.stringify(await main.messages()).length >= MAIN_COMPACT_CHARS) await main.compact(model)
}

const userMessage = (content: string): Message => ({ role: 'user', content, timestamp: Date.now() })
