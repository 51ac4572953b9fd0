import type { Statement } from 'better-sqlite3'
import type { SqliteConnection } from './sqlite.ts'

/** Plain SQL on one connection. Values are bound in their order, or by name from one record. */
export interface ReadableDatabase {
  get<Row>(sql: string, ...values: unknown[]): Row | undefined
  all<Row>(sql: string, ...values: unknown[]): Row[]
  /** The first column of the first row. */
  value<Value>(sql: string, ...values: unknown[]): Value | undefined
  /** The first column of every row. */
  values<Value>(sql: string, ...values: unknown[]): Value[]
}

export interface WritableDatabase extends ReadableDatabase {
  run(sql: string, ...values: unknown[]): { changes: number }
  exec(sql: string): void
  /** An immediate transaction, or a savepoint inside an open one. `work` must be synchronous. */
  transaction<Result>(work: () => Result): Result
  readonly isInTransaction: boolean
}

const maxKeptStatements = 500
const connections = new WeakMap<ReadableDatabase, SqliteConnection>()

export function handleOf(connection: SqliteConnection): WritableDatabase {
  const statements = new Map<string, Statement>()
  const transaction = connection.transaction((work: () => unknown) => work())

  function prepared<Row>(sql: string, shape: 'rows' | 'values' = 'rows'): Statement<unknown[], Row> {
    const key = shape + sql
    let statement = statements.get(key)
    if (!statement) {
      if (statements.size >= maxKeptStatements) statements.clear()
      statement = connection.prepare(sql)
      if (shape === 'values') statement.pluck()
      statements.set(key, statement)
    }
    return statement as Statement<unknown[], Row>
  }

  const handle: WritableDatabase = {
    get: <Row>(sql: string, ...values: unknown[]) => prepared<Row>(sql).get(...values),
    all: <Row>(sql: string, ...values: unknown[]) => prepared<Row>(sql).all(...values),
    value: <Value>(sql: string, ...values: unknown[]) => prepared<Value>(sql, 'values').get(...values),
    values: <Value>(sql: string, ...values: unknown[]) => prepared<Value>(sql, 'values').all(...values),
    run: (sql, ...values) => prepared(sql).run(...values),
    exec: (sql) => void connection.exec(sql),
    transaction: <Result>(work: () => Result) => transaction.immediate(work) as Result,
    get isInTransaction() {
      return connection.inTransaction
    },
  }
  connections.set(handle, connection)
  return handle
}

/** For what plain SQL cannot say: pragmas, checkpoints and closing. */
export function connectionOf(db: ReadableDatabase): SqliteConnection {
  const connection = connections.get(db)
  if (!connection) throw new Error('This handle belongs to no connection')
  return connection
}

/** Makes a value once for each connection, so that a restore starts afresh. */
export function perDatabase<Made extends object, Db extends ReadableDatabase = ReadableDatabase>(
  make: (db: Db) => Made,
): (db: Db) => Made {
  const made = new WeakMap<Db, Made>()
  return (db) => made.getOrInsertComputed(db, make)
}
