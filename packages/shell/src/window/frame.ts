import type { Session } from '#shell/browser/devtools.ts'
import type { WindowOptions } from '#shell/types.ts'

/** The system's window around a page: its place, size and state. */
export interface WindowFrame {
  place(): Promise<void>
  keepLeastSize(): Promise<void>
  isMinimized(): Promise<boolean>
  minimize(): Promise<void>
  raise(): Promise<void>
}

export function windowFrame(browser: Session, targetId: string, options: WindowOptions): WindowFrame {
  const read = () => browser.send('Browser.getWindowForTarget', { targetId })

  return {
    async place() {
      const { windowId } = await read()
      const { x: left, y: top, width, height } = options
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
      // Older browsers lack this command; there the size includes the frame.
      await browser.send('Browser.setContentsSize', { windowId, width, height }).catch(() => {})
    },
    async keepLeastSize() {
      const { windowId, bounds } = await read()
      const width = Math.max(bounds.width ?? 0, options.minWidth)
      const height = Math.max(bounds.height ?? 0, options.minHeight)
      if (bounds.windowState === 'normal' && (width !== bounds.width || height !== bounds.height))
        await browser.send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
    },
    isMinimized: async () => (await read()).bounds.windowState === 'minimized',
    async minimize() {
      const { windowId, bounds } = await read()
      if (bounds.windowState === 'fullscreen')
        await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
      await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
    },
    async raise() {
      const { windowId, bounds } = await read()
      if (bounds.windowState === 'minimized')
        await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
      await browser.send('Target.activateTarget', { targetId })
    },
  }
}
