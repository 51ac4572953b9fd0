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
  menu.style.left = `${clamp(x, 0, area.width - menu.offsetWidth - EDGE_MARGIN)}px`
  menu.style.top = `${clamp(y, area.top + EDGE_MARGIN, area.bottom - menu.offsetHeight - EDGE_MARGIN)}px`
}
