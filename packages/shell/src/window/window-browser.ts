import { ignoreIfGone } from '#shell/browser/devtools.ts'
import { launchBrowser } from '#shell/browser/launch.ts'
import { HOST, isOwnAddress, ORIGIN, PICTURE_HOST } from '#shell/origin.ts'
import type { Size } from '#shell/types.ts'
import type { PageTarget } from './page-target.ts'

export interface WindowBrowserOptions {
  program: string
  profile: string
  /** Of the page server. */
  port: number
  /** Of the first window. */
  size: Size | undefined
  headless: boolean
  /** What the pages show. Under Linux the system's theme fills a window before the browser does. */
  dark: boolean
  onError: (error: unknown) => void
  /** Hears of each page that no page has opened, but the system or the browser's own menu. */
  onStray?: ((url: string) => void) | undefined
  /** Its last window has gone. The browser itself ends a moment later, or on macOS runs on. */
  onLastClosed: () => void
  /** It had shown a window, and has ended without being stopped. */
  onEnd: () => void
}

/** The browser that shows the windows. Pages that nobody expects are closed at once. */
export interface WindowBrowser {
  firstPage: Promise<PageTarget>
  /** The page that `open` makes the browser create. */
  expectPage(open: () => Promise<void>): Promise<PageTarget>
  userAgent(): Promise<string>
  stop(): Promise<void>
}

const PAGE_TIMEOUT_MS = 15_000

export function launchWindowBrowser({
  program,
  profile,
  port,
  size,
  headless,
  dark,
  onError,
  onStray,
  onLastClosed,
  onEnd,
}: WindowBrowserOptions): WindowBrowser {
  const flags = [
    `--app=${ORIGIN}/`,
    `--host-resolver-rules=MAP ${HOST} 127.0.0.1:${port},MAP *.${PICTURE_HOST} 127.0.0.1:${port}`,
    // Without it a bar warns of the resolver rule.
    '--test-type',
    '--autoplay-policy=no-user-gesture-required',
    '--disable-backgrounding-occluded-windows',
    // Else module scripts are compiled afresh at every start, though their code lies in the cache.
    '--enable-features=BackgroundResourceFetch:background-script-response-processor/false',
    // It compacts the heap as soon as a page turns quiet: in a long text, a pause of 0.1 to 0.3 s amid typing.
    '--js-flags=--no-memory-reducer',
    '--disable-pinch',
    '--class=Varelith',
    ...(headless ? ['--headless', '--remote-debugging-port=0', '--screen-info={2560x1600}'] : []),
    ...(size && !headless ? [`--window-size=${size.width},${size.height}`] : []),
    // Under Wayland a window can't be placed, and a hidden one never returns.
    ...(!headless && process.platform === 'linux' && process.env['DISPLAY'] ? ['--ozone-platform=x11'] : []),
  ]
  const browser = launchBrowser(program, profile, flags, dark ? { GTK_THEME: 'Adwaita:dark' } : {})
  const { devtools } = browser
  const first = Promise.withResolvers<PageTarget>()
  const endings = new Map<string, () => void>()
  let expected: typeof first | undefined = first
  const strays = new Set<string>()
  let hasShown = false
  let stopping = false

  devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger: paused }) => {
    const { targetId, type, url, openerId } = targetInfo
    if (type !== 'page') return
    const page = devtools.attached(sessionId)
    const isDevTools = url.startsWith('devtools:')
    // What a page opens, by a script or a click, has no address yet.
    const isStray = !isDevTools && !openerId && url !== '' && !isOwnAddress(url)
    if (expected && !isDevTools && !isStray) {
      const gone = new Promise<void>((resolve) => endings.set(sessionId, resolve))
      expected.resolve({ id: targetId, browser: devtools, page, paused, gone })
      expected = undefined
      hasShown = true
      return
    }
    if (isStray && onStray) {
      strays.add(targetId)
      onStray(url)
    }
    if (!isDevTools) ignoreIfGone(devtools.send('Target.closeTarget', { targetId }))
    // Its opener stands still for as long as it is paused.
    ignoreIfGone(page.send('Runtime.runIfWaitingForDebugger'))
  })
  devtools.on('Target.detachedFromTarget', ({ sessionId }) => {
    endings.get(sessionId)?.()
    const wasWindow = endings.delete(sessionId)
    if (wasWindow && endings.size === 0 && !expected && !stopping) onLastClosed()
  })
  void browser.exited.then((lastWords) => {
    expected?.reject(new Error(`The browser ended before it showed a window. ${lastWords}`.trim()))
    // Its user sees all windows vanish; when the last one is closed, that page has ended before.
    if (endings.size > 0 && !stopping)
      onError(new Error(`The browser ended with its windows open. ${lastWords}`.trim()))
    for (const end of endings.values()) end()
    if (hasShown && !stopping) onEnd()
  })

  /** Even a page that is closed at once would ask for its address, and some links, as those that sign in, work only once. */
  async function keepStraysFromLoading(): Promise<void> {
    const { sessionId } = await devtools.send('Target.attachToBrowserTarget')
    const session = devtools.attached(sessionId)
    session.on('Fetch.requestPaused', ({ requestId, frameId }) =>
      ignoreIfGone(
        strays.has(frameId)
          ? session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
          : session.send('Fetch.continueRequest', { requestId }),
      ),
    )
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  }
  if (onStray) ignoreIfGone(keepStraysFromLoading())
  ignoreIfGone(first.promise)
  ignoreIfGone(
    devtools.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    }),
  )

  return {
    firstPage: first.promise,
    async expectPage(open) {
      const next = (expected = Promise.withResolvers<PageTarget>())
      const limit = setTimeout(() => next.reject(new Error('The browser opened no window')), PAGE_TIMEOUT_MS)
      open().catch(next.reject)
      return next.promise.finally(() => {
        clearTimeout(limit)
        expected = undefined
      })
    },
    userAgent: async () => (await devtools.send('Browser.getVersion')).userAgent.replace('Headless', ''),
    stop() {
      stopping = true
      return browser.stop()
    },
  }
}
