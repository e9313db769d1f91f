import { useStore } from 'zustand'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { AdvanceChoice, useCheckoutAdvance } from '#src/extensions/checkout-advance.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { IconButton } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { readRepairNote } from '../billing.ts'

/** The ticket that this sale pays, and its deposit, which comes off what the customer pays. */
export default function RepairCheckoutChip({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  const { noted, advance, customerName } = useStore(handoffStore)
  const note = readRepairNote(noted)
  const choice = useCheckoutAdvance(ctx, note && advance, (applied) => ({
    repair: note && { ...note, deposit: advance?.amount ?? 0, deposit_applied: applied },
  }))
  if (!note) return null
  return (
    <div className="flex flex-col gap-2 rounded-xl border border-accent/35 bg-accent-light px-4 py-2">
      <div className="flex min-w-0 items-center gap-2 text-sm">
        <Icon name="build" size={18} className="text-accent-ink" />
        <span className="shrink-0">
          تذكرة صيانة <b className="num">{note.ticket_number}</b>
        </span>
        <Name className="min-w-0 text-secondary">{note.device}</Name>
        {note.serial && <span className="num truncate text-secondary text-xs">{note.serial}</span>}
        <IconButton icon="close" title="فكّ ربط التذكرة بالفاتورة" className="ms-auto" onClick={unlink} />
      </div>
      <AdvanceChoice choice={choice} total={ctx.total} customerName={customerName} />
    </div>
  )
}

/** The sale still pays the ticket; its receipt says nothing of it, and the deposit stays on the customer's account. */
function unlink(): void {
  const { note, set } = handoffStore.getState()
  note({ repair: null })
  set({ advance: null })
}
