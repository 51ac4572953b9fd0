import { evaluate, ignoreIfGone, type Session } from '#shell/browser/devtools.ts'
import { isOwnAddress } from '#shell/origin.ts'
import type { SiteOptions, SiteView } from '#shell/types.ts'
import type { PageTarget } from '#shell/window/page-target.ts'
import { createCookieKeeper } from './site-data.ts'
import { createSiteFrame } from './site-frame.ts'
import { passOnShortcuts } from './site-keys.ts'
import { watchSiteRequests } from './site-requests.ts'

const LOAD_LIMIT_MS = 20_000
/** The site's own scripts cannot reach into it. */
const WORLD = 'shell'
const keyCodes = { ArrowLeft: 37, ArrowRight: 39 }

/**
 * An address that the window's content policy forbids would put an error page in the site's place before any request
 * is made. The sandbox refuses the `open`, but the browser reports it.
 */
const STAY_ON_SITE = `if (parent === top) navigation.addEventListener('navigate', (event) => {
  if (new URL(event.destination.url).origin === location.origin) return
  event.preventDefault()
  open(event.destination.url)
})`

/** Each press of the reader lets the site open one other page. */
const COUNT_PRESSES = `
let pressedAt = -Infinity
for (const type of ['pointerdown', 'keydown'])
  addEventListener(type, (event) => { if (event.isTrusted) pressedAt = performance.now() }, true)
self.takePress = () => {
  const isRecent = performance.now() - pressedAt < 5000
  pressedAt = -Infinity
  return isRecent
}`

/** Shows a web site in a sandboxed frame over the window's page. Other sites go to `leave`. */
export async function openSiteView(
  { page, browser, gone }: PageTarget,
  options: SiteOptions,
  leave: (url: string) => void,
): Promise<SiteView> {
  const frame = await createSiteFrame(page, options.title)
  const cookies = createCookieKeeper(browser, options.origin)
  // Until the site has a session of its own. No longer: the page would also report all that crosses the bridge.
  const stopWatchingPage = cookies.watch(page)
  let site: Session | undefined
  let loading: PromiseWithResolvers<boolean> | undefined
  let isOpen = true

  function leaveForWeb(url: string): void {
    if (isOpen && /^https?:/.test(url) && !isOwnAddress(url)) leave(url)
  }

  /** Scripts alone could open one browser tab after another. */
  async function leaveIfPressed(url: string): Promise<void> {
    if (!site) return
    const world = await site.send('Page.createIsolatedWorld', { frameId: frame.id, worldName: WORLD })
    const { result } = await site.send('Runtime.evaluate', {
      contextId: world.executionContextId,
      expression: 'takePress()',
    })
    if (result.value === true) leaveForWeb(url)
  }

  const subscriptions = [
    stopWatchingPage,
    page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const session = browser.attached(sessionId)
      if (targetInfo.targetId === frame.id) {
        site = session
        stopWatchingPage()
        cookies.watch(site)
        site.on('Page.windowOpen', ({ url }) => ignoreIfGone(leaveIfPressed(url)))
        ignoreIfGone(site.send('Page.enable', {}))
        passOnShortcuts(site, frame)
        ignoreIfGone(
          site.send('Page.addScriptToEvaluateOnNewDocument', {
            source: STAY_ON_SITE + COUNT_PRESSES,
            worldName: WORLD,
            runImmediately: true,
          }),
        )
      }
      ignoreIfGone(session.send('Runtime.runIfWaitingForDebugger'))
    }),
    page.on('Page.frameNavigated', ({ frame: { parentId } }) => parentId || lose()),
  ]
  void gone.then(lose)

  function release(): void {
    isOpen = false
    loading?.resolve(false)
    for (const unsubscribe of subscriptions) unsubscribe()
    ignoreIfGone(page.send('Target.setAutoAttach', { autoAttach: false, waitForDebuggerOnStart: false }))
  }

  function lose(): void {
    if (!isOpen) return
    release()
    options.onLost()
  }

  /** The site may replace its page at any moment, and the script with it. */
  async function run(script: string): Promise<void> {
    if (isOpen && site) await Promise.allSettled([evaluate(site, script)])
  }

  await Promise.all([
    page.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }],
    }),
    watchSiteRequests(browser, {
      ...options,
      frameId: frame.id,
      cookiesStored: cookies.stored,
      onForeign(url) {
        if (loading) leaveForWeb(url)
        else ignoreIfGone(leaveIfPressed(url))
        loading?.resolve(false)
      },
      onUnreachable: (reason) =>
        loading?.reject(new Error(`${options.title} could not be loaded (${reason}).`)),
    }),
  ])

  return {
    async load(url) {
      if (!isOpen) return false
      loading?.resolve(false)
      const { promise, resolve, reject } = (loading = Promise.withResolvers<boolean>())
      const limit = setTimeout(reject, LOAD_LIMIT_MS, new Error(`${options.title} did not load in time.`))
      frame.navigate(url).then(
        () => resolve(true),
        () => resolve(false),
      )
      return promise.finally(() => {
        clearTimeout(limit)
        if (loading?.promise === promise) loading = undefined
      })
    },
    place: frame.place,
    focus: frame.focus,
    // The browser's own key presses go where the focus is, and that is to stay in the window's page.
    press: (key) =>
      run(`for (const type of ['keydown', 'keyup']) (document.activeElement ?? document).dispatchEvent(
        new KeyboardEvent(type, ${JSON.stringify({ key, code: key, keyCode: keyCodes[key], which: keyCodes[key], bubbles: true, cancelable: true })}))`),
    run,
    async close() {
      if (!isOpen) return
      release()
      await frame.remove()
    },
  }
}
