import type { z } from 'zod'

/** The schemas of a family: one for the whole argument list of each channel that takes arguments. */
export type Schemas<Channels> = {
  [
    Channel in keyof Channels as Channels[Channel] extends () => unknown ? never : Channel
  ]: Channels[Channel] extends (...args: infer Args) => unknown ? z.ZodType<Args> : never
}
