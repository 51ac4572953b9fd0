import { useRef } from 'react'
import { offsetFromArticleStart } from '#core/page/text-offsets.ts'
import { useEventListener } from '#renderer/app/kit/use-event-listener.ts'
import type { SourceReaderSurface } from '#renderer/reader/app/use-source-reader-surface.ts'
import type { TextSpan } from '#shared/text-anchor.ts'
import {
  firstVisibleOffset,
  readerElements,
  TOOLBAR_CLEARANCE,
  type ReaderElements,
} from './article-geometry.ts'
import { spanBetween } from './selection-spans.ts'
import type { ArticleOutline } from './use-article-outline.ts'

export interface KeyboardSelectionInput {
  disabled: boolean
  outline: ArticleOutline
  selected: TextSpan | null
  select: (span: TextSpan) => boolean
  clear: () => void
}

type Step = [direction: string, granularity: string]

const stepOfKey: Partial<Record<string, Step>> = {
  ArrowLeft: ['left', 'character'],
  ArrowRight: ['right', 'character'],
  ArrowUp: ['backward', 'line'],
  ArrowDown: ['forward', 'line'],
  Home: ['backward', 'lineboundary'],
  End: ['forward', 'lineboundary'],
}

/** Room under the selection's end for its menu. */
const BOTTOM_CLEARANCE = 64

/**
 * Shift and the arrows select as in a text field: from the last click, else from the first line in view.
 * On a handle that has the focus, the arrows move its end.
 */
export function useKeyboardSelection(surface: SourceReaderSurface, input: KeyboardSelectionInput): void {
  const { disabled, outline, selected } = input
  /** The ends after the last key. They count on while the selection is theirs, also through white space. */
  const last = useRef<{ fixed: number; moving: number; shown: TextSpan | null }>(null)
  useEventListener(window, 'mousedown', () => (last.current = null), { capture: true })

  function currentEnds(elements: ReaderElements, handle: string | null) {
    if (selected && handle === 'start') return { fixed: selected.end, moving: selected.start }
    if (selected && handle === 'end') return { fixed: selected.start, moving: selected.end }
    const shown = last.current?.shown
    const isTheirs = shown?.start === selected?.start && shown?.end === selected?.end
    if (
      last.current &&
      isTheirs &&
      (selected || isInView(elements, caretRange(outline, last.current.moving)))
    )
      return last.current
    if (selected) return { fixed: selected.start, moving: selected.end }
    const caret = caretOffset(elements.article)
    const from =
      caret !== null && isInView(elements, caretRange(outline, caret)) ? caret : firstVisibleOffset(elements)
    return from === null ? null : { fixed: from, moving: from }
  }

  useEventListener(disabled ? null : window, 'keydown', (event) => {
    const elements = readerElements(surface)
    const step = stepOfKey[event.key]
    if (!elements || !step || event.defaultPrevented || !(event.target instanceof Element)) return
    const handle = event.target.getAttribute('data-reader-selection-handle')
    const inText = event.target === document.body || elements.viewport.contains(event.target)
    if (!handle && (!event.shiftKey || !inText || event.target.matches('input, textarea'))) return

    const ends = currentEnds(elements, handle)
    if (!ends) return
    event.preventDefault()
    const byWord = step[1] === 'character' && (event.ctrlKey || event.altKey)
    const moving = stepFrom(elements.article, outline, ends.moving, byWord ? [step[0], 'word'] : step)
    if (moving === null) return
    const span = spanBetween(ends.fixed, moving)
    const shown = span && input.select(span) ? span : null
    if (!shown && handle) return
    if (!shown) input.clear()
    last.current = { fixed: ends.fixed, moving, shown }
    elements.viewport.scrollTop += distanceOutOfView(elements, caretRange(outline, moving))
  })
}

/** The browser knows what a character, a word and a line are in every script, so its caret takes the step. */
function stepFrom(article: HTMLElement, outline: ArticleOutline, offset: number, step: Step): number | null {
  const [selection, caret] = [window.getSelection(), caretRange(outline, offset)]
  if (!selection || !caret) return null
  selection.collapse(caret.startContainer, caret.startOffset)
  selection.modify('extend', ...step)
  // Older items have nothing between their paragraphs, so a step into the next one stays at its offset.
  if (step[1] === 'character' && caretOffset(article) === offset) selection.modify('extend', ...step)
  const reached = caretOffset(article)
  selection.removeAllRanges()
  return reached
}

function caretOffset(article: HTMLElement): number | null {
  const { focusNode, focusOffset = 0 } = window.getSelection() ?? {}
  return focusNode && article.contains(focusNode)
    ? offsetFromArticleStart(article, focusNode, focusOffset)
    : null
}

/** After the preceding character; where that is white space between blocks, before the following one. */
function caretRange(outline: ArticleOutline, offset: number): Range | null {
  const follows = /\S/.test(outline.text.charAt(offset - 1))
  const caret = follows ? outline.range(offset - 1, offset) : outline.range(offset, offset + 1)
  caret?.collapse(!follows)
  return caret
}

function distanceOutOfView({ viewport }: ReaderElements, caret: Range | null): number {
  const rect = caret?.getClientRects()[0]
  if (!rect) return 0
  const { top, bottom } = viewport.getBoundingClientRect()
  return (
    Math.min(0, rect.top - top - TOOLBAR_CLEARANCE) || Math.max(0, rect.bottom - bottom + BOTTOM_CLEARANCE)
  )
}

function isInView({ viewport }: ReaderElements, caret: Range | null): boolean {
  const rect = caret?.getClientRects()[0]
  const { top, bottom } = viewport.getBoundingClientRect()
  return rect !== undefined && rect.bottom > top && rect.top < bottom
}
