import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const readingEvidence = {
  excerpt: '原文の抜粋',
  openSource: '原文に戻る',
  openDiscussion: 'ディスカッションを見る',
  locationUnavailable: '原文の位置を確認できません。保存済みの抜粋は引き続き表示されます。',
  sourceUnavailable: 'この資料は利用できなくなりました。',
  assetTypes: {
    annotation: 'ハイライト',
    comment: 'ディスカッション',
    distillation: '蒸留',
  },
  authors: {
    user: '自分の判断',
    ai: 'アシスタントとの対話',
    aiAssisted: 'AI が関わった蒸留',
    source: '原文の根拠',
  },
  relations: {
    same: '一致',
    complementary: '補完',
    opposite: '対立',
  },
} satisfies Texts['readingEvidence']
