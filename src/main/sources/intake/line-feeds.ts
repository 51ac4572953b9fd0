const BLOCK =
  '(?:blockquote|caption|d[dlt]|details|div|figcaption|figure|h[1-6]|li|[ou]l|p|pre|summary|t(?:able|body|foot|head|[dhr]))'
const blockEdge = String.raw`</?${BLOCK}(?: [^<>]*)?>|<hr>`
/** The tags between two lines of text. Bounded, since the expression keeps a step back for each. */
const lineEnd = new RegExp(
  String.raw`((?:</${BLOCK}>|<[bh]r>){1,32})((?:${blockEdge}){0,32})|(?:${blockEdge}){1,32}`,
  'g',
)

/**
 * Writes one line feed wherever blocks, cells or lines meet in serialised HTML. The page looks as before, but its
 * text, which is quoted, searched and handed to agents, no longer glues the words there.
 */
export function withLineFeeds(html: string): string {
  return html.replace(lineEnd, (tags, ends: string | undefined, starts: string | undefined, at: number) => {
    if (ends) return `${ends}\n${starts}`
    // Text that a block follows within another, as in a list with a list in it.
    return at > 0 ? `\n${tags}` : tags
  })
}
