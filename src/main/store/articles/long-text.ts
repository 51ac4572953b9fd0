import { setTimeout as sleep } from 'node:timers/promises'
import { withoutOverwriting, type WritableDatabase } from '#main/db/handle.ts'

export type LongTexts = Partial<Record<'content_html' | 'ebook_chapters' | 'ebook_index', string | null>>

const SLICE_LENGTH = 128 * 1024

/**
 * Writes an item's long texts ahead, each slice in a transaction of its own, and gives their id. They are no one's
 * until `joinLongTexts` hands them to the item. Other writers have their turn in between.
 */
export async function writeLongTexts(db: WritableDatabase, texts: LongTexts): Promise<number> {
  const id = db.value<number>('insert into article_long_texts default values returning id')
  if (id === undefined) throw new Error('ARTICLE_SAVE_FAILED')
  for (const [field, text] of Object.entries(texts)) {
    for (const [position, slice] of slicesOf(text ?? '').entries()) {
      const startedAt = performance.now()
      db.run('insert into article_long_text_slices values (?, ?, ?, ?)', id, field, position, slice)
      await sleep(performance.now() - startedAt)
    }
  }
  return id
}

/** The stored body must hold no text of its own. */
export function joinLongTexts(db: WritableDatabase, id: number, articleId: string): void {
  db.run('update article_long_texts set article_id = ? where id = ?', articleId, id)
}

/** Removes what a save that was cut off has left. None may be under way. */
export function dropUnjoinedTexts(db: WritableDatabase): void {
  withoutOverwriting(db, () => db.run('delete from article_long_texts where article_id is null'))
}

/** An item's own texts may be long, and nobody here has written them. */
export function deleteTexts(db: WritableDatabase, articleId: string): void {
  withoutOverwriting(db, () => {
    db.run('delete from article_body_rows where article_id = ?', articleId)
    db.run('delete from article_long_texts where article_id = ?', articleId)
  })
}

function slicesOf(text: string): string[] {
  const slices: string[] = []
  for (let at = 0, end = 0; at < text.length; at = end) {
    end = at + SLICE_LENGTH
    // Never between the halves of a surrogate pair.
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end++
    slices.push(text.slice(at, end))
  }
  return slices
}
