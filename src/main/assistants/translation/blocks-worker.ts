import { parentPort } from 'node:worker_threads'
import { JSDOM } from 'jsdom'
import { sanitizeArticleTree } from '#core/page/sanitize.ts'
import { writtenBlocks } from '#core/page/written-blocks.ts'

const { document } = new JSDOM('<!doctype html>').window

// Cleaned as the reader cleans what it shows, so that both cut the same blocks whatever was stored.
parentPort?.on('message', (html: string) => {
  const tree = sanitizeArticleTree(document, html, 'about:blank')
  parentPort?.postMessage(tree ? writtenBlocks(tree) : [])
})
