/*
 * Tells the cashier whose cart this is before it has any lines, and offers to start one for
 * somebody else. EmptyCart does so inside the cart panel and CartOwnerBar as a bar of its own;
 * both ask useCartOwner for the name and call emptyCart to let go of it. The name is put together
 * from the handoff store, the cart's patient and, if neither knows it, a query for the customer.
 */
import { useQuery } from '@tanstack/react-query'
import { useStore } from 'zustand'
import { useApi } from '#src/core/runtime.tsx'
import { useCartPatient } from '#src/domain/clinic/cart-patient.ts'
import { readCustomer } from '#src/domain/customers/read-customer.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { emptyCart } from '../food/food-orders.ts'

/** The lines of a cart that another page hands over are on their way for a moment. */
const afterLoading = { animationDelay: '0.4s', animationFillMode: 'backwards' }

/** Before the first line. A visit whose service is no product, or a patient chosen in advance, owns the cart already. */
export function EmptyCart() {
  // While the name is still being read this is '…' and not null, so the owned state already shows.
  const owner = useCartOwner()
  // Both states share this look, so they fill the same space in the panel.
  const look = 'flex min-h-0 flex-1 flex-col justify-center overflow-hidden'
  if (owner) {
    return (
      <div key="owned" className={classNames(look, 'animate-fade-in')} style={afterLoading}>
        <EmptyState
          icon="person"
          title={
            <>
              هذه السلة باسم <Name className="font-bold text-ink">{owner}</Name>
            </>
          }
          hint="ما تضيفه الآن يُباع بهذا الاسم. للعميل التالي ابدأ سلة جديدة."
          action={
            <Button icon="close" onClick={() => emptyCart()}>
              سلة لعميل آخر
            </Button>
          }
        />
      </div>
    )
  }
  return (
    <div className={look}>
      <EmptyState
        icon="shopping_cart"
        title="لا توجد عناصر في الطلب"
        hint="اختر الأصناف من تبويب «القائمة» أو امسح الباركود للإضافة"
      />
    </div>
  )
}

/** On a phone, which shows the products without the cart. */
export function CartOwnerBar() {
  const owner = useCartOwner()
  if (!owner) return null
  return (
    <div
      className="flex min-h-12 animate-fade-in items-center gap-2 rounded-xl bg-accent-light ps-3 text-sm"
      style={afterLoading}
    >
      <Icon name="person" className="text-accent-ink" />
      <span className="flex min-w-0 flex-1 gap-1">
        <span className="shrink-0">هذه السلة باسم</span>
        <Name className="font-bold">{owner}</Name>
      </span>
      <IconButton icon="close" title="سلة لعميل آخر" onClick={() => emptyCart()} />
    </div>
  )
}

/** Null for a cart that is nobody's yet. */
function useCartOwner(): string | null {
  // Each hook is called before the first return; whether the customer is read at all is decided by
  // the query's enabled flag.
  const api = useApi()
  const { customerId, customer, customerName, origin } = useStore(handoffStore)
  const { patient } = useCartPatient()
  // The stored customer counts only if its id is the cart's customerId. With customerId 7 and a
  // stored customer 5, that name is passed over for customerName, then for the patient's.
  const known = (customer?.id === customerId && customer?.name) || customerName || patient?.name
  // Runs for a customer whose name isn't known yet. The id in the key keeps one customer's answer
  // from showing for another, and networkMode 'always' lets the read start even when the browser
  // reports no network.
  const { data: read } = useQuery({
    queryKey: ['cart-owner', customerId],
    queryFn: () => readCustomer(api, String(customerId)),
    enabled: customerId !== null && !known,
    networkMode: 'always',
  })
  if (!(customerId || patient || origin)) return null
  // An origin without a customer or patient still makes the cart owned, under its refLabel. The
  // dots stand for an owner whose name is not there yet or could not be read.
  return known ?? read?.name ?? origin?.refLabel ?? '…'
}
