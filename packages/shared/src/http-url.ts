/** The address if it is one of the web: null for every scheme but http and https. */
export function parseHttpUrl(text: string, baseUrl?: string): URL | null {
  const url = URL.parse(text, baseUrl)
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url : null
}

export function isHttpUrl(text: string): boolean {
  return parseHttpUrl(text) !== null
}

const SITE = /(?<![^.])[^.]+\.(?:(?:ac|com?|edu|gov|ne|net|or|org)\.\p{L}{2}(?::\d+)?|[^.]*\p{L}[^.]*)$/u

/** A host and its end, which tells whose it is: "api.openai.com.evil.example" belongs to "evil.example". */
export function splitHost(host: string): [subdomains: string, site: string] {
  const at = Math.max(0, host.search(SITE))
  return [host.slice(0, at), host.slice(at)]
}
