import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readStoredSecret } from '#main/app/secrets.ts'
import { closeDatabase } from '#main/db/connection.ts'
import { readStoredProviderApiKey, saveProvider } from '#main/store/store-providers.ts'
import { recoverLibrary } from '#main/store/store-snapshot.ts'
import { freshLibraryPerTest, selectValues } from '#tests/fixtures/database.ts'

freshLibraryPerTest()

test.each([
  ['before the write', 'old'],
  ['after the write', 'old'],
  ['before the deletion', 'new'],
  ['after the deletion', 'new'],
])('a kill %s leaves the %s key in the keychain, and no other', async (moment, key) => {
  const id = (await saveProvider({ apiKey: 'old' })).providers[0]?.id ?? ''
  const [oldRef] = selectValues('select api_key_ref from providers')
  closeDatabase()

  const script = join(import.meta.dirname, 'support/dying-key-change.ts')
  const { signal, stdout: newRef } = spawnSync(process.execPath, [script, id, moment], { encoding: 'utf8' })
  expect(signal).toBe('SIGKILL')

  await recoverLibrary()
  expect(await readStoredProviderApiKey(id)).toBe(key)
  expect((await readStoredSecret(String(oldRef))) + (await readStoredSecret(newRef))).toBe(key)
  expect(selectValues('select secret_ref from secret_deletion_tasks')).toEqual([])
})
