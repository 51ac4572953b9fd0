import { t, type TextKey } from '#renderer/app/texts/i18n.ts'

const causes: [RegExp, TextKey][] = [
  [/need zenity/, 'common.dialogProgramMissing'],
  [/ENOSPC|EDQUOT|disk is full/, 'common.diskFull'],
  [/EACCES|EPERM|EROFS|readonly database|unable to open database file/, 'common.folderClosed'],
  [/platform storage|Platform failure|Secret Service/, 'common.keychainMissing'],
]

/** What to do about a failure whose cause is the system and not the application. */
export function systemFailureText(error: unknown): string | undefined {
  const message = error instanceof Error ? error.message : ''
  const cause = causes.find(([sign]) => sign.test(message))
  return cause && t(cause[1])
}
