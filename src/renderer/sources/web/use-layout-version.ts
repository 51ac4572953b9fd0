import { useLayoutEffect, useState } from 'react'
import type { SourceReaderSurface } from '#renderer/reader/app/use-source-reader-surface.ts'
import { readerElements } from './article-geometry.ts'

/** A number that grows whenever the article's text may have moved on the canvas. */
export function useLayoutVersion(surface: SourceReaderSurface): number {
  const [version, setVersion] = useState(0)
  useLayoutEffect(() => {
    const elements = readerElements(surface)
    if (!elements) return undefined
    const { article, canvas } = elements
    const moved = () => setVersion((current) => current + 1)

    let lastSignature: string | undefined
    const sizes = new ResizeObserver(() => {
      const signature = [
        article.offsetLeft,
        article.offsetWidth,
        article.offsetHeight,
        canvas.offsetWidth,
      ].join()
      if (signature !== lastSignature) moved()
      lastSignature = signature
    })
    sizes.observe(article)
    sizes.observe(canvas)
    // A late font, or a table scrolled sideways, moves text without changing any size.
    document.fonts.addEventListener('loadingdone', moved)
    article.addEventListener('scroll', moved, { capture: true, passive: true })
    return () => {
      sizes.disconnect()
      document.fonts.removeEventListener('loadingdone', moved)
      article.removeEventListener('scroll', moved, { capture: true })
    }
  }, [surface])
  return version
}
