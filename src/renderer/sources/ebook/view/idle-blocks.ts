import { isElement, isText } from '#core/page/nodes.ts'
import { HIDDEN_NOTE } from './prepare-section.ts'
import { setImportantStyles } from './section-frame.ts'

const DRAWN_WITHOUT_TEXT = 'img, svg, video, audio, hr, table, math, input'
const INK = /[^\s\u200b]/

const isEmpty = (element: Element) =>
  !INK.test(element.textContent) && !element.querySelector(DRAWN_WITHOUT_TEXT)
/** A link's target or a printed page's number. An empty element that leads somewhere may be a note's icon. */
const isMarker = (element: Element) =>
  element.matches('[id], [name]') && !element.closest('a[href]') && !element.hasChildNodes()
/** Some books break their pages with a rule that draws nothing. */
function isBlankRule(element: Element): boolean {
  if (element.localName !== 'hr') return false
  const { visibility, borderWidth, backgroundColor } = getComputedStyle(element)
  return visibility === 'hidden' || (borderWidth === '0px' && backgroundColor === 'rgba(0, 0, 0, 0)')
}
const breaksAt = (element: Element, side: 'breakBefore' | 'breakAfter') =>
  getComputedStyle(element)[side] === 'column'

/** Takes away the empty blocks before a page break and at a section's end: they would get a page of their own. */
export function hideIdleBlocks(body: HTMLElement): void {
  /** The empty elements since the last thing that is drawn. */
  let idle: HTMLElement[] = []
  const changes: [HTMLElement, Record<string, string>][] = []
  const endPage = () => {
    for (const element of idle.splice(0)) changes.push([element, { display: 'none' }])
  }

  function passEmpty(element: HTMLElement): void {
    if (element.localName === 'br') return void idle.push(element)
    if (/^(inline|ruby)/.test(getComputedStyle(element).display))
      return isMarker(element) ? void idle.push(element) : element.childNodes.forEach(pass)
    const whole = [element, ...element.querySelectorAll('*')]
    if (whole.some((part) => getComputedStyle(part).backgroundImage !== 'none')) return void (idle = [])
    if (whole.some((part) => breaksAt(part, 'breakBefore') || breaksAt(part, 'breakAfter'))) {
      endPage()
      // After a full page, a mere marker of a break would itself begin the next one.
      changes.push([element, { 'break-before': 'column', 'break-after': 'auto', contain: 'strict' }])
    }
    idle.push(element)
  }

  function pass(node: Node): void {
    if (isText(node) && INK.test(node.data)) idle = []
    if (!isElement(node) || node.hasAttribute(HIDDEN_NOTE)) return
    if (node.matches(DRAWN_WITHOUT_TEXT) && !isBlankRule(node)) return passFilled(node, () => (idle = []))
    if (!isEmpty(node)) return passFilled(node, () => node.childNodes.forEach(pass))
    if ('style' in node) passEmpty(node as HTMLElement)
  }

  function passFilled(element: Element, passInside: () => void): void {
    if (idle.length > 0 && breaksAt(element, 'breakBefore')) endPage()
    passInside()
    if (idle.length > 0 && breaksAt(element, 'breakAfter')) endPage()
  }

  body.childNodes.forEach(pass)
  endPage()
  for (const [element, styles] of changes) setImportantStyles(element, styles)
}
