import type { RefCallback } from 'react'
import type { NoteHeights } from './rail-groups.ts'

export const RAIL_PAINT_OVERSCAN_PX = 1000

export interface NoteRegistry {
  elements: ReadonlyMap<string, HTMLElement>
  /** The `ref` of every card; it is known by its `data-annotation-id`. */
  noteRef: RefCallback<HTMLElement>
  dispose(): void
}

/** Watches the drawn cards: reports their heights once a frame and marks those far off screen. */
export function createNoteRegistry(onMeasured: (heights: NoteHeights) => void): NoteRegistry {
  const elements = new Map<string, HTMLElement>()
  let waiting = new Map<string, number>()
  let frame: number | null = null
  let visibility: IntersectionObserver | undefined

  function report() {
    const heights = waiting
    waiting = new Map()
    frame = null
    onMeasured(heights)
  }

  const sizes = new ResizeObserver((entries) => {
    for (const { target, contentRect } of entries) {
      const id = target.getAttribute('data-annotation-id')
      if (!id || contentRect.height <= 0) continue
      waiting.set(id, Math.ceil(contentRect.height))
      frame ??= requestAnimationFrame(report)
    }
  })

  function noteRef(element: HTMLElement | null) {
    const id = element?.dataset.annotationId
    if (!element || !id) return undefined
    visibility ??= new IntersectionObserver(markOffscreen, {
      root: element.closest('.reader-surface'),
      rootMargin: `${RAIL_PAINT_OVERSCAN_PX}px 0px`,
    })
    elements.set(id, element)
    sizes.observe(element)
    visibility.observe(element)
    return () => {
      sizes.unobserve(element)
      visibility?.unobserve(element)
      if (elements.get(id) !== element) return
      elements.delete(id)
      waiting.delete(id)
    }
  }

  function dispose() {
    sizes.disconnect()
    visibility?.disconnect()
    if (frame !== null) cancelAnimationFrame(frame)
    frame = null
  }

  return { elements, noteRef, dispose }
}

function markOffscreen(entries: IntersectionObserverEntry[]) {
  for (const { target, isIntersecting } of entries)
    target.toggleAttribute('data-rail-offscreen', !isIntersecting)
}
