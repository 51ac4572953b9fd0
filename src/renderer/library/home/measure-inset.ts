/** A `ref` that mirrors its element's height into a custom property of the parent. */
export function measureLibraryInset(property: `--${string}`) {
  return (element: HTMLDivElement) => {
    const style = element.parentElement?.style
    const observer = new ResizeObserver(([entry]) =>
      style?.setProperty(property, `${Math.round(entry?.borderBoxSize[0]?.blockSize ?? 0)}px`),
    )
    observer.observe(element)
    return () => {
      observer.disconnect()
      style?.removeProperty(property)
    }
  }
}
