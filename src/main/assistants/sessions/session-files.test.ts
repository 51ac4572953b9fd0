import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { freshLibraryPerTest } from '#tests/fixtures/database.ts'
import { clearAgentRuntimeTraces, getAgentRuntimeTracePath, readAgentRuntimeTraces } from './agent-traces.ts'
import { createArticleTexts } from './article-texts.ts'
import { sessionFile } from './session-files.ts'

freshLibraryPerTest()

test('a text is stored with its digest under a name that cannot leave the folder', async () => {
  const snapshot = { text: '潮水', sections: [{ id: 'h0', title: '', start: 0, end: 2 }] }
  const json = JSON.stringify(snapshot)
  const hash = createHash('sha256').update(json).digest('hex')
  await createArticleTexts().save('../web_1', snapshot)

  expect(readFileSync(sessionFile('web_1', 'text'), 'utf8')).toBe(`{"hash":"${hash}","snapshot":${json}}`)
  expect(await createArticleTexts().load('web_1')).toEqual({ hash, snapshot })
  await expect(createArticleTexts().save('../', snapshot)).rejects.toThrow('ASSISTANT_SESSION_INVALID_ID')

  writeFileSync(sessionFile('web_1', 'text'), '{}')
  expect(await createArticleTexts().load('web_1')).toBeUndefined()
  expect(existsSync(sessionFile('web_1', 'text'))).toBe(false)
})

test('the trace log is read newest first, without what is not a trace', async () => {
  const trace = { taskType: 'thread_reply', agentId: 'agent_a', articleId: 'web_1', stepCount: 1 }
  const decisions = [
    { annotationId: 'a', status: 'kept_without_runtime' },
    { annotationId: 'b', status: 'result', actionType: 'no_action' },
    { annotationId: 'c' },
  ]
  const lines = [
    { ...trace, id: 'old', at: '2026-01-01', status: 'comment', repairUsed: 'yes', other: 1, decisions },
    { ...trace, id: 'new', at: '2026-02-01', runtimeStatus: 'final', status: 'fallback', fallbackCount: 2 },
    { ...trace, id: 'text', at: '2026-03-01', status: 'final', stepCount: '1' },
    null,
  ]
  expect(await readAgentRuntimeTraces()).toEqual([])
  writeFileSync(
    getAgentRuntimeTracePath(),
    `${lines.map((line) => JSON.stringify(line)).join('\n')}\n{broken\n\n`,
  )

  expect(await readAgentRuntimeTraces({ agentId: ' t_a ' })).toEqual([
    { ...trace, id: 'new', at: '2026-02-01', runtimeStatus: 'final', fallbackCount: 2 },
    {
      ...trace,
      id: 'old',
      at: '2026-01-01',
      runtimeStatus: 'final',
      decisions: [
        { annotationId: 'a', retention: 'kept' },
        { annotationId: 'b', retention: 'filtered', runtimeStatus: 'final', actionType: 'no_action' },
      ],
    },
  ])
  expect(await readAgentRuntimeTraces({ failureOnly: true })).toMatchObject([{ id: 'new' }])
  await clearAgentRuntimeTraces()
  expect(await readAgentRuntimeTraces()).toEqual([])
})
