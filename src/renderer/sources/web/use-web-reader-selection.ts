import { useEffect, useEffectEvent, useRef } from 'react'
import { createEpubTextAnchor } from '#core/epub/anchors.ts'
import { selectionActionPosition } from '#core/page/selection.ts'
import type { SourceReaderApp } from '#renderer/reader/app/use-source-reader-app.ts'
import type { SelectionHandle, SelectionHandlePoint } from '#renderer/reader/contract.ts'
import {
  isAdjustableSelectionOffsetRange,
  selectionAdjustmentAdjustedOffsets,
  selectionAdjustmentDraggingHandle,
  type SelectionAdjustment,
} from '#renderer/reader/selection/selection-adjustment.ts'
import type { Article } from '#shared/sources/article-types.ts'
import { createTextAnchor, type TextSpan } from '#shared/text-anchor.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import { createRangeMeasure, readerElements, textOffsetAtPoint } from './article-geometry.ts'
import { runsRightToLeft } from './article-language.ts'
import type { ArticleOutline } from './use-article-outline.ts'
import { useKeyboardSelection } from './use-keyboard-selection.ts'
import { usePointerSelection } from './use-pointer-selection.ts'

export interface WebReaderSelectionInput {
  article: Article
  layoutVersion: number
  outline: ArticleOutline
  userProfile: UserProfile
}

const SELECTION_MARK = '__selection__'
const PREVIEW_MARK = '__selection_drag__'

/** Turns what pointer, keyboard and handles mark in the article into the reader's selection. */
export function useWebReaderSelection(
  { surface, workspace: { selection } }: SourceReaderApp,
  { article, layoutVersion, outline, userProfile }: WebReaderSelectionInput,
) {
  function boxesOf({ start, end }: TextSpan, annotationId: string) {
    const elements = readerElements(surface)
    const range = outline.range(start, end)
    if (!elements || !range) return []
    const mark = { annotationId, contributorId: userProfile.id, color: userProfile.annotationColor }
    return createRangeMeasure(elements)(range, 'source-selection').map((box) => ({ ...box, ...mark }))
  }

  /** Opens the selection menu, unless the span holds nothing that can be seen. */
  function select(span: TextSpan, draggingHandle?: SelectionHandle): boolean {
    const index = article.ebook?.index
    const anchor = index
      ? createEpubTextAnchor(index, outline.text, span.start, span.end)
      : createTextAnchor(outline.text, span.start, span.end)
    const boxes = anchor.exact.trim() ? boxesOf(span, SELECTION_MARK) : []
    const last = boxes.at(-1)
    if (!last) return false
    const rightToLeft = runsRightToLeft(anchor.exact)
    const position = selectionActionPosition(
      { right: rightToLeft ? last.left : last.left + last.width, bottom: last.top + last.height },
      { left: 0, top: 0, width: surface.canvasRef.current?.clientWidth ?? 0 },
    )
    const adjustable = isAdjustableSelectionOffsetRange(anchor.start, anchor.end)
    selection.openSelectionAction({ ...position, anchor, adjustable, draggingHandle, rightToLeft }, boxes)
    return true
  }

  const pointer = usePointerSelection(surface, {
    select,
    preview(span) {
      const boxes = span && boxesOf(span, PREVIEW_MARK)
      selection.setTemporaryBoxes((shown) => boxes ?? (shown[0]?.annotationId === PREVIEW_MARK ? [] : shown))
    },
    clear() {
      if (!selection.composer) selection.clearSelection()
    },
  })

  useKeyboardSelection(surface, {
    disabled: Boolean(selection.composer),
    outline,
    selected: selection.selectionAction?.anchor ?? null,
    select,
    clear: selection.clearSelection,
  })

  const followText = useEffectEvent(() => {
    if (selection.selectionAction) select(selection.selectionAction.anchor)
    else if (selection.composer)
      selection.setTemporaryBoxes(boxesOf(selection.composer.anchor, SELECTION_MARK))
  })
  useEffect(() => followText(), [layoutVersion])

  const adjustment = useRef<SelectionAdjustment>(null)

  function onSelectionHandleDragStart({ handle }: SelectionHandlePoint) {
    const anchor = selection.selectionAction?.anchor
    adjustment.current = anchor ? { handle, startOffset: anchor.start, endOffset: anchor.end } : null
  }

  function onSelectionHandleDrag(point: SelectionHandlePoint) {
    const [held, articleElement] = [adjustment.current, surface.articleRef.current]
    if (held?.handle !== point.handle || !articleElement) return
    const offset = textOffsetAtPoint(articleElement, point)
    if (offset === null) return
    const moved = selectionAdjustmentAdjustedOffsets(held, offset)
    if (moved)
      select(
        { start: moved.startOffset, end: moved.endOffset },
        selectionAdjustmentDraggingHandle(held, offset),
      )
  }

  function onSelectionHandleDragEnd() {
    adjustment.current = null
    selection.setSelectionAction((action) => action && { ...action, draggingHandle: undefined })
  }

  return {
    actions: {
      onMouseUp: pointer.release,
      onSelectionHandleDragStart,
      onSelectionHandleDrag,
      onSelectionHandleDragEnd,
    },
    endsSelection: pointer.endsSelection,
  }
}
