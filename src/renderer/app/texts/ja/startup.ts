import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const startup = {
  library: 'ライブラリ',
  agents: 'アシスタント',
  stats: '統計',
} satisfies Texts['startup']
