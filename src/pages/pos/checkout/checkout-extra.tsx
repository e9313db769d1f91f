/*
 * Gives extensions a view of the open payment and three ways to write into its form: their own
 * values, an extra fee and a share for another party. Each write goes through the checkout's
 * change function, which works on the form as it is at that moment. A write that says nothing new
 * hands back the same form object, because extensions may write at every drawing and would
 * otherwise keep the form changing without end.
 */
import { useMemo } from 'react'
import { mergeExtensionValues } from '#src/extensions/extension-values.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import type { SlotReadiness } from '#src/extensions/slot-readiness.ts'
import type { CheckoutExtraContext } from '#src/extensions/slots.ts'
import { useHasSlot } from '#src/extensions/use-extensions.ts'
import { useSlotCart } from '../layout/slot-lines.ts'
import type { CheckoutForm } from './checkout-form.ts'
import type { CheckoutState } from './use-checkout.ts'

interface CheckoutExtraProps {
  checkout: CheckoutState
  readiness?: SlotReadiness | undefined
}

/** What the store's extensions add to a payment: fields, fees, shares of other parties, reasons against it. */
export function CheckoutExtra({ checkout, readiness }: CheckoutExtraProps) {
  const { customer, figures, form, change, rules } = checkout
  const cart = useSlotCart()
  const hasSlot = useHasSlot('pos.checkoutExtra')
  const customerId = customer?.id ?? null
  const { total } = figures
  const { values } = form
  const { decimals } = rules
  const ctx = useMemo(
    (): CheckoutExtraContext => ({
      cart,
      customerId,
      total,
      values,
      // Values are compared by identity, so this counts as no change only if the merge returns the
      // object it was given.
      onChange: (patch) =>
        change((now) => withChange(now, { values: mergeExtensionValues(now.values, patch) })),
      // A new fee alters what is due, so a typed payment is dropped and the paid amount follows
      // the due sum again.
      setExtraFee: (amount, label) =>
        change((now) => withChange(now, { ...extraFee(amount, label, decimals), paid: null })),
      setCreditParty: (partyId, amount) =>
        change((now) => {
          // No party, or an amount of zero or less, takes the share away.
          const party = partyId && amount > 0 ? { partyId, amount } : null
          // The party object is built anew at every call, so its two fields are compared and not
          // the object.
          const isSame =
            now.creditParty?.partyId === party?.partyId && now.creditParty?.amount === party?.amount
          return isSame ? now : { ...now, creditParty: party, paid: null }
        }),
    }),
    [cart, customerId, total, values, change, decimals],
  )
  return hasSlot && <ExtensionSlot name="pos.checkoutExtra" ctx={ctx} readiness={readiness} />
}

/** The same form when it says nothing new: extensions write at every drawing. */
function withChange(form: CheckoutForm, patch: Partial<CheckoutForm>): CheckoutForm {
  // The reset of the paid amount is no news by itself: repeating the same fee must not wipe what
  // the cashier has typed since.
  const { paid, ...news } = patch
  const isSame = (Object.keys(news) as (keyof typeof news)[]).every((key) => Object.is(form[key], news[key]))
  return isSame ? form : { ...form, ...patch }
}

function extraFee(amount: number, label: string | null | undefined, decimals: number) {
  // NaN, infinite and negative amounts count as no fee. With two decimals 3.5 becomes the text
  // 3.50, and a label stays only beside a fee.
  const fee = Number.isFinite(amount) ? Math.max(0, amount) : 0
  return { fee: fee > 0 ? fee.toFixed(decimals) : '', feeLabel: (fee > 0 && label?.trim()) || null }
}
