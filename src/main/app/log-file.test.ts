import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createLogFile, MAX_LOG_FILE_BYTES, RETAINED_LOG_FILE_BYTES } from './log-file.ts'

let folder: string
const legacyPath = () => join(folder, 'legacy.log')
const openLog = () => createLogFile(join(folder, 'data/app.log'), legacyPath())

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'varelith-log-'))
})
afterEach(() => rm(folder, { recursive: true }))

test('operations take effect in the order of the calls, and the legacy log is taken over once', async () => {
  await writeFile(legacyPath(), 'legacy\n')
  const log = openLog()
  const [, before] = await Promise.all([log.append('a'), log.read(), log.clear(), log.append('b')])

  expect(before).toBe('legacy\na\n')
  expect(await openLog().read()).toBe('b\n')
})

test('a full file keeps its last whole lines', async () => {
  const line = `${'读'.repeat(341)}\n`
  await writeFile(legacyPath(), line.repeat(MAX_LOG_FILE_BYTES / 1024))
  const log = openLog()
  await log.append('newest')

  expect((await log.read()) === `${line.repeat(RETAINED_LOG_FILE_BYTES / 1024 - 1)}newest\n`).toBe(true)
})

test('pruning drops old and blank lines, and keeps those without a time', async () => {
  const daysAgo = (days: number) => JSON.stringify({ at: new Date(Date.now() - days * 86_400_000) })
  const kept = [daysAgo(14), 'not json', '{"at":5}']
  const log = openLog()
  for (const line of [daysAgo(16), ' ', ...kept]) await log.append(line)
  await log.prune(15)

  expect(await log.read()).toBe(`${kept.join('\n')}\n`)
})

test('a failed write costs one line only', async () => {
  const log = openLog()
  await log.append('first')
  await rm(join(folder, 'data'), { recursive: true })

  await expect(log.append('lost')).rejects.toThrow('ENOENT')
  await log.append('next')
  expect(await log.read()).toBe('next\n')
})

test('a failed rewrite leaves nothing behind', async () => {
  const log = openLog()
  await log.append('first')
  await rm(join(folder, 'data/app.log'))
  await mkdir(join(folder, 'data/app.log'))

  await expect(log.clear()).rejects.toThrow()
  expect(await readdir(join(folder, 'data'))).toEqual(['app.log'])
})
