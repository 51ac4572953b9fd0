// npm run bench -- memory [--small] [--recall [--misses]]
import { mkdtempDisposableSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { makeLargeLibrary } from '#tests/fixtures/large-library.ts'
import { measureEvidence } from './memory/evidence.ts'
import { measureRecall } from './memory/recall.ts'
import { measureVectors } from './memory/vectors.ts'

await measureRecall()
if (!process.argv.includes('--recall')) await measureLargeLibrary()

async function measureLargeLibrary(): Promise<void> {
  const items = process.argv.includes('--small') ? 2000 : 20_000
  using folder = mkdtempDisposableSync(join(tmpdir(), 'varelith-bench-'))
  console.log(`Making a library of ${items} items and ${items * 10} notes`)
  makeLargeLibrary(folder.path, { items })
  process.env['VARELITH_USER_DATA_DIR'] = folder.path

  await measureEvidence(folder.path)
  await measureVectors(folder.path)
}
