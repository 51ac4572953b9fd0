import { createKeyedQueue } from '#shared/queues.ts'

/** Runs operations on the same item's files one after another. The key is the item's id. */
export const withArticleSourceOperation = createKeyedQueue()
