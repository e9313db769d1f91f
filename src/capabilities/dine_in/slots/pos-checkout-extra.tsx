/*
 * Shows in the checkout which order is being billed, with a switch for the service charge. The
 * order comes from the note in handoffStore and is copied into the checkout values through
 * useCheckoutValues, while the percentage and the exemption are read back from ctx.values. The
 * switch writes only the exemption and leaves the percentage alone.
 */
import { useStore } from 'zustand'
import { useMoney } from '#src/core/app-store.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { orderTypes, shownTable } from '#src/domain/orders/records.ts'
import { serviceChargeAmount, serviceChargeLabel } from '#src/domain/orders/service-charge.ts'
import { dishesInLine } from '#src/domain/orders/sold-dishes.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { useCheckoutValues } from '#src/extensions/use-checkout-values.ts'
import { ToggleSwitch } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import type { OrderNote } from '../start-checkout.ts'

/**
 * The base under an order's values: a key that the note lacks still comes out as null instead of
 * being absent.
 */
const noOrder = {
  order_id: null,
  order_number: null,
  order_type: null,
  table_name: null,
  guests: null,
  split_part: null,
  split_parts: null,
}

/**
 * Paid and free pieces count together: quantity 2 with freeQty 1 asks dishesInLine for 3. A line
 * without dishes, such as an extra added at the till, stays out of the badge's count.
 */
const isOrdered = ({ meta, quantity, freeQty }: CartLine) => dishesInLine(meta, quantity + freeQty).length > 0

/** Whose bill is being paid, and the service charge, which the cashier may let the guests off. */
export default function DineInCheckoutExtra({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  const money = useMoney()
  const order = useStore(handoffStore, ({ noted }) => noted.order as OrderNote | undefined)
  // Others may have paid some of them since the till got the bill.
  const dishes = useCart(({ items }) => items.filter(isOrdered).length)
  // The checkout begins with it, also where nobody opens the dialog.
  const pct = Number(ctx.values.service_charge_pct) || 0
  // Only a literal true exempts. Turning the switch back on writes null, which means that the
  // charge applies again.
  const isExempt = ctx.values.service_exempt === true
  useCheckoutValues(ctx, () => {
    // A sale without an order contributes no keys at all, not even the nulls of noOrder.
    if (!order) return {}
    // dishes only decides whether the partial-bill badge shows, so it is taken out before the rest
    // goes into the checkout values.
    const { dishes: _, ...values } = order
    return { ...noOrder, ...values }
  })
  // This return has to stay below the hooks, since React needs the same hooks on each render. With
  // an order and 0 percent only the order box shows; with 10 percent and no order, only the
  // switch.
  if (!order && pct === 0) return null
  const amount = money.format(serviceChargeAmount(ctx.cart, pct))
  return (
    <div className="flex flex-col gap-1">
      {order && (
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 rounded-lg bg-accent-light px-3 py-2 text-sm">
          <Icon name="table_restaurant" size={18} className="text-accent-ink" />
          <span className="font-bold">
            <span>طلب</span> <span className="num">{order.order_number}</span>
          </span>
          <span>{orderTypes.label(order.order_type)}</span>
          {order.table_name && (
            <>
              <span>·</span>
              <Name>{shownTable(order.table_name)}</Name>
            </>
          )}
          {order.guests > 0 && <span>{`· ${order.guests} ضيوف`}</span>}
          {order.split_parts ? (
            <Badge
              tone="primary"
              className="bg-surface!"
            >{`فاتورة ${order.split_part} من ${order.split_parts}`}</Badge>
          ) : (
            order.dishes !== null && (
              <Badge tone="primary" className="bg-surface!">{`فاتورة جزئية (${dishes} بند)`}</Badge>
            )
          )}
        </div>
      )}
      {pct > 0 && (
        <ToggleSwitch
          icon="percent"
          label={serviceChargeLabel(pct)}
          hint={isExempt ? 'معفاة من رسوم الخدمة' : `تُضاف ${amount} على الفاتورة كرسوم خدمة`}
          checked={!isExempt}
          onChange={(isOn) => ctx.onChange({ service_exempt: isOn ? null : true })}
        />
      )}
    </div>
  )
}
