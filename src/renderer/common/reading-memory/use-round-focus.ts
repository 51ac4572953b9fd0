import { useRef } from 'react'
import type { RoundState } from './evidence-round.ts'
import { useStepChange } from './use-step-change.ts'

export type RoundFocus = ReturnType<typeof useRoundFocus>

/** Leads the focus to the consent and to the line that says what is awaited; `onRest` takes it back from them. */
export function useRoundFocus(state: RoundState<unknown, unknown>, onRest: () => void) {
  const consent = useRef<HTMLElement>(null)
  const waiting = useRef<HTMLParagraphElement>(null)
  const step = state?.remote ?? state?.phase
  const isUnderWay = step === 'privacy' || step === 'searching' || step === 'judging'

  useStepChange(isUnderWay ? step : 'rest', (next) => {
    if (next === 'rest') onRest()
    else (next === 'privacy' ? consent : waiting).current?.focus()
  })
  return { consent, waiting }
}
