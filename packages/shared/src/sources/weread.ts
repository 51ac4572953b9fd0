export interface WeReadBook {
  bookId: string
  title: string
  author?: string
  cover?: string
  intro?: string
  reviewCount: number
  noteCount: number
  bookmarkCount: number
  /** A percentage. */
  readingProgress: number
  markedStatus?: number
  sort?: number
  currentChapterUid?: number
  currentChapterOffset?: number
  readingTime?: number
  recordReadingTime?: number
  /** Seconds or milliseconds since the epoch, as the service sent it. */
  lastReadAt?: number
  syncedAt?: string
  updatedAt: string
}

export interface WeReadChapter {
  chapterUid: number
  chapterIdx: number
  title: string
  level: number
}

export interface WeReadHighlight {
  bookId: string
  chapterUid: number
  range?: string
  markText: string
  createTime: number
}

export interface WeReadThought {
  reviewId: string
  bookId: string
  userVid?: number
  chapterUid?: number
  chapterName?: string
  range?: string
  abstract?: string
  content: string
  createTime: number
}

export interface WeReadBookDetail {
  book: WeReadBook
  chapters: WeReadChapter[]
  highlights: WeReadHighlight[]
  thoughts: WeReadThought[]
}

export interface WeReadSettings {
  configured: boolean
  openMethod: 'deeplink' | 'web' | 'in-app'
  syncMode: 'manual' | 'auto'
  status: 'idle' | 'connected' | 'error'
  lastSyncAt?: string
  lastTestAt?: string
  message?: string
}

export interface WeReadState {
  settings: WeReadSettings
  books: WeReadBook[]
}
