/** A `ref` that mirrors its element's height into a custom property of the parent. */
export function measureLibraryInset(property: `--${string}`) {
  return (element: HTMLDivElement) => {
    const style = element.parentElement?.style
    const observer = new ResizeObserver(() => style?.setProperty(property, `${element.offsetHeight}px`))
    observer.observe(element)
    return () => {
      observer.disconnect()
      style?.removeProperty(property)
    }
  }
}
