import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const startup = {
  library: 'Library',
  agents: 'Assistants',
  stats: 'Stats',
} satisfies Texts['startup']
