import { startTransition, useCallback, useState } from 'react'

export interface Size {
  width: number
  height: number
}

/** An element's size, told after the frame that laid it out: what is drawn by it gets a frame of its own. */
export function useDeferredSize() {
  const [size, setSize] = useState<Size>()
  const measure = useCallback((element: HTMLDivElement) => {
    const observer = new ResizeObserver(() =>
      startTransition(() => setSize({ width: element.clientWidth, height: element.clientHeight })),
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [size, measure] as const
}
