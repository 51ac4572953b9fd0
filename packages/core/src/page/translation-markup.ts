import { clamp } from '#shared/clamp.ts'
import type { BilingualTranslationStyle } from '#shared/settings-types.ts'
import type { ArticleTranslationSegment } from '#shared/sources/translation.ts'
import { normalizeAnchorQuote } from '#shared/text-anchor.ts'
import { parseInert } from './nodes.ts'
import { bilingualTranslationSelector } from './text-offsets.ts'
import { translationBlockEntries } from './translation-blocks.ts'

export interface BilingualTranslationOptions {
  style?: BilingualTranslationStyle
  retryLabel?: string
  /** Blocks that have just finished: they show a tick. */
  successBlockIds?: ReadonlySet<string>
}

type Segment = Pick<ArticleTranslationSegment, 'sourceBlockId' | 'status' | 'sourceText' | 'translatedText'>
type Translation = { segments: readonly Segment[] } | null | undefined

const CLASS = 'reader-bilingual-translation'
const SOURCE_BLOCK_ID = 'data-reader-source-block-id'
const SKELETON_LINE_LENGTH = 48
const MAX_SKELETON_LINES = 4

/** Writes each block's translation after it, in place of any earlier one. True when the page changed. */
export function applyBilingualTranslation(
  root: Element,
  translation: Translation,
  options: BilingualTranslationOptions = {},
): boolean {
  let changed = clearBilingualTranslation(root)
  if (!translation) return changed

  const { style = 'dashedLine', retryLabel, successBlockIds } = options
  const segments = new Map(translation.segments.map((segment) => [segment.sourceBlockId, segment]))
  for (const { block, element } of translationBlockEntries(root)) {
    const segment = segments.get(block.id)
    if (!segment) continue
    const status = segment.status === 'ready' && successBlockIds?.has(block.id) ? 'success' : segment.status
    element.setAttribute(SOURCE_BLOCK_ID, block.id)
    if (status !== 'ready') {
      element.append(createTranslationIndicator(root.ownerDocument, segment, { status, retryLabel }))
    }
    if (status !== 'failed') element.after(createTranslationElement(root.ownerDocument, segment, style))
    changed = true
  }
  return changed
}

/** True when there was anything to remove. */
export function clearBilingualTranslation(root: Element): boolean {
  const inserted = root.querySelectorAll(`${bilingualTranslationSelector}, .${CLASS}-indicator`)
  const marked = root.querySelectorAll(`[${SOURCE_BLOCK_ID}]`)
  for (const element of inserted) element.remove()
  for (const element of marked) element.removeAttribute(SOURCE_BLOCK_ID)
  return inserted.length + marked.length > 0
}

export function articleHtmlWithBilingualTranslation(
  articleDocument: Document,
  html: string,
  translation: Translation,
  options?: BilingualTranslationOptions,
): string {
  if (!translation) return html
  const container = parseInert(articleDocument, html)
  return applyBilingualTranslation(container, translation, options) ? container.innerHTML : html
}

/** Holds no text, so that it changes neither its block's id nor any offset. */
function createTranslationIndicator(
  articleDocument: Document,
  segment: Segment,
  { status, retryLabel }: { status: Segment['status'] | 'success'; retryLabel?: string },
): HTMLElement {
  const attributes = {
    class: `${CLASS}-indicator is-${status}`,
    'data-reader-translation-status': status,
    'data-reader-translation-block-id': segment.sourceBlockId,
  }
  const label = retryLabel || 'Retry translation'
  const indicator =
    status === 'failed'
      ? create(articleDocument, 'button', {
          ...attributes,
          type: 'button',
          'data-reader-translation-action': 'failed',
          'aria-label': label,
          title: label,
        })
      : create(articleDocument, 'span', { ...attributes, 'aria-hidden': 'true' })
  const icon = status === 'success' ? 'check' : 'spinner'
  indicator.append(create(articleDocument, 'span', { class: `${CLASS}-${icon}` }))
  return indicator
}

function createTranslationElement(
  articleDocument: Document,
  segment: Segment,
  style: BilingualTranslationStyle,
): HTMLElement {
  const element = create(articleDocument, 'div', {
    class: `${CLASS} is-${segment.status}`,
    'data-reader-translation': 'true',
    'data-reader-translation-style': style,
    'data-reader-translation-status': segment.status,
    'data-reader-translation-block-id': segment.sourceBlockId,
  })
  const text = segment.status === 'ready' && segment.translatedText?.trim()
  element.append(text || createTranslationSkeleton(articleDocument, segment.sourceText))
  return element
}

function createTranslationSkeleton(articleDocument: Document, sourceText: string): HTMLElement {
  const skeleton = create(articleDocument, 'span', { class: `${CLASS}-skeleton`, 'aria-hidden': 'true' })
  const sourceLines = Math.ceil(normalizeAnchorQuote(sourceText).length / SKELETON_LINE_LENGTH)
  const lines = clamp(sourceLines, 1, MAX_SKELETON_LINES)
  for (let line = 1; line <= lines; line++) {
    const last = line === lines ? ' is-last' : ''
    skeleton.append(create(articleDocument, 'span', { class: `${CLASS}-skeleton-line${last}` }))
  }
  return skeleton
}

function create(articleDocument: Document, tag: string, attributes: Record<string, string>): HTMLElement {
  const element = articleDocument.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
  return element
}
