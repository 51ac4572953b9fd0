import type { z } from 'zod'
import type { ArgsOf } from '#ipc/descriptor.ts'

/** The schemas of a family: one for the whole argument list of each channel that takes arguments. */
export type Schemas<Channels> = {
  [Channel in keyof Channels as ArgsOf<Channels[Channel]> extends [] ? never : Channel]: z.ZodType<
    ArgsOf<Channels[Channel]>
  >
}
