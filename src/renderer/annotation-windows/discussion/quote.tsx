import { memo, type KeyboardEvent } from 'react'
import { annotationColor } from '#core/reader/annotation-colors.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { readerLineColorOptions } from '#renderer/app/theme/papers.ts'
import { useDesktopReaderSettings } from '#renderer/app/theme/reader-settings.ts'
import { textLanguage } from '#renderer/common/item-display.ts'
import { useDiscussion } from './discussion-context.ts'
import type { ReadyDiscussion } from './window-store.ts'

const arrowSteps: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }

/** The highlighted passage, with the colours it can take. */
export const DiscussionQuote = memo(function DiscussionQuote({
  discussion: { annotation, userProfile, agents },
}: {
  discussion: ReadyDiscussion
}) {
  const { t } = useTexts()
  const { changeAnnotationColor } = useDiscussion()
  const [{ distillationColor }] = useDesktopReaderSettings()
  const active = annotationColor(annotation, userProfile, agents.personas, distillationColor)
  const tabStop = Math.max(0, readerLineColorOptions.indexOf(active))

  function chooseNeighbour(event: KeyboardEvent<HTMLElement>, index: number) {
    const step = arrowSteps[event.key]
    const swatches = [...(event.currentTarget.parentElement?.querySelectorAll('button') ?? [])]
    const next = step && swatches.at((index + step) % swatches.length)
    if (!next) return
    event.preventDefault()
    next.focus()
    next.click()
  }

  return (
    <section className="annotation-discussion-quote" style={{ '--annotation-color': active }}>
      <header>
        <h1>{t('discussion.quoteTitle')}</h1>
        <div
          role="radiogroup"
          className="annotation-discussion-color-swatches"
          aria-label={t('discussion.highlightColor')}
        >
          {readerLineColorOptions.map((color, index) => (
            <button
              key={color}
              type="button"
              role="radio"
              tabIndex={index === tabStop ? 0 : -1}
              aria-checked={color === active}
              aria-label={`${t('discussion.highlightColor')} ${index + 1}`}
              style={{ '--annotation-swatch': color }}
              onClick={() => void changeAnnotationColor(color)}
              onKeyDown={(event) => chooseNeighbour(event, index)}
            />
          ))}
        </div>
      </header>
      <p dir="auto" lang={textLanguage(annotation.anchor.exact)}>
        {annotation.anchor.exact}
      </p>
    </section>
  )
})
