/*
 * Draws the controls that seat an order: a table picker, the guest count, buttons for the other
 * open orders of the chosen table, and buttons to send or keep the order. What is chosen lives in
 * the cart store. Choosing and recalling run through useAction with shared refresh keys, whereas
 * the guest count is written straight to the cart.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useApi } from '#src/core/runtime.tsx'
import { useCart } from '#src/domain/cart/cart-store.ts'
import type { DineOrder, DiningTable } from '#src/domain/orders/records.ts'
import { Button } from '#src/ui/button.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { chooseTable, recallOrder } from './food-orders.ts'
import { useOrderFigure } from './use-order-figure.ts'

/**
 * The parent decides what can be done: a null callback hides its button, and sending also needs a
 * chosen table.
 */
interface TableRowProps {
  tables: readonly DiningTable[]
  /** The open orders of a table, newest first. */
  ordersOn: (tableId: string) => readonly DineOrder[]
  /**
   * Disables the send button alone; the picker and the recall buttons follow their own actions.
   */
  sending: boolean
  /** Null when there is nothing to send. */
  onSendAndClear: (() => void) | null
  /** Null while the kitchen does not have the order as it stands. */
  onKeep: (() => void) | null
}

/** Where the guests sit, and what has been ordered there. */
export function TableRow({ tables, ordersOn, sending, onSendAndClear, onKeep }: TableRowProps) {
  const api = useApi()
  const queries = useQueryClient()
  const { orderId, tableId, tableName, guests } = useCart((cart) => cart.foodOrder)
  const patch = useCart((cart) => cart.patchFoodOrder)
  // An empty field counts as one guest, and the hook raises a lower figure to one as well.
  const guestsField = useOrderFigure({
    value: guests,
    // Guests are whole, so a figure of 2.5 that reaches this point is stored as 2.
    onChange: (count) => patch({ guests: Math.floor(count) }),
    empty: 1,
  })
  // Both actions share these keys, so that the order lists and the table list are refreshed
  // together.
  const refresh = [['orders'], ['pos-food-tables']]

  const choose = useAction({
    // The empty option has the id "", which matches no table, so null is passed to give up the
    // table. A table that has left the list meanwhile is passed as null, too.
    call: (id: string) => chooseTable(api, tables.find((table) => table.id === id) ?? null, ordersOn(id)),
    refresh,
  })
  const recall = useAction({
    // The buttons show orders of the table chosen in the cart, so its name there also fits the
    // recalled order.
    call: (order: DineOrder) => recallOrder(api, order, tableName),
    refresh,
  })
  // The order in the cart is left out because it is on the screen already: with A and B on the
  // table and A in the cart, only B gets a button. Without a table nothing is looked up.
  const others = tableId ? ordersOn(tableId).filter((order) => order.id !== orderId) : []
  // A select can't show a value that none of its options has, so a chosen table outside the list
  // gets an option of its own below.
  const isListed = tables.some((table) => table.id === tableId)
  return (
    <div className="flex basis-full flex-wrap items-start gap-1.5">
      <select
        aria-label="اختيار الطاولة"
        value={tableId ?? ''}
        disabled={choose.busy}
        // Other waiters fill and free tables all the time.
        onFocus={() => void queries.refetchQueries({ queryKey: ['pos-food-tables'], stale: true })}
        onChange={(event) => void choose.run(event.target.value)}
        className="field min-h-9 w-auto min-w-44 flex-1 py-1 text-sm"
      >
        <option value="">{tables.length > 0 ? '— اختر الطاولة —' : 'صالة داخلية (بدون طاولة محددة)'}</option>
        {tables.map((table) => (
          <option key={table.id} value={table.id}>
            {tableText(table, ordersOn(table.id))}
          </option>
        ))}
        {/* Called back while the list can't be read. */}
        {tableId && !isListed && <option value={tableId}>{tableName}</option>}
      </select>
      <div className="flex items-start gap-1.5 text-secondary text-xs">
        <span className="leading-9">الضيوف:</span>
        <QuantityField
          aria-label="الضيوف"
          inputMode="numeric"
          {...guestsField}
          className="w-20"
          inputClassName="min-h-9 py-1 text-sm"
        />
      </div>
      {others.map((order) => (
        <Button
          key={order.id}
          size="sm"
          icon="play"
          disabled={recall.busy}
          onClick={() => void recall.run(order)}
        >
          {`استدعاء ${order.order_number}`}
        </Button>
      ))}
      {tableId && onSendAndClear && (
        <Button
          size="sm"
          variant="primary"
          icon="send"
          title="إرسال الطلب للمطبخ وتفريغ الشاشة لخدمة عميل آخر"
          disabled={sending}
          onClick={onSendAndClear}
        >
          إرسال وتعليق للطاولة
        </Button>
      )}
      {onKeep && (
        <Button size="sm" variant="ghost" onClick={onKeep} className="text-accent-ink">
          {tableId ? 'حفظ على الطاولة وطلب جديد ←' : 'حفظ الطلب وطلب جديد ←'}
        </Button>
      )}
    </div>
  )
}

/**
 * Table 3 in zone A with 4 seats reads "3 (A) — خالية · 4 مقاعد" while it is free. Once it has
 * orders, their numbers take the place of the seats, in the order they are passed.
 */
function tableText({ name, zone, seats }: DiningTable, orders: readonly DineOrder[]): string {
  const place = zone ? `${name} (${zone})` : name
  if (orders.length === 0) return `${place} — خالية · ${seats} مقاعد`
  return `${place} — مشغولة (${orders.map((order) => order.order_number).join('، ')})`
}
