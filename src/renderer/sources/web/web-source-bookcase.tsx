import { useMemo, useState, type MouseEvent } from 'react'
import { translationBlockIdOf, translationRetrySelector } from '#core/page/translation-markup.ts'
import { articleIdentityLine } from '#renderer/app/kit/article-text.ts'
import { OpenArticleButton } from '#renderer/app/kit/open-article-button.tsx'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import { useSourceReaderAppView } from '#renderer/reader/app/use-source-reader-app-view.ts'
import { sourceReaderAppInput, useSourceReaderApp } from '#renderer/reader/app/use-source-reader-app.ts'
import type { SourceReaderProps } from '#renderer/reader/bookcase-props.ts'
import { buildTocAnnotationStats } from '#renderer/reader/navigation/toc-stats.ts'
import { ReaderSettingsToolbarControls } from '#renderer/reader/toolbar/reader-settings-controls.tsx'
import { useReaderAnnotationLine } from '#renderer/reader/toolbar/use-reader-annotation-line.ts'
import { ReaderAppView } from '#renderer/reader/view/reader-app-view.tsx'
import { ArticleBody, sourceArticleBodyHtml } from './article-body.tsx'
import { followArticleLink, highlightsNear, openHighlights } from './article-clicks.ts'
import { readerElements } from './article-geometry.ts'
import { useHeadOnly } from './article-head.ts'
import { useWebAnnotationRailDiagnostics } from './diagnostics/rail-debug.ts'
import { useSelectionDebug } from './diagnostics/selection-debug.ts'
import { placedInSource, useReadingOrder } from './translation/use-reading-order.ts'
import { useWebBilingualTranslation } from './translation/use-web-bilingual-translation.ts'
import { useArticleOutline, useWebActiveTocIndex } from './use-article-outline.ts'
import { useDrawnAnnotations } from './use-drawn-annotations.ts'
import { useLayoutVersion } from './use-layout-version.ts'
import { useWebAnnotationFocus } from './use-web-annotation-focus.ts'
import { useWebNavigation } from './use-web-navigation.ts'
import { useWebPassages } from './use-web-passages.ts'
import { useWebReaderBoxes } from './use-web-reader-boxes.ts'
import { useWebReaderSelection } from './use-web-reader-selection.ts'
import { useWebReadingProgress } from './use-web-reading-progress.ts'
import './web-reader.css'

