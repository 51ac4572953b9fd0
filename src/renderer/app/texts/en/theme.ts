import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const theme = {
  title: 'Theme',
  light: 'Light',
  dark: 'Dark',
  system: 'System',
  readerPaperNames: {
    纸白: 'Paper white',
    暖米: 'Warm rice',
    淡绿: 'Pale green',
    冷灰: 'Cool gray',
    米色: 'Beige',
    松烟: 'Soot black',
    黛蓝: 'Indigo',
    纯白: 'Pure white',
    深蓝: 'Deep blue',
  },
} satisfies Texts['theme']
