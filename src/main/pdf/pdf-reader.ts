import { Worker } from 'node:worker_threads'
import { pdfiumWasmPath } from '#main/app/paths.ts'
import { copyInTurns, type SourceBytes } from '#main/articles/import/source-bytes.ts'
import type { PdfReading } from './pdf-worker.ts'

export type PdfReader = (data: SourceBytes) => Promise<PdfReading | null>

interface Session {
  worker: Worker
  request?: PromiseWithResolvers<PdfReading | null>
}

const WORKER_URL = new URL('./pdf-worker.ts', import.meta.url)

/** Reads PDF files one after another in one worker, which starts on demand and ends when it has stood idle. */
export function createPdfReader({
  timeoutMs = 120_000,
  idleMs = 30_000,
  workerUrl = WORKER_URL,
} = {}): PdfReader {
  let current: Session | undefined
  let idleTimer: ReturnType<typeof setTimeout> | undefined
  let queue: Promise<unknown> = Promise.resolve()

  function end(session: Session, reason?: Error) {
    if (current === session) current = undefined
    session.request?.reject(reason)
    void session.worker.terminate()
  }

  function start(): Session {
    const session: Session = { worker: new Worker(workerUrl, { workerData: pdfiumWasmPath() }) }
    let cause: unknown
    session.worker
      .on('message', (reading: PdfReading | null) => session.request?.resolve(reading))
      .on('error', (error) => (cause = error))
      .on('exit', (code) => end(session, new Error(`PDF_IMPORT_WORKER_EXITED (${code})`, { cause })))
      .unref()
    return session
  }

  async function read(data: SourceBytes): Promise<PdfReading | null> {
    clearTimeout(idleTimer)
    const bytes = await copyInTurns(data)
    const session = (current ??= start())
    session.request = Promise.withResolvers()
    // PDFium cannot be interrupted: only ending its worker ends a page that takes too long.
    const timer = setTimeout(() => end(session, new Error('PDF_IMPORT_TIMEOUT')), timeoutMs)
    try {
      session.worker.postMessage(bytes, [bytes.buffer])
      return await session.request.promise
    } finally {
      clearTimeout(timer)
      idleTimer = setTimeout(() => end(session), idleMs).unref()
    }
  }

  return (data) => {
    const reading = queue.then(() => read(data))
    queue = Promise.allSettled([reading])
    return reading
  }
}
