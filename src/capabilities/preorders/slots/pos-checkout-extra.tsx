/*
 * Shows in the checkout which preorder the sale delivers and lets its deposit be set against the
 * total. The preorder is read from the notes in the handoff store, and the advance and customer
 * name come from the same store. The shared advance hook turns the applied amount into checkout
 * values, and its choice is drawn below the preorder's details.
 */
import { useStore } from 'zustand'
import { formatDateTime } from '#src/core/dates.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { AdvanceChoice, useCheckoutAdvance } from '#src/extensions/checkout-advance.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { preorderCheckoutValues, readPreorderNote } from '../delivery.ts'

/** The preorder that this sale delivers, and its deposit, which comes off what the customer pays. */
export default function PreorderCheckoutDeposit({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  // No selector is given, so any change in the store renders this again.
  const { noted, advance, customerName } = useStore(handoffStore)
  const note = readPreorderNote(noted)
  // Hooks must run in the same order on every render, so this stands before the early return.
  // Without a note it is handed no advance.
  const choice = useCheckoutAdvance(ctx, note && advance, (applied) => preorderCheckoutValues(note, applied))
  if (!note) return null
  return (
    <div className="flex flex-col gap-2 rounded-xl border border-accent/35 bg-accent-light px-4 py-2">
      <div className="flex min-w-0 flex-wrap items-center gap-x-2 text-sm">
        <Icon name="cake" size={18} className="text-accent-ink" />
        <span className="shrink-0">
          طلب مسبق <b className="num">{note.number}</b>
        </span>
        {customerName && (
          <span className="flex min-w-0 gap-1">
            <span>·</span>
            <Name>{customerName}</Name>
          </span>
        )}
        {note.dueAt && (
          <span className="text-secondary">
            · الاستلام <span className="num">{formatDateTime(note.dueAt)}</span>
          </span>
        )}
      </div>
      <AdvanceChoice choice={choice} total={ctx.total} customerName={customerName} />
    </div>
  )
}
