export const assistantProgress = {
  processSteps: '处理过程',
  steps: {
    article_outline: '查看目录',
    read_article: '读取原文',
    search_article: '检索原文',
    search_reading_memory: '查找已有批注',
    read_thread: '读取讨论',
  },
  fallback: {
    answerCut: '回答写到一半达到了模型的输出上限',
    fastResponse: '深入探索未完成，已切换快速回复',
  },
}
