export const readingEvidence = {
  excerpt: '原文摘录',
  openSource: '回到原文',
  openDiscussion: '查看讨论',
  locationUnavailable: '暂时无法定位原文，保留当时的摘录。',
  sourceUnavailable: '这份资料已不可用。',
  assetTypes: {
    annotation: '划线',
    comment: '讨论',
    distillation: '沉淀',
  },
  authors: {
    user: '我的判断',
    ai: '助手讨论',
    aiAssisted: 'AI 参与的提炼',
    source: '原文证据',
  },
  relations: {
    same: '一致',
    complementary: '互补',
    opposite: '相反',
  },
}
