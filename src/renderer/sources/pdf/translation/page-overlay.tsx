import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import {
  translationLanguageTag,
  type ArticleTranslation,
  type ArticleTranslationSegment,
} from '#shared/sources/translation.ts'
import type { PdfRect } from '#shared/text-anchor.ts'
import type { PdfTranslationBlock } from './page-blocks.ts'
import './page-overlay.css'
import './page-overlay-art.css'

interface OverlayProps {
  pageIndex: number
  pageWidth: number
  translation: ArticleTranslation
  blocksOf: (pageIndex: number) => Promise<PdfTranslationBlock[]>
  /** Only for the current page, which alone has a session. */
  onRetry?: (blockId: string) => void
}

const MIN_BLOCK_WIDTH = 0.12
const SHRINK_STEPS = [1, 0.92, 0.84, 0.76, 0.68, 0.6]

const percent = (fraction: number) => `${fraction * 100}%`

/** Lays each translated paragraph over the place of its source. */
export function PdfiumPageTranslationOverlay({
  blocksOf,
  onRetry,
  pageIndex,
  pageWidth,
  translation,
}: OverlayProps) {
  const [blocks, setBlocks] = useState<PdfTranslationBlock[]>([])
  // After a failure it asks again with the next change of the translation.
  useEffect(() => void blocksOf(pageIndex).then(setBlocks, () => {}), [blocksOf, pageIndex, translation])

  const segments = new Map(translation.segments.map((segment) => [segment.sourceBlockId, segment]))
  const language = translationLanguageTag(translation.targetLanguage)
  return (
    <div
      className="pdfium-translation-overlay"
      data-pdfium-translation-page={pageIndex}
      style={{ '--pdf-page-width': `${pageWidth}px` }}
    >
      {blocks.map(({ id, bounds }) => {
        const segment = segments.get(id)
        return (
          segment &&
          bounds && (
            <TranslatedBlock
              key={id}
              {...{ bounds, language, onRetry, pageWidth, segment }}
              room={roomBelow(bounds, blocks)}
            />
          )
        )
      })}
    </div>
  )
}

interface BlockProps extends Pick<OverlayProps, 'onRetry' | 'pageWidth'> {
  bounds: PdfRect
  language: string
  /** The height that it may take before it covers the next paragraph. */
  room: number
  segment: ArticleTranslationSegment
}

function TranslatedBlock({ bounds, language, onRetry, pageWidth, room, segment }: BlockProps) {
  const { t } = useTexts()
  const { sourceBlockId, status, translatedText } = segment
  const ref = useRef<HTMLDivElement>(null)
  useLayoutEffect(
    () => (ref.current ? shrinkToFit(ref.current, room) : undefined),
    [pageWidth, room, status, translatedText],
  )

  const { x, y, width, height } = bounds
  const shownWidth = Math.max(width, MIN_BLOCK_WIDTH)
  const place = {
    'data-pdfium-translation-block': sourceBlockId,
    style: {
      left: percent(Math.min(x, 1 - shownWidth)),
      top: percent(y),
      width: percent(shownWidth),
      minHeight: percent(height),
    },
  }
  if (status === 'failed') {
    return (
      onRetry && (
        <div {...place} className="pdfium-translation-block is-failed">
          <button type="button" className="pdfium-translation-retry" onClick={() => onRetry(sourceBlockId)}>
            {t('readerTranslation.common.retryTranslationSegment')}
          </button>
        </div>
      )
    )
  }
  if (status === 'translating')
    return (
      <div {...place} className="pdfium-translation-block is-loading">
        {t('readerTranslation.pdfPage.translating')}
      </div>
    )
  return (
    translatedText && (
      <div {...place} ref={ref} className="pdfium-translation-block is-ready" lang={language}>
        <p>{translatedText}</p>
      </div>
    )
  )
}

function roomBelow({ x, y, width, height }: PdfRect, blocks: readonly PdfTranslationBlock[]): number {
  const tops = blocks.flatMap(({ bounds: other }) =>
    other && other.y > y && other.x < x + width && x < other.x + other.width ? other.y : [],
  )
  return Math.max(height, Math.min(1, ...tops) - y)
}

/** English is far longer than the Chinese that it stands for, and its end would lie under the next block. */
function shrinkToFit(block: HTMLElement, room: number): void {
  const allowed = room * (block.parentElement?.clientHeight ?? 0) + 2
  for (const step of SHRINK_STEPS) {
    block.style.setProperty('--shrink', String(step))
    if (block.offsetHeight <= allowed) return
  }
}
