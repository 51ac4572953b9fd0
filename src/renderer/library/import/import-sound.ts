import { playAppSoundEffect } from '#renderer/app/kit/sounds.ts'
import type { AppSettings } from '#shared/settings-types.ts'

export function playImportSuccessSound(importedCount: number, settings: AppSettings): void {
  if (importedCount <= 0) return
  playAppSoundEffect(
    importedCount === 1 ? 'library.import_success_single' : 'library.import_success_multiple',
    settings,
  )
}
