import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const readerControls = {
  previousPage: '前のページ',
  nextPage: '次のページ',
  jumpEbookProgress: '読書の進捗へ移動',
  jumpPdfPage: 'PDF のページへ移動',
  pdfZoom: 'PDF の拡大縮小',
  pdfFitWidth: '幅に合わせる',
  pdfFitPage: '全体を表示',
  pdfActualSize: '100%',
  pdfEyeCare: '目にやさしい暗色フィルター',
  pdfEyeCareOriginal: '元の色',
  pdfEyeCareDark: '暗色',
} satisfies Texts['readerControls']
