import { execFileSync } from 'node:child_process'
import { cpSync, mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import { mkdtempDisposable } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import { expect, it } from 'vitest'
import { appPath } from '#main/app/paths.ts'

it('keeps what an older npm has installed, and only mends the link to our Node', async () => {
  await using root = await mkdtempDisposable(join(tmpdir(), 'varelith setup-'))
  for (const file of ['package.json', 'scripts/setup.js', 'packages/shell/src/browser/linux-browsers.json'])
    cpSync(appPath(file), join(root.path, file))
  writeFileSync(join(root.path, 'scripts/hello.js'), 'console.log("Hello")')
  writeFileSync(join(root.path, 'package-lock.json'), '{ "packages": {} }')

  const packages = join(root.path, 'node_modules')
  const nodePackage = resolve(process.execPath, '../..')
  mkdirSync(join(packages, '.bin'), { recursive: true })
  symlinkSync(nodePackage, join(packages, basename(nodePackage)))
  writeFileSync(join(packages, '.package-lock.json'), '')

  const line = [join(root.path, 'scripts/setup.js'), 'scripts/hello.js']
  expect(execFileSync(process.execPath, line, { encoding: 'utf8' })).toBe('Hello\n')
  expect(realpathSync(join(packages, '.bin/node'))).toBe(process.execPath)
})
