import { shownTexts } from '#renderer/app/texts/i18n.ts'
import { applyAppTheme } from '#renderer/app/theme/css-variables.ts'
import { readCachedThemeId, watchSystemThemeTone } from '#renderer/app/theme/theme-preference.ts'
import { themeRegistry } from '#renderer/app/theme/themes.ts'

/** Follows the theme that the main window leaves in local storage. */
export function bindAnnotationWindowTheme(): void {
  function follow() {
    const id = readCachedThemeId()
    if (document.documentElement.dataset['theme'] !== id) applyAppTheme(themeRegistry[id])
  }
  addEventListener('storage', follow)
  addEventListener('focus', follow)
  watchSystemThemeTone(follow)
}

/** Keeps the title that `read` gives; a change of language would put the application's name in its place. */
export function bindAnnotationWindowTitle(
  store: { subscribe(listener: () => void): unknown },
  read: () => string,
) {
  function follow() {
    const title = read()
    if (document.title !== title) document.title = title
  }
  store.subscribe(follow)
  shownTexts.subscribe(follow)
  follow()
}
