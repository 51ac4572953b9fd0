import type { ComponentType } from 'react'
import { ErrorBoundary } from '#renderer/app/kit/error-boundary.tsx'
import { recordRendererPerformanceTiming, rendererPerformanceElapsedMs } from '#renderer/app/kit/timing.ts'
import { scheduleIdlePreload } from '#renderer/app/state/modules/idle-queue.ts'
import { createLazyModule, type LazyModule } from '#renderer/app/state/modules/lazy-module.ts'
import { useLazyModule } from '#renderer/app/state/modules/use-lazy-module.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { SourceBookcaseProps, SourceReaderProps } from '#renderer/reader/bookcase-props.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { loadReadingFonts } from './web/reading-fonts.ts'
import './source-bookcase.css'

type ReaderModule = LazyModule<{ Reader: ComponentType<SourceReaderProps> }>

const webReader: ReaderModule = createLazyModule(async () => {
  const [{ WebSourceBookcase }] = await Promise.all([
    import('./web/web-source-bookcase.tsx'),
    loadReadingFonts(),
  ])
  return { Reader: WebSourceBookcase }
})

const pdfReader: ReaderModule = createLazyModule(async () => {
  const startedAt = performance.now()
  const { PdfBookcase } = await import('./pdf/pdf-bookcase.tsx')
  recordRendererPerformanceTiming('pdf.reader_chunk_ready', {
    durationMs: rendererPerformanceElapsedMs(startedAt),
  })
  return { Reader: PdfBookcase }
})

const ebookReader: ReaderModule = createLazyModule(async () => ({
  Reader: (await import('./ebook/ebook-bookcase.tsx')).EbookBookcase,
}))

/** First the reader of most items with the fonts of all, then that of books when the window is idle again. */
export async function preloadReaders(): Promise<void> {
  await webReader.load()
  scheduleIdlePreload(() => void Promise.allSettled([ebookReader.load()]))
}

function readerFor(article: Article): ReaderModule {
  if (article.sourceType === 'ebook' && article.ebook) return ebookReader
  if (article.sourceType === 'pdf' && article.pdf) return pdfReader
  return webReader
}

/** Shows the source of a library item in the reader for its kind, built anew for each item. */
export function SourceBookcase(props: SourceBookcaseProps) {
  const { t } = useTexts()
  const { article } = props.content
  if (!article) return <section className="source-bookcase is-empty">{t('source.empty')}</section>
  return (
    <ErrorBoundary key={article.id}>
      <LoadedReader {...props} content={{ ...props.content, article }} />
    </ErrorBoundary>
  )
}

function LoadedReader(props: SourceReaderProps) {
  const module = useLazyModule(readerFor(props.content.article))
  return module && <module.Reader {...props} />
}
