import { hashText } from '#shared/ids.ts'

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

/** Gives pages the pictures that are fetched for them. */
export const PICTURE_HOST = `pictures.${HOST}`

/** A host for each site: the browser asks each for a few files at once, and one site may never answer. */
export const fetchedPictureAddress = (url: string) =>
  `http://${hashText(new URL(url).host)}.${PICTURE_HOST}/?${new URLSearchParams({ url }).toString()}`

export const isPictureHost = (host = '') => host.endsWith(`.${PICTURE_HOST}`)

/** A header with which the browser shows that a page of this application asks. */
export const PICTURE_KEY = 'x-varelith-key'
