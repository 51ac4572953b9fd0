import { useMemo, useState } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import { ArticleBook } from '#renderer/common/covers/article-book.tsx'
import { articleDisplayTitle } from '#renderer/common/item-display.ts'
import { readingProgressRatio } from '#renderer/common/reading-progress.ts'
import { useSourceReaderAppView } from '#renderer/reader/app/use-source-reader-app-view.ts'
import { sourceReaderAppInput, useSourceReaderApp } from '#renderer/reader/app/use-source-reader-app.ts'
import type { SourceReaderProps } from '#renderer/reader/bookcase-props.ts'
import { buildTocAnnotationStats } from '#renderer/reader/navigation/toc-stats.ts'
import { ReaderSettingsToolbarControls } from '#renderer/reader/toolbar/reader-settings-controls.tsx'
import { useReaderAnnotationLine } from '#renderer/reader/toolbar/use-reader-annotation-line.ts'
import { ReaderAppView } from '#renderer/reader/view/reader-app-view.tsx'
import type { ArticleRelinkResult } from '#shared/sources/import-types.ts'
import { useBookText } from './anchoring/use-book-text.ts'
import { ebookPageSetup } from './driver/page-setup.ts'
import { useEbookView } from './driver/use-ebook-view.ts'
import { EbookStatus } from './ebook-status.tsx'
import { useEbookAnnotationNavigation } from './highlights/use-ebook-annotation-navigation.ts'
import { useAnchorLocator, useEbookReaderBoxes } from './highlights/use-ebook-reader-boxes.ts'
import { useEbookInput } from './input/use-ebook-input.ts'
import { useEbookSelection } from './input/use-ebook-selection.ts'
import { EbookPageControls } from './page-controls.tsx'
import { EbookPageStage } from './page-stage.tsx'
import { useEbookPageLabel } from './pagination/use-ebook-page-label.ts'
import { ebookQuestionContext } from './question-context.ts'
import { useEbookBilingualTranslation } from './translation/use-ebook-bilingual-translation.ts'
import { useEbookSpreadLayout } from './use-ebook-spread-layout.ts'
import { useOpenedBook } from './use-opened-book.ts'
import { useStoredBook } from './use-stored-book.ts'
import './ebook-reader.css'

