import type { DesktopStore } from '#shared/library.ts'

/** Who reads, how, and with which companions: what annotation windows show of the main window's store. */
export type ReaderNews = Pick<DesktopStore, 'agents' | 'settings' | 'user'>

const channelName = 'varelith.reader'

/** To the annotation windows. Only the main window changes any of it. */
export function tellReaderNews({ agents, settings, user }: ReaderNews): void {
  const channel = new BroadcastChannel(channelName)
  channel.postMessage({ agents, settings, user })
  channel.close()
}

export function followReaderNews(listener: (news: ReaderNews) => void): void {
  const channel = new BroadcastChannel(channelName)
  channel.addEventListener('message', ({ data }: MessageEvent<ReaderNews>) => listener(data))
}
