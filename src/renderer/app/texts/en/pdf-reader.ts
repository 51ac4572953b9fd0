import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const pdfReader = {
  readFailed: 'Failed to read PDF',
  sourceMissing: 'The original PDF file is missing. Choose the local file again or re-import.',
  relinkSource: 'Choose local file',
  relinkSuccess: 'Local PDF file relinked',
  relinkFailed: 'Could not use the selected file. Choose a valid PDF file.',
  initializing: 'Initializing PDFium',
  embedLoadFailed: 'This document could not be loaded.',
  fileLocked: 'The file is protected by a password. Import a copy without one.',
  fileDamaged: 'The file is damaged or is not a PDF. Import it again.',
  loadingEmbedDocument: 'Loading the document',
  restoringPage: 'Restoring page {{page}}',
  crossPageSelectionUnsupported: 'Cross-page highlights are not supported. Select text on one page.',
  pageLabel: 'Page {{page}}',
  pageRange: 'Pages {{start}}-{{end}}',
} satisfies Texts['pdfReader']
