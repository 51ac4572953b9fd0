import type { BookSource } from '#core/ebook/book-source.ts'
import { nearestElement } from '#core/page/nodes.ts'
import { type EbookPageInfo, facingSections } from './book-positions.ts'
import type { PageSide } from './fixed-layout.ts'
import { pageGeometry, type PaginatorSettings } from './page-geometry.ts'
import { HIDDEN_NOTE } from './prepare-section.ts'
import { createSectionLoader, type LoadedSection } from './section-loader.ts'

export interface PageSetup {
  settings: PaginatorSettings
  /** Apart from the other styles, so that a change of paper does not load them again. */
  /** The faces that a section of this text may need. */
  fonts: (text: string) => string
  styles: string
}

/** Chooses a page of a section once that is laid out: by its number, or by something on it. */
export type PagePicker = (section: { document: Document; pageCount: number }) => number | Range

export interface PaginatorEvents {
  sectionLoaded(section: LoadedSection): void
  /** The pages were divided anew, and the same place is shown. */
  relaidOut(): void
}

const TAB_STOPS = ':is(a, area)[*|href], button, [controls], [tabindex], summary'

/** Shows one page or spread of a book in `element`, and keeps the place through every change of layout. */
export function createPaginator(
  book: BookSource,
  element: HTMLElement,
  options: { setup: PageSetup; events: PaginatorEvents; signal: AbortSignal },
) {
  const { events, signal } = options
  const opening = element.appendChild(document.createElement('div'))
  opening.className = 'ebook-view-opening'

  let setup = options.setup
  let geometry = measure()
  let shown: LoadedSection[] = []
  let pageIndex = 0
  let pageCount = 1
  /** What the reader was brought to. It outlasts relayouts, so that undoing a change leads back to the same page. */
  let place: Range | null = null
  /** A page chosen by its number before the fonts had come, which has to be chosen again when they do. */
  let provisionalPick: PagePicker | null = null
  let layoutVersion = 0
  let stopWatching = () => {}

  const loadSection = createSectionLoader(book, opening, {
    geometry: () => geometry,
    styles: () => setup.styles,
    fonts: setup.fonts,
    signal,
  })

  function measure() {
    const next = pageGeometry(setup.settings, element.clientWidth, element.clientHeight)
    Object.assign(opening.style, { width: `${next.width}px`, height: `${next.height}px` })
    return next
  }

  function arrange(): void {
    const [first] = shown
    pageCount = shown.map((section) => section.arrange())[0] ?? 1
    // The keyboard would stop at a page that has nothing to show for it.
    for (const { frame, document: page } of shown) frame.tabIndex = page.querySelector(TAB_STOPS) ? 0 : -1
    layoutVersion++
    element.dataset.flow = first?.fixed ? 'fixed' : first?.vertical ? 'vertical' : 'horizontal'
  }

  function showPage(index: number): void {
    pageIndex = Math.min(Math.max(index, 0), pageCount - 1)
    shown[0]?.showPage(pageIndex)
  }

  function relayOut(): void {
    const [first] = shown
    if (!first || element.clientWidth === 0) return
    const share = pageIndex / pageCount
    arrange()
    if (provisionalPick) showPicked(first, provisionalPick)
    else showPage((place && first.pageOf(place)) ?? Math.round(share * pageCount))
    events.relaidOut()
  }

  /** Late fonts and pictures move the text without any call of ours. */
  function watch({ document: page }: LoadedSection): () => void {
    let isFirstReport = true
    const observer = new ResizeObserver(() => {
      if (!isFirstReport) relayOut()
      isFirstReport = false
    })
    observer.observe(page.body)
    page.fonts.addEventListener('loadingdone', relayOut)
    return () => {
      observer.disconnect()
      page.fonts.removeEventListener('loadingdone', relayOut)
    }
  }

  function sectionsShownWith(index: number): number[] {
    return geometry.columns > 1 ? facingSections(book, index) : [index]
  }

  const shows = (indexes: number[]) => indexes.join() === shown.map(({ index }) => index).join()

  async function replaceSections(indexes: number[]): Promise<void> {
    const sides: PageSide[] = book.direction === 'rtl' ? ['right', 'left'] : ['left', 'right']
    const loaded: LoadedSection[] = []
    try {
      for (const [at, index] of indexes.entries()) {
        loaded.push(await loadSection(index, (indexes.length > 1 && sides[at]) || 'center'))
      }
    } catch (error) {
      for (const section of loaded) section.unload()
      throw error
    }

    const hadFocus = shown.some(({ frame }) => frame === document.activeElement)
    stopWatching()
    for (const section of shown) section.unload()
    shown = loaded
    arrange()
    for (const { frame } of shown) frame.style.visibility = ''
    if (hadFocus) shown[0]?.frame.focus({ preventScroll: true })
    const stops = shown.map(watch)
    stopWatching = () => stops.forEach((stop) => stop())
    shown.forEach((section) => events.sectionLoaded(section))
  }

  function showRange(section: LoadedSection, range: Range): void {
    const note = nearestElement(range.startContainer)?.closest(`[${HIDDEN_NOTE}]`)
    if (note) {
      note.removeAttribute(HIDDEN_NOTE)
      arrange()
    }
    place = range
    showPage(section.pageOf(range) ?? pageIndex)
  }

  function showPicked(section: LoadedSection, pick: PagePicker): void {
    const target = pick({ document: section.document, pageCount })
    provisionalPick = section.document.fonts.status === 'loading' ? pick : null
    if (typeof target !== 'number') return showRange(section, target)
    place = section.placeAt(Math.min(target, pageCount - 1))
    showPage(target)
    // The next turn asks where its page ends, which takes a search.
    requestIdleCallback(() => shown.includes(section) && section.placeAt(target + 2))
  }

  function resize(): void {
    if (element.clientWidth === 0) return
    const before = geometry
    geometry = measure()
    if (JSON.stringify(before) !== JSON.stringify(geometry)) relayOut()
  }

  const hostObserver = new ResizeObserver(resize)
  hostObserver.observe(element)
  signal.addEventListener('abort', () => {
    hostObserver.disconnect()
    stopWatching()
    shown = []
    place = null
  })

  return {
    /** The element through which the page is seen. */
    opening,
    laidOutSections: (): readonly LoadedSection[] => shown,
    geometry: () => geometry,
    /** Changes whenever text may have moved inside its document. */
    layoutVersion: () => layoutVersion,
    place: () => place,
    /** The page will be chosen again when its fonts have come. */
    isProvisional: () => provisionalPick !== null,
    /** For whoever has changed the text and cannot wait a frame. */
    relayOut,

    currentPageInfo(): EbookPageInfo | null {
      return shown[0] ? { sectionIndex: shown[0].index, pageIndex, pageCount } : null
    },

    /** Whether fixed pages are paired as the number of columns asks. */
    isPairedRightly: () => !shown[0] || shows(sectionsShownWith(shown[0].index)),

    configure(next: PageSetup): void {
      if (JSON.stringify(next) === JSON.stringify(setup)) return
      setup = next
      if (element.clientWidth > 0) geometry = measure()
      relayOut()
    },

    /** One call at a time. The old page stays in view until the new one is ready. */
    async show(index: number, pick: PagePicker): Promise<void> {
      const indexes = sectionsShownWith(index)
      if (!shows(indexes)) await replaceSections(indexes)
      const section = shown.find((one) => one.index === index)
      if (section) showPicked(section, pick)
    },
  }
}
