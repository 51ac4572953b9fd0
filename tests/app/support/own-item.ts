import { onTestFinished } from 'vitest'
import type { Application } from './application.ts'

/** Brings an item into the library for the running test alone, shows the shelves with it, and gives its id. */
export async function ownItem(app: Application, add: () => Promise<string> | string): Promise<string> {
  const id = await add()
  onTestFinished(async () => {
    // A reader that is still open would save its place in the next item with the same id.
    await app.page.reload()
    await app.desktop.article.delete(id)
  })
  // What was typed on an earlier item would be found again on one with the same id.
  await app.page.evaluate(() => localStorage.clear())
  await app.page.reload()
  return id
}
