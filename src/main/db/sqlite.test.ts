import { expect, test } from 'vitest'
import { SqliteConnection } from './sqlite.ts'

test('a write that returns a row throws if its commit fails', () => {
  const db = new SqliteConnection(':memory:')
  // The commit checks a deferred reference.
  db.exec('create table notes (id primary key, parent references notes deferrable initially deferred)')
  const insert = (parent: number) => `insert into notes values (1, ${parent}) returning id`
  expect(() => db.get(insert(2))).toThrow('FOREIGN KEY')
  expect(() => db.value(insert(2))).toThrow('FOREIGN KEY')
  expect(db.value(insert(1))).toBe(1)
  db.close()
})
