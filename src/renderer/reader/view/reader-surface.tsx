import { memo, useMemo, type Ref } from 'react'
import { AnimatedComposer } from '#renderer/reader/composer/composer.tsx'
import type { AnnotationRailLayout, ReaderAppViewProps } from '#renderer/reader/contract.ts'
import { annotationOrdinalsById } from '#renderer/reader/highlights/footnote-groups.ts'
import { ReaderFootnotes } from '#renderer/reader/highlights/footnotes.tsx'
import { PassingMarks, SavedHighlights } from '#renderer/reader/highlights/highlight-layer.tsx'
import { AnnotationRail } from '#renderer/reader/rail/annotation-rail.tsx'
import { useFollowingCards } from '#renderer/reader/rail/use-following-cards.ts'
import { HighlightChoiceMenu } from '#renderer/reader/selection/highlight-choice-menu.tsx'
import { SelectionHandles } from '#renderer/reader/selection/selection-handles.tsx'
import { SelectionMenu, type SelectionMenuHandle } from '#renderer/reader/selection/selection-menu.tsx'
import { useCardActions } from '#renderer/reader/cards/card-actions.ts'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'

interface ReaderSurfaceProps extends Omit<ReaderAppViewProps, 'ref'> {
  articleRef: Ref<HTMLElement>
  canvasRef: Ref<HTMLDivElement>
  layout: AnnotationRailLayout
  railRef: Ref<HTMLElement>
  selectionMenuRef: Ref<SelectionMenuHandle>
  viewportRef: Ref<HTMLElement>
}

/** The scrolling part of the view: the text and everything that is placed on it. */
export function ReaderSurfaceView({
  actions,
  agents,
  annotations: input,
  article,
  articleRef,
  canvasRef,
  layout,
  railRef,
  selection: { composer, highlightChoice, selectionAction },
  selectionMenuRef,
  settings,
  userProfile,
  viewportRef,
}: ReaderSurfaceProps) {
  const { activeId, annotations, boxes, filteredAnnotations, temporaryBoxes } = input
  const numbered = input.numberedAnnotations ?? annotations
  const ordinals = useMemo(() => annotationOrdinalsById(numbered), [numbered])
  const visibleIds = useMemo(() => new Set(filteredAnnotations.map(({ id }) => id)), [filteredAnnotations])
  const marked = useMemo(() => annotations.filter(({ id }) => visibleIds.has(id)), [annotations, visibleIds])
  const cards = useFollowingCards(input)
  const authors = useMemo(
    () => [...agents.agents, ...agents.personaAgents],
    [agents.agents, agents.personaAgents],
  )
  const cardActions = useCardActions(actions.annotation)
  const onHighlightClick = useStableCallback(actions.annotation.onHighlightClick)
  const onFocusAnnotation = useStableCallback((annotationId: string) => {
    // By keyboard the card is otherwise as many stops away as there are numbers in the text.
    if (document.activeElement?.matches('button:focus-visible')) requestAnimationFrame(focusActiveCard)
    actions.annotation.onFocusAnnotation(annotationId)
  })
  const onLayoutChange = useStableCallback(() => actions.annotation.onAnnotationLayoutChange?.())

  const shownAction = composer ? null : selectionAction
  const choices = (highlightChoice?.annotationIds ?? []).flatMap(
    (id) => filteredAnnotations.find((annotation) => annotation.id === id) ?? [],
  )

  return (
    <div className="reader-surface-frame">
      <section
        ref={viewportRef}
        className="reader-surface"
        onMouseUp={(event) => {
          // React also hands on the events of menus and dialogs that cards open elsewhere in the page.
          if (event.target instanceof Node && event.currentTarget.contains(event.target)) {
            actions.selection.onMouseUp?.(event)
          }
        }}
      >
        <div
          ref={canvasRef}
          className="reader-canvas"
          tabIndex={-1}
          data-cards-left={cards.left || undefined}
        >
          <article ref={articleRef} className="reader-article">
            {article.content ?? <ExtractedBody html={article.extracted.content} />}
          </article>
          <div className="reader-highlight-layer">
            <SavedHighlights
              activeId={activeId}
              annotations={annotations}
              boxes={boxes}
              newIds={input.newAnnotationIds}
              ordinals={ordinals}
              visibleIds={visibleIds}
              onClick={onHighlightClick}
            />
            <PassingMarks kind="selection" boxes={temporaryBoxes} />
            <PassingMarks
              key={input.passageFlashBoxes?.[0]?.id}
              kind="passage-flash"
              boxes={input.passageFlashBoxes}
            />
            <PassingMarks kind="search" boxes={input.searchBoxes} />
            {shownAction && shownAction.adjustable !== false && (
              <SelectionHandles
                actions={actions.selection}
                boxes={temporaryBoxes}
                draggingHandle={shownAction.draggingHandle}
                rightToLeft={shownAction.rightToLeft}
                vertical={shownAction.vertical}
              />
            )}
          </div>
          <ReaderFootnotes
            activeId={activeId}
            annotations={marked}
            boxes={boxes}
            ordinals={ordinals}
            onSelect={onFocusAnnotation}
          />
          <AnnotationRail
            ref={railRef}
            actions={cardActions}
            activeId={activeId}
            agents={authors}
            annotations={cards.annotations}
            boxes={cards.boxes}
            distillationAnimation={input.distillationAnimation}
            distillationColor={settings.readerSettings.distillationColor}
            layout={layout}
            ordinals={ordinals}
            pendingAgents={agents.pendingAnnotationAgents}
            showEmptyNotes={input.showEmptyNotes ?? annotations.length === 0}
            userProfile={userProfile}
            visibleIds={visibleIds}
            onLayoutChange={onLayoutChange}
          />
          {shownAction && (
            <SelectionMenu
              ref={selectionMenuRef}
              action={shownAction}
              actions={actions.selection}
              shortcuts={settings.selectionActionShortcuts}
            />
          )}
          {highlightChoice && choices.length > 1 && (
            <HighlightChoiceMenu
              agents={authors}
              annotations={choices}
              choice={highlightChoice}
              ordinals={ordinals}
              userProfile={userProfile}
              onCancel={actions.selection.onCloseHighlightChoice}
              onSelect={onFocusAnnotation}
            />
          )}
          <AnimatedComposer
            articleId={article.id}
            boxes={temporaryBoxes}
            composer={composer}
            messageSendShortcut={settings.messageSendShortcut}
            onCancel={actions.selection.onCancelComposer}
            onSave={actions.annotation.onCreateAnnotation}
          />
        </div>
      </section>
    </div>
  )
}

function focusActiveCard() {
  document.querySelector<HTMLElement>('.reader-note.is-active .reader-note-menu-button')?.focus()
}

const ExtractedBody = memo(function ExtractedBody({ html }: { html: string }) {
  return <div className="reader-article-body" dangerouslySetInnerHTML={{ __html: html }} />
})
