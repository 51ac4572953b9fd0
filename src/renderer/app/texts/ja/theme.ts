import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const theme = {
  title: 'テーマ',
  light: 'ライト',
  dark: 'ダーク',
  system: 'システムに合わせる',
  readerPaperNames: {
    纸白: '紙白',
    暖米: '生成り',
    淡绿: '淡緑',
    冷灰: '青灰',
    米色: 'ベージュ',
    松烟: '松煙',
    黛蓝: '藍',
    纯白: '純白',
    深蓝: '紺',
  },
} satisfies Texts['theme']
