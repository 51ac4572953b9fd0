import { type MessagePort, parentPort, workerData } from 'node:worker_threads'
import { packBook } from '#core/epub/packed-book.ts'
import { loadSQLiteDatabase } from '#main/db/sqlite.ts'
import { rowToBookText } from '#main/store/normalizers/article.ts'
import { errorMessage } from '#shared/runtime-guards.ts'
import { sendLongLists } from './record-pieces.ts'

export interface BookTextTask {
  databasePath: string
  articleId: string
  /** For the book's records; without it they come packed. */
  pieces?: MessagePort
}

const { databasePath, articleId, pieces }: BookTextTask = workerData

function readColumns(): string[] {
  const Database = loadSQLiteDatabase()
  const connection = new Database(databasePath, { readonly: true })
  try {
    const sql = 'select ebook_chapters, ebook_index from article_bodies where article_id = ?'
    return connection.prepare<[string], string[]>(sql).raw().get(articleId) ?? []
  } catch (error) {
    // The driver's own errors lose their message on the way to another thread.
    throw new Error(errorMessage(error), { cause: error })
  } finally {
    connection.close()
  }
}

const [ebook_chapters, ebook_index] = readColumns()
const ebook = rowToBookText({ ebook_chapters, ebook_index })
if (pieces) parentPort?.postMessage(await sendLongLists({ ebook }, pieces))
else {
  const packed = packBook(ebook)
  parentPort?.postMessage(packed, [packed.bytes])
}
