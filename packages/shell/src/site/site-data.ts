import { ORIGIN } from '#shell/origin.ts'
import type { PageTarget } from '#shell/window/page-target.ts'

export async function readSiteCookie(
  { browser }: PageTarget,
  origin: string,
  name: string,
): Promise<string | undefined> {
  const host = `.${new URL(origin).hostname}`
  const { cookies } = await browser.send('Storage.getCookies', {})
  return cookies.find((cookie) => cookie.name === name && host.endsWith(cookie.domain.replace(/^\.?/, '.')))
    ?.value
}

/** The windows keep no cookies, so all go: a sign-in may also lie with a parent domain or a partner. */
export async function clearSiteData({ browser, page }: PageTarget, origin: string): Promise<void> {
  await Promise.all([
    browser.send('Storage.clearCookies', {}),
    // A frame's storage is kept apart for each site that it is shown in.
    page.send('Storage.clearDataForStorageKey', { storageKey: `${origin}/^0${ORIGIN}`, storageTypes: 'all' }),
    page.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' }),
    page.send('Network.clearBrowserCache'),
  ])
}
