import { getDomain } from 'tldts'
import { resolveHttpUrl } from '#core/reader/urls.ts'
import { pageAddress } from './page-address.ts'

const trackingParameter = /^(utm_\w+|fbclid|gclid|spm|ref_src)$/

/** What one owner has registered: `github.io` and `com.cn` have many. */
const siteOf = ({ hostname, port }: URL) =>
  `${getDomain(hostname, { allowPrivateDomains: true }) ?? hostname}:${port}`

/**
 * The address under which an article is known: the one it declares, else its own. Some sites declare their
 * front page everywhere, which would make each of their articles a duplicate of the first, and any page can
 * declare the address of another site, to stand there in its article's place.
 */
export function canonicalAddress(declared: string | null | undefined, pageUrl: string): string {
  const own = pageAddress(new URL(pageUrl))
  for (const name of new Set(own.searchParams.keys())) {
    if (trackingParameter.test(name)) own.searchParams.delete(name)
  }
  const resolved = resolveHttpUrl(declared, pageUrl)
  if (!resolved) return own.href
  const canonical = pageAddress(new URL(resolved))
  if (siteOf(canonical) !== siteOf(own)) return own.href
  const isFrontPage = (url: URL) => /^\/(index\.\w+)?$/.test(url.pathname + url.search + url.hash)
  const losesRoute = own.hash && !canonical.hash && canonical.pathname === own.pathname
  return (isFrontPage(canonical) && !isFrontPage(own)) || losesRoute ? own.href : canonical.href
}
