import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const reader = {
  emptySource: 'Select an article to start reading',
} satisfies Texts['reader']
