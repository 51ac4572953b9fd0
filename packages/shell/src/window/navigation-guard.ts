import { ignoreIfGone } from '#shell/browser/devtools.ts'
import type { Session } from '#shell/browser/devtools.ts'
import { isEntryAddress, isOwnAddress } from '#shell/origin.ts'

/** Keeps a window on its own page; every foreign address that it is sent to goes to `leave` instead. */
export function guardNavigation(
  page: Session,
  mainFrameId: string,
  leave: (url: string) => void,
): Promise<unknown> {
  function refuse(url: string): void {
    if (!isOwnAddress(url)) leave(url)
  }

  page.on('Page.windowOpen', ({ url }) => refuse(url))
  page.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    if (frameId !== mainFrameId || isEntryAddress(request.url))
      return ignoreIfGone(page.send('Fetch.continueRequest', { requestId }))
    // After "Aborted" the page stays; any other reason would show the browser's error page.
    ignoreIfGone(page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }))
    refuse(request.url + (request.urlFragment ?? ''))
  })
  return page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
}
