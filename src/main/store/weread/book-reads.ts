import { desc, eq, sql } from 'drizzle-orm'
import type { StoreDatabase } from '#main/db/handle.ts'
import { wereadBooks, wereadChapters, wereadHighlights, wereadThoughts } from '#main/db/schema.ts'
import { rowToWeReadBook } from '#main/store/normalizers/weread-book.ts'
import { definedFields } from '#shared/defined-fields.ts'
import type { WeReadBook, WeReadBookDetail } from '#shared/sources/weread.ts'

const asWritten = sql`rowid`
const lastRead = sql`coalesce(nullif(${wereadBooks.lastReadAt}, 0), ${wereadBooks.sort}, 0)`
// The service sends seconds for some books and milliseconds for others.
const lastReadMs = sql`iif(${lastRead} < 1000000000000, ${lastRead} * 1000, ${lastRead})`

export function readBooks(db: StoreDatabase): WeReadBook[] {
  return db.select().from(wereadBooks).orderBy(desc(lastReadMs), asWritten).all().map(rowToWeReadBook)
}

export function readBook(db: StoreDatabase, bookId: string): WeReadBook | undefined {
  const row = db.select().from(wereadBooks).where(eq(wereadBooks.bookId, bookId)).get()
  return row && rowToWeReadBook(row)
}

export function readBookDetail(db: StoreDatabase, bookId: string): WeReadBookDetail | null {
  const book = readBook(db, bookId)
  if (!book) return null
  const chapters = db.select().from(wereadChapters).where(eq(wereadChapters.bookId, bookId))
  const highlights = db.select().from(wereadHighlights).where(eq(wereadHighlights.bookId, bookId))
  const thoughts = db.select().from(wereadThoughts).where(eq(wereadThoughts.bookId, bookId))
  return {
    book,
    chapters: chapters
      .orderBy(wereadChapters.chapterIdx, asWritten)
      .all()
      .map(({ chapterUid, chapterIdx, title, level }) => ({
        chapterUid,
        chapterIdx,
        title,
        level: level ?? 1,
      })),
    highlights: highlights
      .orderBy(asWritten)
      .all()
      .map(({ chapterUid, range, markText, createTime }) =>
        definedFields({ bookId, chapterUid, range: range ?? undefined, markText, createTime }),
      ),
    thoughts: thoughts
      .orderBy(asWritten)
      .all()
      .map((row) =>
        definedFields({
          ...row,
          userVid: row.userVid ?? undefined,
          chapterUid: row.chapterUid ?? undefined,
          chapterName: row.chapterName ?? undefined,
          range: row.range ?? undefined,
          abstract: row.abstract ?? undefined,
        }),
      ),
  }
}
