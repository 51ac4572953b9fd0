import { resolveImageUrl, resolveSrcset } from '#core/reader/urls.ts'
import { hasPrivateHost } from '#main/sources/web/private-network.ts'
import { all, classOf, unwrap } from './dom.ts'
import { allOriginal } from './page-index.ts'

/** Where lazy loaders keep the real address, the sharpest first. */
const lazyAttributes = [
  'data-original',
  'data-actualsrc',
  'data-src',
  'data-lazy-src',
  'data-original-src',
  'data-lazyload',
  'data-lazy',
  'data-echo',
  'data-url',
  'zoomfile',
  'file',
]
const lazySetAttributes = ['data-srcset', 'data-lazy-srcset', 'srcset']
const placeholderFile =
  /(?:(?:spacer|placeholder|lazy-?load|\b1x1)[\w-]*|[/_-](?:blank|pixel|transparent|loading|lazy|grey)(?:[_-]?\d[\dx]*)?)\.(?:gif|png|svg)/i
const inlineClass = /emoji|smiley|emoticon|\bicon\b|\blatex\b|\bmath\b|-inline\b/i
const MIN_EMBEDDED_LENGTH = 400
const MAX_INLINE_SIZE = 40
const WIDTH_THAT_SUFFICES = 1400

/** Gives each picture one real, absolute address, and removes counters and placeholders. */
export function normalizePictures(page: Document, mayBePrivate: boolean): void {
  for (const fallback of allOriginal(page, 'noscript')) takeFallbackPicture(fallback)
  for (const image of all(page, 'img, amp-img')) {
    const address = addressOf(image, page.baseURI)
    const url = address?.startsWith('http') ? URL.parse(address) : null
    const [width, height] = ['width', 'height'].map((side) => Number(image.getAttribute(side) || Number.NaN))
    const size = Math.max(width || height || 0, height || width || 0)
    const isCounter = (width === 0 || (size > 0 && size <= 2)) && !image.hasAttribute('data-src')
    if (!address || isCounter || (url && !mayBePrivate && hasPrivateHost(url))) {
      image.remove()
      continue
    }
    const picture = page.createElement('img')
    picture.setAttribute('src', address)
    picture.setAttribute('alt', image.getAttribute('alt') ?? '')
    const isSmall = size > 2 && size <= MAX_INLINE_SIZE
    if (isSmall || inlineClass.test(classOf(image)) || image.hasAttribute('eeimg'))
      picture.className = 'inline'
    if (
      /avatar/i.test(classOf(image)) ||
      image.matches('[style*="display:none"], [style*="display: none"]:not([data-src])')
    )
      image.remove()
    else image.replaceWith(picture)
  }
  for (const source of allOriginal(page, 'source')) source.remove()
  for (const wrapper of allOriginal(page, 'picture')) unwrap(wrapper)
  // Pictures that open larger on a click.
  for (const button of allOriginal(page, 'button'))
    if (button.querySelector('img:not(.inline)')) unwrap(button)
}

/** The picture for browsers without scripts takes the place of the one beside it that waits for them. */
function takeFallbackPicture(fallback: Element): void {
  // A browser that runs scripts leaves the content as text.
  if (!fallback.firstElementChild && fallback.textContent.includes('<img'))
    fallback.innerHTML = fallback.textContent
  const [image, ...more] = all(fallback, 'img')
  if (!image || more.length > 0 || fallback.textContent.trim() || fallback.closest('head')) return
  const twin = [fallback.previousElementSibling, fallback.nextElementSibling]
    .map((beside) =>
      beside?.localName === 'img' || beside?.textContent.trim() ? beside : beside?.querySelector('img'),
    )
    .find((beside) => beside?.localName === 'img')
  if (twin) twin.remove()
  if (twin || fallback.parentElement?.localName !== 'body') fallback.replaceWith(image)
}

function addressOf(image: Element, baseUrl: string): string | undefined {
  const sources = image.parentElement?.localName === 'picture' ? all(image.parentElement, 'source') : []
  const fromSet = (holder: Element) =>
    lazySetAttributes.map((name) => sharpestOf(resolveSrcset(holder.getAttribute(name) ?? '', baseUrl)))
  const unknownLazy = [...image.attributes]
    .filter(
      ({ name, value }) =>
        name.startsWith('data-') && /^\S+\.(jpe?g|png|webp|gif|avif)(\?\S*)?$/i.test(value),
    )
    .map(({ value }) => value)
  return [
    ...lazyAttributes.map((name) => image.getAttribute(name)).filter((value) => /[./]/.test(value ?? '')),
    ...fromSet(image),
    image.getAttribute('src'),
    ...sources.flatMap(fromSet),
    ...unknownLazy,
  ]
    .map((address) => resolveImageUrl(address, baseUrl) ?? '')
    .find((address) =>
      address.startsWith('data:')
        ? address.length > MIN_EMBEDDED_LENGTH
        : address && !placeholderFile.test(address),
    )
}

function sharpestOf(srcset: string): string | undefined {
  const candidates = srcset
    .split(', ')
    .map((candidate) => candidate.split(' '))
    .map(([address, descriptor = '1x']) => ({ address, size: Number.parseFloat(descriptor) }))
    .toSorted((one, other) => one.size - other.size)
  return (candidates.find(({ size }) => size >= WIDTH_THAT_SUFFICES) ?? candidates.at(-1))?.address
}
