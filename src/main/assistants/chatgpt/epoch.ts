// A sign-in, a disconnect and a restore each begin a new epoch. Work of an older one writes nothing more.

let epoch = new AbortController()
let activeSignIn: AbortController | undefined

/** Aborts when the epoch is over. */
export const currentEpoch = (): AbortSignal => epoch.signal

export function beginEpoch(): AbortSignal {
  cancelChatGptSignIn()
  epoch.abort()
  epoch = new AbortController()
  return epoch.signal
}

export function beginSignIn(): { epoch: AbortSignal; cancelled: AbortSignal } {
  const begun = beginEpoch()
  activeSignIn = new AbortController()
  return { epoch: begun, cancelled: activeSignIn.signal }
}

/** Ends the waits that a running sign-in has ahead of it. One that has its tokens already completes. */
export function cancelChatGptSignIn(): void {
  activeSignIn?.abort()
  activeSignIn = undefined
}
