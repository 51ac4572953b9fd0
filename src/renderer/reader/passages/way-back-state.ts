import { createStore } from 'zustand'

/** Where a reader stood, known by the words there, so that a zoom, another font or a late picture moves it along. */
export interface ReaderPlace {
  /** How many screens the reader has gone on since; less than none when it was backwards. */
  screensOn: () => number
  /** Back to the very line. */
  goBack: () => void
}

export interface WayBack {
  /** Where the first of several steps began. */
  from: ReaderPlace
  /** Where the text stood still last; missing while the next step leads on. */
  stood?: ReaderPlace
  /** How many screens were read on since the last step. The button is there while this is: not at the first place. */
  read?: number
}

/** Whoever has gone so far reads on, and no longer looks something up. */
const READ_ON_SCREENS = 3
/** Less is no move: a new layout brings the same words back, though not to the pixel. */
const MOVED_SCREENS = 0.5
const STILL_MS = 300

/** Something is about to lead the reader away. */
export function left(way: WayBack | undefined, here: ReaderPlace): WayBack {
  return { from: here, ...(way?.stood ? rested(way, here) : way), stood: undefined }
}

/** The text has come to rest. */
export function rested(way: WayBack | undefined, here: ReaderPlace): WayBack | undefined {
  if (!way) return undefined
  const { from, stood } = way
  const isAway = Math.abs(from.screensOn()) >= 1
  if (!stood) return { from, stood: here, read: isAway ? 0 : undefined }
  const moved = stood.screensOn()
  if (Math.abs(moved) < MOVED_SCREENS) return way
  const read = (way.read ?? Infinity) + moved
  return isAway && Math.abs(read) < READ_ON_SCREENS ? { from, stood: here, read } : undefined
}

/** The one way back of a reader, whatever has led away. */
export function createWayBack(keepPlace: () => ReaderPlace | null | undefined) {
  const store = createStore<{ way?: WayBack }>(() => ({}))
  let leading = 0
  let ledToNote = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function apply(rule: typeof rested) {
    const here = keepPlace()
    if (here) store.setState(({ way }) => ({ way: rule(way, here) }))
  }

  /** To be called whenever the text has moved: it rests when that was the last time for a moment. */
  function moved() {
    clearTimeout(timer)
    if (store.getState().way) timer = setTimeout(() => leading === 0 && apply(rested), STILL_MS)
  }

  /**
   * Goes elsewhere in the text. A button will lead back to where the first of several steps began, but a link or a search
   * that follows steps `toNote` has a way back of its own.
   */
  async function lead<Result>(go: () => Result | Promise<Result>, toNote = false): Promise<Result> {
    if (ledToNote && !toNote) store.setState({ way: undefined })
    ledToNote = toNote
    apply(left)
    leading++
    try {
      return await go()
    } finally {
      leading--
      moved()
    }
  }

  /** Takes the button away. It returns when something that was under way leads off after all. */
  function forget() {
    store.setState(({ way }) => ({ way: way && leading > 0 ? { from: way.from } : undefined }))
  }

  return { ...store, forget, lead, moved }
}