/** The reader for one scrolling page of HTML: a web article, a text or a Markdown file. */
export function WebSourceBookcase(props: SourceReaderProps) {
  const { article, userProfile } = props.content
  const { focusAnnotationId, onClose, selectedAnnotationId } = props.readerControl
  const annotationLine = useReaderAnnotationLine(userProfile)
  const app = useSourceReaderApp(sourceReaderAppInput(props))
  const { surface, workspace } = app
  const { annotationAgents: agents, annotationsRef } = app.session

  const html = sourceArticleBodyHtml(article)
  const baseUrl = article.canonicalUrl || article.url
  const [body, setBody] = useState<HTMLElement | null>(null)
  const outline = useArticleOutline(body, article.title)
  const order = useReadingOrder(body, app.session.annotations)
  const { annotations, placeOf } = order
  const { keepPlaceThrough, openAt, readingProgress } = useWebReadingProgress(
    surface,
    article,
    props.articleActions.saveArticleReadingProgress,
  )
  const headOnly = useHeadOnly(html, openAt === 0 && !focusAnnotationId)
  const { layoutVersion, onTextMoved } = useLayoutVersion(surface, body)
  const { settings } = props.presentation
  const translation = useWebBilingualTranslation(app, {
    body,
    headOnly,
    keepPlaceThrough,
    onTextMoved,
    settings,
  })
  const debug = useSelectionDebug(app, translation.debugContext)
  const measured = { layoutVersion, outline, userProfile }
  const drawn = useDrawnAnnotations(order, focusAnnotationId ? null : openAt * outline.text.length, headOnly)
  const boxes = useWebReaderBoxes({
    ...measured,
    agents,
    annotations: drawn,
    articleId: article.id,
    placeOf,
    surface,
  })
  useWebAnnotationRailDiagnostics(surface, { articleId: article.id, boxes, selectedAnnotationId })
  const selection = useWebReaderSelection(app, { ...measured, article, log: debug.log, translation })
  const { navigation, revealSearchMatch, scrollToAnnotation } = useWebNavigation(app, {
    ...measured,
    annotations,
    boxes,
  })
  const passages = useWebPassages(app, {
    outline,
    ready: body !== null && !headOnly && translation.settled,
    revealSpan: revealSearchMatch,
  })
  const activeIndex = useWebActiveTocIndex(surface, outline.tocItems, layoutVersion)
  const annotationStats = useMemo(
    () => buildTocAnnotationStats(outline.tocItems, placedInSource(order), userProfile, agents),
    [agents, order, outline, userProfile],
  )
  useWebAnnotationFocus({
    annotationsRef,
    articleId: article.id,
    focusAnnotationId: translation.settled ? focusAnnotationId : null,
    onFocusedAnnotation: props.annotationActions.onFocusedAnnotation,
    scrollToAnnotation,
  })

  const onBodyClick = useStableCallback((event: MouseEvent) => {
    const elements = readerElements(surface)
    const href = event.target instanceof Element && event.target.closest('[href]')?.getAttribute('href')
    if (typeof href === 'string') event.preventDefault()
    const retried =
      event.target instanceof Element && translationBlockIdOf(event.target.closest(translationRetrySelector))
    if (retried && event.button === 0) return translation.retryBlock(retried)
    if (!elements || event.button > 1 || selection.endsSelection(event)) return
    const ids = event.button === 0 && event.detail > 0 ? highlightsNear(elements.canvas, boxes, event) : []
    if (ids.length > 0) openHighlights(app, event, ids)
    else if (typeof href === 'string') followArticleLink(elements, article, href)
  })
  const content = useMemo(
    () => (
      <ArticleBody
        baseUrl={baseUrl}
        busy={translation.isSelectionDisabled}
        divisible={article.sourceType === 'text'}
        headOnly={headOnly}
        html={html}
        onShown={setBody}
        onClick={onBodyClick}
        onAuxClick={onBodyClick}
      />
    ),
    [article.sourceType, baseUrl, headOnly, html, onBodyClick, translation.isSelectionDisabled],
  )

  const { viewProps } = useSourceReaderAppView({
    app,
    adapter: {
      ...passages,
      lifecycle: debug.lifecycle,
      navigation,
      onHighlightClick(annotationId, event, ids) {
        if (!selection.endsSelection(event)) openHighlights(app, event, ids.length > 0 ? ids : [annotationId])
      },
      search: { text: outline.text, revealSearchMatch },
      selection: selection.actions,
    },
    annotations: {
      activeId: selectedAnnotationId,
      annotations: drawn,
      filteredAnnotations: annotations,
      numberedAnnotations: annotations,
      boxes,
      distillationAnimation: props.presentation.distillationAnimation,
      newAnnotationIds: app.newAnnotationIds,
      showEmptyNotes: annotations.length === 0,
      temporaryBoxes: workspace.selection.temporaryBoxes,
    },
    article: {
      id: article.id,
      content,
      extracted: {
        title: article.title,
        byline: articleIdentityLine(article),
        excerpt: app.statusMessage,
        content: '',
      },
    },
    shell: { onClose },
    toc: { items: outline.tocItems, activeIndex, annotationStats },
    toolbar: {
      articleAction: <OpenArticleButton article={article} iconOnly />,
      controls: (
        <>
          {translation.control}
          <ReaderSettingsToolbarControls
            settings={workspace.readerSettings}
            onChange={workspace.updateReaderSettings}
            annotationLine={annotationLine}
          />
        </>
      ),
      headerMeta: { title: article.title, byline: article.byline },
      readingProgress,
    },
    userProfile,
  })

  return (
    <section className="source-bookcase source-reader-shell">
      <ReaderAppView {...viewProps} ref={surface.handleRef} viewportOverlay={props.viewportOverlay} />
    </section>
  )
}
