export const ARTICLE_SOURCE_TYPES = ['web', 'ebook', 'pdf', 'text'] as const

export type ArticleSourceType = (typeof ARTICLE_SOURCE_TYPES)[number]
