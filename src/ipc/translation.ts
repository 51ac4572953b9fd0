import type {
  ArticleTranslation,
  ArticleTranslationRequest,
  ArticleTranslationScope,
} from '#shared/sources/translation.ts'
import { mainOnly, type Descriptors } from './descriptor.ts'

export interface TranslationChannels {
  'article-translation:get-current': (request: ArticleTranslationRequest) => ArticleTranslation | null
  'article-translation:translate': (request: ArticleTranslationRequest) => ArticleTranslation
  'article-translation:delete-current': (scope: ArticleTranslationScope) => ArticleTranslation | null
}

// A run waits for models and for backups, and a deletion for the run: each holds a lease only for its steps.
const shared = { roles: mainOnly, validation: 'schema', databaseIndependent: true } as const

export const translationIpcInvokeDescriptors = {
  'article-translation:get-current': { ...shared, route: ['article', 'translation', 'getCurrent'] },
  'article-translation:translate': { ...shared, route: ['article', 'translation', 'translate'] },
  'article-translation:delete-current': { ...shared, route: ['article', 'translation', 'deleteCurrent'] },
} as const satisfies Descriptors<TranslationChannels>
