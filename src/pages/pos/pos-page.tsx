// untranslated file: replaced by the till’s own page
import { type FormEvent, useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import { cartSubtotal, computeCartTotals } from '#src/domain/cart/totals.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { cartSource, finishCartHandoff, handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { RefundExchangeDialog } from '#src/domain/sales/refund-dialog/refund-exchange-dialog.tsx'
import { submitSale } from '#src/domain/sales/submit-sale.ts'
import { useRefreshAfterSale } from '#src/domain/sales/use-refresh-after-sale.ts'
import { Button } from '#src/ui/button.tsx'
import { Name } from '#src/ui/name.tsx'
import { toast } from '#src/ui/toast.tsx'
import { FoodOrderBar } from './food/food-order-bar.tsx'
import { upsertFoodOrder } from './food/food-orders.ts'
import { HeldSalesDialog } from './held/held-sales-dialog.tsx'
import { holdCart, loadHeldSales } from './held/hold-cart.ts'

/** The least till that parked carts, restaurant orders and refunds can be tried at. */
export default function PosPage() {
  const api = useApi()
  const money = useMoney()
  const items = useCart((cart) => cart.items)
  const held = useStore(heldSalesStore, (state) => state.held.length)
  const [dialog, setDialog] = useState<'recall' | 'refund' | null>(null)
  const refresh = useRefreshAfterSale()
  useEffect(() => void loadHeldSales(api), [api])

  const clear = () => {
    cartStore.getState().clear()
    handoffStore.getState().clear()
  }
  async function add(event: FormEvent<HTMLFormElement>) {
    event.preventDefault()
    const form = event.currentTarget
    const code = String(new FormData(form).get('code'))
    const product = await posProductLookup.byBarcode(api, code)
    const refusal = product ? cartStore.getState().addItem(product) : 'الصنف غير موجود أو غير فعّال'
    if (refusal) toast.error(refusal)
    else form.reset()
  }
  async function pay() {
    cartStore.getState().resolveTaxRates([], 15)
    const { saleId, items: lines, foodOrder } = cartStore.getState()
    const off = { invoiceDiscount: 0, promoDiscount: 0, loyaltyDiscount: 0, couponDiscount: 0 }
    const { tax } = computeCartTotals({
      items: lines,
      ...off,
      extraFee: 0,
      defaultTaxRate: 15,
      paid: 0,
      splitCash: 0,
    })
    const { session, shift } = useAppStore.getState()
    const source = cartSource()
    const sold = await submitSale(api, {
      saleId,
      items: tax.items,
      discount: 0,
      tax: tax.totalTax,
      extraFee: 0,
      paymentMethod: 'cash',
      saleChannel: 'retail',
      shiftId: shift?.id ?? null,
      userId: session?.user.id ?? null,
      heldId: source?.kind === 'held' ? source.id : null,
      sourceDocument: source,
      loyaltyEarn: 0,
      loyaltyRedeem: 0,
    })
    if (foodOrder.orderId) await upsertFoodOrder(api, { foodOrder, items: lines, saleId: sold.saleId })
    clear()
    finishCartHandoff(sold)
    refresh()
    toast.success(`تم البيع بنجاح — ${sold.invoiceNumber}`)
  }

  const hold = () => {
    void holdCart(api, cartStore.getState().items)
    clear()
  }
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const action = { F4: () => setDialog('refund'), F6: hold, F7: () => setDialog('recall') }[event.key]
    if (!action) return
    event.preventDefault()
    action()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])

  return (
    <div className="flex h-full flex-col gap-2 p-2">
      <form onSubmit={(event) => void add(event).catch(toast.error)}>
        <input name="code" aria-label="بحث" className="field" />
      </form>
      <section aria-label="الطلب والدفع" className="card flex min-h-0 flex-1 flex-col">
        <FoodOrderBar dense={false} />
        <ul className="flex-1 overflow-y-auto p-2">
          {items.map((line) => (
            <li key={line.lineId} className="flex gap-3">
              <Name className="flex-1">{line.productName}</Name>
              <span className="num">{line.quantity}</span>
              <span className="num">{money.format(line.unitPrice * line.quantity)}</span>
            </li>
          ))}
        </ul>
      </section>
      <div className="flex gap-2">
        <Button onClick={hold}>تعليق</Button>
        <Button onClick={() => setDialog('recall')}>{held > 0 ? `استرجاع (${held})` : 'استرجاع'}</Button>
        <Button onClick={() => setDialog('refund')}>مرتجع</Button>
        <Button onClick={clear}>تفريغ</Button>
        <Button variant="primary" onClick={() => void pay().catch(toast.error)}>
          نقدي فوري
        </Button>
        <Button variant="primary" disabled>
          {`الدفع ${money.format(cartSubtotal(items))}`}
        </Button>
      </div>
      <HeldSalesDialog open={dialog === 'recall'} onClose={() => setDialog(null)} />
      <RefundExchangeDialog
        open={dialog === 'refund'}
        onClose={() => setDialog(null)}
        variant="quick"
        onDone={refresh}
      />
    </div>
  )
}