/** The reader for EPUB, MOBI and AZW3 books, which shows them page by page. */
export function EbookBookcase(props: SourceReaderProps) {
  const { article, userProfile } = props.content
  const { distillationAnimation, readerTheme } = props.presentation
  const { onClose, selectedAnnotationId: activeId } = props.readerControl
  const articleId = article.id
  const annotationLine = useReaderAnnotationLine(userProfile)
  const app = useSourceReaderApp(sourceReaderAppInput(props))
  const { annotationAgents, annotations } = app.session
  const { readerSettings, selection: kitSelection } = app.workspace

  const [host, setHost] = useState<HTMLDivElement | null>(null)
  const [measureHost, setMeasureHost] = useState<HTMLDivElement | null>(null)
  const { canvasWidth, columns, railLayout } = useEbookSpreadLayout(
    articleId,
    app.surface.viewportRef,
    readerSettings.contentWidth,
  )
  const setup = useMemo(
    () => ebookPageSetup(readerSettings, readerTheme, columns),
    [columns, readerSettings, readerTheme],
  )
  const { page, reload, state, tracer, turn } = useEbookView({
    article,
    host,
    setup,
    onBeforePageTurn() {
      kitSelection.clearAnnotationUiState()
      // Many notes make the desk scroll.
      app.surface.viewportRef.current?.scrollTo(0, 0)
    },
    onSaveArticleReadingProgress: props.articleActions.saveArticleReadingProgress,
  })
  const label = useEbookPageLabel({ articleId, fontSize: readerSettings.fontSize, measureHost, page, setup })
  const progress = page?.progress ?? readingProgressRatio(article.readingProgress)

  const stored = useStoredBook(article, state.status !== 'loading')
  const openSettled = state.status !== 'loading' && stored !== null
  const { activeTocIndex, pageStart, pageText, tocItems } = useOpenedBook(stored, page)
  const bookText = useBookText(stored?.chapters, openSettled)
  const translationControl = useEbookBilingualTranslation({
    article,
    page,
    pageText,
    settings: props.presentation.settings,
  })
  const locate = useAnchorLocator(app, page, pageText)
  const boxes = useEbookReaderBoxes(app, { articleId, locate, page, tracer, userProfile })
  const text = { bookText, index: stored?.index, locate, pageText }
  const { handles, select } = useEbookSelection(app, { ...text, article, userProfile })
  const openHighlights = useEbookInput(app, { activeId, boxes, page, select, turn })
  const ways = useEbookAnnotationNavigation(app, props, { ...text, boxes, openSettled, pageStart })
  const annotationStats = useMemo(
    () => buildTocAnnotationStats(tocItems, annotations, userProfile, annotationAgents),
    [annotationAgents, annotations, tocItems, userProfile],
  )

  const pageAnnotations = useMemo(() => {
    const onPage = new Set(boxes.map(({ annotationId }) => annotationId))
    return annotations.filter(({ id }) => onPage.has(id))
  }, [annotations, boxes])

  const onRelinked = useStableCallback(({ patch }: ArticleRelinkResult) => {
    if (patch?.article.ebook && article.ebook) {
      const ebook = { ...article.ebook, metadata: patch.article.ebook.metadata }
      props.annotationActions.onArticleChange({ ...article, ebook, updatedAt: patch.article.updatedAt })
    }
    reload()
  })
  const pending = state.status === 'ready' ? null : state
  const content = useMemo(
    () => (
      <EbookPageStage
        status={pending?.status ?? 'ready'}
        viewHostRef={setHost}
        measureHostRef={setMeasureHost}
      >
        {pending && <EbookStatus articleId={articleId} state={pending} onRelinked={onRelinked} />}
      </EbookPageStage>
    ),
    [articleId, onRelinked, pending],
  )

  const { updateReaderSettings } = app.workspace
  const settingsControls = useMemo(
    () => (
      <ReaderSettingsToolbarControls
        settings={readerSettings}
        onChange={updateReaderSettings}
        annotationLine={annotationLine}
      />
    ),
    [annotationLine, readerSettings, updateReaderSettings],
  )

  const cover = useMemo(() => <ArticleBook article={article} />, [article])
  const title = articleDisplayTitle(article)
  const byline = article.byline || article.ebook?.metadata.fileName
  const { viewProps } = useSourceReaderAppView({
    app,
    adapter: {
      navigation: {
        ...ways.navigation,
        onScrollToHeading({ index }) {
          app.closeToc()
          void page?.view.goToTarget(tocItems[index]?.href ?? '')
        },
      },
      onHighlightClick: (annotationId, event, ids) =>
        openHighlights(event, ids.length > 0 ? ids : [annotationId]),
      questionContext: (anchor) => ebookQuestionContext(anchor, { ...text, title }),
      onRevealReaderChatContext: ({ anchor }) => void ways.goTo(anchor),
      passages: { ready: openSettled, reveal: ways.revealPassage },
      search: {
        text: bookText.ready ?? '',
        externalPreparing: bookText.ready === null,
        revealSearchMatch: ways.revealSearchMatch,
      },
      selection: handles,
    },
    annotations: {
      activeId,
      annotations: pageAnnotations,
      cardsFollow: true,
      numberedAnnotations: annotations,
      filteredAnnotations: annotations,
      showEmptyNotes: annotations.length === 0,
      boxes,
      distillationAnimation,
      newAnnotationIds: app.newAnnotationIds,
      railLayoutOverride: railLayout,
      temporaryBoxes: kitSelection.temporaryBoxes,
    },
    article: {
      id: articleId,
      content,
      extracted: { title, byline, excerpt: app.statusMessage, content: '' },
    },
    shell: { onClose },
    // Making room for the contents would fold a spread to one page and back.
    toc: { items: tocItems, activeIndex: activeTocIndex, annotationStats, floats: columns === 2 },
    toolbar: {
      articleLeadingVisual: cover,
      controls: (
        <>
          <EbookPageControls label={label} onTurn={turn} page={page} progress={progress} />
          <span className="reader-floating-divider" />
          {translationControl}
          {settingsControls}
        </>
      ),
      headerMeta: { title, byline, hasCover: true },
      readingProgress: progress,
    },
    userProfile,
  })
  const isMatchShown = Boolean(viewProps.annotations.searchBoxes?.length)

  return (
    <section
      className={classNames(
        'source-bookcase source-reader-shell ebook-reader-shell',
        columns === 2 && 'is-spread',
      )}
      style={{ '--ebook-canvas-width': `${canvasWidth}px` }}
      data-flow={page?.view.element.dataset.flow}
    >
      <ReaderAppView
        {...viewProps}
        annotations={
          isMatchShown ? { ...viewProps.annotations, searchBoxes: ways.searchBoxes } : viewProps.annotations
        }
        ref={app.surface.handleRef}
        viewportOverlay={props.viewportOverlay}
      />
    </section>
  )
}
