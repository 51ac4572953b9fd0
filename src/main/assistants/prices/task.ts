import { logError, logInfo } from '#main/app/logger.ts'
import { recurringSubsystem } from '#main/app/recurring-task.ts'
import type { Subsystem } from '#main/app/subsystem.ts'
import { elapsedMs } from '#main/app/timing.ts'

export function createModelPriceTask(): Subsystem {
  return recurringSubsystem({
    startupDelayMs: 5000,
    intervalMs: 86_400_000,
    async run(reason, signal) {
      const startedAt = performance.now()
      try {
        const { refreshModelPrices } = await import('./refresh.ts')
        const { reason: resultReason, ...counts } = await refreshModelPrices({ signal })
        if (signal.aborted) return
        logInfo('model_pricing.refresh', {
          reason,
          ...counts,
          resultReason,
          durationMs: elapsedMs(startedAt),
        })
      } catch (error) {
        if (!signal.aborted) logError('model_pricing.refresh_failed', error, { reason })
      }
    },
  })
}
