import { removeWhere, textOf } from './dom.ts'

const MEMBER_BOX =
  '[itemprop~=author], [class*=user i], [class*=author i], [class*=poster i], [class*=profile i]'
const MEMBER_STATS =
  /^(?=.*\d)(?=.*\p{L}{4})(?:[\d.,]+(?![\d.,])[km]?|gold|silver|bronze|badges?|reputation|score|karma|points?|posts?|messages?|[\s:•●·|])+$/iu
const MAX_STATS_LENGTH = 120

/** Removes the points, badges and post counts that forums show with the names of members. */
export function removeMemberStats(article: Element): void {
  removeWhere(
    article,
    (element) =>
      element.textContent.length < MAX_STATS_LENGTH * 4 &&
      textOf(element).length < MAX_STATS_LENGTH &&
      MEMBER_STATS.test(textOf(element)) &&
      !element.matches('td, th, td *, pre *, li, p') &&
      element.closest(MEMBER_BOX) !== null,
  )
}
