import { useLayoutEffect, useState } from 'react'
import type { SourceReaderSurface } from '#renderer/reader/app/use-source-reader-surface.ts'
import { readerElements } from './article-geometry.ts'

/** A number that grows whenever the article's text may have moved on the canvas. */
export function useLayoutVersion(surface: SourceReaderSurface, body: HTMLElement | null): number {
  const [version, setVersion] = useState(0)
  useLayoutEffect(() => {
    const elements = readerElements(surface)
    if (!elements || !body) return undefined
    const { article, canvas } = elements
    const moved = () => setVersion((current) => current + 1)

    const signature = () =>
      [body.offsetWidth, body.offsetHeight, article.offsetLeft, canvas.offsetWidth].join()
    let lastSignature = signature()
    const sizes = new ResizeObserver(() => {
      if (signature() !== lastSignature) moved()
      lastSignature = signature()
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
  }, [body, surface])
  return version
}
