import { parentPort } from 'node:worker_threads'
import { renderTextHtml, type TextSource } from './text-html.ts'

parentPort?.on('message', async (source: TextSource) => parentPort?.postMessage(await renderTextHtml(source)))
