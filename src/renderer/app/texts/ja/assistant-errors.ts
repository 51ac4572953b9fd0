import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const assistantErrors = {
  agentNotFound: 'アシスタント {{name}} が見つかりませんでした。',
  reviewAgentNotFound: 'レビュー アシスタント {{name}} が見つかりませんでした。',
  providerUnconfigured: '利用可能なモデルサービスまたはモデルが未設定です。',
  authFailed: 'API キーが無効または認証に失敗しました。モデル設定を確認してください。',
  insufficientBalance: '残高または利用枠が不足しています。確認後に再試行してください。',
  rateLimited: 'リクエスト制限（429）に達しました。少し待ってから再試行してください。',
  networkError: 'ネットワークエラーまたはタイムアウトです。接続を確認して再試行してください。',
  aborted: '生成を停止しました。',
  openModelSettings: 'モデル設定を開く',
} satisfies Texts['assistantErrors']
