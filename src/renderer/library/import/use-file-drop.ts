import type { ArticleActions } from '#renderer/app/state/actions/article-actions.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import { t } from '#renderer/app/texts/i18n.ts'
import { clamp } from '#shared/clamp.ts'
import type { AppSettings } from '#shared/settings-types.ts'
import { classifyDroppedLibraryFiles, droppedFilesSummary, importDroppedFiles } from './dropped-files.ts'
import { playImportSuccessSound } from './import-sound.ts'
import { prepareTextFiles } from './text/text-files.ts'
import { useFileDrag } from './use-file-drag.ts'

interface LibraryFileDropOptions {
  disabled: boolean
  settings: AppSettings
  actions: ArticleActions
}

const PROGRESS = { first: 0.05, last: 0.98 }

// One for the window, like the progress notice: an import outlives the home when a reader opens.
let importing = false

/** Imports the files that are dropped on the library, with one notice for them all. */
export function useLibraryFileDrop({ disabled, settings, actions }: LibraryFileDropOptions) {
  return useFileDrag((files) => {
    if (importing) return
    importing = true
    void importWithNotice(files, actions, settings).finally(() => (importing = false))
  }, disabled)
}

async function importWithNotice(files: File[], actions: ArticleActions, settings: AppSettings) {
  const dropped = classifyDroppedLibraryFiles(files)
  const count = files.length - dropped.unsupported.length
  if (count === 0) {
    appToast.error(t('library.import.dropUnsupported'))
    return
  }

  const notice = appToast.progress(t('library.import.dropImporting', { count }), {
    progress: { value: PROGRESS.first },
  })
  const counts = await importDroppedFiles(dropped, { ...actions, prepareTextFiles }, (completed) => {
    const value = clamp(completed / count, PROGRESS.first, PROGRESS.last)
    appToast.updateProgress(notice, { progress: { value, label: `${completed}/${count}` } })
  })
  playImportSuccessSound(counts.imported, settings)
  const { tone, title, description } = droppedFilesSummary(counts)
  appToast.complete(notice, tone, title, { description })
}
