import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const updateDialog = {
  afterBadge: 'Updated to',
  beforeBadge: 'New version available',
  readyBadge: 'Update ready',
  afterLeadWithHighlights: 'Varelith has been updated. This release brings:',
  afterLead: 'Varelith has been updated to the latest version.',
  beforeLeadWithHighlights: 'A new version is available. Highlights:',
  beforeLead: 'A new version is available. Update for the latest experience.',
  readyLead:
    'The update has finished downloading. Restart now, or install automatically when you quit later.',
  tagline: 'Turn to a new page',
  start: 'Start using',
  later: 'Later',
  backgroundDownload: 'Download in background',
  restartLater: 'Restart later',
  updateNow: 'Update now',
  install: 'Restart and update',
  retryDownload: 'Retry download',
  downloading: 'Downloading {{percent}}%',
  preparingDownload: 'Preparing download…',
  progressDetails: '{{transferred}} / {{total}} · {{speed}}/s',
  progressDetailsWaitingSpeed: '{{transferred}} / {{total}} · Calculating speed',
  progressAria: 'Update download {{percent}} percent, {{details}}',
  type: {
    new: 'New',
    changed: 'Changed',
    deprecated: 'Deprecated',
    fixed: 'Fixed',
  },
} satisfies Texts['updateDialog']
