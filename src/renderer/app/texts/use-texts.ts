import { useSyncExternalStore } from 'react'
import type { UiLanguage } from '#shared/settings-types.ts'
import { currentAppI18nLanguage, subscribeToLanguage, t, type Translate } from './i18n.ts'

type ActiveTexts = { t: Translate; language: UiLanguage }

let active: ActiveTexts | undefined

function activeTexts(): ActiveTexts {
  const language = currentAppI18nLanguage()
  // Each language gets a `t` of its own, so that what was memoized with it is made again.
  if (active?.language !== language) active = { language, t: (key, values) => t(key, values) }
  return active
}

/** Texts for a component, which renders again when the language changes. */
export function useTexts(): ActiveTexts {
  return useSyncExternalStore(subscribeToLanguage, activeTexts)
}
