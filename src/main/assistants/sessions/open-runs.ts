import { logError } from '#main/app/logger.ts'
import { createKeyedQueue } from '#shared/queues.ts'
import type { ConversationStore, StoreTx } from './conversations.ts'
import { ChannelCursorsDoc, ChannelRunsDoc, cursorKey, type ChannelRun } from './session-documents.ts'
import { markPending } from './session-files.ts'
import type { ArticleSession } from './session-store.ts'

// The record of what is still to be answered, which outlives a crash. Cursors and the marker file move with it.

export interface OpenRun extends ChannelRun {
  deliveryId: string
}

const inMarkerQueue = createKeyedQueue()

/** In the order they were recorded. */
export async function readOpenRuns(store: ConversationStore): Promise<OpenRun[]> {
  return Object.entries((await store.read(ChannelRunsDoc)).runs).map(([deliveryId, run]) => ({
    ...run,
    deliveryId,
  }))
}

/** Around the transaction that records a run. The marker comes first: a run without one would not be resumed. */
export function whileMarked<T>({ articleId, store }: ArticleSession, record: () => Promise<T>): Promise<T> {
  return inMarkerQueue(articleId, async () => {
    if (!store.hasEnded) await markPending(articleId, true)
    return record()
  })
}

export async function syncPendingMarker({ articleId, store }: ArticleSession): Promise<void> {
  await inMarkerQueue(articleId, async () =>
    markPending(articleId, (await readOpenRuns(store)).length > 0),
  ).catch((error: unknown) => logError('assistant_channel.pending_marker_failed', error, { articleId }))
}

export async function recordRun(tx: StoreTx, { deliveryId, ...run }: OpenRun): Promise<void> {
  const { runs } = await tx.doc(ChannelRunsDoc)
  runs[deliveryId] = run
  await extendCursor(tx, cursorKey(run), run.deliveredIds)
}

/** An agent's own reply counts as received, also as the root of the thread that it begins. */
export async function recordReply(
  tx: StoreTx,
  { agentId, channel }: OpenRun,
  replyId: string,
): Promise<void> {
  await extendCursor(tx, cursorKey({ agentId, channel }), [replyId])
  if (channel.kind !== 'annotation') return
  await extendCursor(tx, cursorKey({ agentId, channel: { ...channel, kind: 'thread', threadId: replyId } }), [
    replyId,
  ])
}

/** The next delivery on the channel carries them again. */
export async function giveMessagesBack(tx: StoreTx, run: OpenRun): Promise<void> {
  const { delivered } = await tx.doc(ChannelCursorsDoc)
  delivered[cursorKey(run)] = delivered[cursorKey(run)]?.filter((id) => !run.deliveredIds.includes(id)) ?? []
}

/** Removes runs of one conversation together with `change`. Says whether that conversation has further ones. */
export async function closeRuns(
  session: ArticleSession,
  closed: OpenRun[],
  change: (tx: StoreTx) => Promise<void>,
): Promise<{ othersRemain: boolean }> {
  const othersRemain = await session.store.transact(async (tx) => {
    await change(tx)
    const { runs } = await tx.doc(ChannelRunsDoc)
    for (const { deliveryId } of closed) delete runs[deliveryId]
    return Object.values(runs).some(({ forkId }) => forkId === closed[0]?.forkId)
  })
  await syncPendingMarker(session)
  return { othersRemain }
}

async function extendCursor(tx: StoreTx, key: string, ids: string[]): Promise<void> {
  const { delivered } = await tx.doc(ChannelCursorsDoc)
  delivered[key] ??= []
  const cursor = delivered[key]
  cursor.push(...ids.filter((id) => !cursor.includes(id)))
}
