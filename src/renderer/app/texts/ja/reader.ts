import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const reader = {
  emptySource: '読む記事を選択してください',
} satisfies Texts['reader']
