import { shownTexts } from '#renderer/app/texts/i18n.ts'
import { followCachedUiLanguage } from '#renderer/app/texts/language-cache.ts'
import { applyAppTheme } from '#renderer/app/theme/css-variables.ts'
import { readCachedThemeId, watchSystemThemeTone } from '#renderer/app/theme/theme-preference.ts'
import { themeRegistry } from '#renderer/app/theme/themes.ts'

const CARET_REST_MS = 10_000

/** For the page's life. `readTitle` is asked again after each change of the store and of the language. */
export function bindAnnotationWindow(
  store: { subscribe(listener: () => void): unknown },
  readTitle: () => string,
): void {
  bindAnnotationWindowTheme()
  followCachedUiLanguage()
  bindTitle(store, readTitle)
  restCaret()
}

/** Follows the theme that the main window leaves in local storage. */
function bindAnnotationWindowTheme(): void {
  function follow() {
    const id = readCachedThemeId()
    if (document.documentElement.dataset['theme'] !== id) applyAppTheme(themeRegistry[id])
  }
  addEventListener('storage', follow)
  addEventListener('focus', follow)
  watchSystemThemeTone(follow)
}

/** Each blink draws the window anew, all day long in one that is left open. So the caret stands still after a while. */
function restCaret(): void {
  const { style } = document.documentElement
  let resting: ReturnType<typeof setTimeout>
  function wake() {
    clearTimeout(resting)
    style.removeProperty('caret-animation')
    resting = setTimeout(() => style.setProperty('caret-animation', 'manual'), CARET_REST_MS)
  }
  for (const type of ['keydown', 'pointerdown', 'focus']) addEventListener(type, wake)
  wake()
}

/** A change of language would leave the application's name in its place. */
function bindTitle(store: { subscribe(listener: () => void): unknown }, readTitle: () => string): void {
  function follow() {
    const title = readTitle()
    if (document.title !== title) document.title = title
  }
  store.subscribe(follow)
  shownTexts.subscribe(follow)
  follow()
}
