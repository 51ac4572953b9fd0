import { Button } from '#renderer/app/kit/button.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogOverlay,
  DialogPortal,
  DialogTitle,
} from '#renderer/app/kit/dialog.tsx'
import { useTexts } from '#renderer/app/texts/use-texts.ts'
import type { TranslationSession } from './translation-session.ts'

const actions = {
  translate: { text: 'confirmTranslate', run: (session: TranslationSession) => session.translate() },
  retranslate: {
    text: 'confirmRetranslate',
    run: (session: TranslationSession) => session.translate({ force: true }),
  },
  delete: {
    text: 'confirmDeleteTranslation',
    run: (session: TranslationSession) => session.deleteTranslation(),
  },
} as const

export type TranslationAction = keyof typeof actions

interface ConfirmDialogProps {
  action: TranslationAction
  session: TranslationSession
  finalFocus: () => HTMLElement | null
  onClose: () => void
}

export function ReaderTranslationConfirmDialog({ action, finalFocus, session, onClose }: ConfirmDialogProps) {
  const { t } = useTexts()
  const { text, run } = actions[action]
  const key = `readerTranslation.${session.kind}.${text}` as const
  const count = action === 'delete' ? session.countAnnotations() : 0
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogPortal>
        <DialogOverlay />
        <DialogContent className="reader-translation-confirm" finalFocus={finalFocus}>
          <DialogTitle>{t(`${key}Title`)}</DialogTitle>
          <DialogDescription>
            <strong>
              {t('readerTranslation.common.targetLanguage', { language: session.targetLanguage })}
            </strong>
            <span>{t(`${key}Description`)}</span>
            {count > 0 && (
              <span>{t('readerTranslation.article.translationAnnotationsRemovalNotice', { count })}</span>
            )}
          </DialogDescription>
          <footer>
            <Button variant="secondary" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button
              variant={action === 'delete' ? 'destructive' : 'default'}
              onClick={() => {
                onClose()
                void run(session)
              }}
            >
              {t(key)}
            </Button>
          </footer>
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}
