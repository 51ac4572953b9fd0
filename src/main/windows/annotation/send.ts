import type { AnnotationWindowEvents } from '#ipc/annotation-window.ts'
import type { ShellWindow } from '#shell/types.ts'

export function sendTo<Channel extends keyof AnnotationWindowEvents>(
  page: Pick<ShellWindow, 'closed' | 'send'> | undefined,
  channel: Channel,
  ...payload: AnnotationWindowEvents[Channel] extends undefined ? [] : [AnnotationWindowEvents[Channel]]
): void {
  if (page && !page.closed) page.send(channel, ...payload)
}
