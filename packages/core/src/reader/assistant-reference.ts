/** A place that an agent's answer links to: a passage of the article's text, or a highlight's discussion. */
export type AssistantReference =
  | { kind: 'passage'; start: number; end: number }
  | { kind: 'discussion'; annotationId: string }

export function parseAssistantReference(href: string): AssistantReference | null {
  const passage = /^#passage:(\d+)-(\d+)$/.exec(href)
  if (passage) {
    const start = Number(passage[1])
    const end = Number(passage[2])
    return end > start ? { kind: 'passage', start, end } : null
  }
  const annotationId = /^#discussion:([\w-]+)$/.exec(href)?.[1]
  return annotationId ? { kind: 'discussion', annotationId } : null
}

export function assistantReferenceHref(reference: AssistantReference): string {
  return reference.kind === 'passage'
    ? `#passage:${reference.start}-${reference.end}`
    : `#discussion:${reference.annotationId}`
}

/** The text with only the labels of its references, for where they lead nowhere. */
export function plainAssistantReferences(text: string): string {
  return text.replaceAll(/\[([^\]\n]+)\]\((#[^)\s]+)\)/g, (link, label: string, href: string) =>
    parseAssistantReference(href) ? label : link,
  )
}
