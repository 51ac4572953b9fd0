import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const source = {
  empty: '原文を表示するには記事を選択してください',
  emptyContent: 'オリジナルのコンテンツはまだありません',
  readerChatFailed: 'Q&A リクエストは失敗しました。後でもう一度試してください。',
  requestFailedWithMessage: 'リクエストに失敗しました：{{message}}',
  mixedSelectionToast: '原文のみ、または翻訳のみを選択してください',
} satisfies Texts['source']
