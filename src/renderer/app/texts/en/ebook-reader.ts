import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const ebookReader = {
  opening: 'Opening ebook.',
  openFailed: 'Failed to open ebook',
  sourceMissing: 'The original ebook file is missing. Choose the local file again or re-import.',
  relinkSource: 'Choose local file',
  relinkSuccess: 'Local ebook file relinked',
  relinkFailed: 'Could not use the selected file. Choose a valid ebook file.',
  selectionLocateFailed: 'Could not locate this selection. Shorten it or select again.',
  sectionUnreadable: 'This chapter could not be read from the ebook file. Turn the page to go on.',
  chapterLabel: 'Chapter {{chapter}}',
} satisfies Texts['ebookReader']
