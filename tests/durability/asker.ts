// Asks the questions that it is given, a few at a time, and ends when nothing is left to answer.
import { setTimeout as sleep } from 'node:timers/promises'
import { replaceSecretStore } from '#main/app/secrets.ts'
import '#main/assistants/sessions/facade.ts'
import { createAssistantSessions } from '#main/assistants/sessions/lifecycle.ts'
import { listPendingArticles } from '#main/assistants/sessions/session-files.ts'
import { getDatabase, closeDatabase, withDatabaseLease } from '#main/db/connection.ts'
import { readAgentRuntimeContext } from '#main/store/store-agents.ts'
import { saveArticle } from '#main/store/store-articles.ts'
import { saveProvider } from '#main/store/store-providers.ts'
import { saveSettings } from '#main/store/store-settings.ts'
import { makeAnnotation, makeArticle, makeComment } from '#tests/fixtures/library-records.ts'
import { memorySecretStore } from '#tests/fixtures/secret-store.ts'

export interface AskerTask {
  /** Creates the library, with a thread for each of these questions. */
  setUp?: { origin: string; questions: string[] }
  ask: string[]
}

const RUNS_AT_ONCE = 3
const articleId = 'web_1'
const { setUp, ask }: AskerTask = JSON.parse(process.argv[2] ?? '')

replaceSecretStore({ ...memorySecretStore(), read: async () => 'sk-test' })
const assistants = createAssistantSessions({
  publishRun: (event) => event.error && console.error(event),
  publishArticlePatch() {},
  // Every kill during a request counts as a failed attempt, so many must be allowed.
  retry: { maxRetries: 1000, baseDelayMs: 0 },
})

if (setUp) {
  const { providers } = await saveProvider({ type: 'openai-chat', baseUrl: setUp.origin, apiKey: 'sk-test' })
  const annotations = setUp.questions.map((id) => makeAnnotation(`on_${id}`, { comments: [makeComment(id)] }))
  await withDatabaseLease(() => saveSettings(getDatabase(), { defaultProviderId: providers[0]?.id }))
  await withDatabaseLease(() => saveArticle(getDatabase(), makeArticle(articleId, { annotations })))
  await assistants.texts.save(articleId, { text: 'The ferry left at dawn.', sections: [] })
}
const agentId =
  (await withDatabaseLease(readAgentRuntimeContext)).agents.find(({ enabled }) => enabled)?.id ?? ''

process.send?.('ready')
await assistants.start()
for (const question of ask) {
  while (assistants.activeRuns(articleId).length >= RUNS_AT_ONCE) await sleep(2)
  const channel = { kind: 'thread', annotationId: `on_${question}`, threadId: question } as const
  await assistants.deliver({ articleId, channel, agentId, triggerId: question })
  process.send?.(question)
}
while (assistants.activeRuns(articleId).length > 0) await sleep(2)
await assistants.dispose()
closeDatabase()
process.exit((await listPendingArticles()).length)
