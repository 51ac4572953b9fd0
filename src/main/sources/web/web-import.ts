import { logError } from '#main/app/logger.ts'
import type { ArticleImportRepository } from '#main/store/articles/import-repository.ts'
import { importArticleSource } from '#main/sources/intake/import-source.ts'
import { withLongItemSaving } from '#main/store/articles/long-item.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import type { AppSettings } from '#shared/settings-types.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { SourceImportResult } from '#shared/sources/import-types.ts'
import { isArticleImportChallengeRecord } from './page-signs.ts'
import { articleRecordFromUrl, type WebRecordOptions } from './web-record.ts'

interface ImportSettingsStore {
  readImportSettings(): Pick<AppSettings, 'saveArticleImages' | 'uiLanguage'>
}

/** Reads the article at an address as the settings ask, with no database lease held meanwhile. */
export async function fetchWebArticle(
  url: string,
  store: ImportSettingsStore,
  options: Pick<WebRecordOptions, 'browser' | 'signal'>,
): Promise<Article> {
  const { saveArticleImages, uiLanguage } = await withDatabaseLease(() => store.readImportSettings())
  try {
    return await articleRecordFromUrl(url, {
      ...options,
      inlineImages: saveArticleImages,
      language: uiLanguage,
    })
  } catch (error) {
    if (!options.signal.aborted) logError('article_import.failed', error, { host: URL.parse(url)?.host })
    throw error
  }
}

/** Saves a fetched article, unless the library holds more than a verification page under its address. */
export function saveWebArticle(record: Article, store: ArticleImportRepository): Promise<SourceImportResult> {
  return withLongItemSaving(record, store, (repository) =>
    importArticleSource({
      record,
      repository,
      isDuplicate: (stored) => !isArticleImportChallengeRecord(stored),
      mergeExistingArticle: (fresh, { id, createdAt }) => ({ ...fresh, id, createdAt }),
    }),
  )
}
