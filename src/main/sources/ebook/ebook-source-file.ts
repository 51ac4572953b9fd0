import type { WritableDatabase } from '#main/db/connection.ts'
import type { SourceBytes } from '#main/sources/intake/source-bytes.ts'
import { readSourceAsset, type StagedAssets, stageSourceAssets } from '#main/sources/intake/staged-assets.ts'
import { ebookSourcePath } from '#main/store/source-files/source-paths.ts'
import type { EbookFormat } from '#shared/sources/article-types.ts'

const LOOKUP_ORDER = ['epub', 'azw3', 'mobi'] as const satisfies EbookFormat[]

export async function stageEbookSourceFile(
  db: WritableDatabase,
  articleId: string,
  data: SourceBytes,
  format: EbookFormat = 'epub',
): Promise<StagedAssets> {
  return stageSourceAssets(db, articleId, 'ebook', [{ path: ebookSourcePath(articleId, format), data }])
}

export async function readEbookSourceFile(articleId: string): Promise<Buffer<ArrayBuffer>> {
  for (const format of LOOKUP_ORDER) {
    const bytes = await readSourceAsset(ebookSourcePath(articleId, format))
    if (bytes) return bytes
  }
  throw new Error('EBOOK_SOURCE_FILE_MISSING')
}
