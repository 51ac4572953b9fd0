/** The address if it is one of the web: null for every scheme but http and https. */
export function parseHttpUrl(text: string, baseUrl?: string): URL | null {
  const url = URL.parse(text, baseUrl)
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url : null
}

export function isHttpUrl(text: string): boolean {
  return parseHttpUrl(text) !== null
}
