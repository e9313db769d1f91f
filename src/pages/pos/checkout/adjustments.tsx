/*
 * Holds the fields for an invoice discount, a coupon, an extra fee and notes. Discount, fee and
 * notes go into the checkout form through `change`, while the coupon is checked by the API and
 * kept in the cart store. Its discount and any later refusal come back through the figures of the
 * checkout.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { isBelowMinimum } from '#src/domain/cart/coupon.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { couponsApi } from '#src/domain/sales/coupons.ts'
import { Button } from '#src/ui/button.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import type { CheckoutState } from './use-checkout.ts'

type Part = { checkout: CheckoutState }

/** What is taken off the invoice or put on it, and what is written under it. */
export function Adjustments({ checkout }: Part) {
  // A change of discount or fee also sets `paid` to null, because the sum to pay is then another
  // one. Notes leave it alone.
  const { form, rules, change } = checkout
  // Without this permission the discount field still appears where the rules call for a
  // supervisor.
  const mayDiscount = useHasPermission('price_edit')
  return (
    <div className="grid items-start gap-3 sm:grid-cols-2">
      {(mayDiscount || rules.needsSupervisor) && (
        <AmountField
          label="خصم على الفاتورة (اختياري)"
          placeholder="0"
          value={form.invoiceDiscount}
          onChange={(event) => change({ invoiceDiscount: event.target.value, paid: null })}
        />
      )}
      <CouponField checkout={checkout} />
      <AmountField
        label={form.feeLabel ? `${form.feeLabel} (رسوم)` : 'رسوم إضافية — شحن/خدمة (اختياري)'}
        placeholder="0"
        value={form.fee}
        onChange={(event) => change({ fee: event.target.value, paid: null })}
      />
      <TextAreaField
        label="ملاحظات (اختياري)"
        rows={1}
        value={form.notes}
        onChange={(event) => change({ notes: event.target.value })}
      />
    </div>
  )
}

function CouponField({ checkout: { figures } }: Part) {
  const api = useApi()
  const money = useMoney()
  // Only what is typed. The coupon that counts is the one in the cart store.
  const [text, setText] = useState('')
  const [refusal, setRefusal] = useState<string | null>(null)
  const [isChecking, setChecking] = useState(false)
  const { beforeTax } = useTaxWords()
  const { coupon, couponDiscount } = figures
  // The answer to the last check comes first, and after it what the figures say against the coupon
  // as the cart now stands.
  const told = refusal ?? figures.couponRefusal

  async function check(): Promise<void> {
    const { setCoupon } = cartStore.getState()
    setRefusal(null)
    // Taken off before the check, so that a refused or failed one leaves no earlier coupon behind.
    // With an empty field, that is all that happens.
    setCoupon(null)
    if (text.trim() === '') return
    setChecking(true)
    try {
      const found = await couponsApi.validate(api, text, figures.totals.subtotal)
      setCoupon(found.coupon)
      // An empty reason has to become null, or `??` would keep it and hide the refusal from the
      // figures.
      setRefusal(found.reasonAr || null)
    } catch {
      setRefusal('تعذّر التحقق من الكوبون')
    } finally {
      setChecking(false)
    }
  }

  function remove(): void {
    cartStore.getState().setCoupon(null)
    setText('')
    setRefusal(null)
  }

  return (
    <div className="flex flex-col gap-1">
      <div className="flex items-end gap-2">
        <TextField
          label="كوبون خصم (اختياري)"
          ltr
          autoComplete="off"
          autoCapitalize="characters"
          className="flex-1"
          value={text}
          onChange={(event) => {
            // Codes are compared in capitals here, whatever the keyboard sends.
            setText(event.target.value.toUpperCase())
            setRefusal(null)
            // The coupon belongs to the text it was checked with, so any edit takes it off until
            // the next check.
            if (coupon) cartStore.getState().setCoupon(null)
          }}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return
            // Keeps Enter from also doing what the browser does with it, such as submitting a form
            // around the field.
            event.preventDefault()
            void check()
          }}
        />
        <Button loading={isChecking} onClick={coupon ? remove : () => void check()}>
          {coupon ? 'إزالة' : 'تطبيق'}
        </Button>
      </div>
      {coupon && (
        <p className="font-semibold text-accent-ink text-xs">
          {`طُبّق الكوبون ${coupon.code} — خصم ${money.format(couponDiscount)}`}
        </p>
      )}
      {told && (
        <p role="alert" className="font-semibold text-danger text-xs">
          <span>{told}</span> {isBelowMinimum(told) && <span>{beforeTax}</span>}
        </p>
      )}
    </div>
  )
}
