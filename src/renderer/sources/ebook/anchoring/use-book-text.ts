import { useEffect, useMemo, useState } from 'react'
import { ebookArticleText } from '#core/ebook/book-text.ts'
import { PARAGRAPH_GAP } from '#core/epub/book-index.ts'
import { waitForEbookIdle } from '#renderer/sources/ebook/view/waits.ts'
import type { EbookChapter } from '#shared/sources/article-types.ts'

export interface BookText {
  /** Null while it is being put together. */
  ready: string | null
  /** Finishes it at once where that cannot wait. */
  read: () => string
}

const SLICE_MS = 6

function createBookTextBuilder(chapters: readonly EbookChapter[]) {
  let texts: string[] = []
  let whole: string | null = null
  function work(ms: number): string | null {
    for (const until = performance.now() + ms; whole === null && performance.now() <= until;) {
      const chapter = chapters[texts.length]
      if (chapter) texts.push(ebookArticleText([chapter]))
      else [whole, texts] = [texts.filter(Boolean).join(PARAGRAPH_GAP), []]
    }
    return whole
  }
  return { work, read: () => work(Infinity) ?? '' }
}

/** The book text, put together in idle moments once `start` is true: for a large book that takes a second. */
export function useBookText(chapters: readonly EbookChapter[] | undefined, start: boolean): BookText {
  const builder = useMemo(() => createBookTextBuilder(chapters ?? []), [chapters])
  const [ready, setReady] = useState<string | null>(null)

  useEffect(() => {
    let stopped = !start || !chapters
    void (async () => {
      let text: string | null = null
      while (text === null) {
        await waitForEbookIdle()
        if (stopped) return
        text = builder.work(SLICE_MS)
      }
      setReady(text)
    })()
    return () => {
      stopped = true
    }
  }, [builder, chapters, start])

  return { ready, read: builder.read }
}
