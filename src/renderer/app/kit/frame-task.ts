/** Runs `work` in the next display frame, once however often it was asked for. */
export function createFrameTask(work: () => void) {
  let frame: number | null = null
  return {
    request: () => {
      frame ??= requestAnimationFrame(() => {
        frame = null
        work()
      })
    },
    cancel: () => {
      if (frame !== null) cancelAnimationFrame(frame)
      frame = null
    },
  }
}
