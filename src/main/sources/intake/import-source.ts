import { randomUUID } from 'node:crypto'
import { logError } from '#main/app/logger.ts'
import { withArticleSourceOperation } from '#main/store/source-files/source-operations.ts'
import type { ArticleImportRepository } from '#main/store/articles/import-repository.ts'
import type { Article } from '#shared/sources/article-types.ts'
import type { SourceImportResult } from '#shared/sources/import-types.ts'
import type { StagedAssets } from './staged-assets.ts'

export interface ArticleSourceImport {
  record: Article
  repository: ArticleImportRepository
  /** Whether a stored item of the record's identity stays as it is. By default every one does. */
  isDuplicate?: (stored: Article) => boolean
  /** What is saved over a stored item that is no duplicate. */
  mergeExistingArticle?: (record: Article, stored: Article) => Article
  /** Stages the files for the item that will own them. */
  stageSourceAssets?: (owner: Article) => Promise<StagedAssets>
}

/** Brings a record and its files into the library, both or neither. The caller holds a database lease. */
export async function importArticleSource(source: ArticleSourceImport): Promise<SourceImportResult> {
  const { record, repository, isDuplicate, mergeExistingArticle, stageSourceAssets } = source
  const withFiles = <T>(owner: Article, save: () => Promise<T>) =>
    stageSourceAssets ? withCommittedAssets(owner.id, () => stageSourceAssets(owner), save) : save()

  const queuedId = repository.findArticleByIdentity(record)?.id ?? record.id
  return withArticleSourceOperation(queuedId, async (): Promise<SourceImportResult> => {
    // Asked again: an operation ahead in the queue may have saved this very item.
    const identity = repository.findArticleByIdentity(record)
    const stored = identity && (await repository.readArticle(identity.id))
    if (stored && (isDuplicate?.(stored) ?? true)) {
      return withFiles(stored, async () => ({ status: 'duplicate', article: stored }))
    }
    const article = stored && mergeExistingArticle ? mergeExistingArticle(record, stored) : record
    return withFiles(article, async () => ({
      status: 'imported',
      article,
      patch: await repository.saveArticle(article),
    }))
  })
}

/** Puts an item's files in place, then saves; when that fails, the files are as they were. */
export async function withCommittedAssets<T>(
  articleId: string,
  stage: () => Promise<StagedAssets>,
  save: () => T | Promise<T>,
): Promise<T> {
  const operationId = randomUUID()
  const log = (event: 'persist_failed' | 'cleanup_failed', phase: string) => (error: unknown) =>
    logError(`article_source_import.${event}`, error, { articleId, operationId, phase })
  const logAndFail = (phase: string) => (error: unknown) => {
    log('persist_failed', phase)(error)
    throw error
  }

  const assets = await stage().catch(logAndFail('stage'))
  try {
    await assets.commit().catch(logAndFail('commit'))
    const saved = await save()
    await assets.finalize().catch(log('cleanup_failed', 'finalize'))
    return saved
  } catch (error) {
    await assets.abort().catch(log('cleanup_failed', 'rollback'))
    throw error
  }
}
