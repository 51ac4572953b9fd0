import { useEffect, useImperativeHandle, useRef } from 'react'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { ReaderTooltipProvider } from '#renderer/app/kit/tooltip.tsx'
import { readerBackgroundTone, readerPaperCssVariables } from '#renderer/app/theme/papers.ts'
import { ReaderChat } from '#renderer/reader/chat/reader-chat.tsx'
import type { ReaderAppViewProps } from '#renderer/reader/contract.ts'
import { HighlightNavigator } from '#renderer/reader/navigation/highlight-navigator.tsx'
import { ReaderTocPanel } from '#renderer/reader/navigation/toc-panel.tsx'
import type { SelectionMenuHandle } from '#renderer/reader/selection/selection-menu.tsx'
import { ReaderFloatingToolbar } from '#renderer/reader/toolbar/floating-toolbar.tsx'
import { ReaderToolbar } from '#renderer/reader/toolbar/reader-toolbar.tsx'
import { useReaderLabels } from '#renderer/reader/use-reader-labels.ts'
import { ReaderSurfaceView } from './reader-surface.tsx'
import { useFocusReturn } from './use-focus-return.ts'
import { useReaderLayout } from './use-reader-layout.ts'
import { useReaderShellInteractions } from './use-reader-shell-interactions.ts'
import './article.css'
import './palette.css'
import './reader-view.css'

/** The view of every source reader. It fills its parent. */
export function ReaderAppView({ ref, ...props }: ReaderAppViewProps) {
  const { actions, annotations, article, overlays, settings, toc, toolbar, viewportOverlay } = props
  const { backgroundColor, contentWidth, distillationColor, fontSize } = settings.readerSettings
  const labels = useReaderLabels()

  const mainRef = useRef<HTMLDivElement>(null)
  const viewportRef = useRef<HTMLElement>(null)
  const canvasRef = useRef<HTMLDivElement>(null)
  const articleRef = useRef<HTMLElement>(null)
  const railRef = useRef<HTMLElement>(null)
  const selectionMenuRef = useRef<SelectionMenuHandle>(null)
  useImperativeHandle(
    ref,
    () => ({
      getArticleElement: () => articleRef.current,
      getCanvasElement: () => canvasRef.current,
      getRailElement: () => railRef.current,
      getViewportElement: () => viewportRef.current,
      requestSelectionCopy: () => selectionMenuRef.current?.copy(),
    }),
    [],
  )

  const hasToc = toc.items.length > 0
  const tocOpen = hasToc && toc.open
  const measured = useReaderLayout({ canvasRef, contentWidth, mainRef, tocOpen })
  const layout = annotations.railLayoutOverride ?? measured.railLayout
  const tocFloats = tocOpen && (Boolean(toc.floats) || !measured.tocDocks)
  const onPointerDownCapture = useReaderShellInteractions(props, {
    canvasRef,
    hasRail: layout.mode !== 'stacked',
    selectionMenuRef,
    tocFloats,
  })

  useFocusReturn(canvasRef)
  // Keys scroll the text only while the focus is inside it, and whatever closes leaves the focus nowhere.
  const panelHasFocus = Boolean(
    props.selection.composer || props.selection.highlightChoice || toolbar.search?.open || overlays,
  )
  useEffect(() => {
    const focused = document.activeElement
    if (
      !panelHasFocus &&
      (focused === document.body || focused?.closest('[inert]') || !focused?.checkVisibility())
    ) {
      canvasRef.current?.focus({ preventScroll: true })
    }
  }, [panelHasFocus, tocOpen, annotations.activeId, annotations.annotationTotals.annotations])

  return (
    <ReaderTooltipProvider>
      <div
        className={classNames(
          'reader-app',
          `is-annotation-${layout.mode}`,
          `is-reader-background-${readerBackgroundTone(backgroundColor)}`,
          hasToc && 'has-toc',
          tocOpen && 'is-toc-open',
          tocFloats && 'is-toc-floating',
        )}
        style={{
          '--reader-font-size': `${fontSize}px`,
          '--reader-content-width': `${contentWidth}px`,
          '--reader-content-bg': backgroundColor,
          '--reader-distillation-line': distillationColor,
          '--reader-layout-article-width': layout.articleWidth ? `${layout.articleWidth}px` : undefined,
          ...readerPaperCssVariables(backgroundColor),
        }}
        onPointerDownCapture={onPointerDownCapture}
      >
        <ReaderToolbar extracted={article.extracted} toolbar={toolbar} onClose={actions.shell.onClose} />
        <ReaderFloatingToolbar
          controls={toolbar.controls}
          hasToc={hasToc}
          navigator={
            <HighlightNavigator
              actions={actions.annotation}
              activeId={annotations.activeId}
              annotations={annotations.filteredAnnotations}
              viewportRef={viewportRef}
            />
          }
          search={toolbar.search}
          tocOpen={tocOpen}
          onToggleToc={actions.toc.onToggleToc}
        />
        <div ref={mainRef} className="reader-main">
          {tocOpen && (
            <ReaderTocPanel
              toc={toc}
              totals={annotations.annotationTotals}
              onScrollToHeading={actions.toc.onScrollToHeading}
            />
          )}
          {tocFloats && (
            <button
              type="button"
              className="reader-responsive-scrim"
              aria-label={labels.closeSidebar}
              onClick={actions.shell.onCloseResponsivePanels}
              onWheel={actions.shell.onCloseResponsivePanels}
            />
          )}
          <ReaderSurfaceView
            {...props}
            articleRef={articleRef}
            canvasRef={canvasRef}
            layout={layout}
            railRef={railRef}
            selectionMenuRef={selectionMenuRef}
            viewportRef={viewportRef}
          />
        </div>
        {viewportOverlay}
        <ReaderChat {...props.chat} returnFocus={canvasRef} />
        {overlays}
      </div>
    </ReaderTooltipProvider>
  )
}
