import { z } from 'zod'
import type { DesktopIpcMainEvents } from '#ipc/events.ts'
import {
  isDesktopIpcStreamRequestId,
  type DesktopIpcStreamChannel,
  type DesktopIpcStreamRequest,
} from '#ipc/streams.ts'
import { distillationReviewPayloadSchema } from './distillation-review.ts'
import { desktopIpcInvalidArgsError, parseInput } from './invalid-args.ts'
import { payloadBoundaryIssue } from './payload-limits.ts'
import { requestIdSchema } from './scalars.ts'

const eventSchemas: { [Channel in keyof DesktopIpcMainEvents]: z.ZodType<DesktopIpcMainEvents[Channel]> } = {
  'app:renderer-ready': z.tuple([]),
  'agent:stream-cancel': z.tuple([
    z.object({ channel: z.literal('agent:distillation-review:stream'), requestId: requestIdSchema }),
  ]),
}

const streamSchemas: { [Channel in DesktopIpcStreamChannel]: z.ZodType<DesktopIpcStreamRequest<Channel>> } = {
  'agent:distillation-review:stream': z.looseObject({
    requestId: z.string().refine(isDesktopIpcStreamRequestId, 'Invalid request id'),
    payload: distillationReviewPayloadSchema,
  }),
}

export function validateDesktopIpcMainEventArgs<Channel extends keyof DesktopIpcMainEvents>(
  channel: Channel,
  args: unknown[],
): DesktopIpcMainEvents[Channel] {
  return parseWithinLimits(channel, eventSchemas[channel], args)
}

export function validateDesktopIpcStreamRequest<Channel extends DesktopIpcStreamChannel>(
  channel: Channel,
  request: unknown,
): DesktopIpcStreamRequest<Channel> {
  return parseWithinLimits(channel, streamSchemas[channel], request)
}

function parseWithinLimits<Input>(channel: string, schema: z.ZodType<Input>, input: unknown): Input {
  const message = payloadBoundaryIssue(input)
  if (message) throw desktopIpcInvalidArgsError(channel, { issues: [{ code: 'custom', message, path: [] }] })
  return parseInput(channel, schema, input)
}
