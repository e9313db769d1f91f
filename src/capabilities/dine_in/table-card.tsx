/*
 * Draws one dining table as a button. The card holds no state of its own: its parent passes the
 * table, the open orders, the current time and what a press does. Tone, status label and the time
 * since opening come from the first order, while the guests and the amount due are gathered over
 * all the orders.
 */
import { useMoney } from '#src/core/app-store.ts'
import type { DineOrder, DiningTable } from '#src/domain/orders/records.ts'
import { openItems, openPieces } from '#src/domain/orders/split-bill.ts'
import { useOrderBill } from '#src/domain/orders/use-order-bill.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { toneFrame, toneInk, toneMark, toneTint } from '#src/ui/tones.ts'
import { sinceLabel, tableTone } from './floor.ts'

interface TableCardProps {
  table: DiningTable
  /** Open ones, the oldest first. */
  orders: readonly DineOrder[]
  now: number
  disabled: boolean
  onPress: () => void
}

/** Free or taken, how far the kitchen is, since when and for how much: legible from the other side of the hall. */
export function TableCard({ table, orders, now, disabled, onPress }: TableCardProps) {
  const money = useMoney()
  const bill = useOrderBill()
  // The list comes oldest first, so this is the oldest open order; a free table gives undefined
  // here, which leaves out the time and the amount below.
  const [order] = orders
  const { label, tone } = tableTone(order)
  // Two orders of 2 and 3 guests at a table with 6 seats show 5/6; a sum of 0 shows the seats
  // alone.
  const guests = orders.reduce((sum, each) => sum + each.guests, 0)
  // The open items of all the orders go into a single bill call together with the first order, so
  // the card shows one amount due for the whole table.
  const left = orders.flatMap((each) => openItems(each).map((item) => ({ item, quantity: openPieces(item) })))
  return (
    <button
      type="button"
      disabled={disabled}
      onClick={onPress}
      className={classNames(
        'flex min-h-24 flex-col gap-1 rounded-xl border-2 p-3 text-start transition-colors',
        tone
          ? [toneTint[tone], toneFrame[tone]].join(' ')
          : 'border-border bg-surface hover:border-accent-ink',
      )}
    >
      <span className="flex w-full items-center gap-2">
        <Icon
          name="table_restaurant"
          size={18}
          className={classNames('shrink-0', tone ? toneMark[tone] : 'text-hint')}
        />
        <span className="flex min-w-0 flex-1">
          <Name className="font-extrabold text-base">{table.name}</Name>
        </span>
        {orders.length > 1 && <span className="num font-bold text-xs">{orders.length}</span>}
      </span>
      <span className="text-secondary text-xs">
        {guests > 0 ? `${guests}/${table.seats} ضيوف` : `${table.seats} مقاعد`}
        {order && ` · منذ ${sinceLabel(order.created_at, now)}`}
      </span>
      <span className="mt-auto flex w-full items-baseline justify-between gap-2">
        <span className={classNames('font-bold text-sm', tone ? toneInk[tone] : 'text-secondary')}>
          {label}
        </span>
        {order && <b className="num text-sm">{money.format(bill(order, left).due)}</b>}
      </span>
    </button>
  )
}
