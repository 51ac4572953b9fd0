import { resolveHttpUrl } from '#core/reader/urls.ts'

const isRoute = (fragment: string) => /^#[/!]/.test(fragment)
const trackingParameter = /^(utm_\w+|fbclid|gclid|spm|ref_src)$/

/** An address without its fragment, unless that is the route of a one-page site. */
export function articleAddress(address: URL): URL {
  const url = new URL(address)
  if (!isRoute(url.hash)) url.hash = ''
  return url
}

/**
 * The address under which an article is known: the one it declares, else its own. Some sites declare their
 * front page everywhere, which would make each of their articles a duplicate of the first.
 */
export function canonicalAddress(declared: string | null | undefined, pageUrl: string): string {
  const own = articleAddress(new URL(pageUrl))
  for (const name of new Set(own.searchParams.keys())) {
    if (trackingParameter.test(name)) own.searchParams.delete(name)
  }
  const resolved = resolveHttpUrl(declared, pageUrl)
  if (!resolved) return own.href
  const canonical = articleAddress(new URL(resolved))
  const isFrontPage = (url: URL) => /^\/(index\.\w+)?$/.test(url.pathname + url.search + url.hash)
  const losesRoute = own.hash && !canonical.hash && canonical.pathname === own.pathname
  return (isFrontPage(canonical) && !isFrontPage(own)) || losesRoute ? own.href : canonical.href
}
