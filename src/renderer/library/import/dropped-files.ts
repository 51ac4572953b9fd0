import type { IslandNotice } from '#renderer/app/state/notices-store.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { TextImportCommitInput, TextImportPreparedItem } from '#shared/sources/import-types.ts'
import { fileExtension, fileImportKinds, type FileImportKind } from './file-kinds.ts'
import { fileRefusalReason } from './import-errors.ts'
import {
  acceptTextImportFiles,
  isTextFileTooLarge,
  isTextTooLong,
  TEXT_EXTENSIONS,
  textImportCommitItem,
  textImportRows,
} from './text/text-files.ts'

export type DroppedLibraryFiles = Record<'ebooks' | 'pdfs' | 'texts' | 'unsupported', File[]>
export type DroppedFileCounts = Record<'imported' | 'duplicate' | 'failed' | 'skipped', number> & {
  /** Why the first of the refused files was refused, after its name. */
  refusal?: string
}

type ImportFile = (file: File) => Promise<{ status: 'imported' | 'duplicate' }>

export interface DroppedFileImporters {
  importEbookFile: ImportFile
  importPdfFile: ImportFile
  prepareTextFiles: (files: File[]) => Promise<TextImportPreparedItem[]>
  commitTextImport: (input: TextImportCommitInput) => Promise<unknown>
}

export function classifyDroppedLibraryFiles(files: File[]): DroppedLibraryFiles {
  const groups = Object.groupBy(files, ({ name }) => {
    const extension = fileExtension(name)
    if (fileImportKinds.ebook.extensions.includes(extension)) return 'ebooks'
    if (fileImportKinds.pdf.extensions.includes(extension)) return 'pdfs'
    return TEXT_EXTENSIONS.includes(extension) ? 'texts' : 'unsupported'
  })
  return { ebooks: [], pdfs: [], texts: [], unsupported: [], ...groups }
}

/**
 * Of each set one file after another, then the texts together. No failure stops the rest, and a set that is added
 * meanwhile is imported too.
 */
export async function importDroppedFiles(
  sets: DroppedLibraryFiles[],
  importers: DroppedFileImporters,
  onProgress: (completed: number) => void,
): Promise<DroppedFileCounts> {
  const counts: DroppedFileCounts = { imported: 0, duplicate: 0, failed: 0, skipped: 0 }
  const report = () => onProgress(counts.imported + counts.duplicate + counts.failed)

  function noteRefusal({ name }: File, error: unknown) {
    const reason = fileRefusalReason(error)
    if (reason) counts.refusal ??= `${name} · ${reason}`
    return logFailure(error)
  }

  async function importEach(kind: FileImportKind, files: File[], importFile: ImportFile) {
    for (const file of files) {
      // The size is tested here because reading a huge file would take the window down.
      const fits = file.size <= fileImportKinds[kind].maxBytes
      const result = fits ? await importFile(file).catch((error: unknown) => noteRefusal(file, error)) : null
      counts[result?.status ?? 'failed'] += 1
      report()
    }
  }

  for (const { ebooks, pdfs, texts, unsupported } of sets) {
    counts.skipped += unsupported.length
    await importEach('ebook', ebooks, importers.importEbookFile)
    await importEach('pdf', pdfs, importers.importPdfFile)
    if (texts.length === 0) continue
    const imported = (await importTexts(texts, importers).catch(logFailure)) ?? 0
    counts.imported += imported
    counts.failed += texts.length - imported
    report()
  }
  return counts
}

async function importTexts(texts: File[], importers: DroppedFileImporters): Promise<number> {
  const files = acceptTextImportFiles(texts.filter((file) => !isTextFileTooLarge(file)))
  if (files.length === 0) return 0
  const rows = textImportRows(await importers.prepareTextFiles(files))
  const items = rows.filter(({ body }) => !isTextTooLong(body)).map(textImportCommitItem)
  if (items.length > 0) await importers.commitTextImport({ items })
  return items.length
}

function logFailure(error: unknown) {
  console.warn('Could not import a dropped file', error)
  return null
}

export function droppedFilesSummary({
  imported,
  duplicate,
  failed,
  skipped,
  refusal,
}: DroppedFileCounts): Pick<IslandNotice, 'tone' | 'title' | 'description'> {
  if (imported === 0) {
    return failed > 0
      ? { tone: 'error', title: t('library.import.dropFailed', { count: failed }), description: refusal }
      : { tone: 'info', title: t('library.import.dropAllDuplicate', { count: duplicate }) }
  }
  const details = [
    duplicate > 0 && t('library.import.dropDuplicateCount', { count: duplicate }),
    failed > 0 && t('library.import.dropFailedCount', { count: failed }),
    skipped > 0 && t('library.import.dropSkippedCount', { count: skipped }),
    refusal,
  ]
  return {
    tone: failed > 0 || skipped > 0 ? 'warning' : 'success',
    title: t('library.import.dropSuccess', { count: imported }),
    description: details.filter(Boolean).join(' · ') || undefined,
  }
}
