declare global {
  interface Window {
    varelithEbookLayoutDebug?: boolean
  }
}

function isSwitchedOn(area: string): boolean {
  try {
    return localStorage.getItem(`varelith:ebook-${area}-debug`) === '1'
  } catch {
    return false
  }
}

/** Writes to the console while the area's switch in local storage is on. */
export function debugEbook(area: 'layout' | 'navigation', event: string, details: () => object): void {
  if (isSwitchedOn(area) || (area === 'layout' && window.varelithEbookLayoutDebug === true)) {
    console.info(`[varelith:ebook-${area}] ${event}`, details())
  }
}

export function roundedRect(rect: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>) {
  const [left, top, width, height] = [rect.left, rect.top, rect.width, rect.height].map(Math.round)
  return { height, left, right: Math.round(rect.left + rect.width), top, width }
}
