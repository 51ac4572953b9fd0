import type { ManifestItem } from '#core/ebook/book-source.ts'
import { HTML, SVG, XHTML } from '#core/ebook/media-types.ts'
import { removeNameShadows } from '#core/page/name-shadows.ts'
import { flattenDeepMarkup } from './bounded-markup.ts'
import { isDisarmed } from './prepare-section.ts'

const SELF_CLOSED = /<([a-z][\w:-]*)(\s[^<>]*?)?\/>/gi
const VOID_ELEMENT = /^(area|base|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/i

const XHTML_NAMESPACE = 'http://www.w3.org/1999/xhtml'
const UNNAMED = /<(math|svg)(?=[\s/>])(?![^<>]*\sxmlns\s*=)/g

const parse = (text: string, type: DOMParserSupportedType) =>
  removeNameShadows(new DOMParser().parseFromString(text, type))

/** Converters leave out the namespaces without which XHTML has neither formulas nor drawings. */
function parseXhtml(text: string): Document {
  const page = parse(text, XHTML)
  const isUnnamed = ['math', 'svg'].some((name) => page.getElementsByTagNameNS(XHTML_NAMESPACE, name)[0])
  if (!isUnnamed) return page
  const named = text.replace(
    UNNAMED,
    (tag, name) => `${tag} xmlns="http://www.w3.org/${name === 'svg' ? '2000/svg' : '1998/Math/MathML'}"`,
  )
  return parse(named, XHTML)
}

/** Malformed XHTML is read as HTML, as forgiving as the programs for which it was made. */
export function parseMarkup(text: string, { href, mediaType }: ManifestItem): Document {
  if (text && mediaType !== HTML) {
    const markup = flattenDeepMarkup(text.trimStart(), true)
    const parsed = mediaType === SVG ? parse(markup, SVG) : parseXhtml(markup)
    const failure = parsed.querySelector('parsererror')
    if (mediaType === SVG || (!failure && parsed.documentElement.namespaceURI)) return parsed
    console.warn('[ebook] shown as HTML', href, failure?.textContent ?? 'Invalid XHTML')
  }
  // To HTML, `<title/>` is a start tag that swallows the chapter.
  const closed = flattenDeepMarkup(text, false).replace(
    SELF_CLOSED,
    (tag, name: string, attributes: string = '') =>
      VOID_ELEMENT.test(name) ? tag : `<${name}${attributes}></${name}>`,
  )
  return parse(closed, HTML)
}

/** Only the root is written: what stands before it could name another encoding or a transformation. */
export function serializeMarkup({ contentType, documentElement }: Document): Blob {
  const text =
    contentType === HTML
      ? `<!DOCTYPE html>${documentElement.outerHTML}`
      : new XMLSerializer().serializeToString(documentElement)
  // HTML can read back as another tree than was written, and it is that tree which the frame gets.
  if (contentType === HTML && !isDisarmed(parse(text, HTML)))
    throw new Error('The page changes when it is read again')
  return new Blob([text], { type: contentType === SVG ? SVG : `${contentType};charset=utf-8` })
}
