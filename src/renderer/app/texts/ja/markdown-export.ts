import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const markdownExport = {
  aiTag: 'AI',
  author: '著者',
  copied: 'Markdown をコピーしました',
  copyAction: 'Markdown をコピー',
  copyFailed: 'Markdownのコピーに失敗しました',
  distillation: '蒸留',
  menuAria: 'Markdown のエクスポートまたはコピー',
  otherNotes: 'その他の感想',
  saveAction: 'Markdown をエクスポート（.md）',
  saved: 'Markdown ファイルを保存しました',
  saveFailed: 'Markdownファイルのエクスポートに失敗しました',
  shortAction: 'Markdown をエクスポート',
  source: '出典',
} satisfies Texts['markdownExport']
