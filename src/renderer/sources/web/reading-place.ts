import { bilingualTranslationSelector, prepareTextOffsetRangeResolver } from '#core/page/text-offsets.ts'
import { firstVisibleOffset, type ReaderElements } from './article-geometry.ts'
import { measureSourceScroll } from './translation/source-scroll.ts'

export function maxScrollTop({ scrollHeight, clientHeight }: Element): number {
  return Math.max(0, scrollHeight - clientHeight)
}

/**
 * Opens the article at a share of its length, and keeps the reader's place whenever the text is laid out
 * anew: that share while fonts and images arrive, and from the first scroll on the line that is being read.
 * Gives the function through which the reader's own changes of the text are made.
 */
export function keepReadingPlace(elements: ReaderElements, openAt: number, signal: AbortSignal) {
  const { article, viewport } = elements
  function topAtShare() {
    const { fromSource, max } = measureSourceScroll(elements)
    return openAt && fromSource(max * openAt)
  }
  let wantedTop: (() => number) | null = topAtShare
  let restingTop = 0
  let knownHeight = 0

  function lineBeingRead() {
    const offset = viewport.scrollTop > 0 ? firstVisibleOffset(elements) : null
    const line = offset === null ? null : characterAt(article, offset)
    if (!line) return null
    const lineTop = () => line.getBoundingClientRect().top - viewport.getBoundingClientRect().top
    const gap = lineTop()
    return () => viewport.scrollTop + lineTop() - gap
  }

  function returnToPlace() {
    knownHeight = article.offsetHeight
    if (!wantedTop) return
    const top = wantedTop()
    // Any assignment ends a smooth scroll, also one that has not moved yet.
    if (Math.abs(viewport.scrollTop - top) >= 1) viewport.scrollTop = top
    restingTop = viewport.scrollTop
  }
  // At once, so that the first highlights and cards to be drawn are those of this place.
  returnToPlace()
  const sizes = new ResizeObserver(returnToPlace)
  sizes.observe(article)
  signal.addEventListener('abort', () => sizes.disconnect())

  function onScroll() {
    // The browser also scrolls by itself after a new layout, before the observer hears of that.
    if (viewport.scrollTop !== restingTop && article.offsetHeight === knownHeight) wantedTop = null
  }
  function onScrollEnd() {
    wantedTop ??= lineBeingRead()
    restingTop = viewport.scrollTop
  }
  viewport.addEventListener('scroll', onScroll, { passive: true, signal })
  viewport.addEventListener('scrollend', onScrollEnd, { signal })

  return (change: () => void): void => {
    onScroll()
    if (wantedTop === topAtShare && hasArrived(article)) wantedTop = lineBeingRead()
    const top = wantedTop ?? lineBeingRead()
    change()
    knownHeight = article.offsetHeight
    // Mostly the browser has followed by itself, and a scroll that is under way should go on.
    const missed = top ? top() - viewport.scrollTop : 0
    if (Math.abs(missed) >= 1) viewport.scrollTop += missed
    restingTop = viewport.scrollTop
  }
}

function hasArrived(article: HTMLElement): boolean {
  const images = [...article.querySelectorAll('img')]
  return (
    document.fonts.status === 'loaded' &&
    images.every(({ complete, loading }) => complete || loading === 'lazy')
  )
}

/** The first character from an offset on that is drawn: the white space between blocks has no place. */
function characterAt(article: HTMLElement, offset: number): Range | null {
  const source = prepareTextOffsetRangeResolver(article, bilingualTranslationSelector)
  const blanks = source.text.slice(offset).search(/\S/)
  const range = blanks < 0 ? null : source.range(offset + blanks, offset + blanks + 1)
  return range?.getClientRects().length ? range : null
}
