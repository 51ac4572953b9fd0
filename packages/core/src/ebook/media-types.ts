export const XHTML = 'application/xhtml+xml'
export const HTML = 'text/html'
export const SVG = 'image/svg+xml'
export const CSS = 'text/css'

const typesByExtension = new Map(
  Object.entries({
    xhtml: XHTML,
    xht: XHTML,
    html: XHTML,
    htm: XHTML,
    css: CSS,
    svg: SVG,
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    png: 'image/png',
    gif: 'image/gif',
    webp: 'image/webp',
    avif: 'image/avif',
    bmp: 'image/bmp',
    otf: 'font/otf',
    ttf: 'font/ttf',
    woff: 'font/woff',
    woff2: 'font/woff2',
    mp3: 'audio/mpeg',
    m4a: 'audio/mp4',
    mp4: 'video/mp4',
    webm: 'video/webm',
  }),
)

export function mediaTypeOfPath(path: string): string | undefined {
  return typesByExtension.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase())
}
