import { evaluate } from '#shell/browser/devtools.ts'
import type { Session } from '#shell/browser/devtools.ts'
import type { Bitmap, Rect } from '#shell/types.ts'

export async function capturePage(page: Session, visible: boolean): Promise<Buffer | null> {
  // A hidden page paints only while something in it moves.
  if (!visible) await evaluate(page, 'void document.documentElement.animate({ opacity: [1, 0.999] }, 600)')
  const { data } = await page.send('Page.captureScreenshot', { optimizeForSpeed: true })
  return data ? Buffer.from(data, 'base64') : null
}

/** Cut from the whole page: asking the browser for a region makes the window flicker. */
export async function capturePixels(page: Session, visible: boolean, region: Rect): Promise<Bitmap | null> {
  const [png, ratio, { PNG }] = await Promise.all([
    capturePage(page, visible),
    evaluate(page, 'devicePixelRatio'),
    import('pngjs'),
  ])
  if (!png) return null
  const image = PNG.sync.read(png, { checkCRC: false })
  const scaled = (length: number) => Math.round(length * Number(ratio))
  const left = scaled(region.x)
  const top = scaled(region.y)
  const width = Math.min(scaled(region.width), image.width - left)
  const height = Math.min(scaled(region.height), image.height - top)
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
