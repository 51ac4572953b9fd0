export type TransitionMode = 'open' | 'close'
type Keyframes = Keyframe[] | PropertyIndexedKeyframes
export type TransitionRun = ReturnType<typeof createRun>

export const nextFrame = () => new Promise<number>(requestAnimationFrame)

/** Also when they are cancelled. */
export const animationsEnded = (animations: Animation[]) =>
  Promise.allSettled(animations.map(({ finished }) => finished))

/**
 * One playing of a transition: its clock, its animations and whatever it puts into the page, which `finish` takes
 * away again at any moment. Meanwhile the document's root carries `attribute`.
 */
export function createRun(attribute: string, mode: TransitionMode) {
  const animations: Animation[] = []
  const cleanups: (() => void)[] = []
  const { promise: finished, resolve: reportFinished } = Promise.withResolvers<void>()
  let active = true
  document.documentElement.setAttribute(attribute, mode)

  // From the first frame on: the time it takes to build the layers must not bring the later steps forward.
  let start = Infinity
  requestAnimationFrame(() => (start = performance.now()))
  const elapsed = () => Math.max(0, performance.now() - start)

  /** `at` counts from the run's start; what is overdue begins at once and still takes its whole time. */
  function play(
    element: Element | null,
    keyframes: Keyframes,
    at: number,
    duration: number,
    easing = 'linear',
  ) {
    const delay = Math.max(0, at - elapsed())
    const animation = element?.animate(keyframes, { delay, duration, easing, fill: 'both' })
    if (animation) animations.push(animation)
    return animation
  }

  /** Like `play`, towards an aim that may move meanwhile: the keyframes are asked for in every frame. */
  function pursue(
    element: Element,
    aim: () => Keyframes | null,
    at: number,
    duration: number,
    easing: string,
  ) {
    let aimed = aim()
    const effect = play(element, aimed ?? [], at, duration, easing)?.effect
    requestAnimationFrame(function follow() {
      const keyframes = active && aim()
      if (!keyframes || !(effect instanceof KeyframeEffect)) return
      // Set in every frame, they would keep the animation from ever starting.
      if (JSON.stringify(keyframes) !== JSON.stringify(aimed)) effect.setKeyframes((aimed = keyframes))
      requestAnimationFrame(follow)
    })
  }

  /** Plays everything backwards, the last thing first. */
  function reverse() {
    const reached = Math.max(...animations.map(({ currentTime }) => Number(currentTime)))
    for (const animation of animations) {
      animation.playbackRate = -1
      animation.currentTime = reached
    }
  }

  function finish() {
    if (!active) return
    active = false
    for (const cleanUp of cleanups) cleanUp()
    for (const animation of animations) animation.cancel()
    document.documentElement.removeAttribute(attribute)
    reportFinished()
  }

  /** Answers false when the run was cut short. */
  async function playOut() {
    await animationsEnded(animations)
    const completed = active
    finish()
    return completed
  }

  return {
    mode,
    finished,
    elapsed,
    play,
    pursue,
    reverse,
    finish,
    playOut,
    onFinish: (cleanUp: () => void) => void cleanups.push(cleanUp),
    /** Waits for the next frame and answers whether the run still goes on. */
    nextFrame: () => nextFrame().then(() => active),
  }
}
