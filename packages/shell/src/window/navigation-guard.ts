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

  // A frame that the page filled from memory, as with a book, and any frame inside it never loads from outside.
  const sealedFrames = new Set<string>()
  page.on('Page.frameNavigated', ({ frame }) => frame.url.startsWith('blob:') && sealedFrames.add(frame.id))
  page.on(
    'Page.frameAttached',
    ({ frameId, parentFrameId }) => sealedFrames.has(parentFrameId) && sealedFrames.add(frameId),
  )
  page.on('Page.frameDetached', ({ frameId }) => sealedFrames.delete(frameId))

  page.on('Page.windowOpen', ({ url }) => refuse(url))
  page.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    if (sealedFrames.has(frameId))
      return ignoreIfGone(page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }))
    if (frameId !== mainFrameId || isEntryAddress(request.url))
      return ignoreIfGone(page.send('Fetch.continueRequest', { requestId }))
    // After "Aborted" the page stays; any other reason would show the browser's error page.
    ignoreIfGone(page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }))
    refuse(request.url + (request.urlFragment ?? ''))
  })
  return page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
}
