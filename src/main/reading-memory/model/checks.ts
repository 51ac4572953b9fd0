import { isRecord } from '#shared/runtime-guards.ts'

export function check(holds: boolean, label: string, reason: string): asserts holds {
  if (!holds) throw new Error(`${label} ${reason}`)
}

export function checkedRecord(value: unknown, label: string): Record<string, unknown> {
  check(isRecord(value), label, 'must be an object')
  return value
}

export function checkedArray(value: unknown, label: string): unknown[] {
  check(Array.isArray(value), label, 'must be an array')
  return value
}

export function checkedText(value: unknown, label: string): string {
  check(typeof value === 'string' && value !== '', label, 'must be a non-empty string')
  return value
}

export function checkedCount(value: unknown, label: string): number {
  check(
    typeof value === 'number' && Number.isSafeInteger(value) && value > 0,
    label,
    'must be a positive safe integer',
  )
  return value
}
