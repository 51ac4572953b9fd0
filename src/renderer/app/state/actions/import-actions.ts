import type { VarelithDesktopApi } from '#preload/desktop-api.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import type { ArticleStorePatch } from '#shared/library.ts'
import type { ArticleUrlImportResult, TextImportCommitInput } from '#shared/sources/import-types.ts'
import { sendImportFile, type ImportProgressListener } from './file-import.ts'

/** Each import answers the main process's reply, after putting what was imported into the store. */
export function createImportActions(
  receive: (patch: ArticleStorePatch) => void,
  bridge: VarelithDesktopApi['article'],
) {
  async function received<Result extends ArticleUrlImportResult>(importing: Promise<Result>) {
    const result = await importing
    if (result.status === 'imported') receive(result.patch)
    return result
  }

  return {
    importArticleUrl: (url: string, requestId?: string) => received(bridge.importUrl({ url, requestId })),

    cancelArticleUrlImport: (requestId: string) => bridge.cancelUrlImport(requestId),

    importEbookFile: (file: File, onProgress?: ImportProgressListener) =>
      received(
        sendImportFile(file, bridge.ebook.importFile, t('library.import.ebook.readFailed'), onProgress),
      ),

    importPdfFile: (file: File, onProgress?: ImportProgressListener) =>
      received(sendImportFile(file, bridge.pdf.importFile, t('library.import.pdf.readFailed'), onProgress)),

    commitTextImport: async (input: TextImportCommitInput) => {
      const result = await bridge.text.commitImport(input)
      result.patches.forEach(receive)
      return result
    },
  }
}
