import { animationSourceFields } from '#shared/annotation-windows.ts'
import { clamp } from '#shared/clamp.ts'

const SHIFT_SHARE = 0.08
const MAX_SHIFT = 42

/** Where the window's content grows from: towards what was pressed, or else its own middle. */
export function openingOrigin(params: URLSearchParams, viewport: { width: number; height: number }) {
  const [x = NaN, y = NaN, width = NaN, height = NaN] = Object.values(animationSourceFields).map((field) =>
    Number(params.get(field) ?? NaN),
  )
  const hasSource = [x, y, width, height].every(Number.isFinite)

  function along(centre: number, extent: number) {
    const length = Math.max(1, extent)
    const point = hasSource ? centre : length / 2
    return {
      origin: `${(clamp(point, 0, length) / length) * 100}%`,
      shift: `${clamp((point - length / 2) * SHIFT_SHARE, -MAX_SHIFT, MAX_SHIFT)}px`,
    }
  }

  const across = along(x + width / 2, viewport.width)
  const down = along(y + height / 2, viewport.height)
  return {
    '--annotation-window-origin-x': across.origin,
    '--annotation-window-origin-y': down.origin,
    '--annotation-window-shift-x': across.shift,
    '--annotation-window-shift-y': down.shift,
  }
}
