export const reader = {
  emptySource: '选择一篇文章开始阅读',
}
