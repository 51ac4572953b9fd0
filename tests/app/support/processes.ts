import { readdir, readFile } from 'node:fs/promises'

/** The command lines of an application's processes, on Linux: each has its folder there or in its environment. */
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
