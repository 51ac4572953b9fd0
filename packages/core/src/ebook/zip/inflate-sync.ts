import { Inflate, inflateSync } from 'fflate'
import { createByteCollector } from '#core/ebook/bytes.ts'
import type { InflateRawSync } from './in-memory-zip.ts'

/**
 * How many packed bytes are unpacked before the size is checked. They become about 16 MiB at most, so `maxBytes` is
 * never exceeded by much.
 */
const SLICE_BYTES = 16 * 1024

export const inflateRawSync: InflateRawSync = (data, { out, maxBytes }) => {
  if (out) return out.subarray(0, inflateSync(data, { out }).length)
  const output = createByteCollector(maxBytes)
  const inflate = new Inflate((piece) => output.add(piece))
  for (let at = 0; at < data.length; at += SLICE_BYTES) {
    inflate.push(data.subarray(at, at + SLICE_BYTES), at + SLICE_BYTES >= data.length)
  }
  return output.join()
}
