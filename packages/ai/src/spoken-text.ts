import type { AssistantMessage } from './model-layer.ts'

const OPENING = '<think>'

/** What a model says, without its thoughts, which some services put at the head of the text. */
export function spokenText(content: AssistantMessage['content']): string {
  const text = content
    .map((part) => (part.type === 'text' ? part.text : ''))
    .join('')
    .trim()
  // The tag itself may still be arriving.
  if (OPENING.startsWith(text)) return ''
  return text.replace(/^<think>[^]*?(<\/think>\s*|$)/, '')
}
