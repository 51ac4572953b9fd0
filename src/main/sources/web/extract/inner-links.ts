import { resolveHttpUrl } from '#core/reader/urls.ts'
import { all, comparable, follows, HEADINGS, isBlock, oneLine, textOf, unwrap } from './dom.ts'
import { isHidden } from './unseen.ts'

const noteLabel = /^[[(（]?(?:\d{1,3}|[*†‡]+|[a-z]|(?:注|※|\*|note )\s?\d+)[\])）]?$/i
/** Encyclopedias have one at each heading. */
const editLabel = /^\[(?:edit|편집|編集|编辑|編輯|bearbeiten|modifier|editar|modifica|править)\]$/i
const MAX_NOTE_LENGTH = 3000
const NOTE_SAMPLE_LENGTH = 12

function targetIdOf(link: Element): string | null {
  const href = link.getAttribute('href') ?? ''
  if (!href.startsWith('#')) return null
  try {
    return decodeURIComponent(href.slice(1))
  } catch {
    return href.slice(1)
  }
}

/** Makes links absolute, but those within the page fragments, and takes a heading's link to itself away. */
export function normalizeLinks(page: Document, ownAddresses: string[]): void {
  for (const link of all(page, 'h1 a, h2 a, h3 a, h4 a')) if (editLabel.test(textOf(link))) link.remove()
  for (const anchor of all(page, 'a[name]:not([id])')) anchor.id = anchor.getAttribute('name') ?? ''
  // Where nobody closed it, such a mark goes around all that follows, again and again.
  for (const mark of all(page, 'a[id]:not([href])')) {
    if (page.getElementById(mark.id) !== mark) mark.removeAttribute('id')
    if (!all(mark, '*').some(isBlock)) continue
    const place = page.createElement('a')
    place.id = mark.id
    if (mark.id) mark.before(place)
    unwrap(mark)
  }
  const { baseURI } = page
  for (const link of all(page, 'a[href]')) {
    const href = link.getAttribute('href')?.trim() ?? ''
    // Without an address it is a button, not a way to the page itself.
    const address = href.startsWith('#') ? href : href && resolveHttpUrl(href, baseURI)
    const [place = '', fragment] = address?.split('#') ?? []
    if (fragment && ownAddresses.includes(place)) link.setAttribute('href', `#${fragment}`)
    else if (address && address !== '#') link.setAttribute('href', address)
    else {
      link.removeAttribute('href')
      link.setAttribute('role', 'button')
    }
  }
  // Standards link the number of a section and its name apart.
  const headingParts = new Set(
    all(page, HEADINGS).flatMap((heading) => {
      const parts = all(heading, 'a[href^="#"]')
      return textOf(heading) === oneLine(parts.map((part) => part.textContent).join('')) ? parts : []
    }),
  )
  for (const link of all(page, 'a[href^="#"]')) {
    const heading = link.closest(`${HEADINGS}, dt, caption, figcaption`)
    const leadsUp = heading && textOf(link) === 'top' && link.matches('[href^="#top" i]')
    const isSign =
      (leadsUp || /^[#¶§◆🔗\u200b]?$/u.test(textOf(link))) && !link.querySelector('img:not(.inline)')
    if (!isSign && !headingParts.has(link) && !(heading && textOf(heading) === textOf(link))) continue
    if (isSign) link.replaceChildren()
    if (link.id) link.removeAttribute('href')
    else unwrap(link)
    if (link.id) link.removeAttribute('class')
  }
}

/** The first of each id, as links find it. */
const elementsById = (page: Document) =>
  new Map(
    all(page, '[id]')
      .toReversed()
      .map((element) => [element.id, element]),
  )

const noteIdOf = (link: Element) => (noteLabel.test(textOf(link)) ? targetIdOf(link) : null)

/** Some pages show a note only when its number is pressed, or its first words under the pointer as well. */
export function revealNotes(page: Document): void {
  const tips = all(page, '[class*=note i][class*=tooltip i], ul.sidenotes > li')
  const text = tips.length > 0 ? comparable(textOf(page.body)) : ''
  for (const tip of tips) {
    const start = comparable(textOf(tip)).slice(0, NOTE_SAMPLE_LENGTH)
    if (start.length === NOTE_SAMPLE_LENGTH && text.indexOf(start) !== text.lastIndexOf(start)) tip.remove()
  }
  const targets = elementsById(page)
  for (const link of all(page, 'a[href^="#"]')) {
    const id = noteIdOf(link)
    let at = (id && targets.get(id)) || null
    if (!at || at.textContent.length > MAX_NOTE_LENGTH) continue
    for (; at && at !== page.body; at = at.parentElement) {
      if (!isHidden(at)) continue
      for (const name of ['hidden', 'style', 'aria-hidden']) at.removeAttribute(name)
      if (isHidden(at)) at.removeAttribute('class')
    }
  }
}

/** A list of contents may give only the numbers of its sections. */
const mayBeNote = (note: Element) =>
  note.textContent.length <= MAX_NOTE_LENGTH && !note.querySelector(HEADINGS)

/** Copies of the notes that a page refers to, by id. They often stand outside its article. */
export function collectFootnotes(page: Document): Map<string, Element> {
  const notes = new Map<string, Element>()
  const seen = new Set<Element>()
  const targets = elementsById(page)
  for (const link of all(page, 'a[href^="#"]')) {
    const id = noteIdOf(link)
    const note = id && targets.get(id)?.closest('li, aside, p, dd, div, tr')
    if (!id || !note || seen.has(note) || !mayBeNote(note) || !follows(note, link)) continue
    seen.add(note)
    const copy = page.createElement('li')
    copy.id = id
    copy.append(...note.cloneNode(true).childNodes)
    if (/\d/.test(textOf(link))) copy.setAttribute('value', textOf(link).replace(/\D/g, ''))
    notes.set(id, copy)
  }
  return notes
}

/**
 * Appends the notes that the article refers to and has lost; other links into what was left out lead to the
 * page itself. Gives the ids that links lead to.
 */
export function settleInnerLinks(
  article: Element,
  notes: Map<string, Element>,
  pageUrl: string,
): Set<string> {
  const linkedIds = () => new Set(all(article, 'a[href^="#"]').flatMap((link) => targetIdOf(link) ?? []))
  const presentIds = () => new Set(all(article, '[id]').map(({ id }) => id))

  const kept = presentIds()
  const lost = [...linkedIds()].flatMap((id) => (kept.has(id) ? [] : (notes.get(id) ?? [])))
  if (lost.length > 0) {
    const list = article.ownerDocument.createElement('ol')
    list.append(...lost)
    article.append(article.ownerDocument.createElement('hr'), list)
  }

  // Style sheets raise the numbers that are not raised in the text.
  for (const link of all(article, 'a[href^="#"]')) {
    const before = link.previousSibling
    const isInText = before?.nodeName === '#text' && /\p{L}[.,;:!?"”’»)]{0,3}$/u.test(before.nodeValue ?? '')
    if (!isInText || !/^\d{1,3}$/.test(textOf(link)) || link.closest('sup, pre') || link.querySelector('sup'))
      continue
    const raised = article.ownerDocument.createElement('sup')
    link.replaceWith(raised)
    raised.append(link)
  }

  const present = presentIds()
  for (const link of all(article, 'a[href^="#"]')) {
    if (!present.has(targetIdOf(link) ?? ''))
      link.setAttribute('href', new URL(link.getAttribute('href') ?? '', pageUrl).href)
  }
  return linkedIds()
}
