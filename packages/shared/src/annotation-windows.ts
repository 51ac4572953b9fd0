import type { AnnotationDistillation, AnnotationIds } from './annotations.ts'

/** The value of `window` in the address of an annotation window's page. */
export const annotationWindowRoutes = {
  discussion: 'annotation-discussion',
  distillation: 'annotation-sedimentation',
} as const

export type AnnotationWindowKind = keyof typeof annotationWindowRoutes

/** The fields of that address which say where the window grows from. */
export const animationSourceFields = {
  x: 'animationSourceX',
  y: 'animationSourceY',
  width: 'animationSourceWidth',
  height: 'animationSourceHeight',
} as const

export interface WindowRect {
  x: number
  y: number
  width: number
  height: number
}

export interface AnnotationWindowOpenInput extends AnnotationIds {
  /** What was pressed, in the page that asks. */
  sourceRect?: WindowRect
}

export interface DiscussionWindowOpenInput extends AnnotationWindowOpenInput {
  thoughtDraft?: string
}

export interface AnnotationWindowOpenResult {
  reused: boolean
  windowId: number
}

export interface DiscussionWindowRecord extends AnnotationIds {
  windowId: number
  minimized: boolean
}

export type DiscussionWindowStateEvent =
  | { type: 'upsert'; window: DiscussionWindowRecord }
  | ({ type: 'remove'; windowId: number } & AnnotationIds)

export const distillationTransitions = ['publish', 'update', 'unpublish'] as const

export interface DistillationCommittedEvent extends AnnotationIds {
  distillation: AnnotationDistillation | undefined
  transition: (typeof distillationTransitions)[number]
}

export interface SedimentationCommitResult {
  closed: number
  minimized: number
}

export type DiscussionTransitionDirection = 'minimize' | 'restore'

export interface DiscussionTransitionFont {
  fontFamily: string
  fontSize: number
  fontWeight: string
  lineHeight: number
  letterSpacing: string
  color: string
}

export interface DiscussionTransitionQuote extends DiscussionTransitionFont {
  text: string
  bounds: WindowRect
}

/** A discussion window as it measures itself. */
export interface DiscussionTransitionView {
  width: number
  background: string
  quote: DiscussionTransitionQuote | null
}

export interface DiscussionTransitionIds {
  windowId: number
  transitionId: number
}

export interface DiscussionTransitionPreparation {
  direction: DiscussionTransitionDirection
  /** The window is on the screen. */
  expanded: boolean
  /** Its page as a data URL. */
  image: string
  /** Where it lies, in pixels of the main window's page. */
  bounds: WindowRect
  view: DiscussionTransitionView
}

/** "measure" goes to the discussion window, the others to the main window, which draws the movement. */
export type DiscussionTransitionStep =
  | { type: 'measure' }
  | ({ type: 'prepare' } & DiscussionTransitionPreparation)
  | { type: 'animate'; direction: DiscussionTransitionDirection }
  | { type: 'cancel' }

export type DiscussionTransitionMessage = DiscussionTransitionIds & DiscussionTransitionStep

export type DiscussionTransitionResponse = DiscussionTransitionIds &
  (
    | { type: 'measured'; view: DiscussionTransitionView }
    | { type: 'ready'; prepared: boolean }
    | { type: 'finished' }
  )
