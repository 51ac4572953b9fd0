import type {
  ArticleTextSnapshot,
  AssistantCancelRequest,
  AssistantDelivery,
  AssistantDeliveryRequest,
  AssistantPassage,
  AssistantRunEvent,
} from '#shared/agents/assistant-runtime-types.ts'
import { annotationAndMain, mainOnly, noArgs, type Descriptors } from './descriptor.ts'

export interface AssistantChannels {
  'assistant:save-article-text': (request: { articleId: string; snapshot: ArticleTextSnapshot }) => void
  'assistant:has-article-text': (articleId: string) => boolean
  'assistant:deliver': (request: AssistantDeliveryRequest) => AssistantDelivery
  'assistant:cancel': (request: AssistantCancelRequest) => boolean
  'assistant:runs': (articleId: string) => AssistantRunEvent[]
  'assistant:reveal-passage': (passage: AssistantPassage) => void
  'assistant:open-model-settings': () => void
}

// A delivery may wait for a backup, which waits for every lease: so it holds one only for each database step.
const anyWindow = { roles: annotationAndMain, validation: 'schema', databaseIndependent: true } as const

export const assistantIpcInvokeDescriptors = {
  'assistant:save-article-text': { ...anyWindow, route: ['assistant', 'saveArticleText'], roles: mainOnly },
  'assistant:has-article-text': { ...anyWindow, route: ['assistant', 'hasArticleText'], roles: mainOnly },
  'assistant:deliver': { ...anyWindow, route: ['assistant', 'deliver'] },
  'assistant:cancel': { ...anyWindow, route: ['assistant', 'cancel'] },
  'assistant:runs': { ...anyWindow, route: ['assistant', 'runs'] },
  'assistant:reveal-passage': { ...anyWindow, route: ['assistant', 'revealPassage'] },
  'assistant:open-model-settings': {
    ...anyWindow,
    route: ['assistant', 'openModelSettings'],
    validation: noArgs,
  },
} as const satisfies Descriptors<AssistantChannels>
