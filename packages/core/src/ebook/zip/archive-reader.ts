import type { Bytes } from '#core/ebook/book-source.ts'

/** A result that comes at once when nothing has to be waited for. */
export type Eventually<T> = T | Promise<T>

export interface ArchiveEntry {
  filename: string
  uncompressedSize: number
}

/** Names are looked up exactly as stored; an unknown one gives null, or the size 0. */
export interface ArchiveReader<Entry extends ArchiveEntry = ArchiveEntry> {
  entries: Entry[]
  loadBytes(name: string): Eventually<Bytes | null>
  loadText(name: string): Eventually<string | null>
  loadBlob(name: string, type: string): Eventually<Blob | null>
  getSize(name: string): number
}

export const STORED = 0
export const DEFLATED = 8

const utf8 = new TextDecoder()

export function createArchiveReader<Entry extends ArchiveEntry>(
  entries: Entry[],
  read: (entry: Entry) => Eventually<Bytes>,
): ArchiveReader<Entry> {
  const byName = new Map(entries.map((entry) => [entry.filename, entry]))

  function load<T>(name: string, convert: (bytes: Bytes) => T): Eventually<T | null> {
    const entry = byName.get(name)
    if (!entry) return null
    const bytes = read(entry)
    return bytes instanceof Promise ? bytes.then(convert) : convert(bytes)
  }

  return {
    entries,
    loadBytes: (name) => load(name, (bytes) => bytes),
    loadText: (name) => load(name, (bytes) => utf8.decode(bytes)),
    loadBlob: (name, type) => load(name, (bytes) => new Blob([bytes], { type })),
    getSize: (name) => byName.get(name)?.uncompressedSize ?? 0,
  }
}
