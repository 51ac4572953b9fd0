import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const wereadBook = {
  openWeRead: 'Open WeRead',
  weReadFallback: 'WeRead',
  nativeAppMissing:
    'WeRead app was not found. In Settings / WeRead, switch to a web version, or install the WeRead app and try again.',
  openFailed: 'Failed to open WeRead. Try again later.',
  keyChanged: 'The API key was changed in the meantime. Try again.',
  libraryRestored: 'A backup was restored in the meantime. Try again.',
  syncing: 'Syncing',
  syncBook: 'Sync this book',
  tocLabel: 'WeRead chapters',
  notesLabel: 'WeRead highlights and thoughts',
  emptyChapter: 'No synced highlights or thoughts in this chapter.',
  readingTime: '{{count}} minute read',
  readingTime_other: '{{count}} minutes read',
  noteCount: '{{count}} note',
  noteCount_other: '{{count}} notes',
  thoughtLabel: 'Thought',
  notesBackLabel: 'Highlights',
  readerBackToNotes: 'Back to highlights and thoughts',
  readerExpand: 'Expand',
  readerClose: 'Close',
  chapterFallback: 'Chapter {{chapterUid}}',
} satisfies Texts['wereadBook']
