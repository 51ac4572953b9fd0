import { execFile, spawn } from 'node:child_process'
import { mkdtempDisposable } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { expect, it } from 'vitest'
import { appInfo } from '#main/app/environment.ts'
import { appPath } from '#main/app/paths.ts'

const run = promisify(execFile)

it(
  'packs into a folder that passes the load check and starts by its launcher',
  { timeout: 600_000 },
  async () => {
    await using out = await mkdtempDisposable(join(tmpdir(), 'varelith pack-'))
    await run(process.execPath, [appPath('scripts/setup.js'), 'scripts/pack.ts', '--out', out.path])
    const root = join(out.path, 'pack/Varelith')
    const version = join(root, 'versions', appInfo().version)
    await run(join(version, 'node'), [join(version, 'src/main/start/load-check.ts')])

    const { stdout } = spawn(join(root, 'varelith'), {
      stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
      env: {
        ...process.env,
        VARELITH_E2E: '1',
        VARELITH_SMOKE: '1',
        VARELITH_USER_DATA_DIR: join(out.path, 'library'),
      },
    })
    expect(stdout && (await text(stdout))).toContain(
      `VARELITH_SMOKE_RESULT {"desktopVersion":"${appInfo().version}"`,
    )
  },
)
