import { t } from '#renderer/app/texts/i18n.ts'

/** What to do about it, when an action failed because this desktop has no program for file dialogs. */
export function missingDialogText(error: unknown): string | undefined {
  return error instanceof Error && error.message.includes('need zenity')
    ? t('common.dialogProgramMissing')
    : undefined
}
