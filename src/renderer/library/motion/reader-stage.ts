import { createLayer, snapshotOf } from './elements.ts'
import { type ReaderPaperTarget, type ReaderTransitionShape } from './reader-shape.ts'
import type { TransitionRun } from './run.ts'

const OPAQUE = 0.98

export type ReaderStage = ReturnType<typeof createStage>

/** How one kind of cover becomes the reader's paper, and the paper a cover again. Each begins at once. */
export interface CoverMotion {
  /** Answers what follows when the paper has been found. */
  open: (stage: ReaderStage, cover: HTMLElement) => (paper: ReaderPaperTarget) => void
  /** Answers what follows when the shelves are back, with or without the item's cover on them. */
  close: (stage: ReaderStage, paper: ReaderPaperTarget) => (cover: HTMLElement | null) => void
}

/** Lays the run's overlay over the window. */
export function createStage(run: TransitionRun, shape: ReaderTransitionShape) {
  const overlay = createLayer('reader-transition')
  const backdrop = createLayer('reader-transition-backdrop')
  overlay.append(backdrop)
  document.body.append(overlay)
  run.onFinish(() => overlay.remove())
  return { run, shape, overlay, backdrop }
}

/** To be called as the reader takes the library's place, often while the backdrop is still fading in over that. */
export function keepLibraryInSight({ overlay, backdrop }: ReaderStage): void {
  const shell = document.querySelector<HTMLElement>('.app-shell')
  if (shell && Number(getComputedStyle(backdrop).opacity) < OPAQUE) overlay.prepend(snapshotOf(shell))
}
