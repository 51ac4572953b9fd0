import { type MessagePort, parentPort } from 'node:worker_threads'
import { BookError, type BookErrorCode } from '#core/ebook/book-source.ts'
import { isLongItem, sendLongLists } from '#main/store/articles/record-pieces.ts'
import { type EbookFile, type EbookRecord, readEbookRecord } from './ebook-record.ts'

export interface EbookTask {
  file: EbookFile
  pieces: MessagePort
}

export type EbookWorkerMessage =
  | { type: 'timing'; event: string; data: Record<string, unknown> }
  | { type: 'record'; record: EbookRecord }
  | { type: 'failure'; code: BookErrorCode; reason: string }

const post = (message: EbookWorkerMessage) => parentPort?.postMessage(message)

parentPort?.on('message', async ({ file, pieces }: EbookTask) => {
  try {
    const record = await readEbookRecord(file, (event, data) => post({ type: 'timing', event, data }))
    post({ type: 'record', record: isLongItem(record) ? await sendLongLists(record, pieces) : record })
  } catch (error) {
    const known = error instanceof BookError ? error : undefined
    post({
      type: 'failure',
      code: known?.code ?? 'EBOOK_IMPORT_PARSE_FAILED',
      reason: String(known?.cause ?? error),
    })
  }
})
