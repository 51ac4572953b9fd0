import { isRecord } from './runtime-guards.ts'

export function optionalText(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}

export function optionalList<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined
}

/** A stored offset, index or length: a whole number from 0, also as numeric text; anything else is 0. */
export function wholeNumber(value: unknown): number {
  const number = typeof value === 'string' ? Number(value) : value
  return typeof number === 'number' && Number.isInteger(number) && number >= 0 ? number : 0
}

/** The records of a stored list that `read` accepts. */
export function validRecords<T>(
  list: unknown,
  read: (record: Record<string, unknown>) => T | undefined,
): T[] {
  if (!Array.isArray(list)) return []
  return list
    .filter(isRecord)
    .map(read)
    .filter((entry) => entry !== undefined)
}
