import { useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { ToggleSwitch } from '#src/ui/fields.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import type { CheckoutExtraContext, ExtensionValuesPatch } from './slots.ts'
import { useCheckoutValues } from './use-checkout-values.ts'

/** What a customer has paid in advance for the document that the cart came from. It lies on their account. */
export type Advance = { customerId: string; amount: number }

type CheckoutAdvance = {
  advance: Advance | null
  /** At most so much of it can pay this sale. */
  most: number
  /** Only its own customer can pay with it. */
  isTheirs: boolean
  isWanted: boolean
  setWanted: (isWanted: boolean) => void
}

/**
 * Writes a document's values into the checkout, with what its advance pays of the sale. The checkout opens with the whole
 * advance taken off (`advance` of the hand-over): the customer's account takes over that part.
 * `valuesOf` gets this part; without a document it answers null for each of its keys.
 */
export function useCheckoutAdvance(
  ctx: CheckoutExtraContext,
  advance: Advance | null,
  valuesOf: (applied: number) => ExtensionValuesPatch,
): CheckoutAdvance {
  const [isWanted, setWanted] = useState(true)
  const isTheirs = advance !== null && advance.customerId === ctx.customerId
  const most = Math.max(0, Math.min(advance?.amount ?? 0, ctx.total))
  const applied = isTheirs && isWanted ? most : 0
  // The share of an insurer is not ours to take away.
  const isOurs = useRef(advance !== null)
  useCheckoutValues(ctx, () => valuesOf(applied), {
    alongside() {
      if (isOurs.current || applied > 0) ctx.setCreditParty(ctx.customerId, applied)
      isOurs.current = applied > 0
    },
  })
  return { advance, most, isTheirs, isWanted, setWanted }
}

export interface AdvanceChoiceProps {
  choice: CheckoutAdvance
  total: number
  /** Whose advance it is. */
  customerName: string | null
}

/** Lets the cashier see the advance, and leave it on the customer's account. */
export function AdvanceChoice({ choice, total, customerName }: AdvanceChoiceProps) {
  const { advance, most, isTheirs, isWanted, setWanted } = choice
  const money = useMoney()
  if (!advance) return null
  if (!isTheirs) {
    return (
      <Notice kind="warning" className="flex flex-wrap items-baseline gap-x-1">
        <span>{`لخصم العربون (${money.format(advance.amount)}) اختر في هذه الفاتورة العميل:`}</span>
        <Name className="font-bold">{customerName ?? '—'}</Name>
      </Notice>
    )
  }
  return (
    <ToggleSwitch
      icon="payments"
      label={`خصم العربون المدفوع (${money.format(most)})`}
      hint={
        isWanted
          ? `يدفع العميل الباقي ${money.format(Math.max(0, total - most))}`
          : 'يبقى العربون رصيداً للعميل ويُحصَّل الإجمالي كاملاً'
      }
      checked={isWanted}
      onChange={setWanted}
    />
  )
}
