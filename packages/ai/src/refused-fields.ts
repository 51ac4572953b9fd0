import { parseJsonObject } from '#shared/json.ts'

/** What readers can't turn off. Anthropic wants its limit. */
const optionalFields: Record<string, string[]> = {
  'anthropic-messages': ['temperature'],
  'openai-completions': ['temperature', 'max_tokens', 'stream_options'],
  'openai-responses': ['temperature'],
}
/** Who doesn't know these doesn't think, and need not be told not to. */
const switchedOff: Record<string, RegExp> = {
  thinking: /"disabled"/,
  enable_thinking: /false/,
  reasoning_effort: /"none"/,
}
const newerNames: Record<string, string> = { max_tokens: 'max_completion_tokens' }

/** By model, for as long as the application runs: the field, and the name that it goes by there, if any. */
const refusals = new Map<string, Map<string, string | undefined>>()

/** Asks again without what a model refuses: behind a gateway, nobody can tell from its address what it takes. */
export function withoutRefusedFields(
  ask: typeof fetch,
  { api, baseUrl, id }: { api: string; baseUrl: string; id: string },
): typeof fetch {
  const refused = refusals.getOrInsert(`${baseUrl} ${id}`, new Map())
  const isOptional = (name: string, value: unknown) =>
    optionalFields[api]?.includes(name) || switchedOff[name]?.test(JSON.stringify(value))

  function accepted(fields: [string, unknown][]): string {
    const kept = fields.flatMap(([name, value]) => {
      const known = refused.has(name) && isOptional(name, value) ? refused.get(name) : name
      return known ? [[known, value]] : []
    })
    return JSON.stringify(Object.fromEntries(kept))
  }

  return async (input, init) => {
    const body = init?.body
    if (typeof body !== 'string') return ask(input, init)
    const fields = () => Object.entries(parseJsonObject(body) ?? {})
    const learned: string[] = []
    for (;;) {
      const known = refused.size
      const response = await ask(input, { ...init, body: refused.size > 0 ? accepted(fields()) : body })
      if (response.status !== 400 && response.status !== 422) return response
      const said = await response.clone().text()
      const isRefused = ([name, value]: [string, unknown]) =>
        !refused.has(name) && isOptional(name, value) && names(said, name)
      const [field] = fields().find(isRefused) ?? []
      const newer = field && newerNames[field]
      if (field) {
        refused.set(field, newer && names(said, newer) ? newer : undefined)
        learned.push(field)
      }
      // Or else another request, refused at the same time, may have learned it.
      if (refused.size > known) continue
      // It was about something else, such as the length of a text, which names the field.
      for (const name of learned) refused.delete(name)
      return response
    }
  }
}

/** Some quote the whole request, with its fields as keys. */
const names = (text: string, field: string) =>
  new RegExp(String.raw`(?<![\w.])${field}(?!\w|\\?["']\s*:)`).test(text)
