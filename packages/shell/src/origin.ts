/** The browser is told to find this name at the port of the current run, so local storage outlives it. */
export const HOST = 'varelith.localhost'
export const ORIGIN = `http://${HOST}`

export function isOwnAddress(url: string): boolean {
  return URL.parse(url)?.origin === ORIGIN
}

/** Whether a navigation stays on the windows' one page; query and fragment may differ. */
export function isEntryAddress(url: string): boolean {
  return isOwnAddress(url) && new URL(url).pathname === '/'
}
