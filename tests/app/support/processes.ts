import { readdir, readFile } from 'node:fs/promises'

/** Returns the command lines of all processes that have this folder in their arguments or environment. Linux only. */
export async function processesOf(userData: string): Promise<string[]> {
  const read = (pid: string, what: string) => readFile(`/proc/${pid}/${what}`, 'utf8').catch(() => '')
  const found = await Promise.all(
    (await readdir('/proc')).map(async (pid) => {
      const [line, environment] = await Promise.all([read(pid, 'cmdline'), read(pid, 'environ')])
      return line.includes(userData) || environment.includes(userData) ? [line] : []
    }),
  )
  return found.flat()
}
