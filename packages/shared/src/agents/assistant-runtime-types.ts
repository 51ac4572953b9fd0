import type { TextSpan } from '#shared/text-anchor.ts'

export const assistantRuntimeTaskTypes = [
  'thread_reply',
  'create_thought',
  'distillation_review',
  'selection_first',
  'co_reading_section',
] as const
export const assistantExecutionTaskTypes = ['annotation', ...assistantRuntimeTaskTypes] as const
export const assistantExecutionStatuses = ['success', 'fallback', 'error'] as const
export const assistantProgressStatuses = ['active', 'done', 'failed'] as const

export type AssistantRuntimeTaskType = (typeof assistantRuntimeTaskTypes)[number]
export type AssistantExecutionTaskType = (typeof assistantExecutionTaskTypes)[number]
export type AssistantExecutionStatus = (typeof assistantExecutionStatuses)[number]

export interface AssistantRuntimeProgressStep {
  id: string
  label: string
  status: (typeof assistantProgressStatuses)[number]
}

/** The steps of an agent's reply: shown while it is pending, kept on the saved reply. */
export interface AssistantRuntimeProgress {
  steps: AssistantRuntimeProgressStep[]
  fallbackMessage?: string
}

/** Stands as `fallbackMessage` beside an answer that its service cut off at the token limit. */
export const ANSWER_CUT_NOTICE = 'ASSISTANT_ANSWER_CUT'

/** Where an agent answers. */
export type AssistantChannel =
  | { kind: 'thread'; annotationId: string; threadId: string }
  | { kind: 'annotation'; annotationId: string }
  | { kind: 'chat'; sessionId: string }

export interface ArticleTextSection {
  id: string
  title: string
  depth?: number
  start: number
  end: number
}

/** What agents are shown in place of a stretch of the text or, where it has no length, of the blanks before it. */
export interface TextOverlay extends TextSpan {
  shown: string
}

/** An article's plain text and sections as the agents read it. */
export interface ArticleTextSnapshot {
  text: string
  /** In order, none over another. Those for white space also tell where lines begin and end, by which blocks are numbered. */
  overlays?: TextOverlay[]
  sections: ArticleTextSection[]
  /** The text as it was first read, where it is read otherwise now: the links of answers count in this one. */
  firstText?: string
}

/** A stretch of an article's text that an answer cites. */
export interface AssistantPassage {
  articleId: string
  start: number
  end: number
  /** What the link says, as a rule words of the passage. */
  link?: string
}

export interface AssistantDeliveryRequest {
  articleId: string
  channel: AssistantChannel
  agentId: string
  /** What caused the request, as a rule the reader's new message. Repeating it joins the run that it started. */
  triggerId: string
  instruction?: string
  reviewTargetCommentId?: string
  /** Lets a disabled annotation agent answer, because a thread's reply rule names it. */
  allowDisabledAgentForRule?: boolean
}

/** Other attempts of the same trigger follow it after a colon. */
export const deliveryIdFor = (agentId: string, triggerId: string) => `deliver:${agentId}:${triggerId}`

/** The wait ends with the first event of that run that settles the delivery. Null: there was nothing to say. */
export type AssistantDelivery = { runKey: string; deliveryId: string } | { runKey: null; deliveryId?: never }

export interface AssistantCancelRequest {
  articleId: string
  channel: AssistantChannel
  /** Without it, every run on the channel ends. */
  runKey?: string
}

/** Besides these, the reasons of the conversation runtime pass as they are: "aborted", "model_error" and others. */
export type AssistantRunFailureReason =
  | 'fork_missing'
  | 'unanswered'
  | 'empty_answer'
  | 'channel_deleted'
  | 'run_failed'
  | (string & {})

export interface AssistantRunEvent {
  runKey: string
  articleId: string
  agentId: string
  channel: AssistantChannel
  status: 'running' | 'done' | 'failed'
  /** The whole text so far; when done, the published content. */
  text: string
  steps: AssistantRuntimeProgressStep[]
  /** When done or failed. A run goes on while it has further deliveries. */
  settledDeliveryIds?: string[]
  /** The published comment or chat message; named just before it is saved, while the run still goes. */
  commentId?: string
  error?: AssistantRunFailureReason
  errorDetail?: string
}
