const COMMON_CHARACTERS = 3000

/** Chinese lines of 50 characters on average, and a chapter's title for every hundred. */
export function novelLines(count: number): string[] {
  let seed = 1
  const below = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit
  const character = () => String.fromCodePoint(0x4e00 + below(COMMON_CHARACTERS))
  const clause = () => Array.from({ length: 6 + below(12) }, character).join('')
  return Array.from({ length: count }, (_, n) =>
    n % 100 === 0
      ? `${n / 100 + 1}、${clause()}`
      : `${Array.from({ length: 2 + below(5) }, clause).join('，')}。`,
  )
}
