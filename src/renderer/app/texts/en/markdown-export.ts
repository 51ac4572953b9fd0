import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const markdownExport = {
  aiTag: 'AI',
  author: 'Author',
  copied: 'Markdown copied',
  copyAction: 'Copy Markdown',
  copyFailed: 'Failed to copy Markdown',
  distillation: 'Distillation',
  menuAria: 'Export or copy Markdown',
  otherNotes: 'Other notes',
  saveAction: 'Export Markdown (.md)',
  saved: 'Markdown file saved',
  saveFailed: 'Failed to export Markdown file',
  shortAction: 'Export Markdown',
  source: 'Source',
} satisfies Texts['markdownExport']
