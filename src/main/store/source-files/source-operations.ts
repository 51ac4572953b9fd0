import { createKeyedQueue } from '#shared/queues.ts'

/** Runs the operations on one item's files one after another, by the item's id. */
export const withArticleSourceOperation = createKeyedQueue()
