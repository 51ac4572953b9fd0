import type { Statement } from 'better-sqlite3'
import type { SqliteConnection } from '#main/db/sqlite.ts'

const runMethods = ['all', 'get', 'run'] as const

/** Runs `work` and gives SQLite's plans for all the statements that it ran, as one text. */
export function plansOf(connection: SqliteConnection, work: () => unknown): string {
  // Statements are kept prepared, so they can only be met where they run.
  const prototype: Statement = Object.getPrototypeOf(connection.prepare('select 1'))
  const originals = Object.getOwnPropertyDescriptors(prototype)
  const ran: { source: string; values: unknown[] }[] = []
  for (const method of runMethods) {
    Object.defineProperty(prototype, method, {
      value(this: Statement, ...values: unknown[]) {
        ran.push({ source: this.source, values })
        return Reflect.apply(Reflect.get(Object(originals[method]), 'value'), this, values)
      },
    })
  }
  try {
    work()
  } finally {
    Object.defineProperties(prototype, originals)
  }
  return ran
    .flatMap(({ source, values }) =>
      connection.prepare<unknown[], { detail: string }>(`explain query plan ${source}`).all(...values),
    )
    .map(({ detail }) => detail)
    .join('\n')
}
