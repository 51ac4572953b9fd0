import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const nav = {
  readingMemory: 'Reading memory',
  collapseSidebar: 'Collapse sidebar',
  expandSidebar: 'Expand sidebar',
  main: 'Main navigation',
  library: 'Library',
  agents: 'Assistants',
  stats: 'Stats',
  settings: 'Settings',
  profile: 'Open profile settings',
  updateAvailable: 'Update available',
  updateDownloading: 'Downloading',
  updateReady: 'Ready to install',
  updateFailed: 'Download failed',
} satisfies Texts['nav']
