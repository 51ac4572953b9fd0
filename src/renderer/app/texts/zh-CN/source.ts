export const source = {
  empty: '选择一篇文章查看原文',
  emptyContent: '暂无原文内容',
  readerChatFailed: '问答请求失败，请稍后重试',
  requestFailedWithMessage: '请求失败：{{message}}',
  mixedSelectionToast: '请只选择原文或只选择译文',
}
