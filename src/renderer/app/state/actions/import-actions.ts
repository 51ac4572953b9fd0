import type { VarelithDesktopApi } from '#preload/desktop-api.ts'
import type { ArticleStore } from '#renderer/app/state/desktop/article-store.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { ArticleUrlImportResult, TextImportCommitInput } from '#shared/sources/import-types.ts'
import { sendImportFile, type ImportProgressListener } from './file-import.ts'

/** Each import answers the main process's reply, after putting what was imported into the store. */
export function createImportActions({ runMutation }: ArticleStore, bridge: VarelithDesktopApi['article']) {
  function runImport<Result extends ArticleUrlImportResult>(invoke: () => Promise<Result>) {
    return runMutation<Result>({ invoke, reconcile: importedPatches })
  }

  return {
    importArticleUrl: (url: string, requestId?: string) =>
      runImport(() => bridge.importUrl({ url, requestId })),

    cancelArticleUrlImport: (requestId: string) => bridge.cancelUrlImport(requestId),

    importEbookFile: (file: File, onProgress?: ImportProgressListener) =>
      runImport(() =>
        sendImportFile(file, bridge.ebook.importFile, t('library.import.ebook.readFailed'), onProgress),
      ),

    importPdfFile: (file: File, onProgress?: ImportProgressListener) =>
      runImport(() =>
        sendImportFile(file, bridge.pdf.importFile, t('library.import.pdf.readFailed'), onProgress),
      ),

    commitTextImport: (input: TextImportCommitInput) =>
      runMutation({
        invoke: () => bridge.text.commitImport(input),
        reconcile: ({ patches }) => ({ patches }),
      }),
  }
}

function importedPatches(result: ArticleUrlImportResult) {
  return { patches: result.status === 'imported' ? [result.patch] : [] }
}
