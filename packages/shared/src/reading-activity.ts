export interface ReadingPeriodCounts {
  articles: number
  annotations: number
  thoughts: number
  /** Discussion comments. */
  comments: number
  aiComments: number
  distillations: number
}

export interface ReadingStats {
  today: ReadingPeriodCounts
  week: ReadingPeriodCounts
  total: ReadingPeriodCounts
}

export interface ReadingActivityDay extends ReadingPeriodCounts {
  /** The local date, as 2026-03-07. */
  date: string
  /** Month and day, as 3/7. */
  label: string
  score: number
  /** 0 to 4, relative to the busiest day. */
  level: number
}

/** All that the statistics need of a library. Its size does not grow with the library's. */
export interface ReadingActivity {
  stats: ReadingStats
  /** Oldest first; the last is today. */
  activityDays: ReadingActivityDay[]
  /** The local date on which the reader's record starts. */
  activityStartDate: string
}
