import type { ReadableDatabase, WritableDatabase } from '#main/db/handle.ts'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { MessageChannel, Worker } from 'node:worker_threads'
import { readArticleUpsertPatch } from './summaries.ts'
import { saveArticle } from './whole-article.ts'
import { writeInBulk } from '#main/db/checkpoint.ts'
import { getDatabasePath, lendDatabase, withDatabaseLease } from '#main/db/connection.ts'
import { announceProjectionJobs } from '#main/store/reading-memory/projection-queue.ts'
import { sendLongLists } from './record-pieces.ts'
import type { ArticleUpsertPatch } from '#shared/library.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { LongItemTask } from './long-item-worker.ts'
import { workerResourceLimits } from '#main/app/task-worker.ts'
import { oneAtATime } from '#shared/queues.ts'

/** Saving this many characters can take as long as a turn of the event loop may. */
const LONG_TEXT_LENGTH = 1_000_000
/** A paragraph's entry in a book's index costs as much as so many characters. */
const PARAGRAPH_LENGTH = 250
const WORKER_URL = new URL('./long-item-worker.ts', import.meta.url)

/** A long item is saved when its lease is the only one, so two with leases would wait for each other. */
const inTurn = oneAtATime()

export function isLongItem({ ebook, contentHtml = '' }: Pick<Article, 'ebook' | 'contentHtml'>): boolean {
  const index = ebook?.index
  const length = index ? index.textLength + index.paragraphs.length * PARAGRAPH_LENGTH : contentHtml.length
  return length > LONG_TEXT_LENGTH
}

/** The library as an import needs it. */
export interface ImportLibrary {
  db: WritableDatabase
  save(item: Article): ArticleUpsertPatch | Promise<ArticleUpsertPatch>
}

/** Runs the import of `record` under a lease. A long record is saved in a worker. */
export function withImportLibrary<Result>(
  record: Article,
  work: (library: ImportLibrary) => Promise<Result>,
): Promise<Result> {
  if (!isLongItem(record))
    return withDatabaseLease((db) => work({ db, save: (item) => saveArticle(db, item) }))
  return inTurn(() =>
    withDatabaseLease((db) => {
      const save = async (item: Article) => (await saveInWorker(db, item)) ?? saveArticle(db, item)
      return writeInBulk(() => work({ db, save }))
    }),
  )
}

/** Null when the database could not be had: one long turn is then better than a failed import. */
async function saveInWorker(db: ReadableDatabase, item: Article): Promise<ArticleUpsertPatch | null> {
  // Taking a long text from one worker and giving it to the next are a turn each.
  await nextTurn()
  const { port1, port2: pieces } = new MessageChannel()
  try {
    const task: LongItemTask = {
      databasePath: getDatabasePath(),
      item: await sendLongLists(item, port1),
      pieces,
    }
    const worker = new Worker(WORKER_URL, {
      workerData: task,
      transferList: [pieces],
      resourceLimits: workerResourceLimits,
    })
    let failure: unknown
    worker.on('error', (error) => (failure = error))
    const exited = new Promise((resolve) => worker.once('exit', resolve))
    // It speaks when it is ready, and when it has closed its connection; so does its end, however that comes.
    const nextWord = () => Promise.race([exited, new Promise((resolve) => worker.once('message', resolve))])
    await nextWord()
    const wasLent = await lendDatabase((recalled) => {
      recalled.addEventListener('abort', () => void worker.terminate())
      worker.postMessage('write')
      return nextWord()
    }).finally(() => void worker.terminate())
    if (!wasLent) return null
    announceProjectionJobs()
    // The database is asked, since a worker may be ended just after its commit.
    const patch = readArticleUpsertPatch(db, item.id)
    if (patch?.article.updatedAt !== item.updatedAt) throw failure ?? new Error('ARTICLE_SAVE_FAILED')
    return patch
  } finally {
    port1.close()
  }
}
