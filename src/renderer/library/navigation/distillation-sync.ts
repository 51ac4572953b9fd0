import { createStore } from 'zustand'
import type { SoundEffectId } from '#renderer/app/kit/sounds.ts'
import { recordRendererPerformanceTiming, rendererPerformanceElapsedMs } from '#renderer/app/kit/timing.ts'
import type { DistillationAnimation } from '#renderer/reader/bookcase-props.ts'
import type { DistillationCommittedEvent } from '#shared/annotation-windows.ts'
import type { Article } from '#shared/sources/article-types.ts'
import {
  articleAroundCommit,
  articleDistillationStateChanged,
  articleReusingAnnotations,
} from './distillation-states.ts'
import { articleUpdateCanReplace, type ReadingLibraryRouteEvent } from './route.ts'

interface DistillationSyncPorts {
  currentArticle: () => Article | null
  playSound: (id: SoundEffectId) => void
  /** Null also when the read fails. */
  read: (articleId: string) => Promise<Article | null>
  send: (event: ReadingLibraryRouteEvent) => void
}

type Lifecycle = {
  /** The article that has to stay on the screen for the lifecycle to go on. */
  shownId: string | undefined
  /** The copy to leave on the screen at the end. */
  pending: Article | undefined
  timer?: ReturnType<typeof setTimeout>
} & (
  | { status: 'waiting-for-commit-event'; event?: never }
  | { status: 'loading' | 'waiting-for-focus' | 'animating'; event: DistillationCommittedEvent }
)

const DISTILLATION_SYNC_EVENT_GRACE_MS = 320
const DISTILLATION_MORPH_PREPARE_MS = 16
const DISTILLATION_MORPH_MS = 440
const DISTILLATION_UPDATE_MS = 850

/**
 * Acts out a publication on its card. The reader first goes to the card as it was; fresher copies of the article
 * wait until the card has turned.
 */
export function createDistillationSync({ currentArticle, playSound, read, send }: DistillationSyncPorts) {
  const animation = createStore<DistillationAnimation | null>(() => null)
  let lifecycle: Lifecycle | undefined
  let token = 0
  let lastReserved = 0

  function begin(next: Lifecycle | undefined) {
    clearTimeout(lifecycle?.timer)
    lifecycle = next
    token++
    animation.setState(null)
  }

  function complete() {
    const pending = lifecycle?.pending
    begin(undefined)
    if (pending) replace(pending)
  }

  function replace(article: Article) {
    send({ type: 'update-article', articleId: article.id, update: () => article })
  }

  /** Each staged state is later than all before it, or a read of the article would undo it. */
  function staged(article: Article, event: DistillationCommittedEvent, moment: 'before' | 'after') {
    const times = [article.updatedAt, event.distillation?.updatedAt].map(
      (time) => Date.parse(time ?? '') || 0,
    )
    lastReserved = Math.max(Date.now(), Math.max(lastReserved, ...times) + 1)
    return articleAroundCommit(article, event, moment, new Date(lastReserved).toISOString())
  }

  async function onCommitted(event: DistillationCommittedEvent) {
    const startedAt = performance.now()
    const shownId = currentArticle()?.id
    const own: Lifecycle = { status: 'loading', event, shownId, pending: lifecycle?.pending }
    begin(own)
    record('distillation_event_received', event)
    const stored = await read(event.articleId)
    if (lifecycle !== own) return
    const elapsedMs = rendererPerformanceElapsedMs(startedAt)
    if (!stored) {
      complete()
      return record('distillation_article_missing', event, { elapsedMs })
    }

    const held = own.pending?.id === stored.id && articleUpdateCanReplace(stored, own.pending) && own.pending
    const pending = articleReusingAnnotations(currentArticle(), held || stored)
    lifecycle = { status: 'waiting-for-focus', event, shownId: pending.id, pending }
    send({
      type: 'show-article',
      article: staged(pending, event, 'before'),
      focusAnnotationId: event.annotationId,
    })
    const annotationExists = pending.annotations.some(({ id }) => id === event.annotationId)
    record('focus_set', event, { articleSourceType: pending.sourceType, annotationExists, elapsedMs })
  }

  function onFocusedAnnotation(annotationId: string | null) {
    const own = lifecycle
    recordRendererPerformanceTiming('reader_focus', {
      source: 'library',
      phase: 'focus_consumed',
      articleId: currentArticle()?.id,
      annotationId,
      pendingTransition: own?.status === 'waiting-for-focus' ? own.event.transition : undefined,
    })
    if (own?.status !== 'waiting-for-focus') return
    own.status = 'animating'
    record('distillation_animation_start', own.event, { token })
    animate(own, own.event)
  }

  function animate(own: Lifecycle, event: DistillationCommittedEvent) {
    const { articleId, annotationId, transition } = event
    const overlayDistillation = transition === 'update' ? undefined : overlayOf(currentArticle(), event)
    const startPhase = (phase: DistillationAnimation['phase']) =>
      animation.setState({ annotationId, transition, phase, token, overlayDistillation }, true)

    function showCommitted(phase: DistillationAnimation['phase'], duration: number) {
      send({ type: 'update-article', articleId, update: (article) => staged(article, event, 'after') })
      startPhase(phase)
      own.timer = setTimeout(complete, duration)
    }

    if (transition === 'update') {
      playSound('reader.distillation_committed')
      return showCommitted('update', DISTILLATION_UPDATE_MS)
    }
    if (transition === 'publish') playSound('reader.distillation_flipped')
    startPhase('morph-out')
    own.timer = setTimeout(
      () => showCommitted('morph-in', DISTILLATION_MORPH_MS),
      DISTILLATION_MORPH_PREPARE_MS,
    )
  }

  /** A changed distillation is held for a moment: the event that animates it comes after the change. */
  function acceptExternalArticle(next: Article) {
    const shown = currentArticle()
    if (shown?.id !== next.id || !articleUpdateCanReplace(lifecycle?.pending ?? shown, next)) return
    if (lifecycle?.event) {
      lifecycle.pending = next
    } else if (articleDistillationStateChanged(shown, next)) {
      const timer = setTimeout(complete, DISTILLATION_SYNC_EVENT_GRACE_MS)
      begin({ status: 'waiting-for-commit-event', shownId: next.id, pending: next, timer })
    } else {
      begin(undefined)
      replace(next)
    }
  }

  return {
    animation,
    onCommitted,
    onFocusedAnnotation,
    acceptExternalArticle,
    onRouteChanged() {
      if (lifecycle && lifecycle.shownId !== currentArticle()?.id) begin(undefined)
    },
    cancel: () => begin(undefined),
  }
}

function overlayOf(article: Article | null, { annotationId, distillation }: DistillationCommittedEvent) {
  const shown = distillation ?? article?.annotations.find(({ id }) => id === annotationId)?.distillation
  const content = shown?.content.trim()
  return content ? { content, publishedAt: shown?.publishedAt, updatedAt: shown?.updatedAt } : undefined
}

function record(phase: string, event: DistillationCommittedEvent, data?: Record<string, unknown>) {
  const { articleId, annotationId, transition } = event
  const ids = { articleId, annotationId, transition }
  recordRendererPerformanceTiming('reader_focus', { source: 'library', phase, ...ids, ...data })
}
