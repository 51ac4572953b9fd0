import { useEffect, useMemo, useState } from 'react'
import { PARAGRAPH_GAP } from '#core/epub/book-index.ts'
import type { BookContents } from '#core/epub/packed-book.ts'
import { waitForEbookIdle } from '#renderer/sources/ebook/view/waits.ts'
import type { SlicedText } from '#shared/text-anchor.ts'

export interface BookText {
  /** Null while it is being put together. */
  ready: SlicedText | null
  /** At once, where that cannot wait. */
  read: () => SlicedText
}

const SLICE_MS = 6

function createBookTextBuilder(book: BookContents | null) {
  const count = book?.chapters.length ?? 0
  let next = 0
  let text = ''
  function work(ms: number): string | null {
    for (const until = performance.now() + ms; next < count && performance.now() <= until; next++) {
      const chapter = book?.textOf(next)
      // Not a list to be joined, which for a large book would take a third of a second at its end.
      if (chapter) text += (text && PARAGRAPH_GAP) + chapter
    }
    return next < count ? null : text
  }
  return { work, read: () => book?.text ?? work(Infinity) ?? '' }
}

/** The book text, put together in idle moments once `start` is true, unless it can be read in parts. */
export function useBookText(book: BookContents | null, start: boolean): BookText {
  const builder = useMemo(() => createBookTextBuilder(book), [book])
  const [built, setBuilt] = useState<string | null>(null)

  useEffect(() => {
    let stopped = !start || !book || !!book.text
    void (async () => {
      let text: string | null = null
      while (text === null) {
        await waitForEbookIdle()
        if (stopped) return
        text = builder.work(SLICE_MS)
      }
      setBuilt(text)
    })()
    return () => {
      stopped = true
    }
  }, [book, builder, start])

  return { ready: book?.text ?? built, read: builder.read }
}
