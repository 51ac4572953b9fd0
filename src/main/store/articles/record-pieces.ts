import { type MessagePort, receiveMessageOnPort } from 'node:worker_threads'
import { shareTurns } from '#main/app/share-turns.ts'
import type { BookText, EbookChapter } from '#shared/sources/article-types.ts'
import type { EpubBookIndex } from '#shared/sources/epub-index.ts'

// Taking a large book out of one message would hold the main thread for half a second, so long lists and texts
// cross in pieces, a few each turn.

type Piece = { stored?: EbookChapter[] } & Partial<
  Pick<EpubBookIndex, 'chapters' | 'segments' | 'paragraphs'>
>

const ENTRIES_PER_PIECE = 500
const CHARACTERS_PER_PIECE = 128 * 1024

/** Posts the record's long lists and returns the record without them. */
export async function sendLongLists<Book extends { ebook?: BookText }>(
  record: Book,
  port: MessagePort,
): Promise<Book> {
  if (!record.ebook?.index) return record
  const { chapters, index } = record.ebook
  const giveWay = shareTurns()
  async function send<Key extends keyof Piece>(key: Key, list: Required<Piece>[Key], size: number) {
    for (let at = 0; at < list.length; at += size) {
      port.postMessage({ [key]: list.slice(at, at + size) })
      await giveWay()
    }
  }
  await send('stored', chapters, 1)
  await send('chapters', index.chapters, 1)
  await send('segments', index.segments, ENTRIES_PER_PIECE)
  await send('paragraphs', index.paragraphs, ENTRIES_PER_PIECE)
  return {
    ...record,
    ebook: { ...record.ebook, chapters: [], index: { ...index, chapters: [], segments: [], paragraphs: [] } },
  }
}

/** Fills the record's long lists from what waits at the port. */
export async function receiveLongLists(record: { ebook?: BookText }, port: MessagePort): Promise<void> {
  if (!record.ebook?.index) return
  const { chapters, index } = record.ebook
  const giveWay = shareTurns()
  for (let next = receiveMessageOnPort(port); next; next = receiveMessageOnPort(port)) {
    const piece: Piece = next.message
    chapters.push(...(piece.stored ?? []))
    index.chapters.push(...(piece.chapters ?? []))
    index.segments.push(...(piece.segments ?? []))
    index.paragraphs.push(...(piece.paragraphs ?? []))
    await giveWay()
  }
}

export async function sendLongText(text: string, port: MessagePort): Promise<void> {
  const giveWay = shareTurns()
  for (let at = 0; at < text.length; at += CHARACTERS_PER_PIECE) {
    port.postMessage(text.slice(at, at + CHARACTERS_PER_PIECE))
    await giveWay()
  }
}

/** The text whose pieces wait at the port. */
export async function receiveLongText(port: MessagePort): Promise<string> {
  const giveWay = shareTurns()
  let text = ''
  for (let next = receiveMessageOnPort(port); next; next = receiveMessageOnPort(port)) {
    text += next.message
    await giveWay()
  }
  return text
}
