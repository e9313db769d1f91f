/*
 * Shows the bar above a restaurant's cart and turns its buttons into calls on the shared cart.
 * FoodOrderBar chooses between nothing, a plain notice for a cart that bills an existing order,
 * and Bar. Bar reads the draft from the cart store for display, but its actions read the store
 * again when they are pressed, so they work on the cart as it is then. Tables and their orders
 * come through a query, while fields typed into the bar go to the draft at once and are written to
 * the server when the focus leaves them. Sending and leaving first ask isOrderReadable, and then
 * run as actions that refresh the lists of orders.
 */
import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useStore } from 'zustand'
import { useFeatures, useMoney, useOnline } from '#src/core/app-store.ts'
import { getBusinessName } from '#src/core/brand/business-name.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import { usePaidHere, withPaidHere } from '#src/domain/orders/paid-here.ts'
import { useNoteTicket } from '#src/domain/orders/print-ticket.ts'
import type { DiningTable } from '#src/domain/orders/records.ts'
import { dishesInLine } from '#src/domain/orders/sold-dishes.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { withTelephone } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { type Choice, SegmentedControl } from '#src/ui/segmented.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { isInKitchen, leaveOrder, sendFoodOrder, sendRefusal } from './food-orders.ts'
import { loadFoodTables } from './food-records.ts'
import { writeTyped } from './keep-typed.ts'
import { kitchenTicketHtml } from './kitchen-ticket.ts'
import { TableRow } from './table-row.tsx'
import { isOrderReadable, orderFields } from './unread-order.ts'
import { useOrderFigure } from './use-order-figure.ts'

type OrderType = 'takeaway' | 'dine_in' | 'delivery'

/** Heads the cart of a restaurant: what kind of order it is, where it goes, and whether the kitchen has it. */
export function FoodOrderBar({ dense }: { dense: boolean }) {
  // A feature missing from the settings counts as off. With both off the bar is not drawn, but the
  // hooks below still run first, because React needs the same hooks in the same order at each
  // render.
  const { kitchen = false, dine_in: dineIn = false } = useFeatures()
  // An origin other than an order or a preorder gives null and leaves the ordinary bar in place.
  // Of the two, just 'order' counts as cooked and gets the extra note beside its number.
  const bill = useStore(handoffStore, ({ origin }) =>
    origin && ['order', 'preorder'].includes(origin.source) ? origin : null,
  )
  if (!(kitchen || dineIn)) return null
  return bill ? (
    <BilledOrder number={bill.refLabel} isCooked={bill.source === 'order'} />
  ) : (
    <Bar dense={dense} kitchen={kitchen} dineIn={dineIn} />
  )
}

/** The cart is the bill of an order that has its own page: sent from here, it would be cooked twice. */
const BilledOrder = ({ number, isCooked }: { number: string | null; isCooked: boolean }) => (
  <div className="flex shrink-0 flex-wrap items-center gap-2 border-border border-b bg-accent-light px-3 py-2 text-sm">
    <Icon name="receipt" size={18} className="text-accent-ink" />
    <b>{`فاتورة الطلب ${number ?? ''}`}</b>
    {isCooked && <span className="text-secondary text-xs">ما يُضاف هنا يصل المطبخ مع الدفع</span>}
  </div>
)

/** The tables alone: a till without a line knows them longer than what is ordered on them. */
const tablesKey = ['pos-food-tables', 'tables']

