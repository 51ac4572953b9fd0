export interface Header {
  name: string
  value: string
}

const FRAME_ANCESTORS = /(^|;)\s*frame-ancestors[^;]*/gi
const SAME_SITE = /;\s*samesite\s*=\s*(lax|strict)/i

/**
 * A site's response headers as its frame needs them, or null when they can stay. To the browser the frame is a third
 * party, which a site may refuse to be and whose same-site cookies are dropped.
 */
export function headersForFrame(headers: Header[]): Header[] | null {
  const rewritten = headers.flatMap(({ name, value }) => {
    const kind = name.toLowerCase()
    if (kind === 'x-frame-options') return []
    if (kind === 'content-security-policy') return { name, value: value.replaceAll(FRAME_ANCESTORS, '') }
    return {
      name,
      value: kind === 'set-cookie' ? value.replace(SAME_SITE, '; SameSite=None; Secure') : value,
    }
  })
  return headers.every(({ value }, position) => rewritten[position]?.value === value) ? null : rewritten
}
