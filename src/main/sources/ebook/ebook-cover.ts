import type { Sharp } from 'sharp'
import type { BookSource } from '#core/ebook/book-source.ts'
import { MAX_PICTURE_PIXELS, picturePixelCount } from '#core/picture-size.ts'

const MAX_UNCHANGED_BYTES = 400 * 1024
const MAX_UNCHANGED_PIXELS = 5_000_000
const REDUCED = { width: 480, height: 1440, fit: 'inside', withoutEnlargement: true } as const

const bookPictureLoaders = ['Jpeg', 'Png', 'Nsgif', 'Webp', 'Heif'].map((name) => `VipsForeignLoad${name}`)

/** What the last bytes of a whole picture hold. Trailing data may hide it, so its lack is only a suspicion. */
const endings: [signature: string, ending: string][] = [
  ['\xff\xd8', '\xff\xd9'],
  ['\x89PNG', 'IEND'],
  ['GIF8', ';'],
]

const dataUrl = (type: string, bytes: Buffer) => `data:${type};base64,${bytes.toString('base64')}`

/** The book's cover as a data address, reduced when it is large. */
export async function readCoverDataUrl(book: BookSource): Promise<string | undefined> {
  const type = book.findResource(book.cover ?? '')?.mediaType ?? ''
  const blob = book.cover && /^image\/[\w.+-]+$/.test(type) ? await book.loadBlob(book.cover, type) : null
  if (!blob?.size) return undefined
  const bytes = Buffer.from(await blob.arrayBuffer())
  const pixels = picturePixelCount(bytes)
  if (pixels > MAX_PICTURE_PIXELS) throw new Error('The cover is too large to be drawn')
  const unchanged = bytes.length <= MAX_UNCHANGED_BYTES && pixels <= MAX_UNCHANGED_PIXELS
  const suspicious = lacksEnding(bytes)
  if (unchanged && !suspicious) return dataUrl(type, bytes)

  const { default: sharp } = await import('sharp')
  // By their content: a drawing or a scan would have decoders of its own, far larger and rarely needed.
  sharp.block({ operation: ['VipsForeignLoad'] })
  sharp.unblock({ operation: bookPictureLoaders })
  if (suspicious && (await endsBlank(sharp(bytes, { failOn: 'none' }))))
    throw new Error('The cover is cut off')
  if (unchanged) return dataUrl(type, bytes)
  const picture = sharp(bytes, { failOn: 'none', autoOrient: true })
    .resize(REDUCED)
    .flatten({ background: '#fff' })
  return dataUrl('image/jpeg', await picture.jpeg({ quality: 80 }).toBuffer())
}

function lacksEnding(bytes: Buffer): boolean {
  const head = bytes.toString('latin1', 0, 4)
  const ending = endings.find(([signature]) => head.startsWith(signature))?.[1]
  return ending !== undefined && !bytes.subarray(-64).includes(ending, 0, 'latin1')
}

/** A browser draws a file that was cut off as far as it goes, and takes it for loaded. */
async function endsBlank(picture: Sharp): Promise<boolean> {
  const size = 16
  const shades = await picture.flatten().greyscale().resize(size, size, { fit: 'fill' }).raw().toBuffer()
  const lowerHalf = shades.subarray(shades.length / 2)
  return Math.max(...lowerHalf) - Math.min(...lowerHalf) < 4
}
