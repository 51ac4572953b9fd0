import { clamp } from '#shared/clamp.ts'

/** The part of the canvas that is on screen, in the canvas's pixels. */
export interface VisibleArea {
  top: number
  bottom: number
  width: number
}

export interface Size {
  width: number
  height: number
}

const EDGE_MARGIN = 8

/** For an element that stands directly on the canvas. */
export function visibleCanvasArea(element: HTMLElement): VisibleArea {
  const canvas = element.parentElement ?? element
  const surface = element.closest('.reader-surface') ?? document.documentElement
  const top = surface.getBoundingClientRect().top - canvas.getBoundingClientRect().top
  return { top, bottom: top + surface.clientHeight, width: canvas.clientWidth }
}

/** Puts a menu's corner at a point of the canvas, or as near as keeps all of it in sight. */
export function placeMenu(menu: HTMLElement, { x, y }: { x: number; y: number }) {
  const area = visibleCanvasArea(menu)
  placeFloat(menu, {
    left: clamp(x, 0, area.width - menu.offsetWidth - EDGE_MARGIN),
    top: clamp(y, area.top + EDGE_MARGIN, area.bottom - menu.offsetHeight - EDGE_MARGIN),
  })
}

/** Puts something on the canvas, further left where it would lie under the chat's button. */
export function placeFloat(float: HTMLElement, { left, top }: { left: number; top: number }) {
  const button = float.closest('.reader-app')?.querySelector('.reader-chat-launcher')?.getBoundingClientRect()
  const canvas = float.parentElement?.getBoundingClientRect()
  const meets = button?.width && canvas && canvas.top + top + float.offsetHeight > button.top - EDGE_MARGIN
  const room = meets ? button.left - canvas.left - float.offsetWidth - EDGE_MARGIN : Infinity
  float.style.left = `${Math.min(left, Math.max(0, room))}px`
  float.style.top = `${top}px`
}
