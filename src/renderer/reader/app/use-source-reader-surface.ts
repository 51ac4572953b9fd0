import { useState, type RefObject } from 'react'
import type { ElementRef, SourceReaderSurfaceHandle } from '#renderer/reader/contract.ts'

export type SourceReaderSurface = ReturnType<typeof createSurface>

/** A reader's way to the elements of its view. Each reference reads null while no view is mounted. */
export function useSourceReaderSurface(): SourceReaderSurface {
  return useState(createSurface)[0]
}

function createSurface() {
  const handleRef: RefObject<SourceReaderSurfaceHandle | null> = { current: null }
  const live = (read: (handle: SourceReaderSurfaceHandle) => HTMLElement | null): ElementRef => ({
    get current() {
      return handleRef.current && read(handleRef.current)
    },
  })
  return {
    handleRef,
    articleRef: live((handle) => handle.getArticleElement()),
    canvasRef: live((handle) => handle.getCanvasElement()),
    railRef: live((handle) => handle.getRailElement()),
    viewportRef: live((handle) => handle.getViewportElement()),
    requestSelectionCopy: () => handleRef.current?.requestSelectionCopy(),
  }
}
