export const appLock = {
  lockNow: '锁定应用（{{shortcut}}）',
  title: '应用已锁定',
  slideLabel: '滑动解锁',
  pinDescription: '输入 4 位 PIN 完成解锁。',
  pinLabel: '应用锁 PIN',
  pinPlaceholder: 'PIN',
  invalidPin: 'PIN 不正确。',
  retryAfter: '错误次数过多，请在 {{seconds}} 秒后重试。',
  verifyFailed: 'PIN 校验失败，请重试。',
  lockFailed: '应用未能锁定，请重试。',
  verifying: '校验中',
  unlock: '解锁',
}
