export const articleTranslationStatuses = ['idle', 'translating', 'ready', 'failed'] as const
export type ArticleTranslationStatus = (typeof articleTranslationStatuses)[number]

/** The five fields that together name one translation. */
export interface ArticleTranslationIdentity {
  articleId: string
  sourceId: string
  sourceContentHash: string
  targetLanguage: string
  promptVersion: number
}

export interface ArticleTranslationSegment {
  id: string
  translationId: string
  sourceBlockId: string
  sourceTextHash: string
  sourceText: string
  translatedText?: string
  status: ArticleTranslationStatus
  error?: string
  order: number
  createdAt: string
  updatedAt: string
}

export interface ArticleTranslation extends ArticleTranslationIdentity {
  id: string
  providerId?: string
  providerName?: string
  modelName?: string
  status: ArticleTranslationStatus
  error?: string
  segments: ArticleTranslationSegment[]
  createdAt: string
  updatedAt: string
}
