import { all, follows, HEADINGS, isHeading, outermostWrapper, textOf } from './dom.ts'
import { COMMENTS_HEADING, REPLY_LABEL } from './furniture-names.ts'
import { findLeadText } from './lead-text.ts'
import { measureElements, proseOf } from './measure.ts'

const MAX_HEADING_LENGTH = 100

/**
 * Removes readers' comments after the text. They are recognized by the number in their heading, as in "3 comments", or
 * by links to reply. A manual's section about comments has neither. Does nothing if the page has no title.
 */
export function removeCommentsByHeading(article: Element, titleHeading: Element | undefined): void {
  if (!titleHeading) return
  for (const label of all(article, `${HEADINGS}, div, p`).filter(isCommentsLabel)) {
    // The label may have been removed with the comments below an earlier one.
    if (!label.isConnected || !follows(label, titleHeading)) continue
    const comments = commentsFrom(label)
    if (comments.length > 0 && isAfterText(comments, article, titleHeading))
      for (const part of comments) part.remove()
  }
}

const isCommentsLabel = (element: Element) =>
  element.textContent.length < MAX_HEADING_LENGTH && COMMENTS_HEADING.test(textOf(element))

/** Returns the label and all that follows it in the same box, or nothing if these aren't comments. */
function commentsFrom(label: Element): Element[] {
  const isCounted = /\d/.test(textOf(label))
  if (!isCounted && !isHeading(label)) return []
  const first = isHeading(label) ? label : outermostWrapper(label)
  const thread: Element[] = []
  for (let part: Element | null = first; part; part = part.nextElementSibling) thread.push(part)
  return isCounted || hasLinksToReply(thread) ? thread : []
}

function hasLinksToReply(thread: Element[]): boolean {
  const links = thread.flatMap((part) => all(part, 'a, span'))
  return links.filter((link) => REPLY_LABEL.test(textOf(link))).length > 1
}

/**
 * Whether the comments come after the beginning of the article's text. If the text isn't found, they must be less than
 * half of the page's sentences.
 */
function isAfterText(comments: Element[], article: Element, titleHeading: Element): boolean {
  const measure = measureElements(article)
  const leadText = findLeadText(titleHeading, measure)
  if (!leadText) return proseOf(comments, measure) < measure(article).prose / 2
  const isTextBelow = follows(leadText, comments[0])
  return !isTextBelow
}
