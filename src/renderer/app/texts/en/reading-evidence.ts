import type { Texts } from '#renderer/app/texts/zh-CN.ts'

export const readingEvidence = {
  excerpt: 'Original excerpt',
  openSource: 'Back to source',
  openDiscussion: 'View discussion',
  locationUnavailable: 'Could not locate the original text. The saved excerpt is retained.',
  sourceUnavailable: 'This source is no longer available.',
  assetTypes: {
    annotation: 'Highlight',
    comment: 'Discussion',
    distillation: 'Distillation',
  },
  authors: {
    user: 'My judgment',
    ai: 'Assistant discussion',
    aiAssisted: 'AI-assisted distillation',
    source: 'Source evidence',
  },
  relations: {
    same: 'Same',
    complementary: 'Complementary',
    opposite: 'Opposite',
  },
} satisfies Texts['readingEvidence']
