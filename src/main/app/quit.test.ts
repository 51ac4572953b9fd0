import { expect, test } from 'vitest'
import { createBeforeQuitHandler } from './quit.ts'

const succeed = async () => {}
const fail = () => Promise.reject(new Error('broken'))
const hang = () => new Promise<void>(() => {})

test.each([
  ['all goes well', succeed, succeed, ['dispose', 'finalize']],
  ['the disposal fails', fail, succeed, ['dispose', 'app.shutdown_failed', 'finalize']],
  ['the disposal hangs', hang, succeed, ['dispose', 'app.shutdown_timeout', 'finalize']],
  ['finalizing fails', succeed, fail, ['dispose', 'finalize', 'app.shutdown_finalize_failed']],
])('two requests end the process once when %s', async (_name, dispose, finalize, expected) => {
  const steps: string[] = []
  const noted = (name: string, step: () => Promise<void>) => () => {
    steps.push(name)
    return step()
  }
  const exitCode = await new Promise((exit) => {
    const { quit } = createBeforeQuitHandler(
      {
        dispose: noted('dispose', dispose),
        finalize: noted('finalize', finalize),
        exit,
        logError: (event) => steps.push(event),
      },
      1,
    )
    quit()
    quit()
  })
  expect([exitCode, steps]).toEqual([0, expected])
})
