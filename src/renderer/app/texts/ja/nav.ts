import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const nav = {
  readingMemory: '読書記憶',
  collapseSidebar: 'サイドバーを閉じる',
  expandSidebar: 'サイドバーを開く',
  main: 'メインナビゲーション',
  library: 'ライブラリ',
  agents: 'アシスタント',
  stats: '統計',
  settings: '設定',
  profile: 'プロフィール設定を開く',
  updateAvailable: 'アップデートあり',
  updateDownloading: 'ダウンロード中',
  updateReady: 'インストール可能',
  updateFailed: 'ダウンロードに失敗しました',
} satisfies Texts['nav']
