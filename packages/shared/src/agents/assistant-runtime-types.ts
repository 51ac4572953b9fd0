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

/** An article's plain text and sections as the agents read it. */
export interface ArticleTextSnapshot {
  text: string
  sections: ArticleTextSection[]
}
