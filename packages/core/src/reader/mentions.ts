import type { Agent } from '#shared/agents/agents.ts'

export type NamedAgent = Pick<Agent, 'id' | 'username' | 'nickname'>

/** An agent called by name: the text from its at sign on. */
export interface Mention<Agent> {
  agent: Agent
  text: string
  start: number
}

/** The mention being typed: from its at sign to the caret, or to the end of a name around it. */
export interface MentionQuery {
  query: string
  start: number
  end: number
}

/** But for those in addresses: of mail, and of pages such as youtube.com/@name. */
const atSigns = /(?<!\.\p{L}+\/|\w(?=.[\w-]+\.\w))[@＠]/gu
/** A sign that follows a letter belongs to a mail address, except in scripts that write without blanks. */
const mentionBeforeCaret =
  /(?<!\.\p{L}+\/|[[\p{L}\p{N}_]--[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}]])[@＠]([\p{L}\p{N}_\-]*)$/v

/** After each at sign the longest username or nickname counts, whatever follows it, and in capitals or not. */
export function* mentionsIn<T extends NamedAgent>(
  content: string,
  agents: readonly T[],
): Generator<Mention<T>> {
  const byName = new Map<string, T>()
  for (const agent of agents) byName.set(agent.username, agent).set(agent.nickname, agent)
  byName.delete('')
  const longestFirst = [...byName].toSorted(([a], [b]) => b.length - a.length)

  for (const { index: start } of content.matchAll(atSigns)) {
    const written = (name: string) => content.slice(start + 1, start + 1 + name.length)
    const [name, namesake] =
      longestFirst.find(([known]) => written(known).toLowerCase() === known.toLowerCase()) ?? []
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
  const match = mentionBeforeCaret.exec(content.slice(0, caretIndex))
  if (!match) return null
  const named = mentionsIn(content, agents).find(({ start }) => start === match.index)
  const end = Math.max(caretIndex, match.index + (named?.text.length ?? 0))
  return { query: match[1] ?? '', start: match.index, end }
}

export function replaceMentionQuery(content: string, { start, end }: MentionQuery, username: string): string {
  return `${content.slice(0, start)}@${username} ${content.slice(end)}`
}
