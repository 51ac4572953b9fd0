import { inReadingWorker, type Reads } from '#main/db/reading-worker.ts'

/** A book's stored chapters and index take too long to parse for the event loop. */
export const reads = {
  snapshot: async () => (await import('./book-reading.ts')).readBookSnapshot,
  visibleRanges: async () => (await import('./book-reading.ts')).readBookVisibleRanges,
  replyLinks: async () => (await import('./book-reading.ts')).resolveBookReplyLinks,
} satisfies Reads

export const bookReads = inReadingWorker(import.meta.url, reads)
