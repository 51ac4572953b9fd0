import { prefersReducedMotion } from '#renderer/app/kit/reduced-motion.ts'
import { sleep } from '#shared/waiting.ts'
import { bookMotion } from './book-motion.ts'
import { sameBox } from './boxes.ts'
import { cardMotion } from './card-motion.ts'
import { FADE } from './curves.ts'
import { playReaderOpenHalo, stopReaderOpenHalo } from './halo/reader-open-halo.ts'
import {
  findCover,
  findPaper,
  isWeReadKey,
  readShape,
  type ReaderPaperTarget,
  type ReaderTransitionShape,
} from './reader-shape.ts'
import { createStage, keepLibraryInSight, type ReaderStage } from './reader-stage.ts'
import { animationsEnded, createRun, type TransitionMode, type TransitionRun } from './run.ts'
import './motion.css'

const WAITING_MARK_MS = 300
const LOAD_TIMEOUT_MS = 12_000
const RETURN_AFTER_MS = 80
const RETURN_TIMEOUT_MS = 400
/** A reader that says why it cannot show its item will never have a paper. */
const READER_FAILURE = '.source-status.is-error, .library-bookcase-screen .ui-failure'

const motions = { book: bookMotion, card: cardMotion }

let currentStage: ReaderStage | undefined
let lastShape: ReaderTransitionShape | undefined
let returning = false

/**
 * Turns the cover of the item with this key into the paper of its reader, which the caller opens meanwhile.
 * After `settle(false)` the cover goes back to its shelf. Null when there is no transition.
 */
export function startReaderOpenTransition(key: string) {
  stopReaderTransition()
  const cover = prefersReducedMotion() ? null : findCover(key)
  const shape = cover && readShape(key, cover)
  if (!cover || !shape) return null
  lastShape = shape

  let failed = false
  const stage = startStage('open', shape)
  hideCover(stage.run, cover)
  void openOntoPaper(stage, motions[shape.kind].open(stage, cover), () => failed)
  return { settle: (opened: boolean) => void (failed = !opened) }
}

/**
 * Turns the paper back into the cover that it was opened from. Calls `returnToLibrary` once, whatever happens; a
 * second click while that is to come changes nothing.
 */
export function startReaderCloseTransition(key: string, returnToLibrary: () => void): void {
  if (returning) return
  stopReaderTransition()
  const shape = lastShape?.key === key && !prefersReducedMotion() ? lastShape : null
  const paper = shape && findPaper(shape.paperSelector)
  if (!shape || !paper) return returnToLibrary()

  const stage = startStage('close', shape)
  const land = motions[shape.kind].close(stage, paper)
  const covered = stage.run.play(stage.overlay, { opacity: [0, 1] }, 0, RETURN_AFTER_MS, FADE)
  // A clock of its own would bring the shelves back before the overlay hides them, if the first frame comes late.
  returning = true
  void Promise.race([covered && animationsEnded([covered]), sleep(RETURN_TIMEOUT_MS)])
    .then(() => (returning = false))
    .then(returnToLibrary)
    .then(() => landOnShelf(stage, land))
}

/** Takes the transition and the halo away at once. */
export function stopReaderTransition(): void {
  currentStage?.run.finish()
  stopReaderOpenHalo()
}

/** As the reader takes the library's place, before that is drawn. */
export function coverReaderArrival(): void {
  if (currentStage?.run.mode === 'open') keepLibraryInSight(currentStage)
}

/** For a reader that goes away without having been closed. */
export function stopReaderOpenTransition(): void {
  if (currentStage?.run.mode === 'open') stopReaderTransition()
}

export async function readerTransitionIdle(): Promise<void> {
  await currentStage?.run.finished
}

function startStage(mode: TransitionMode, shape: ReaderTransitionShape) {
  const run = createRun('data-reader-transition', mode)
  run.onFinish(() => (currentStage = undefined))
  return (currentStage = createStage(run, shape))
}

/** Its copy stands in for it. */
function hideCover(run: TransitionRun, cover: HTMLElement) {
  cover.style.visibility = 'hidden'
  run.onFinish(() => cover.style.removeProperty('visibility'))
}

async function openOntoPaper(
  stage: ReaderStage,
  grow: (paper: ReaderPaperTarget) => void,
  hasFailed: () => boolean,
) {
  const { run, overlay, shape } = stage
  const outcome = await waitForPaper(stage, hasFailed)
  if (!outcome) return
  overlay.classList.remove('is-waiting')
  if (outcome === 'not-opened') run.reverse()
  else if (outcome === 'unreadable') run.play(overlay, { opacity: [1, 0] }, 0, 140, FADE)
  else grow(outcome)
  const completed = await run.playOut()
  if (completed && typeof outcome === 'object' && !isWeReadKey(shape.key))
    playReaderOpenHalo(shape.paperSelector)
}

/** The paper counts once it has held still from one frame to the next. Null when the run was cut short. */
async function waitForPaper({ run, overlay, shape }: ReaderStage, hasFailed: () => boolean) {
  let previous: ReaderPaperTarget | null = null
  while (await run.nextFrame()) {
    const paper = findPaper(shape.paperSelector)
    if (paper && previous && sameBox(paper.box, previous.box)) return paper
    previous = paper
    if (document.querySelector(READER_FAILURE)) return 'unreadable'
    if (hasFailed() || run.elapsed() > LOAD_TIMEOUT_MS) return 'not-opened'
    overlay.classList.toggle('is-waiting', run.elapsed() > WAITING_MARK_MS)
  }
  return null
}

async function landOnShelf({ run, shape }: ReaderStage, land: (cover: HTMLElement | null) => void) {
  const deadline = run.elapsed() + RETURN_TIMEOUT_MS
  while (await run.nextFrame()) {
    const cover = findCover(shape.key)
    // Having been read, the item is often about to move to the front.
    const inPlace = cover && !cover.closest('[data-list-loading]')
    if (!inPlace && run.elapsed() < deadline) continue
    cover?.scrollIntoView({ block: 'nearest' })
    if (cover) hideCover(run, cover)
    land(cover)
    await run.playOut()
    return
  }
}
