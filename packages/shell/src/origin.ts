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

/** Gives pages the pictures that are fetched for them. A host of its own, for a browser asks each for a few files at once. */
export const PICTURE_HOST = `pictures.${HOST}`

export const fetchedPictureAddress = (url: string) =>
  `http://${PICTURE_HOST}/?${new URLSearchParams({ url }).toString()}`
