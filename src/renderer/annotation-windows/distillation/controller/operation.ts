import { recordRendererPerformanceTiming } from '#renderer/app/kit/timing.ts'
import type { DistillationOperation, DistillationStore } from './state.ts'

/** Holds the window's one operation for as long as `work` runs. */
export async function runOperation(
  { getState, setState }: DistillationStore,
  operation: DistillationOperation,
  work: () => Promise<void>,
): Promise<void> {
  const record = (phase: 'started' | 'settled') =>
    recordRendererPerformanceTiming('annotation.distillation_operation', {
      annotationId: getState().annotation.id,
      operation,
      phase,
    })
  record('started')
  setState({ activeOperation: operation, reviewNotice: '' })
  try {
    await work()
  } finally {
    record('settled')
    setState({ activeOperation: null })
  }
}
