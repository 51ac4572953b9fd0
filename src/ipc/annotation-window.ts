import type {
  AnnotationWindowOpenInput,
  AnnotationWindowOpenResult,
  DiscussionTransitionMessage,
  DiscussionTransitionResponse,
  DiscussionWindowOpenInput,
  DiscussionWindowStateEvent,
  DistillationCommittedEvent,
  SedimentationCommitResult,
} from '#shared/annotation-windows.ts'
import { annotationAndMain, annotationOnly, mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface AnnotationWindowChannels {
  'annotation-discussion:open': (input: DiscussionWindowOpenInput) => AnnotationWindowOpenResult
  'annotation-discussion:close-article': (input: { articleId: string }) => { closed: number }
  'annotation-discussion:consume-thought-draft': () => string | null
  'annotation-discussion:transition-response': (response: DiscussionTransitionResponse) => void
  'annotation-sedimentation:open': (input: AnnotationWindowOpenInput) => AnnotationWindowOpenResult
  'annotation-sedimentation:commit': (event: DistillationCommittedEvent) => SedimentationCommitResult
}

/** Messages of the main process to one chosen window, with their payload. */
export interface AnnotationWindowEvents {
  'annotation-discussion:window-state': DiscussionWindowStateEvent
  'annotation-discussion:thought-draft-available': undefined
  'annotation-discussion:transition': DiscussionTransitionMessage
  'annotation-distillation:committed': DistillationCommittedEvent
  'annotation-window:closing': undefined
}

// These wait for the browser and for animations, which no lease should outlast.
const anyWindow = { roles: annotationAndMain, validation: 'schema', databaseIndependent: true } as const

export const annotationWindowIpcInvokeDescriptors = {
  'annotation-discussion:open': { ...anyWindow, route: ['annotations', 'discussion', 'open'] },
  'annotation-discussion:close-article': {
    ...anyWindow,
    route: ['annotations', 'discussion', 'closeArticle'],
    roles: mainOnly,
  },
  'annotation-discussion:consume-thought-draft': {
    ...anyWindow,
    route: ['annotations', 'discussion', 'consumeThoughtDraft'],
    roles: annotationOnly,
    validation: noArgs,
  },
  'annotation-discussion:transition-response': {
    ...anyWindow,
    route: ['annotations', 'discussion', 'transitionResponse'],
  },
  'annotation-sedimentation:open': { ...anyWindow, route: ['annotations', 'sedimentation', 'open'] },
  'annotation-sedimentation:commit': { ...anyWindow, route: ['annotations', 'sedimentation', 'commit'] },
} as const satisfies Descriptors<AnnotationWindowChannels>
