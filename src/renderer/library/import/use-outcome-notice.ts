import { useRef } from 'react'
import { useMountEffect } from '#renderer/app/kit/use-mount-effect.ts'
import { appToast } from '#renderer/app/state/notices.ts'

/** Tells how an import ended whose dialog has gone meanwhile, as it does behind the lock. */
export function useOutcomeNotice() {
  const dialogGone = useRef(false)
  useMountEffect(() => () => void (dialogGone.current = true))

  return (hasFailed: boolean, title: string, description?: string) => {
    if (dialogGone.current) appToast[hasFailed ? 'warning' : 'success'](title, { description })
  }
}
