import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const assistantProgress = {
  processSteps: '処理の流れ',
  steps: {
    article_outline: '目次を確認',
    read_article: '本文を読む',
    search_article: '本文を検索',
    search_reading_memory: '既存の注釈を探す',
    read_thread: 'スレッドを読む',
  },
  fallback: {
    answerCut: 'モデルの出力上限に達し、回答が途中で切れています',
    fastResponse: '深層探索はまだ終わっていません。クイック返信に切り替えました。',
  },
} satisfies Texts['assistantProgress']
