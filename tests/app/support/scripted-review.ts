import { once } from 'node:events'
import { logInfo } from '#main/app/logger.ts'
import { executeAgentDistillationReviewTask as review } from '#main/assistants/sessions/review-task.ts'

/** Works as the real review does. But if the instruction is "wait", its stream stays open until it is cancelled. */
export const executeAgentDistillationReviewTask: typeof review = async (assistants, payload, stream) => {
  if (payload.instruction !== 'wait') return review(assistants, payload, stream)
  logInfo('test.stream_waits')
  await once(stream.signal, 'abort')
  logInfo('test.stream_cancelled')
}
