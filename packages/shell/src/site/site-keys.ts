import { ignoreIfGone, type Session } from '#shell/browser/devtools.ts'
import { browserShortcuts, shortcutName } from '#shell/page/browser-shortcuts.ts'
import { refuseDrop } from '#shell/page/window-manners.ts'
import type { SiteFrame } from './site-frame.ts'

/** The site's own scripts see neither this world nor its binding, so they cannot make up a key press. */
const WORLD = 'shell-keys'
const BINDING = 'passOnKeys'

const script = (platform: string) => `
  addEventListener('keydown', (event) => {
    if (!event.isTrusted) return
    const name = (${shortcutName.toString()})(event, ${JSON.stringify(platform)})
    if ([${browserShortcuts({ platform, development: false }).join()}].some((names) => names.test(name))) event.preventDefault()
    if (!(event.ctrlKey || event.metaKey) || event.getModifierState('AltGraph')) return
    const { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat } = event
    ${BINDING}(JSON.stringify({ key, code, ctrlKey, metaKey, altKey, shiftKey, repeat }))
  }, true)
  addEventListener('contextmenu', (event) => event.preventDefault(), true)
  for (const type of ['dragover', 'drop']) addEventListener(type, ${refuseDrop.toString()})`

/** While the site has the focus, the window's page still hears its shortcuts, and the browser's own stay mute. */
export function passOnShortcuts(site: Session, frame: SiteFrame): void {
  site.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) ignoreIfGone(frame.keyDown(payload))
  })
  // Without it a binding does not reach the pages that come later.
  ignoreIfGone(site.send('Runtime.enable'))
  ignoreIfGone(site.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD }))
  ignoreIfGone(
    site.send('Page.addScriptToEvaluateOnNewDocument', {
      source: script(process.platform),
      worldName: WORLD,
      runImmediately: true,
    }),
  )
}
