import { normalizeAppSettings } from '#core/settings/settings.ts'
import type { appSettings } from '#main/db/schema.ts'
import { definedFields } from '#shared/defined-fields.ts'
import type { AppSettings, AppSettingsPatch } from '#shared/settings-types.ts'

export type SettingsRow = typeof appSettings.$inferSelect

export function rowToSettings(row: SettingsRow | undefined): AppSettings {
  return normalizeAppSettings(row)
}

/** Unset settings are written as NULL, so that an update clears them. The back-fill marker is not written. */
export function settingsToRow(
  settings: AppSettings,
  updatedAt = new Date().toISOString(),
): Omit<SettingsRow, 'annotationMemoryBackfillVersion'> {
  return {
    id: 'default',
    appLockShortcut: null,
    libraryPageSize: null,
    defaultProviderId: null,
    readingAssistantProviderId: null,
    reviewAssistantProviderId: null,
    bilingualTranslationProviderId: null,
    onboardingCompletedAt: null,
    lastSeenVersion: null,
    ...normalizeAppSettings(settings),
    updatedAt,
  }
}

export function mergeSettingsForUpsert(patch: AppSettingsPatch, stored?: AppSettings): AppSettings {
  const merged = { ...stored, ...patch }
  if (patch.selectionActionShortcuts) {
    merged.selectionActionShortcuts = {
      ...stored?.selectionActionShortcuts,
      ...definedFields(patch.selectionActionShortcuts),
    }
  }
  return normalizeAppSettings(merged)
}
