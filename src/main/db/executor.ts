import type { Statement } from 'better-sqlite3'
import type { StoreDatabase } from './handle.ts'

/** Plain SQL on the connection of a query handle; it takes part in that handle's open transaction. */
export interface SqliteExecutor {
  run(sql: string, ...values: unknown[]): { changes: number }
  get<Row>(sql: string, ...values: unknown[]): Row | undefined
  all<Row>(sql: string, ...values: unknown[]): Row[]
  exec(sql: string): void
  /** An immediate transaction, or a savepoint inside an open one. `work` must be synchronous. */
  transaction<T>(work: () => T): T
}

const maxKeptStatements = 500

/** Makes a value once for each connection, so that a restore starts afresh. */
export function perDatabase<T extends object>(make: (db: StoreDatabase) => T): (db: StoreDatabase) => T {
  const made = new WeakMap<StoreDatabase, T>()
  return (db) => made.getOrInsertComputed(db, make)
}

export const executorOf = perDatabase(({ $client: connection }): SqliteExecutor => {
  const statements = new Map<string, Statement>()
  const transaction = connection.transaction((work: () => unknown) => work())

  function prepared<Row>(sql: string): Statement<unknown[], Row> {
    let statement = statements.get(sql)
    if (!statement) {
      if (statements.size >= maxKeptStatements) statements.clear()
      statement = connection.prepare(sql)
      statements.set(sql, statement)
    }
    return statement as Statement<unknown[], Row>
  }

  return {
    run: (sql, ...values) => prepared(sql).run(...values),
    get: <Row>(sql: string, ...values: unknown[]) => prepared<Row>(sql).get(...values),
    all: <Row>(sql: string, ...values: unknown[]) => prepared<Row>(sql).all(...values),
    exec: (sql) => void connection.exec(sql),
    transaction: <T>(work: () => T) => transaction.immediate(work) as T,
  }
})
