import type { Bytes } from '#core/ebook/book-source.ts'
import type { ArchiveReader } from './archive-reader.ts'
import { tryParseInMemoryZip } from './in-memory-zip.ts'

async function openInMemory(file: Blob, held?: Bytes): Promise<ArchiveReader | null> {
  const [bytes, inflater] = await Promise.all([
    held ?? file.bytes(),
    import('./inflate-sync.ts').catch(() => null),
  ])
  return tryParseInMemoryZip(bytes, inflater?.inflateRawSync ?? null)
}

async function open(file: Blob, held?: Bytes): Promise<ArchiveReader> {
  // Whatever went wrong here, the library either copes with it or reports it.
  const reader = await openInMemory(file, held).catch(() => null)
  return reader ?? (await import('./library-zip.ts')).openLibraryZip(file)
}

const readers = new WeakMap<Blob, Promise<ArchiveReader>>()

/** The archive reader of a ZIP file, made once for each file object. */
export function makeZipLoader(file: Blob, held?: Bytes): Promise<ArchiveReader> {
  const reader = readers.get(file) ?? open(file, held)
  readers.set(file, reader)
  return reader
}
