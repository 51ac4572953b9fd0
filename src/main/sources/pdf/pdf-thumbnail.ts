import { withArticleSourceOperation } from '#main/store/source-files/source-operations.ts'
import { renderPdfThumbnailFromBuffer } from './pdf-import.ts'
import {
  pdfThumbnailDataUrl,
  readPdfSourceFile,
  readPdfThumbnailDataUrl,
  savePdfThumbnail,
} from './pdf-source-file.ts'

/** The picture of an item's first page, drawn and stored if it is missing; the empty text when none can be had. */
export async function ensurePdfThumbnail(articleId: string): Promise<string> {
  const stored = await readPdfThumbnailDataUrl(articleId)
  if (stored) return stored
  // In the item's queue, so that a deletion meanwhile also removes the new picture.
  return withArticleSourceOperation(articleId, () => drawThumbnail(articleId))
}

async function drawThumbnail(articleId: string): Promise<string> {
  const file = await readPdfSourceFile(articleId).catch(() => null)
  const jpeg = file && (await renderPdfThumbnailFromBuffer(file))
  if (!jpeg) return ''
  await savePdfThumbnail(articleId, jpeg)
  return pdfThumbnailDataUrl(jpeg)
}
