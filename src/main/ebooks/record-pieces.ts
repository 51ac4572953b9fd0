import { setImmediate as nextTurn } from 'node:timers/promises'
import { type MessagePort, receiveMessageOnPort } from 'node:worker_threads'
import type { EbookChapter } from '#shared/sources/article-types.ts'
import type { EpubBookIndex } from '#shared/sources/epub-index.ts'
import type { EbookRecord } from './ebook-record.ts'

// Taking a large book out of one message would hold the main thread for half a second, so its long lists
// cross in pieces, and the main thread takes one each turn.

type Piece = { stored?: EbookChapter[] } & Partial<
  Pick<EpubBookIndex, 'chapters' | 'segments' | 'paragraphs'>
>

const ENTRIES_PER_PIECE = 500

/** Posts the record's long lists and returns the record without them. */
export function sendLongLists(record: EbookRecord, port: MessagePort): EbookRecord {
  const { metadata, chapters, index } = record.ebook
  function send<Key extends keyof Piece>(key: Key, list: Required<Piece>[Key], size: number) {
    for (let at = 0; at < list.length; at += size) port.postMessage({ [key]: list.slice(at, at + size) })
  }
  send('stored', chapters, 1)
  send('chapters', index.chapters, 1)
  send('segments', index.segments, ENTRIES_PER_PIECE)
  send('paragraphs', index.paragraphs, ENTRIES_PER_PIECE)
  return {
    ...record,
    ebook: { metadata, chapters: [], index: { ...index, chapters: [], segments: [], paragraphs: [] } },
  }
}

/** Fills the record's long lists from what waits at the port. */
export async function receiveLongLists(record: EbookRecord, port: MessagePort): Promise<void> {
  const { chapters, index } = record.ebook
  for (let next = receiveMessageOnPort(port); next; next = receiveMessageOnPort(port)) {
    const piece: Piece = next.message
    chapters.push(...(piece.stored ?? []))
    index.chapters.push(...(piece.chapters ?? []))
    index.segments.push(...(piece.segments ?? []))
    index.paragraphs.push(...(piece.paragraphs ?? []))
    await nextTurn()
  }
}
