import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const ebookReader = {
  opening: '電子書籍を開いています。',
  openFailed: '電子ブックを開けませんでした',
  sourceMissing:
    '元の電子書籍ファイルが見つかりません。ローカルファイルを再選択するか、再インポートしてください。',
  relinkSource: 'ローカルファイルを選択',
  relinkSuccess: 'ローカルの電子書籍ファイルを関連付け直しました',
  relinkFailed: '選択したファイルを使用できません。有効な電子書籍ファイルを選んでください。',
  selectionLocateFailed: 'この選択項目が見つかりませんでした。短くするか、再度選択してください。',
  sectionUnreadable: 'この章は電子書籍ファイルから読み込めませんでした。ページをめくると続きを読めます。',
  chapterLabel: '第 {{chapter}} 章',
} satisfies Texts['ebookReader']
