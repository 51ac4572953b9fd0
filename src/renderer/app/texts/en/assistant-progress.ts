import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const assistantProgress = {
  processSteps: 'Steps',
  steps: {
    article_outline: 'Check the outline',
    read_article: 'Read the text',
    search_article: 'Search the text',
    search_reading_memory: 'Search existing notes',
    read_thread: 'Read a thread',
  },
  fallback: {
    answerCut: 'Cut off at the model’s output limit',
    fastResponse: 'Deep exploration did not finish. Switched to a quick reply.',
  },
} satisfies Texts['assistantProgress']
