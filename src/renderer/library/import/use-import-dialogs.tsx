import { useEffect, useMemo, useState } from 'react'
import { createLazyModule } from '#renderer/app/state/modules/lazy-module.ts'
import { appToast } from '#renderer/app/state/notices.ts'
import { useLibrarySession } from '#renderer/app/state/session/session-context.tsx'
import { t } from '#renderer/app/texts/i18n.ts'
import type { ImportOpeners } from '#renderer/common/import-entry-grid.tsx'
import { errorMessage } from '#shared/runtime-guards.ts'
import type { ImportDialogSwitchProps } from './dialog-switch.tsx'

const dialogsModule = createLazyModule(() => import('./dialog-switch.tsx'))

/** Turns the session's choice of an import into the one dialog on screen. */
export function useLibraryImportDialogs(
  inputs: Pick<ImportDialogSwitchProps, 'settings' | 'actions' | 'onOpenArticle'>,
) {
  const { importDialog, actions: session } = useLibrarySession()

  const openers = useMemo<ImportOpeners>(
    () => ({
      onAddWebArticle: () => session.openLibraryImport('article'),
      onAddEbook: () => session.openLibraryImport('ebook'),
      onAddPdf: () => session.openLibraryImport('pdf'),
      onAddText: () => session.openLibraryImport('text'),
    }),
    [session],
  )

  const dialogs = importDialog && (
    <LazyImportDialog
      {...inputs}
      kind={importDialog}
      onBusyChange={session.setLibraryImportBusy}
      onClose={session.closeLibraryImport}
    />
  )
  return { active: importDialog !== null, openers, dialogs }
}

function LazyImportDialog(props: ImportDialogSwitchProps) {
  const { onClose } = props
  const [module, setModule] = useState(dialogsModule.loaded)

  useEffect(() => {
    dialogsModule.load().then(setModule, (error: unknown) => {
      appToast.error(t('common.viewFailed'), { description: errorMessage(error) })
      onClose()
    })
  }, [onClose])

  return module && <module.ImportDialogSwitch {...props} />
}
