import { createHash } from 'node:crypto'
import { closeSync, openSync, readSync } from 'node:fs'
import { parentPort } from 'node:worker_threads'

const buffer = Buffer.allocUnsafe(1024 * 1024)

function hashFile(path: string): string {
  const hash = createHash('sha256')
  const file = openSync(path, 'r')
  try {
    for (let bytes = readSync(file, buffer); bytes > 0; bytes = readSync(file, buffer))
      hash.update(buffer.subarray(0, bytes))
    return hash.digest('hex')
  } finally {
    closeSync(file)
  }
}

parentPort?.on('message', (path: string) => parentPort?.postMessage(hashFile(path)))
