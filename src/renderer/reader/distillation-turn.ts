import type { SoundEffectId } from '#renderer/app/kit/sounds.ts'
import type { DistillationCommittedEvent } from '#shared/annotation-windows.ts'
import type { Annotation, AnnotationDistillation } from '#shared/annotations.ts'

/** A change of a distillation that its card acts out: a turn when it comes or goes, a stamp when it changes. */
export interface DistillationAnimation {
  annotationId: string
  transition: 'update' | 'publish' | 'unpublish'
  phase: 'update' | 'morph-out' | 'morph-in'
  token: number
  overlayDistillation?: Pick<AnnotationDistillation, 'content' | 'publishedAt' | 'updatedAt'>
}

/** Shown in place of the stored one. */
export interface HeldDistillation {
  annotationId: string
  distillation: AnnotationDistillation | undefined
}

interface DistillationTurnPorts {
  /** Null lets go of it. */
  hold: (held: HeldDistillation | null) => void
  show: (animation: DistillationAnimation | null) => void
  playSound: (id: SoundEffectId) => void
}

const EVENT_GRACE_MS = 320
const MORPH_PREPARE_MS = 16
const MORPH_MS = 440
const UPDATE_MS = 850

/**
 * Acts out a publication on its card. The card is held as it was until the reader has come to it; everything else
 * goes on changing meanwhile.
 */
export function createDistillationTurn({ hold, show, playSound }: DistillationTurnPorts) {
  let awaited: { event: DistillationCommittedEvent; annotation: Annotation | undefined } | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let isIdle = true
  let token = 0

  function end() {
    clearTimeout(timer)
    isIdle = true
    awaited = null
    token++
    hold(null)
    show(null)
  }

  function start() {
    end()
    isIdle = false
  }

  function after(ms: number, next: () => void) {
    timer = setTimeout(next, ms)
  }

  return {
    cancel: end,

    /** A change came: the event that tells how to act it out follows in a moment, or never. */
    expect(held: HeldDistillation) {
      if (!isIdle) return
      start()
      hold(held)
      after(EVENT_GRACE_MS, end)
    },

    /** Shows the card as it was before the event. */
    begin(event: DistillationCommittedEvent, annotation: Annotation | undefined) {
      start()
      awaited = { event, annotation }
      const { annotationId, transition } = event
      const distillation = event.distillation ?? annotation?.distillation
      if (transition === 'update' || !distillation) return
      const status = transition === 'unpublish' ? 'published' : 'unpublished'
      hold({ annotationId, distillation: { ...distillation, status } })
    },

    /** The reader stands at the card. Gives the event that is acted out, if there is one. */
    arrive(): DistillationCommittedEvent | undefined {
      if (!awaited) return undefined
      const { event, annotation } = awaited
      awaited = null
      const { annotationId, transition } = event
      const overlayDistillation =
        transition === 'update' ? undefined : overlayOf(event.distillation ?? annotation?.distillation)
      const showPhase = (phase: DistillationAnimation['phase']) =>
        show({ annotationId, transition, phase, token, overlayDistillation })
      if (transition === 'update') {
        playSound('reader.distillation_committed')
        showPhase('update')
        after(UPDATE_MS, end)
        return event
      }
      if (transition === 'publish') playSound('reader.distillation_flipped')
      showPhase('morph-out')
      after(MORPH_PREPARE_MS, () => {
        hold(null)
        showPhase('morph-in')
        after(MORPH_MS, end)
      })
      return event
    },
  }
}

function overlayOf(distillation: AnnotationDistillation | undefined) {
  const content = distillation?.content.trim()
  return content
    ? { content, publishedAt: distillation?.publishedAt, updatedAt: distillation?.updatedAt }
    : undefined
}

/** An annotation whose distillation differs from the one that is shown. */
export function changedDistillation(
  shown: readonly Annotation[],
  next: readonly Annotation[],
): HeldDistillation | undefined {
  const before = new Map(shown.map((annotation) => [annotation.id, annotation]))
  for (const annotation of next) {
    const known = before.get(annotation.id)
    if (known && known !== annotation && !looksSame(known.distillation, annotation.distillation))
      return { annotationId: annotation.id, distillation: known.distillation }
  }
  return undefined
}

/** The reviews that come along are not seen on a card. */
function looksSame(a: AnnotationDistillation | undefined, b: AnnotationDistillation | undefined): boolean {
  return a?.status === b?.status && a?.content === b?.content && a?.publishedAt === b?.publishedAt
}
