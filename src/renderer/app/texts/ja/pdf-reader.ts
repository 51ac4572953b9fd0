import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const pdfReader = {
  readFailed: 'PDFの読み込みに失敗しました',
  sourceMissing: '元の PDF ファイルがありません。ローカルファイルを再選択するか、再インポートしてください。',
  relinkSource: 'ローカルファイルを選択',
  relinkSuccess: 'ローカルの PDF ファイルを関連付け直しました',
  relinkFailed: '選択したファイルを使用できません。有効な PDF ファイルを選んでください。',
  initializing: 'PDFium を初期化しています',
  embedLoadFailed: 'この文書を読み込めませんでした。',
  fileLocked: 'ファイルはパスワードで保護されています。パスワードのないコピーをインポートしてください。',
  fileDamaged: 'ファイルが破損しているか、PDF ではありません。再インポートしてください。',
  loadingEmbedDocument: '文書を読み込んでいます',
  restoringPage: '{{page}} ページに戻っています',
  crossPageSelectionUnsupported:
    'ページ間のハイライトはサポートされていません。 1 ページ上のテキストを選択します。',
  pageLabel: '{{page}} ページ',
  pageRange: '{{start}}-{{end}} ページ',
} satisfies Texts['pdfReader']
