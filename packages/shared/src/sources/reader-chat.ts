import type { AssistantRuntimeProgress } from '#shared/agents/assistant-runtime-types.ts'
import type { AnnotationAnchor } from '#shared/text-anchor.ts'
import type { ArticleSourceType } from './source-type.ts'

/** The passage that a question is about. */
export interface ReaderQuestionContext {
  sourceType: ArticleSourceType
  quote: string
  title?: string
  locationLabel?: string
  anchor?: AnnotationAnchor
  nearbyText?: string
}

export interface ReaderChatMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  assistantId?: string
  assistantProgress?: AssistantRuntimeProgress
  context?: ReaderQuestionContext
  createdAt: string
}

export interface ReaderChatSession {
  id: string
  articleId: string
  title?: string
  createdAt: string
  updatedAt: string
  messages: ReaderChatMessage[]
}

export interface ReaderChatState {
  articleId: string
  activeSessionId: string
  selectedAssistantId?: string
  sessions: ReaderChatSession[]
  createdAt: string
  updatedAt: string
}

export interface ReaderChatAssistantInput {
  articleId: string
  selectedAssistantId: string
  initialSessionId: string
}

/** Chooses the chat's assistant or saves the chat. If only `articleId` is given, clears the chat. */
export type ReaderChatStateInput =
  | ReaderChatAssistantInput
  | { articleId: string; readerChatState?: ReaderChatState }
