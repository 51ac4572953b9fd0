import { clamp } from '#shared/clamp.ts'
import type { Rect } from '#shell/types.ts'

/** The bounds made as small, and moved as far, as it takes to lie inside the area. */
export function fitInto(bounds: Rect, area: Rect): Rect {
  const width = Math.min(bounds.width, area.width)
  const height = Math.min(bounds.height, area.height)
  return {
    x: clamp(bounds.x, area.x, area.x + area.width - width),
    y: clamp(bounds.y, area.y, area.y + area.height - height),
    width,
    height,
  }
}
