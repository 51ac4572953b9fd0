import type { Agent } from '#shared/agents/agents.ts'

/** The mention being typed: from its at sign to the caret. */
export interface MentionQuery {
  query: string
  start: number
  end: number
}

const mention = /@([\p{L}\p{N}_-]+)/gu
const mentionBeforeCaret = /(?<!\S)@([\p{L}\p{N}_-]*)$/u

/** The agents named by username or nickname, each once, in order of first mention. */
export function findMentionedAgents<T extends Pick<Agent, 'id' | 'username' | 'nickname'>>(
  content: string,
  agents: readonly T[],
): T[] {
  const byName = new Map<string, T>()
  for (const agent of agents) byName.set(agent.username, agent).set(agent.nickname, agent)

  const mentioned = new Map<string, T>()
  for (const [, name = ''] of content.matchAll(mention)) {
    const agent = byName.get(name)
    if (agent && !mentioned.has(agent.id)) mentioned.set(agent.id, agent)
  }
  return [...mentioned.values()]
}

export function getMentionQuery(content: string, caretIndex: number): MentionQuery | null {
  const match = mentionBeforeCaret.exec(content.slice(0, caretIndex))
  return match && { query: match[1] ?? '', start: match.index, end: caretIndex }
}

export function replaceMentionQuery(content: string, { start, end }: MentionQuery, username: string): string {
  return `${content.slice(0, start)}@${username} ${content.slice(end)}`
}
