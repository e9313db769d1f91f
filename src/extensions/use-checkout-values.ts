import { useEffect, useRef } from 'react'
import { changedValues, type SharedValues, sameValue, sharedChanges } from './extension-values.ts'
import { useSlotReport } from './slot-report.ts'
import type { CheckoutExtraContext, CheckoutExtraValues, ExtensionValuesPatch } from './slots.ts'

type CheckoutRule = {
  /**
   * What the rule needs is on its way: nothing is written and the payment waits. Of a query take
   * `isLoading`, which is false when it cannot start for want of a connection.
   */
  loading?: boolean
  /** What it needs could not be had: the checkout says so, also to a payment with one tap. */
  failed?: boolean
  /** It shows a warning: a payment with one tap opens the dialog instead. */
  warns?: boolean
  /** Runs with each write, for the fee or the other party that belongs to the values. */
  alongside?: () => void
}

/**
 * Keeps a contribution's values of the checkout in line with its rule. The rule takes the values that are there and
 * answers what they should be; only what differs is written, so it may answer the same at every drawing.
 */
export function useCheckoutValues(
  ctx: Pick<CheckoutExtraContext, 'values' | 'onChange'>,
  rule: (values: CheckoutExtraValues) => ExtensionValuesPatch,
  { loading = false, failed = false, warns = false, alongside }: CheckoutRule = {},
): void {
  const report = useSlotReport()
  // At every drawing, since the rule reads whatever its component knows by then.
  useEffect(() => {
    const changes = loading ? undefined : changedValues(ctx.values, rule(ctx.values))
    // After a write the values come back, and the next drawing tells whether they have settled.
    report(failed ? 'failed' : loading || changes ? 'loading' : warns ? 'warns' : 'settled')
    if (!changes) return
    alongside?.()
    ctx.onChange(changes)
  })
}

/** The same for keys that several contributions write: each takes back only what it has written itself. */
export function useSharedCheckoutValues(
  ctx: Pick<CheckoutExtraContext, 'values' | 'onChange'>,
  wanted: readonly SharedValues[],
  options?: CheckoutRule,
): void {
  const written = useRef<ExtensionValuesPatch | null>(null)
  useCheckoutValues(
    ctx,
    (present) => {
      // A payment of one press that was refused is drawn anew: what stands there as wanted was written before that.
      written.current ??= Object.fromEntries(
        wanted
          .flatMap(({ values }) => Object.entries(values))
          .filter(([key, value]) => value != null && sameValue(value, present[key])),
      )
      const changes = sharedChanges(present, wanted, written.current)
      written.current = { ...written.current, ...changes }
      return changes
    },
    options,
  )
}
