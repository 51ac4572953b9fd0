let region: HTMLElement | undefined

/** Where the island is drawn. An open dialog hides the page from assistive technology, but not live regions. */
export function islandRegion(): HTMLElement {
  if (!region) {
    region = document.createElement('div')
    region.setAttribute('aria-live', 'polite')
    document.body.append(region)
  }
  return region
}
