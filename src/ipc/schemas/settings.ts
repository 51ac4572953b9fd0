import { z } from 'zod'
import {
  bilingualTranslationStyles,
  defaultLibraryContentSourceOrder,
  libraryPageSizes,
  logRetentionDayChoices,
  messageSendShortcuts,
  themePreferences,
  uiLanguages,
  type AppSettingsPatch,
} from '#shared/settings-types.ts'
import type { UserProfile } from '#shared/user-profile.ts'
import { avatarSchema, colorSchema, idSchema, ratioSchema, recordOf, timestampSchema } from './scalars.ts'

const shortcutSchema = z.string().max(80)

export const settingsSchema = recordOf<Required<AppSettingsPatch>>()({
  uiLanguage: z.enum(uiLanguages),
  themeId: z.enum(themePreferences),
  soundEffectsEnabled: z.boolean(),
  soundEffectsVolume: ratioSchema,
  appLockEnabled: z.boolean(),
  appLockLocked: z.boolean(),
  appLockLockOnStartup: z.boolean(),
  appLockShortcut: shortcutSchema,
  libraryPageSize: z.literal(libraryPageSizes),
  libraryContentSources: z
    .array(z.object({ id: z.enum(defaultLibraryContentSourceOrder), enabled: z.boolean() }))
    .max(defaultLibraryContentSourceOrder.length),
  defaultProviderId: idSchema,
  readingAssistantProviderId: idSchema,
  reviewAssistantProviderId: idSchema,
  bilingualTranslationProviderId: idSchema,
  bilingualTranslationTargetLanguage: z.string().max(80),
  bilingualTranslationStyle: z.enum(bilingualTranslationStyles),
  bilingualTranslationAiContextAware: z.boolean(),
  messageSendShortcut: z.enum(messageSendShortcuts),
  selectionActionShortcuts: z
    .object({ copy: shortcutSchema, annotate: shortcutSchema, ask: shortcutSchema })
    .partial(),
  saveArticleImages: z.boolean(),
  readingMemoryRemoteConsent: z.boolean(),
  telemetryEnabled: z.boolean(),
  developerModeEnabled: z.boolean(),
  logRetentionDays: z.literal(logRetentionDayChoices),
  onboardingCompletedAt: timestampSchema,
  lastSeenVersion: z.string().max(128),
}).partial()

export const userPatchSchema = recordOf<UserProfile>()({
  id: idSchema,
  nickname: z.string().max(256),
  username: z.string().max(256),
  avatar: avatarSchema,
  annotationColor: colorSchema,
  updatedAt: timestampSchema,
}).partial()
