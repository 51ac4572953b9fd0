import { logError } from '#main/app/logger.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { importArticleSource } from '#main/sources/intake/import-source.ts'
import { withImportLibrary } from '#main/store/articles/long-item.ts'
import { withFreeId } from '#main/store/articles/whole-article.ts'
import { readImportSettings } from '#main/store/settings-repository.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { SourceImportResult } from '#shared/sources/import-types.ts'
import { isArticleImportChallengeRecord } from './page-signs.ts'
import { articleRecordFromUrl, type WebRecordOptions } from './web-record.ts'

/** Reads the article at an address as the settings ask, with no database lease held meanwhile. */
export async function fetchWebArticle(
  url: string,
  options: Pick<WebRecordOptions, 'browser' | 'signal'>,
): Promise<Article> {
  const { saveArticleImages, uiLanguage } = await withDatabaseLease(readImportSettings)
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
export function saveWebArticle(record: Article): Promise<SourceImportResult> {
  return withImportLibrary(record, (library) =>
    importArticleSource({
      record: withFreeId(library.db, record),
      library,
      isDuplicate: (stored) => !isArticleImportChallengeRecord(stored),
      mergeExistingArticle: (fresh, { id, createdAt }) => ({ ...fresh, id, createdAt }),
    }),
  )
}
