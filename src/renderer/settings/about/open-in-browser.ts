import { getDesktopApi } from '#renderer/app/kit/desktop-api.ts'

export function openInBrowser(url: string): void {
  getDesktopApi().app.openUrl(url).catch(console.error)
}
