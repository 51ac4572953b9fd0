import { all, classOf, HEADINGS, isInSentence, nameSet, removeWhere, rename, textOf, unwrap } from './dom.ts'
import { measureElements } from './measure.ts'

const neverShown = nameSet(`
  script style link template noscript svg canvas iframe object embed video audio button input select textarea
  dialog map`)
const hidingStyle = /(?:^|;)\s*(?:display\s*:\s*none|visibility\s*:\s*hidden)/i
const hidingClass = /(?:^|\s)(?:hidden|hide|d-none|is-hidden)(?:\s|$)/
/** Shows on wide screens what a hiding class hides on narrow ones. */
const showingClass = /(?::|\bd-\w+-)(?:block|flex|grid|inline|table|contents)/
const besideText = 'nav, header, footer, aside, dialog, form, [role=dialog], [aria-modal]'
const MIN_ARTICLE_PROSE = 500
const MAX_SIGN_UP_WEIGHT = 600

const hasHidingClass = (element: Element) =>
  hidingClass.test(classOf(element)) && !showingClass.test(classOf(element))

const isTakenOut = (element: Element) =>
  hidingStyle.test(element.getAttribute('style') ?? '') ||
  (element.hasAttribute('hidden') && element.getAttribute('hidden') !== 'until-found')

export const isHidden = (element: Element): boolean => isTakenOut(element) || hasHidingClass(element)

/** Removes what a reader would not see. Text that only waits for a script to show it stays. */
export function removeUnseen(body: Element): void {
  openPanels(body)
  for (const button of all(body.ownerDocument, 'p button, :is(h1, h2, h3, h4, h5, h6) button'))
    if (isInSentence(button) || textOf(button.closest(HEADINGS)) === textOf(button)) rename(button, 'span')
  // Some blogs build their text with a script, and hold it ready for those who run none.
  for (const fallback of all(body.ownerDocument, 'body noscript'))
    if (all(fallback, 'p').length > 2) unwrap(fallback)
  removeSignUps(body)
  removeWhere(body, ({ localName }) => neverShown.has(localName))
  const measure = measureElements(body)
  removeWhere(body, (element) => {
    const { prose, pictures } = measure(element)
    const isUnseen =
      isTakenOut(element) ||
      (!pictures && (hasHidingClass(element) || element.getAttribute('aria-hidden') === 'true'))
    if (isUnseen) {
      const isArticle =
        prose > measure(body).prose / 2 ||
        (prose > MIN_ARTICLE_PROSE &&
          element.querySelector('h1') === body.querySelector('h1') &&
          element.querySelector('h1'))
      if (!isArticle) return true
      element.removeAttribute('style')
    }
    element.removeAttribute('hidden')
    element.removeAttribute('aria-hidden')
    return false
  })
}

/** What a label opens and closes belongs to the text, whether it is open or not. */
function openPanels(body: Element): void {
  const measure = measureElements(body)
  const isPanel = (element: Element | null): element is Element =>
    element !== null && measure(element).prose > 0 && !element.closest(besideText)
  const controls = all(body, '[aria-expanded], [aria-controls]').filter(
    (control) => textOf(control) && isPanel(boxBelow(control)),
  )
  // One button alone opens a form or an offer.
  const labels = controls.filter(
    (control) =>
      control.closest(HEADINGS) || controls.filter((other) => classOf(other) === classOf(control)).length > 1,
  )
  const panels = [...labels.map(boxBelow), ...all(body, '[role=tabpanel]')].filter(isPanel)
  for (const panel of panels) {
    for (const name of ['hidden', 'style', 'aria-hidden']) panel.removeAttribute(name)
    if (isHidden(panel)) panel.removeAttribute('class')
  }
  for (const label of labels)
    if (label.localName === 'button' && !label.closest(HEADINGS)) rename(label, 'h3')
}

/** What follows a label and the elements that hold nothing else. */
const boxBelow = (label: Element): Element | null =>
  label.nextElementSibling ??
  (label.parentElement && textOf(label.parentElement) === textOf(label)
    ? boxBelow(label.parentElement)
    : null)

/** The boxes that ask for an address to send letters to. */
function removeSignUps(body: Element): void {
  const fields = all(body.ownerDocument, 'input[type=email], input[name*=email], input[id*=email]')
  if (fields.length === 0) return
  const measure = measureElements(body)
  for (const field of fields) {
    let box = field.parentElement
    while (box && measure(box).prose === 0) box = box.parentElement
    const isSmall = box && measure(box).text < Math.min(MAX_SIGN_UP_WEIGHT, measure(body).prose / 3)
    if (isSmall && !box?.querySelector('h1, article')) box?.remove()
  }
}
