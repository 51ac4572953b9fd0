import type { wereadBooks } from '#main/db/schema.ts'
import { definedFields } from '#shared/defined-fields.ts'
import type { WeReadBook } from '#shared/sources/weread.ts'

export function rowToWeReadBook(row: typeof wereadBooks.$inferSelect): WeReadBook {
  return definedFields<WeReadBook>({
    bookId: row.bookId,
    title: row.title,
    author: row.author || undefined,
    cover: row.cover || undefined,
    intro: row.intro || undefined,
    reviewCount: row.reviewCount,
    noteCount: row.noteCount ?? 0,
    bookmarkCount: row.bookmarkCount,
    readingProgress: row.readingProgress ?? 0,
    markedStatus: row.markedStatus ?? undefined,
    sort: row.sort ?? undefined,
    currentChapterUid: row.currentChapterUid ?? undefined,
    currentChapterOffset: row.currentChapterOffset ?? undefined,
    readingTime: row.readingTime ?? undefined,
    recordReadingTime: row.recordReadingTime ?? undefined,
    lastReadAt: row.lastReadAt ?? undefined,
    syncedAt: row.syncedAt || undefined,
    updatedAt: row.updatedAt,
  })
}
