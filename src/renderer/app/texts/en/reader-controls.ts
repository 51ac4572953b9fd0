import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const readerControls = {
  previousPage: 'Previous page',
  nextPage: 'Next page',
  jumpEbookProgress: 'Jump to reading progress',
  jumpPdfPage: 'Jump to PDF page',
  pdfZoom: 'PDF zoom',
  pdfFitWidth: 'Fit width',
  pdfFitPage: 'Fit page',
  pdfActualSize: '100%',
  pdfEyeCare: 'Dark eye-care filter',
  pdfEyeCareOriginal: 'Original',
  pdfEyeCareDark: 'Dark eye-care',
} satisfies Texts['readerControls']
