import { setTimeout as sleep } from 'node:timers/promises'
import { installTestModel } from '#tests/fixtures/embedding-model.ts'
import { makeThought } from '#tests/fixtures/evidence.ts'
import { type LargeLibrarySize, makeLargeLibrary } from '#tests/fixtures/large-library.ts'
import { startModelServer } from '#tests/fixtures/model-server.ts'
import { longText, storeArticles, webArticle } from '#tests/fixtures/web-articles.ts'
import { startWeReadGateway, WEREAD_KEY } from '#tests/fixtures/weread-gateway.ts'
import type { Application } from './application.ts'
import { connectModelServer } from './models.ts'
import { translator } from './translation.ts'

/** The article that is asked about and translated. */
export const articleId = 'Essay'

/** The outside services, and the way to have an application busy with all of them. It needs `env` and the test model. */
export async function startAllAtOnce() {
  const [gateway, server] = await Promise.all([startWeReadGateway(), startModelServer()])

  async function connect(app: Application) {
    await connectModelServer(app, server)
    await app.desktop.weRead.saveSettings({ apiKey: WEREAD_KEY, syncMode: 'manual' })
  }

  return {
    env: { VARELITH_SERVICE_ORIGINS: JSON.stringify({ wereadGateway: gateway.origin }) },
    gateway,
    connect,

    /** Starts the application on a library that is still to be indexed. */
    async prepare(app: Application, size: Partial<LargeLibrarySize>, paragraphs = 12) {
      makeLargeLibrary(app.userData, size)
      storeArticles(app.userData, [
        webArticle(articleId, longText(paragraphs), [makeThought('asked', 'Why?')]),
      ])
      installTestModel(app.userData)
      await app.start()
      await connect(app)
    },

    /** Sets an answer, a translation and a sync going. Each waits in its midst for `release`, and goes on at `paceMs`. */
    async setGoing({ desktop }: Application, answer: string[], paceMs = 0) {
      const { promise: held, resolve: release } = Promise.withResolvers<void>()
      const translate = translator(() => held.then(() => sleep(10 * paceMs)))
      server.reset()
      server.fallback = (request) =>
        request.toolNames.length > 0
          ? { text: answer, paceMs, interrupt: { after: 2, by: held } }
          : translate(request)
      gateway.requests.length = 0
      gateway.intercept = () => (gateway.requests.length > 2 ? held : undefined)

      const agentId = (await desktop.store.getState()).agents.find(({ enabled }) => enabled)?.id ?? ''
      const channel = { kind: 'thread', annotationId: 'asked', threadId: 'asked-thought' } as const
      await desktop.assistant.deliver({
        articleId,
        agentId,
        channel,
        triggerId: 'first',
        instruction: 'Why?',
      })
      const over = Promise.allSettled([
        desktop.article.translation.translate({ articleId }),
        desktop.weRead.sync(),
      ])
      while (!(await desktop.assistant.runs(articleId))[0]?.text) await sleep(20)
      while (server.requests.length < 2 || gateway.requests.length < 3) await sleep(20)
      return { release, over }
    },

    async [Symbol.asyncDispose]() {
      gateway.close()
      await server.close()
    },
  }
}
