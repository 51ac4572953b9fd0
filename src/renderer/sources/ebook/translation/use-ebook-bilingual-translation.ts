import { useEffect, useLayoutEffect, useMemo } from 'react'
import { translationBlockIdOf, translationRetrySelector } from '#core/page/translation-markup.ts'
import { useSourceBilingualTranslation } from '#renderer/reader/translation/use-source-bilingual-translation.tsx'
import type { ShownPage } from '#renderer/sources/ebook/driver/view-driver.ts'
import type { PageText } from '#renderer/sources/ebook/highlights/page-text.ts'
import { closestTo } from '#renderer/sources/ebook/view/closest-to.ts'
import type { AppSettings } from '#shared/settings-types.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { createChapterWriter } from './chapter-writer.ts'

export interface EbookTranslationInput {
  article: Article
  page: ShownPage | null
  pageText: PageText | null
  settings: AppSettings | undefined
}

/** Translates the chapter in view. Gives the toolbar's control; none where nothing can be translated. */
export function useEbookBilingualTranslation({ article, page, pageText, settings }: EbookTranslationInput) {
  const view = page?.view
  const [laidOut] = view?.paginator.laidOutSections() ?? []
  // A fixed page has no room for more text.
  const section = article.ebook?.metadata.format === 'epub' && !laidOut?.fixed ? laidOut : undefined
  const sourceId = section && pageText?.chapters.chapterOf(section.index)?.id
  const writer = useMemo(() => view && section && createChapterWriter(view, section), [section, view])

  const { control, inProgress, loaded, look, retryBlock, shown } = useSourceBilingualTranslation({
    articleId: article.id,
    contentKind: 'chapter',
    settings,
    surface:
      sourceId && writer
        ? {
            sourceId,
            extractBlocks: writer.drawnBlocks,
            scrollToBlock: (blockId) => void writer.showBlock(blockId),
          }
        : null,
  })

  useLayoutEffect(() => {
    // The page is chosen again when its fonts have come, and this then runs anew.
    if (!section || !writer || view?.paginator.isProvisional()) return undefined
    return runWhenEbookSelectionSettles(section.document, () =>
      writer.show(shown, look, { inProgress, loaded }),
    )
  }, [inProgress, loaded, look, page, section, shown, view, writer])

  useEffect(() => {
    function retry(click: Event) {
      const blockId = translationBlockIdOf(closestTo(click.target, translationRetrySelector))
      if (!blockId) return
      click.preventDefault()
      click.stopPropagation()
      retryBlock(blockId)
    }
    section?.document.addEventListener('click', retry, { capture: true })
    return () => section?.document.removeEventListener('click', retry, { capture: true })
  }, [retryBlock, section])

  return control
}

/** Nothing may move under a drag. Gives the function that calls the change off. */
function runWhenEbookSelectionSettles(page: Document, change: () => void): () => void {
  const stop = () => page.removeEventListener('selectionchange', attempt)
  function attempt() {
    if (page.getSelection()?.isCollapsed === false) return
    stop()
    change()
  }
  page.addEventListener('selectionchange', attempt)
  attempt()
  return stop
}
