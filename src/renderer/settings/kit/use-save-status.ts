import { useEffect, useMemo, useRef, useState } from 'react'
import { useStableCallback } from '#renderer/app/kit/use-stable-callback.ts'
import { idleSaveStatus, SAVED_NOTICE_MS } from '#renderer/app/state/settings/draft-saver.ts'

interface RunOptions<Result> {
  /** False: "saved" is not shown. */
  onSaved?: (result: Result) => boolean | void
  onError?: (error: unknown, message: string) => void
}

/** The save status of a panel that sends a request of its own. The newest run wins, and `run` never fails. */
export function useSaveStatus(options: { errorMessage: (error: unknown) => string; resetDelayMs?: number }) {
  const { resetDelayMs = SAVED_NOTICE_MS } = options
  const errorMessage = useStableCallback(options.errorMessage)
  const [status, setStatus] = useState(idleSaveStatus)
  const newest = useRef<object>(undefined)

  useEffect(() => () => void (newest.current = undefined), [])
  useEffect(() => {
    if (status.saveState !== 'saved') return undefined
    const timer = setTimeout(setStatus, resetDelayMs, idleSaveStatus)
    return () => clearTimeout(timer)
  }, [status, resetDelayMs])

  return useMemo(() => {
    async function run<Result>(task: () => Promise<Result>, { onSaved, onError }: RunOptions<Result> = {}) {
      const token = (newest.current = {})
      setStatus({ saveState: 'saving', saveError: '' })
      try {
        const result = await task()
        if (newest.current !== token) return undefined
        setStatus(onSaved?.(result) === false ? idleSaveStatus : { saveState: 'saved', saveError: '' })
        return result
      } catch (error) {
        if (newest.current !== token) return undefined
        const saveError = errorMessage(error)
        onError?.(error, saveError)
        setStatus({ saveState: 'error', saveError })
        return undefined
      }
    }

    function reset() {
      newest.current = undefined
      setStatus(idleSaveStatus)
    }

    return { ...status, run, reset }
  }, [status, errorMessage])
}
