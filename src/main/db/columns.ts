import { customType } from 'drizzle-orm/sqlite-core'
import { parseJson } from '#shared/json.ts'

/** Stored JSON text as a value; anything that does not parse counts as absent. */
export function parseStoredJson(text: unknown): unknown {
  return typeof text === 'string' ? (parseJson(text) ?? null) : null
}

const serialized = new WeakMap<object, string>()

/** Writes a large value's JSON now, so that the transaction which stores it is short. It must not change afterwards. */
export function serializeAhead(value: object): void {
  serialized.set(value, JSON.stringify(value))
}

// Both types pass null through themselves: drizzle skips the encoder for a null value, but not for a null
// given to the placeholder of a prepared query.

/** Unlike drizzle's JSON mode, one damaged row does not fail the whole query. */
export const json = customType<{ data: unknown; driverData: string | null }>({
  dataType: () => 'text',
  toDriver: (value) =>
    value === null || value === undefined ? null : (serialized.get(value) ?? JSON.stringify(value)),
  fromDriver: parseStoredJson,
})

export const flag = customType<{ data: boolean; driverData: number | null }>({
  dataType: () => 'integer',
  toDriver: (value) => (typeof value === 'boolean' ? Number(value) : null),
  fromDriver: (value) => value === 1,
})
