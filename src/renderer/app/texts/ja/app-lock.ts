import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const appLock = {
  lockNow: 'アプリをロックする ({{shortcut}})',
  title: 'アプリがロックされました',
  slideLabel: 'スライドしてロックを解除します',
  pinDescription: 'ロックを解除するには、4 桁の PIN を入力してください。',
  pinLabel: 'アプリロックPIN',
  pinPlaceholder: 'PIN',
  invalidPin: 'PINが間違っています。',
  retryAfter: '間違った試行が多すぎます。 {{seconds}} 秒後にもう一度お試しください。',
  retryAfter_other: '間違った試行が多すぎます。 {{seconds}} 秒後にもう一度お試しください。',
  verifyFailed: 'PIN の検証に失敗しました。もう一度やり直してください。',
  lockFailed: 'アプリをロックできませんでした。もう一度やり直してください。',
  verifying: '確認中',
  unlock: 'ロックを解除する',
} satisfies Texts['appLock']
