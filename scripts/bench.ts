import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { buildApplication, runWithKeychain } from './tools.ts'

const folder = join(import.meta.dirname, '../bench')
const names = readdirSync(folder)
  .filter((file) => file.endsWith('.ts'))
  .map((file) => file.replace(/\.ts$/, ''))
const name = process.argv[3] ?? ''

if (!names.includes(name)) {
  console.error(`Usage: npm run bench -- <${names.join('|')}>`)
  process.exit(1)
}
buildApplication()
runWithKeychain('node', join(folder, `${name}.ts`), ...process.argv.slice(4))
