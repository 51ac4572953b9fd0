import { getDesktopApi } from './desktop-api.ts'

/** Never fails: what the system's browser cannot be given opens in a window of this one. */
export async function openInBrowser(url: string): Promise<void> {
  try {
    await getDesktopApi().app.openUrl(url)
  } catch {
    window.open(url, '_blank', 'noopener,noreferrer')
  }
}
