import type { Desktop } from '#shell/types.ts'
import { getLogPath } from '#main/app/logger.ts'

export const NO_BROWSER_TEXT = 'Varelith needs Google Chrome, Chromium or Microsoft Edge.'

/** In the system's language: the reader's own choice lies in a library that may not be open. */
export function windowFailureText(): string {
  const { language } = new Intl.Locale(new Intl.DateTimeFormat().resolvedOptions().locale)
  if (language === 'zh') return `Varelith 无法打开窗口。详情见日志：${getLogPath()}`
  if (language === 'ja')
    return `Varelith のウィンドウを開けませんでした。詳細はログをご覧ください：${getLogPath()}`
  return `Varelith could not open its window. The log has the details: ${getLogPath()}`
}

/** Says why no window comes, to a terminal and on the desktop. */
export async function tellStartFailure(desktop: Desktop, text: string): Promise<void> {
  console.error(text)
  // Without a dialog program the line above has to do.
  await desktop.message(text).catch(() => {})
}
