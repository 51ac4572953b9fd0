import { buildChannelAgentInstructions } from '#ai/instructions.ts'
import type { AssistantDeliveryRequest } from '#shared/agents/assistant-runtime-types.ts'
import { isPdfTextAnchor } from '#shared/text-anchor.ts'
import type { ResolvedAgent } from './agent-models.ts'
import type { ArticleReading } from './article-reading.ts'
import type { ChannelSnapshot, ChannelSources } from './channel-sources.ts'
import { formatDelivery } from './delivery-text.ts'
import { forkForRun } from './main-conversation.ts'
import { readOpenRuns, recordRun, whileMarked, type OpenRun } from './open-runs.ts'
import { ChannelCursorsDoc, channelKey, cursorKey } from './session-documents.ts'
import type { ArticleSession } from './session-store.ts'

/** Records what the agent has not heard yet, and gives the run that will answer it; none when there is nothing to say. */
export async function startDelivery(
  session: ArticleSession,
  request: AssistantDeliveryRequest,
  {
    resolved,
    snapshot,
    reading,
    sources,
  }: {
    resolved: ResolvedAgent
    snapshot: ChannelSnapshot
    reading: ArticleReading
    sources: Pick<ChannelSources, 'agentNames'>
  },
): Promise<OpenRun | undefined> {
  const { articleId, store } = session
  const { agentId, channel, triggerId, instruction, reviewTargetCommentId } = request
  const deliveryId = `deliver:${agentId}:${triggerId}`

  const open = await readOpenRuns(store)
  const same = open.find((run) => run.deliveryId === deliveryId)
  if (same) return same

  const live = open.find((run) => cursorKey(run) === cursorKey(request))
  const received = new Set((await store.read(ChannelCursorsDoc)).delivered[cursorKey(request)])
  const messages = snapshot.messages.filter(({ id }) => !received.has(id))
  if (messages.length === 0 && !instruction && !reviewTargetCommentId) return live

  const written = formatDelivery({
    ...request,
    quote: snapshot.quote,
    pageNumber:
      snapshot.anchor && isPdfTextAnchor(snapshot.anchor) ? snapshot.anchor.pageIndex + 1 : undefined,
    anchorBlockId: await reading.anchorBlockId(articleId, snapshot.anchor),
    shownPlace: snapshot.isFreeQuestion ? await reading.shownPlace(articleId) : undefined,
    agents: await sources.agentNames(),
    messages,
  })
  const delivery = await reading.withCitableLinks(articleId, written)
  const deliveredIds = messages.map(({ id }) => id)
  const runOn = (forkId: string): OpenRun => ({
    deliveryId,
    agentId,
    channel,
    forkId,
    delivery,
    deliveredIds,
  })

  // A conversation takes a delivery id only once: the retry of one that failed there needs a new conversation.
  const working = live && (await store.conversation(live.forkId))
  if (working && !(await working.outcomeOf(deliveryId))) {
    await whileMarked(session, () => store.transact((tx) => recordRun(tx, runOn(working.id))))
    return runOn(working.id)
  }

  const context = {
    articleId,
    channelId: channelKey(channel),
    ...(await reading.scopeOf(articleId, snapshot.anchor)),
  }
  const fork = await whileMarked(session, () =>
    forkForRun(store, resolved, context, {
      instructions: buildChannelAgentInstructions(resolved.agent, resolved.uiLanguage),
      init: (tx, forkId) => recordRun(tx, runOn(forkId)),
    }),
  )
  return runOn(fork.id)
}