function Bar({ dense, kitchen, dineIn }: { dense: boolean; kitchen: boolean; dineIn: boolean }) {
  const api = useApi()
  const queries = useQueryClient()
  const online = useOnline()
  const order = useCart((cart) => cart.foodOrder)
  const isEmpty = useCart((cart) => cart.items.length === 0)
  // True while the kitchen has the cart as it stands; a line added or repriced turns it false
  // again. It also decides what a table row offers: keeping the order when true, sending and
  // clearing when false, so the two are not offered together.
  const isSent = useCart(isInKitchen)
  // Orders on tables are read for dine-in and with a connection. An answer younger than 15 seconds
  // is used again when the bar is mounted anew, and sending or leaving an order invalidates it
  // sooner.
  const { data, dataUpdatedAt } = useQuery({
    queryKey: ['pos-food-tables'],
    queryFn: async () => {
      const read = await loadFoodTables(api)
      // The tables are copied under their own key before the whole answer is returned, so the
      // second query below can show them independently of this one.
      queries.setQueryData(tablesKey, read.tables)
      return read
    },
    staleTime: 15_000,
    enabled: dineIn && online,
  })
  // Handed to withPaidHere together with the time of the last read, so that the orders shown on a
  // table take account of what was paid on this till.
  const paid = usePaidHere(dineIn)
  // With skipToken this query fetches nothing and just watches what the query above has put under
  // the key. The infinite gcTime keeps the entry when no bar is mounted. Until something is stored
  // there, the tables of the full answer are used, or an empty list.
  const { data: tables = data?.tables ?? [] } = useQuery<DiningTable[]>({
    queryKey: tablesKey,
    queryFn: skipToken,
    gcTime: Number.POSITIVE_INFINITY,
  })

  // The flag says whether the cart is emptied for the next customer once the order is sent: the
  // kitchen button passes false, the one beside the table passes true.
  const send = useAction({
    call: async (clear: boolean) => {
      // The check takes the cart from the store and not from the render, so a line scanned just
      // before the press is included. A refusal is thrown, and sendFoodOrder is then not reached.
      const refusal = sendRefusal(cartStore.getState(), tables.length > 0)
      if (refusal) throw new Error(refusal)
      return sendFoodOrder(api, clear)
    },
    success: (number) => `أُرسل الطلب ${number} إلى شاشة المطبخ`,
    refresh: [['kitchen'], ['orders'], ['pos-food-tables']],
  })

  const keep = useAction({
    call: async () => {
      // Read before leaveOrder, which empties the cart and its draft. Read afterwards, the table
      // would be gone, and the message would speak of an order without one.
      const { tableId } = cartStore.getState().foodOrder
      await leaveOrder(api)
      return tableId !== null
    },
    success: (isOnTable) =>
      isOnTable
        ? 'تم حفظ الطلب على الطاولة وتجهيز الكاشير لطلب جديد'
        : 'تم حفظ الطلب وتجهيز الكاشير لطلب جديد',
    refresh: [['orders'], ['pos-food-tables']],
  })
  const keepOrder = () => {
    if (isOrderReadable()) void keep.run()
  }

  // React's onBlur bubbles, so the one handler on the outer element hears each field inside it. A
  // failed write stays silent here and the cart keeps what was typed; leaveOrder reports a
  // conflict when the order is put away.
  function keepSoFar(): void {
    if (!online) return
    void writeTyped(api).then(
      () => queries.invalidateQueries({ queryKey: ['orders'] }),
      () => undefined,
    )
  }

  const note = useNoteTicket()
  function printTicket(): void {
    // One snapshot serves both the ticket and the note of what was printed. A line added while the
    // print is under way is on neither.
    const { items, foodOrder } = cartStore.getState()
    const { orderId, orderNumber } = foodOrder
    const html = kitchenTicketHtml({
      ...foodOrder,
      businessName: getBusinessName() || 'المطعم',
      orderNumber: orderNumber ?? 'طلب جديد',
      items,
    })
    // Free pieces are cooked too: two paid teas and one free one count as three dishes.
    const printed = items.flatMap((line) => dishesInLine(line.meta, line.quantity + line.freeQty))
    // The note is written after the print has resolved, and just for an order that already has an
    // id. As the second argument of then, toast.error hears a failed print but not a failed note.
    void printDocumentHtml(html).then(() => orderId && note({ orderId, printed }), toast.error)
  }

  const sendOrder = (clear: boolean) => {
    if (isOrderReadable()) void send.run(clear)
  }

  // Leaving dine-in clears the table in the same patch as the type, so a takeaway or delivery
  // order does not go on holding one. Choosing dine-in names no table and leaves the choice to the
  // table row.
  function chooseType(orderType: OrderType): void {
    const place = orderType === 'dine_in' ? {} : { tableId: null, tableName: null }
    cartStore.getState().patchFoodOrder({ orderType, ...place })
  }

  const types: Choice<OrderType>[] = [
    { value: 'takeaway', label: 'سفري', icon: 'shopping_bag' },
    ...(dineIn ? [{ value: 'dine_in', label: 'محلي / طاولة', icon: 'table_restaurant' } as const] : []),
    { value: 'delivery', label: 'توصيل', icon: 'delivery_dining' },
  ]
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it is the fields inside that are left
    <div
      {...orderFields}
      onBlur={keepSoFar}
      className={classNames(
        'flex shrink-0 flex-wrap items-center gap-x-2 gap-y-1.5 border-border border-b px-2',
        dense ? 'py-1' : 'py-2',
      )}
    >
      <SegmentedControl
        label="نوع الطلب"
        value={order.orderType}
        onChange={chooseType}
        options={types}
        className="self-center"
      />
      {order.orderNumber && (
        // The words show where there is room for all of them; the button must stay where it is pressed.
        <div className="flex h-9 min-w-22 flex-1 flex-wrap gap-x-2 overflow-hidden text-xs *:flex *:h-9 *:items-center">
          <span>
            <Badge tone={isSent ? 'success' : 'warning'}>
              <span className="num">{order.orderNumber}</span>
            </Badge>
          </span>
          <span className="whitespace-nowrap text-secondary">
            {isSent ? 'قيد التحضير في المطبخ' : 'بانتظار تحديث المطبخ'}
          </span>
        </div>
      )}
      {kitchen && (
        <div className="ms-auto flex items-center gap-1">
          <Button
            size="sm"
            icon={isSent ? 'check_circle' : 'soup_kitchen'}
            title="إرسال الأصناف الحالية فوراً إلى شاشة المطبخ (KDS)"
            loading={send.busy}
            disabled={isEmpty}
            onClick={() => sendOrder(false)}
            className={classNames(isSent && 'border-success text-success')}
          >
            {send.busy ? 'جارٍ الإرسال…' : isSent ? 'أُرسل للمطبخ ✓' : 'إرسال للمطبخ'}
          </Button>
          <IconButton
            icon="print"
            title="طباعة تذكرة المطبخ (KOT)"
            aria-label="طباعة تذكرة المطبخ"
            disabled={isEmpty}
            onClick={printTicket}
            className="size-9"
          />
        </div>
      )}
      {dineIn && order.orderType === 'dine_in' && (
        <TableRow
          tables={tables}
          ordersOn={(id) => withPaidHere(data?.byTable.get(id) ?? [], paid, dataUpdatedAt)}
          sending={send.busy || keep.busy}
          onSendAndClear={kitchen && !isSent && !isEmpty ? () => sendOrder(true) : null}
          onKeep={isSent ? keepOrder : null}
        />
      )}
      {order.orderType === 'delivery' && <DeliveryRow />}
    </div>
  )
}

