/**
 * A message crosses the socket as one text frame followed by its byte buffers as raw frames. What JSON
 * cannot say is null in the text and noted beside it by its path, so no value can pose as a mark.
 */
export type Frame = string | ArrayBuffer | Uint8Array<ArrayBuffer>

export type Message =
  | { type: 'request'; id: number; channel: string; args: unknown[] }
  | { type: 'reply'; id: number; value: unknown }
  | { type: 'failure'; id: number; reason: string }
  | { type: 'event'; channel: string; args: unknown[] }
  | { type: 'link'; url: string }
  | { type: 'state'; focused: boolean }
  | { type: 'resized' }
  | { type: 'backdrop'; color: number }

/** What the shell leaves in a window's global scope as `varelithPort`, before any script of the page. */
export interface Port {
  token: string
  platform: string
  /** The page comes from its sources, with hot reload. */
  development: boolean
}

export const SOCKET_PATH = '/bridge'

type Key = string | number
type Mark = [kind: string, ...path: Key[]]

const isContainer = (value: unknown): value is Record<Key, unknown> =>
  typeof value === 'object' && value !== null

export function encodeMessage(message: Message): Frame[] {
  const marks: Mark[] = []
  const buffers: Frame[] = []
  const path: Key[] = []

  function mark(kind: string, bytes?: Frame): null {
    marks.push([kind, ...path])
    if (bytes) buffers.push(bytes)
    return null
  }

  // Copies only the containers that lead to a mark.
  function plain(value: unknown): unknown {
    if (value === undefined) return mark('undefined')
    if (typeof value === 'number' && !Number.isFinite(value)) return mark(String(value))
    if (value instanceof ArrayBuffer) return mark('buffer', value)
    if (ArrayBuffer.isView(value))
      return mark('view', new Uint8Array(value.buffer, value.byteOffset, value.byteLength).slice())
    if (!isContainer(value)) return value

    let copy: object | undefined
    for (const key of Array.isArray(value) ? value.keys() : Object.keys(value)) {
      path.push(key)
      const member = plain(value[key])
      path.pop()
      if (member === value[key]) continue
      copy ??= Array.isArray(value) ? [...value] : { ...value }
      Reflect.set(copy, key, member)
    }
    return copy ?? value
  }

  return [JSON.stringify([plain(message), marks]), ...buffers]
}

/** Gives a function that takes a socket's frames in order; it throws on frames that are no message. */
export function createMessageReader(deliver: (message: Message) => void) {
  let message: Message | undefined
  let awaited: Mark[] = []

  return (frame: string | ArrayBuffer): void => {
    if (typeof frame === 'string') {
      if (message) throw new Error('A message ended before its bytes')
      const [parsed, marks]: [Message, Mark[]] = JSON.parse(frame)
      message = parsed
      awaited = []
      for (const mark of marks) {
        const [kind] = mark
        if (kind === 'buffer' || kind === 'view') awaited.push(mark)
        else restore(message, mark, kind === 'undefined' ? undefined : Number(kind))
      }
    } else {
      const mark = awaited.shift()
      if (!message || !mark) throw new Error('Bytes came without a message')
      restore(message, mark, mark[0] === 'view' ? new Uint8Array(frame) : frame)
    }
    if (awaited.length > 0) return
    const whole = message
    message = undefined
    deliver(whole)
  }
}

function restore(message: Message, [, ...path]: Mark, value: unknown): void {
  let holder: unknown = message
  for (const [depth, key] of path.entries()) {
    if (!isContainer(holder) || !Object.hasOwn(holder, key)) throw new Error('A mark points at nothing')
    if (depth === path.length - 1) holder[key] = value
    else holder = holder[key]
  }
}
