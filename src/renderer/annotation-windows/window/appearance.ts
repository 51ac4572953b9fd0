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

const CARET_REST_MS = 10_000

/** Each blink draws the window anew, all day long in one that is left open. So the caret stands still after a while. */
export function restCaret(): void {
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
