import { useEffect, useEffectEvent, type PointerEvent, type RefObject } from 'react'
import { annotationIdsAtHighlightPoint } from '#core/page/highlight-boxes.ts'
import { selectionActionShortcut } from '#renderer/app/kit/shortcuts.ts'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'
import { composerDraft } from '#renderer/reader/composer/composer-draft.ts'
import type { ElementRef, ReaderAppViewProps } from '#renderer/reader/contract.ts'
import type { SelectionMenuHandle } from '#renderer/reader/selection/selection-menu.tsx'
import { isChatKey, isReaderKey } from './reader-keys.ts'

const HIGHLIGHT_POINTER_PRESERVE_PADDING = 8
const TEXT_FIELDS = 'input, textarea, select, [contenteditable=""], [contenteditable="true"]'
const CLOSE_THEMSELVES = '.ui-popup, [aria-expanded="true"][aria-haspopup]'
const KEEPS_SELECTION = '.reader-selection-menu, .reader-selection-handle'
const KEEPS_CHOICE = '.reader-highlight-choice-menu, .reader-highlight'
const KEEPS_ACTIVE_ANNOTATION = `${TEXT_FIELDS}, ${KEEPS_SELECTION}, ${KEEPS_CHOICE}, button, a, [role="button"],
  [role="link"], .reader-floating-toolbar, .reader-toolbar, .reader-toc, .reader-note, .reader-composer, .reader-chat-panel`

/** The reader's keys, and what a press elsewhere closes. Gives the root's handler for presses. */
export function useReaderShellInteractions(
  { actions, annotations, article, chat, selection, settings }: Omit<ReaderAppViewProps, 'ref'>,
  view: {
    canvasRef: ElementRef
    hasRail: boolean
    selectionMenuRef: RefObject<SelectionMenuHandle | null>
    tocFloats: boolean
  },
) {
  const { composer, highlightChoice, selectionAction } = selection
  const { activeId, boxes, filteredAnnotations } = annotations

  function clearActiveAnnotation() {
    actions.selection.onCloseHighlightChoice()
    actions.annotation.onClearActiveAnnotation()
  }

  const clearHiddenAnnotation = useEffectEvent(clearActiveAnnotation)
  const activeIsHidden = activeId !== null && !filteredAnnotations.some(({ id }) => id === activeId)
  useEffect(() => {
    if (activeIsHidden) clearHiddenAnnotation()
  }, [activeIsHidden, activeId])

  /** Escape closes one thing at a time, the latest opened first. */
  function dismissal({ target }: KeyboardEvent) {
    if (selectionAction) return actions.selection.onClearSelection
    if (highlightChoice) return actions.selection.onCloseHighlightChoice
    if (view.tocFloats) return actions.shell.onCloseResponsivePanels
    if (composer)
      return target instanceof Element && target.closest(CLOSE_THEMSELVES)
        ? null
        : actions.selection.onCancelComposer
    // Without a rail the active note covers a corner of the text.
    return activeId && !view.hasRail ? clearActiveAnnotation : null
  }

  function selectionCommand(event: KeyboardEvent) {
    const inField = event.target instanceof Element && event.target.closest(TEXT_FIELDS)
    if (composer || inField) return null
    if (!selectionAction) return isChatKey(event) ? () => chat.presence.toggle('keyboard') : null
    const command = selectionActionShortcut(event, settings.selectionActionShortcuts)
    if (command === 'copy') return () => view.selectionMenuRef.current?.copy()
    if (command === 'ask') return () => actions.selection.onAskSelection(selectionAction, 'keyboard')
    return command && (() => actions.selection.onOpenComposer(selectionAction))
  }

  useEventListener(window, 'keydown', (event) => {
    if (!isReaderKey(event)) return
    const run = event.key === 'Escape' ? dismissal(event) : selectionCommand(event)
    if (!run) return
    event.preventDefault()
    event.stopImmediatePropagation()
    run()
  })

  function isNearHighlight({ clientX, clientY }: PointerEvent) {
    const canvas = view.canvasRef.current?.getBoundingClientRect()
    if (!canvas) return false
    const point = { x: clientX - canvas.left, y: clientY - canvas.top }
    return annotationIdsAtHighlightPoint(boxes, point, HIGHLIGHT_POINTER_PRESERVE_PADDING).length > 0
  }

  return function handlePointerDown(event: PointerEvent<HTMLElement>) {
    const { currentTarget: root, target } = event
    if (!(target instanceof Element) || isOnScrollBar(target, event)) return
    if (composer && !composerDraft(article.id) && !target.closest('.reader-composer'))
      actions.selection.onCancelComposer()
    if (highlightChoice && !target.closest(KEEPS_CHOICE)) actions.selection.onCloseHighlightChoice()
    if (selectionAction && !target.closest(KEEPS_SELECTION)) actions.selection.onClearSelection()
    // The reader's menus and dialogs stand outside its root.
    if (
      activeId &&
      root.contains(target) &&
      !target.closest(KEEPS_ACTIVE_ANNOTATION) &&
      !isNearHighlight(event)
    ) {
      clearActiveAnnotation()
    }
  }
}

/** Scrolling closes nothing. */
function isOnScrollBar(target: Element, { nativeEvent }: PointerEvent): boolean {
  return target.matches('.reader-surface') && nativeEvent.offsetX >= target.clientWidth
}
