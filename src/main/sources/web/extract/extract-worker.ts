import { parentPort } from 'node:worker_threads'
import { extractPage, type PageSource } from './extract-page.ts'

// Null answers a task that names no page. A failure ends the worker, which is how it is reported.
parentPort?.on('message', (source: PageSource) => {
  const isPage = typeof source.content === 'string' || source.content instanceof Uint8Array
  parentPort?.postMessage(isPage && URL.canParse(source.url) ? extractPage(source) : null)
})
