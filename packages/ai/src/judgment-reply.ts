import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/runtime-guards.ts'

const maximumResponseChars = 65_536
/** Braces in the prose around an answer are few. */
const attempts = 20

/** The one object of a reply. Models put thoughts, fences and sentences around it although they are told not to. */
export function parseJudgmentReply(reply: string): unknown {
  if (reply.length > maximumResponseChars) return undefined
  const text = reply.slice(reply.lastIndexOf('</think>') + 1)
  let start = text.indexOf('{')
  for (let attempt = 0; attempt < attempts && start >= 0; attempt++) {
    const answer = parseJson(text.slice(start, endOfObject(text, start)))
    if (isRecord(answer)) return answer
    start = text.indexOf('{', start + 1)
  }
  return undefined
}

function endOfObject(text: string, start: number): number {
  const signs = /"(?:[^"\\]|\\.)*"|[{}]/gs
  signs.lastIndex = start
  let depth = 0
  for (let sign = signs.exec(text); sign; sign = signs.exec(text)) {
    if (sign[0] === '{') depth++
    if (sign[0] === '}' && --depth === 0) return signs.lastIndex
  }
  return text.length
}
