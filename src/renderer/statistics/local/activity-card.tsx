import type { ComponentProps } from 'react'
import { BADGE_DAYS, type ActivityStamp, type StampCollection } from '#core/reader/reading-stamps.ts'
import { classNames } from '#renderer/app/kit/class-names.ts'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import { StatsHeading } from '#renderer/statistics/stats-card.tsx'
import { activityMapDescription, activityStampText } from './view-data.ts'
import './stamps.css'

type StampLook = Pick<ActivityStamp, 'status'> & Partial<Pick<ActivityStamp, 'level' | 'special'>>

const badge: StampLook = { status: 'lit', level: 4, special: true }

export function StatsActivityCard({ stamps }: { stamps: StampCollection }) {
  const { t } = useTexts()
  return (
    <section className="stats-card stats-activity">
      <SevenDayGoal stamps={stamps} />
      <StatsHeading
        title={t(`readingStats.activity.${stamps.litStampCount > 0 ? 'mapTitle' : 'mapEmptyTitle'}`)}
        description={activityMapDescription(stamps)}
      />
      <div className="stats-stamp-map" role="group" aria-label={t('readingStats.activity.mapAria')}>
        {stamps.activityStamps.map((stamp) => (
          <Stamp
            key={stamp.date}
            look={stamp}
            role="img"
            aria-label={activityStampText(stamp, 'label')}
            title={activityStampText(stamp, 'title')}
          />
        ))}
      </div>
      <StampLegend />
    </section>
  )
}

function SevenDayGoal({ stamps: { sevenDayProgress, sevenDayRemaining } }: { stamps: StampCollection }) {
  const { t } = useTexts()
  return (
    <div className="stats-goal">
      <h3>{t('readingStats.activity.sevenDayProgress')}</h3>
      <strong>
        {sevenDayProgress}
        <small>/{BADGE_DAYS}</small>
      </strong>
      <div className="stats-goal-steps" aria-hidden>
        {Array.from({ length: BADGE_DAYS }, (_, step) => (
          <i key={step} className={classNames(step < sevenDayProgress && 'is-lit')} />
        ))}
      </div>
      <p className="stats-note">
        {sevenDayRemaining > 0
          ? t('readingStats.activity.sevenDayRemaining', { count: sevenDayRemaining })
          : t('readingStats.activity.sevenDayLit')}
      </p>
      <Stamp look={badge} aria-hidden />
    </div>
  )
}

function StampLegend() {
  const { t } = useTexts()
  return (
    <div className="stats-stamp-legend" aria-hidden>
      <span>
        <Stamp look={{ status: 'unstarted' }} />
        {t('readingStats.activity.legend.unstarted')}
      </span>
      <span>
        {t('readingStats.activity.legend.low')}
        <span>
          {[0, 1, 2, 3, 4].map((level) => (
            <Stamp key={level} look={{ status: level ? 'lit' : 'empty', level }} />
          ))}
        </span>
        {t('readingStats.activity.legend.high')}
      </span>
      <span>
        <Stamp look={badge} />
        {t('readingStats.activity.legend.sevenDay')}
      </span>
    </div>
  )
}

function Stamp({
  look: { status, level = 0, special },
  ...props
}: { look: StampLook } & ComponentProps<'span'>) {
  return (
    <span
      className={classNames('stats-stamp', `is-${status}`, special && 'is-special')}
      style={{ '--stamp-level': level }}
      {...props}
    >
      {special && BADGE_DAYS}
    </span>
  )
}
