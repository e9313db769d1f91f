import { createContext, useCallback, useContext, useEffect, useId } from 'react'
import type { ContributionState } from './slot-readiness.ts'

/** Set by the slot host round each contribution while a screen waits for the slot. */
export const SlotReport = createContext<
  ((part: string, state: ContributionState | null) => void) | undefined
>(undefined)

/** How a contribution to the payment, or to its prices, says that the sale should wait for it. */
export function useSlotReport(): (state: ContributionState) => void {
  const report = useContext(SlotReport)
  const part = useId()
  useEffect(() => () => report?.(part, null), [report, part])
  return useCallback((state) => report?.(part, state), [report, part])
}
