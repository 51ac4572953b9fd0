/**
 * Returns the dot product of `one` and the vector that begins at `start` in `other`. Four separate sums are faster than
 * one, because their additions don't have to wait for each other.
 */
export function dotProduct(one: Float32Array, other: Float32Array, start = 0): number {
  const at = (index: number) => (one[index] ?? 0) * (other[start + index] ?? 0)
  let [a, b, c, d] = [0, 0, 0, 0]
  for (let index = 0; index < one.length; index += 4) {
    a += at(index)
    b += at(index + 1)
    c += at(index + 2)
    d += at(index + 3)
  }
  return a + b + c + d
}
