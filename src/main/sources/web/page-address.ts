const isRoute = (fragment: string) => /^#[/!]/.test(fragment)

/** An address without its fragment, unless that is the route of a one-page site. */
export function pageAddress(address: URL): URL {
  const url = new URL(address)
  if (!isRoute(url.hash)) url.hash = ''
  return url
}
