import { logInfo } from '#main/app/logger.ts'
import { withDatabaseLease } from '#main/db/connection.ts'
import { resolveEbookImportRecord } from './ebook/ebook-identity.ts'
import { importEbookInWorker } from './ebook/ebook-import.ts'
import { stageEbookSourceFile } from './ebook/ebook-source-file.ts'
import { articleRecordFromPdfFile } from './pdf/pdf-import.ts'
import { stagePdfSourceAssets } from './pdf/pdf-source-file.ts'
import type { SourceImportResult } from '#shared/sources/import-types.ts'
import type { ArticleImportRepository } from '#main/store/articles/import-repository.ts'
import { importArticleSource } from './intake/import-source.ts'
import { withLongItemSaving } from '#main/store/articles/long-item.ts'
import type { SourceFile } from './intake/source-bytes.ts'

// Both read the file with no database lease held, and take one for the save.

export async function importEbookFile(
  file: SourceFile,
  store: ArticleImportRepository,
): Promise<SourceImportResult> {
  const parsed = await importEbookInWorker(file, { performanceLogger: logInfo })
  return withLongItemSaving(parsed, store, async (repository) =>
    importArticleSource({
      record: await resolveEbookImportRecord(parsed, repository),
      repository,
      stageSourceAssets: ({ id, ebook }) => stageEbookSourceFile(id, file.data, ebook?.metadata.format),
    }),
  )
}

export async function importPdfFile(
  file: SourceFile,
  repository: ArticleImportRepository,
): Promise<SourceImportResult> {
  const { article, thumbnail } = await articleRecordFromPdfFile(file)
  return withDatabaseLease(() =>
    importArticleSource({
      record: article,
      repository,
      stageSourceAssets: ({ id }) => stagePdfSourceAssets(id, file.data, thumbnail),
    }),
  )
}
