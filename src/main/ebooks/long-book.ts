import { MessageChannel, Worker } from 'node:worker_threads'
import { workerResourceLimits } from '#main/articles/import/task-worker.ts'
import { readArticleUpsertPatch } from '#main/articles/repository/summaries.ts'
import { getDatabase, getDatabasePath, lendDatabase } from '#main/db/connection.ts'
import type { ArticleUpsertPatch } from '#shared/library.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { IndexedEbook } from './ebook-record.ts'
import type { LongBookTask } from './long-book-worker.ts'
import { sendLongLists } from './record-pieces.ts'

/** Saving this many characters with their index takes about as long as a turn of the event loop may. */
const LONG_TEXT_LENGTH = 1_000_000
const WORKER_URL = new URL('./long-book-worker.ts', import.meta.url)

export function isLongBook(article: Article): article is IndexedEbook {
  return (article.ebook?.index?.textLength ?? 0) > LONG_TEXT_LENGTH
}

/** Saves a new book in a worker, on a connection of its own. The caller holds one database lease. */
export async function saveLongBook(book: IndexedEbook): Promise<ArticleUpsertPatch> {
  const { port1, port2: pieces } = new MessageChannel()
  try {
    const task: LongBookTask = {
      databasePath: getDatabasePath(),
      book: await sendLongLists(book, port1),
      pieces,
    }
    const worker = new Worker(WORKER_URL, {
      workerData: task,
      transferList: [pieces],
      resourceLimits: workerResourceLimits,
    })
    let failure: unknown
    worker.on('error', (error) => (failure = error))
    // Only then is its connection closed, however it ended.
    const exited = new Promise((resolve) => worker.once('exit', resolve))
    await Promise.race([exited, new Promise((ready) => worker.once('message', ready))])
    await lendDatabase((recalled) => {
      recalled.addEventListener('abort', () => void worker.terminate())
      worker.postMessage('write')
      return exited
    })
    // The database is asked, since a worker may be ended just after its commit.
    const patch = readArticleUpsertPatch(getDatabase(), book.id)
    if (!patch) throw failure ?? new Error('ARTICLE_SAVE_FAILED')
    return patch
  } finally {
    port1.close()
  }
}
