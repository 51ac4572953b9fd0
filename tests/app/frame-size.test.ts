import { readdirSync, readFileSync, statSync } from 'node:fs'
import { expect, it } from 'vitest'
import { appPath } from '#main/app/paths.ts'

const BUDGET_BYTES = 700_000

const sizeOf = (file: string) => statSync(appPath('dist/windows', file)).size

it('needs at most 700 kB of script for the first paint, in any language', () => {
  const page = readFileSync(appPath('dist/windows/index.html'), 'utf8')
  const entrySizes = [...page.matchAll(/(?:src|href)="([^"]+\.js)"/g)].map(([, file = '']) => sizeOf(file))
  const languageSizes = readdirSync(appPath('dist/windows/assets'))
    .filter((file) => /^(en|ja)-.+\.js$/.test(file))
    .map((file) => sizeOf(`assets/${file}`))

  expect(entrySizes).not.toHaveLength(0)
  expect(languageSizes).toHaveLength(2)
  expect(entrySizes.reduce((sum, size) => sum + size, Math.max(...languageSizes))).toBeLessThan(BUDGET_BYTES)
})
