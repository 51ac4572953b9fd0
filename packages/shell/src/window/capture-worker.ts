import { parentPort } from 'node:worker_threads'
import { PNG } from 'pngjs'
import type { Bitmap, Rect } from '#shell/types.ts'

export interface CutTask {
  png: Uint8Array
  /** In the picture's own pixels. */
  region: Rect
}

function cutOut({ png, region: { x: left, y: top, ...size } }: CutTask): Bitmap | null {
  const image = PNG.sync.read(Buffer.from(png), { checkCRC: false })
  const width = Math.min(size.width, image.width - left)
  const height = Math.min(size.height, image.height - top)
  if (width <= 0 || height <= 0) return null

  const pixels = new DataView(new ArrayBuffer(width * height * 4))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const rgba = image.data.readUInt32BE(((top + y) * image.width + left + x) * 4)
      pixels.setUint32((y * width + x) * 4, (rgba << 24) | (rgba >>> 8), true)
    }
  }
  return { width, height, pixels: pixels.buffer }
}

parentPort?.once('message', (task: CutTask) => {
  const bitmap = cutOut(task)
  parentPort?.postMessage(bitmap, bitmap ? [bitmap.pixels] : [])
})
