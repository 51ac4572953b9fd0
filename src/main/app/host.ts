import type { Desktop, Shell } from '#shell/types.ts'

interface Host {
  shell: Shell
  desktop: Desktop
}

let host: Host | undefined

/** Called once by the entry, before any request can arrive. */
export function setHost(started: Host): void {
  host = started
}

function getHost(): Host {
  if (!host) throw new Error('The shell has not started')
  return host
}

export const getShell = (): Shell => getHost().shell
export const getDesktop = (): Desktop => getHost().desktop
