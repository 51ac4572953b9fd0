import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const appLock = {
  lockNow: 'Lock app ({{shortcut}})',
  title: 'App locked',
  slideLabel: 'Slide to unlock',
  pinDescription: 'Enter your 4-digit PIN to unlock.',
  pinLabel: 'App lock PIN',
  pinPlaceholder: 'PIN',
  invalidPin: 'Incorrect PIN.',
  retryAfter: 'Too many incorrect attempts. Try again in {{seconds}} second.',
  retryAfter_other: 'Too many incorrect attempts. Try again in {{seconds}} seconds.',
  verifyFailed: 'PIN verification failed. Try again.',
  lockFailed: 'Could not lock the app. Try again.',
  verifying: 'Verifying',
  unlock: 'Unlock',
} satisfies Texts['appLock']
