import type { BookSource } from '#core/ebook/book-source.ts'
import { SVG } from '#core/ebook/media-types.ts'
import { rendererPerformanceElapsedMs } from '#renderer/app/kit/timing.ts'
import { adaptBookCss } from './book-css.ts'
import { isFixed } from './book-positions.ts'
import { createFixedLayout, type PageSide } from './fixed-layout.ts'
import { createFlowingLayout, type FlowingOptions } from './flowing-layout.ts'
import { prepareSection } from './prepare-section.ts'
import { createLoader, type LoadTiming } from './resource-loader.ts'
import { loadSectionFrame, type SectionLayout } from './section-frame.ts'
import { waitForEbookFonts } from './waits.ts'

export interface LoadedSection extends SectionLayout {
  fixed: boolean
  timing: Record<string, number>
  unload(): void
}

export type LoadSection = (index: number, side: PageSide) => Promise<LoadedSection>

/** Loads a book's sections into hidden frames of `parent` and lays them out, until the signal ends it. */
export function createSectionLoader(
  book: BookSource,
  parent: HTMLElement,
  options: FlowingOptions & { signal: AbortSignal },
): LoadSection {
  const { signal } = options
  // A style sheet may serve both kinds of page, and fixed ones need it as it was written.
  const loaders = [false, true].map((fixed) =>
    createLoader(book, {
      css: (text) => (fixed ? text : adaptBookCss(text)),
      markup: (markup, { mediaType }) =>
        mediaType === SVG ? markup : prepareSection(markup, { language: book.metadata.language, fixed }),
    }),
  )
  signal.addEventListener('abort', () => loaders.forEach((loader) => loader.destroy()))

  return async (index, side) => {
    const startedAt = performance.now()
    const section = book.sections[index]
    const fixed = section !== undefined && isFixed(section)
    const loader = loaders[Number(fixed)]
    if (!section || !loader) throw new RangeError(`The book has no section ${index}`)

    const item = { href: section.id, mediaType: section.mediaType }
    const timing: LoadTiming = {}
    const url = await loader.loadItem(item, timing)
    const loaded = { index, ...(await loadSectionFrame(parent, url ?? '', signal)) }
    loaded.frame.title = loaded.document.title || (book.metadata.title ?? '')

    const layoutStartedAt = performance.now()
    const layout = fixed
      ? createFixedLayout(loaded, side, options.geometry)
      : createFlowingLayout(loaded, options)
    layout.arrange()
    await waitForEbookFonts(loaded.document)
    signal.throwIfAborted()
    return {
      ...layout,
      fixed,
      timing: {
        ...timing,
        layoutMs: rendererPerformanceElapsedMs(layoutStartedAt),
        totalMs: rendererPerformanceElapsedMs(startedAt),
      },
      unload() {
        loaded.frame.remove()
        loader.unloadItem(item)
      },
    }
  }
}
