import type { ArticleTranslation } from '#shared/sources/translation.ts'
import { mainOnly, reply, type Channels } from './channel.ts'

// These requests may wait for a model, for a running translation or until a backup has been restored. So they only hold
// a database lease while they use the database.
const request = { roles: mainOnly, databaseIndependent: true } as const

export const translationChannels = {
  'article-translation:get-current': {
    method: 'article.translation.getCurrent',
    ...request,
    args: ({ articleTranslationRequestSchema }) => [articleTranslationRequestSchema],
    reply: reply<ArticleTranslation | null>(),
  },
  'article-translation:translate': {
    method: 'article.translation.translate',
    ...request,
    args: ({ articleTranslationRequestSchema }) => [articleTranslationRequestSchema],
    reply: reply<ArticleTranslation>(),
  },
  'article-translation:stop': {
    method: 'article.translation.stop',
    ...request,
    args: ({ translationScopeSchema }) => [translationScopeSchema],
    reply: reply<ArticleTranslation | null>(),
  },
  'article-translation:delete-current': {
    method: 'article.translation.deleteCurrent',
    ...request,
    args: ({ translationScopeSchema }) => [translationScopeSchema],
    reply: reply<ArticleTranslation | null>(),
  },
} as const satisfies Channels
