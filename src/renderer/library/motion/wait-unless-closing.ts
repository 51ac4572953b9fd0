const closing = new Promise((resolve) => addEventListener('pagehide', resolve, { once: true }))

/** Waits for an animation before an action. If the window closes, the wait ends, so that the action isn't lost. */
export const waitUnlessClosing = (motion: Promise<unknown>) => Promise.race([motion, closing])
