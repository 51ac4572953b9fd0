import { formatDate } from '#renderer/app/texts/dates.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { sourceTitleOf, textLanguage } from '#renderer/common/item-display.ts'
import type { ReadingReviewQueueItem } from '#shared/reading-memory-requests.ts'

/** Which judgment is meant, without its text. */
export function ReviewSource({
  item: { source, quote, formedAt, lastReviewedAt },
}: {
  item: ReadingReviewQueueItem
}) {
  const { t } = useTexts()
  return (
    <div className="review-source">
      <p className="memory-hint">
        <b lang={textLanguage(sourceTitleOf(source))}>{sourceTitleOf(source)}</b>
        {source.byline && <span>{source.byline}</span>}
      </p>
      {quote ? (
        <blockquote
          className="memory-quote"
          aria-label={t('readingMemory.review.sourceQuote')}
          lang={textLanguage(quote)}
        >
          {quote}
        </blockquote>
      ) : (
        <p>{t('readingMemory.review.missingQuote')}</p>
      )}
      <p className="memory-hint">
        <span>{t('readingMemory.review.formedAt', { date: formatDate(formedAt) })}</span>
        <span>
          {lastReviewedAt
            ? t('readingMemory.review.lastReviewedAt', { date: formatDate(lastReviewedAt) })
            : t('readingMemory.review.neverReviewed')}
        </span>
      </p>
    </div>
  )
}
