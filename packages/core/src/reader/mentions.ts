import type { Agent } from '#shared/agents/agents.ts'

export type NamedAgent = Pick<Agent, 'id' | 'username' | 'nickname'>

/** An agent called by name: the text from its at sign on. */
export interface Mention<Agent> {
  agent: Agent
  text: string
  start: number
}

/** The mention being typed: from its at sign to the caret, or to the end of the name around it. */
export interface MentionQuery {
  query: string
  start: number
  end: number
}

/** Of a script with blanks between words. In others, and in Korean, a name can run into what follows it. */
const LETTER = String.raw`[[\p{L}\p{M}\p{N}]--[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}]]`
const AT_DOMAIN = String.raw`@[${LETTER}\-]+\.${LETTER}`
/** At signs that call nobody: those in code, in addresses of mail, and in those of pages such as youtube.com/@name. */
const deadSigns = new RegExp(
  [
    '```[^]*?```|`[^`\\n]+`',
    `(?<=${LETTER}|_)(?=${AT_DOMAIN})@`,
    String.raw`@(?=[${LETTER}._+\-]+${AT_DOMAIN})`,
    String.raw`(?<=(?::/|\.\p{L}+)/(?:[!-~]*/)?)@`,
  ].join('|'),
  'gv',
)
const atSigns = /[@＠]/g
const mentionBeforeCaret = new RegExp(String.raw`(?<!${LETTER}|_)[@＠]([\p{L}\p{N}_\-]*)$`, 'v')
const wordGoesOn = new RegExp(String.raw`^${LETTER}[_\-]*${LETTER}`, 'v')

/** There "Art" would end in "Articles", or begin in "smart". */
export const isInWord = (text: string, at: number) => at > 0 && wordGoesOn.test(text.slice(at - 1))

/** The text with blanks in place of these signs. */
export const withoutDeadSigns = (text: string) => text.replace(deadSigns, (part) => ' '.repeat(part.length))

/** After each at sign the longest username or nickname counts, in capitals or not. */
export function* mentionsIn<T extends NamedAgent>(
  content: string,
  agents: readonly T[],
): Generator<Mention<T>> {
  const byName = new Map<string, T>()
  for (const agent of agents) byName.set(agent.username, agent).set(agent.nickname, agent)
  byName.delete('')
  const longestFirst = [...byName].toSorted(([a], [b]) => b.length - a.length)

  for (const { index: start } of withoutDeadSigns(content).matchAll(atSigns)) {
    const written = (name: string) => content.slice(start + 1, start + 1 + name.length)
    const [name, namesake] =
      longestFirst.find(
        ([known]) =>
          written(known).toLowerCase() === known.toLowerCase() &&
          !isInWord(content, start + 1 + known.length),
      ) ?? []
    if (name && namesake) {
      const agent = byName.get(written(name)) ?? namesake
      yield { agent, start, text: content.slice(start, start + 1 + name.length) }
    }
  }
}

/** The agents named by username or nickname, each once, in order of first mention. */
export function findMentionedAgents<T extends NamedAgent>(content: string, agents: readonly T[]): T[] {
  return [...new Map(Array.from(mentionsIn(content, agents), ({ agent }) => [agent.id, agent])).values()]
}

export function getMentionQuery(
  content: string,
  caretIndex: number,
  agents: readonly NamedAgent[] = [],
): MentionQuery | null {
  const match = mentionBeforeCaret.exec(withoutDeadSigns(content).slice(0, caretIndex))
  if (!match) return null
  const named = mentionsIn(content, agents).find(({ start }) => start === match.index)
  const end = Math.max(caretIndex, match.index + (named?.text.length ?? 0))
  return { query: match[1] ?? '', start: match.index, end }
}

export function replaceMentionQuery(content: string, { start, end }: MentionQuery, username: string): string {
  return `${content.slice(0, start)}@${username} ${content.slice(end)}`
}
