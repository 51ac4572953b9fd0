import { textOr } from '#renderer/app/texts/i18n.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { safeHttpUrl } from '#renderer/common/covers/cover-rules.ts'
import { FigureCards } from '#renderer/common/figure-cards.tsx'
import { textLanguage } from '#renderer/common/item-display.ts'
import { StatsCard } from '#renderer/statistics/stats-card.tsx'
import type {
  WeReadReadingStats,
  WeReadReadingStatsBook,
  WeReadReadingStatsSnapshot,
} from '#shared/sources/weread-stats.ts'
import { formatQueryTime, formatReadTime, periodLabel, readTimeBucketLabel } from './periods.ts'

const TOP_BOOKS = 6
const MIN_BAR_PERCENT = 6
const bucketKinds = { weekly: 'byDate', monthly: 'byDate', annually: 'byMonth', overall: 'byYear' } as const

export function WeReadStatsSnapshotView({ snapshot }: { snapshot: WeReadReadingStatsSnapshot }) {
  const { t } = useTexts()
  const { data } = snapshot
  const queriedAt = t('readingStats.weread.queriedAt', { date: formatQueryTime(snapshot.fetchedAt) })
  const chips = [queriedAt, data.preferTimeWord, data.preferCategoryWord].filter(Boolean)
  return (
    <>
      <FigureCards
        figures={[
          { label: periodLabel(snapshot), value: formatReadTime(data.totalReadTime) },
          {
            label: t('readingStats.weread.readDays'),
            value: t('readingStats.weread.days', { count: data.readDays ?? 0 }),
          },
          { label: t('readingStats.weread.dailyAverage'), value: formatReadTime(data.dayAverageReadTime) },
        ]}
      />
      <div className="weread-stats-chips">
        {chips.map((text) => (
          <span key={text} className="weread-stats-chip">
            {text}
          </span>
        ))}
      </div>
      <div className="weread-stats-columns">
        <Overview data={data} />
        <Distribution snapshot={snapshot} />
      </div>
      {data.readLongest.length > 0 && (
        <StatsCard
          title={t('readingStats.weread.topBooks')}
          description={t('readingStats.weread.topBooksDescription')}
        >
          <ol className="weread-stats-books">
            {data.readLongest.slice(0, TOP_BOOKS).map((book, position) => (
              <TopBook key={position} book={book} />
            ))}
          </ol>
        </StatsCard>
      )}
    </>
  )
}

function Overview({ data: { readStat, authorCount } }: { data: WeReadReadingStats }) {
  const { t } = useTexts()
  const tiles: { label: string; counts: string | number }[] = readStat.map(({ stat, counts }) => ({
    label: textOr(`readingStats.weread.readStat.${stat}`, stat),
    counts,
  }))
  if (authorCount !== undefined)
    tiles.push({ label: t('readingStats.weread.authors', { count: authorCount }), counts: authorCount })
  return (
    <StatsCard
      title={t('readingStats.weread.overview')}
      description={t('readingStats.weread.overviewDescription')}
    >
      <div className="weread-stats-tiles">
        {tiles.map(({ label, counts }) => (
          <p key={`${label}:${counts}`}>
            <b>{counts}</b>
            {label}
          </p>
        ))}
      </div>
    </StatsCard>
  )
}

function Distribution({ snapshot: { mode, data } }: { snapshot: WeReadReadingStatsSnapshot }) {
  const { t } = useTexts()
  const buckets = Object.entries(data.readTimes)
    .filter(([, seconds]) => seconds > 0)
    .toSorted(([a], [b]) => Number(a) - Number(b))
  const longest = Math.max(1, ...buckets.map(([, seconds]) => seconds))
  const barPercent = (seconds: number) => Math.max(MIN_BAR_PERCENT, (100 * seconds) / longest)
  return (
    <StatsCard
      title={t('readingStats.weread.distribution')}
      description={t(`readingStats.weread.bucket.${bucketKinds[mode]}`)}
    >
      {buckets.length === 0 ? (
        <p className="stats-note">{t('readingStats.weread.noBucketData')}</p>
      ) : (
        <ul className="weread-stats-buckets">
          {buckets.map(([key, seconds]) => (
            <li key={key}>
              <span>{readTimeBucketLabel(mode, key)}</span>
              <i style={{ '--bucket-share': `${barPercent(seconds)}%` }} />
              <span>{formatReadTime(seconds)}</span>
            </li>
          ))}
        </ul>
      )}
    </StatsCard>
  )
}

function TopBook({ book: { title, author, cover, readTime } }: { book: WeReadReadingStatsBook }) {
  const { t } = useTexts()
  const picture = safeHttpUrl(cover)
  return (
    <li>
      <span className="weread-stats-cover">
        {picture && (
          <img
            key={picture}
            src={picture}
            alt=""
            loading="lazy"
            onError={({ currentTarget }) => (currentTarget.hidden = true)}
          />
        )}
      </span>
      <div>
        <b dir="auto" lang={title && textLanguage(title)}>
          {title || t('readingStats.weread.untitledBook')}
        </b>
        <p>
          {author && <bdi title={author}>{author}</bdi>}
          <span>
            {author && ' · '}
            {formatReadTime(readTime)}
          </span>
        </p>
      </div>
    </li>
  )
}