/**
 * Telephone and address are patched into the draft as text at each change, and the fee as a
 * number. Nothing is sent from here: the blur that bubbles up to the bar does that.
 */
function DeliveryRow() {
  const { phone, address, deliveryFee } = useCart((cart) => cart.foodOrder)
  const patch = useCart((cart) => cart.patchFoodOrder)
  const { decimals } = useMoney()
  // The decimals come from the shop's currency, so the fee is entered to the same precision as its
  // other amounts.
  const fee = useOrderFigure({
    value: deliveryFee,
    onChange: (amount) => patch({ deliveryFee: amount }),
    empty: 0,
    kind: 'amount',
    decimals,
  })
  const field = 'field min-h-9 py-1 text-sm'
  return (
    <div className="flex basis-full flex-wrap items-start gap-1.5">
      <input
        type="tel"
        dir="ltr"
        aria-label="جوال العميل للتوصيل"
        placeholder="جوال العميل"
        value={phone}
        onChange={withTelephone((event) => patch({ phone: event.target.value }))}
        className={classNames(field, 'w-28 flex-none sm:w-40')}
      />
      <input
        aria-label="عنوان التوصيل"
        placeholder="عنوان التوصيل / الحي"
        value={address}
        onChange={(event) => patch({ address: event.target.value })}
        className={classNames(field, 'w-auto min-w-24 flex-1')}
      />
      <div className="flex items-start gap-1.5 text-secondary text-xs">
        <span className="leading-9">رسوم التوصيل:</span>
        <AmountField
          aria-label="رسوم التوصيل"
          placeholder="0"
          {...fee}
          className="w-32"
          inputClassName="min-h-9 py-1 text-sm"
        />
      </div>
    </div>
  )
}
