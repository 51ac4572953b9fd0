import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const source = {
  empty: 'Select an article to view the original text',
  emptyContent: 'No original content yet',
  readerChatFailed: 'Q&A request failed. Try again later.',
  requestFailedWithMessage: 'Request failed: {{message}}',
  mixedSelectionToast: 'Select only the original text or only the translation',
} satisfies Texts['source']
