import { joinBytes } from '#shared/bytes.ts'
import { BookError, type Bytes } from './book-source.ts'

export function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}

/** Whether `bytes` hold `mark`, one byte a character, at `offset`. */
export function hasMark(bytes: Uint8Array, mark: string, offset = 0): boolean {
  for (let at = 0; at < mark.length; at++) if (bytes[offset + at] !== mark.charCodeAt(at)) return false
  return true
}

const singleByte = new TextDecoder('windows-1252')

/** One character for each byte, so that a pattern's match tells its offset in the bytes. */
export function byteString(bytes: Uint8Array): string {
  return singleByte.decode(bytes)
}

export function xorPrefix(bytes: Bytes, key: Uint8Array, length: number): Bytes {
  const result = new Uint8Array(bytes)
  for (const [at, byte] of bytes.subarray(0, length).entries())
    result[at] = byte ^ (key[at % key.length] ?? 0)
  return result
}

/** Gathers unpacked pieces and stops whoever unpacks more than `maxBytes`. */
export function createByteCollector(maxBytes: number) {
  const pieces: Uint8Array[] = []
  let length = 0
  return {
    add(piece: Uint8Array): void {
      length += piece.length
      if (length > maxBytes) throw new BookError('EBOOK_IMPORT_ENTRY_TOO_LARGE')
      pieces.push(piece)
    },
    join: (): Bytes => joinBytes(pieces),
  }
}

/** Bytes at hand are taken as they are: a blob of them would be a copy. */
export type BookFile = Blob | Bytes

export async function bytesOf(file: BookFile): Promise<Bytes> {
  return file instanceof Blob ? file.bytes() : file
}
