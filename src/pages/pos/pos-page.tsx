// untranslated file: replaced by the till’s own page
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useMoney } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import { lineNet } from '#src/domain/cart/totals.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { finishCartHandoff, handoffStore } from '#src/domain/sales/cart-handoff.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import { useRefreshAfterSale } from '#src/domain/sales/use-refresh-after-sale.ts'
import { Button } from '#src/ui/button.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchBox } from '#src/ui/search-input.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { toast } from '#src/ui/toast.tsx'
import { CheckoutDialog } from './checkout/checkout-dialog.tsx'

/** A till that can do no more than scan and pay. */
export default function PosPage() {
  const api = useApi()
  const money = useMoney()
  const { isSudan } = useCountry()
  const items = useCart((cart) => cart.items)
  const customerId = useStore(handoffStore, (handoff) => handoff.customerId)
  const refresh = useRefreshAfterSale()
  const inputRef = useRef<HTMLInputElement>(null)
  const [text, setText] = useState('')
  const [paying, setPaying] = useState<{ initialMethod: PaymentMethod; autoConfirm: boolean } | null>(null)

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const isPay = event.key === 'F2' && cartStore.getState().items.length > 0
      if (isPay) setPaying((now) => now ?? { initialMethod: 'cash', autoConfirm: false })
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])

  async function add(code: string): Promise<void> {
    setText('')
    try {
      const product = await posProductLookup.byBarcode(api, code)
      const refusal = product ? cartStore.getState().addItem(product) : `لا يوجد منتج بالباركود ${code}`
      if (refusal) toast.error(refusal)
    } catch (error) {
      toast.error(error)
    }
  }

  const payAtOnce = (method: PaymentMethod) =>
    setPaying({ initialMethod: method, autoConfirm: method !== 'bankak' })

  return (
    <div className="flex flex-col gap-3 p-4">
      <SearchBox
        ref={inputRef}
        autoFocus
        aria-label="بحث"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && text.trim()) void add(text.trim())
        }}
      />
      <ul>
        {items.map((line) => (
          <li key={line.lineId} data-line={line.lineId}>
            <SummaryRow
              label={<Name>{`${line.productName} × ${line.quantity}`}</Name>}
              value={money.format(lineNet(line))}
            />
          </li>
        ))}
      </ul>
      <div className="flex gap-2">
        <Button
          variant="primary"
          disabled={items.length === 0}
          onClick={() => setPaying({ initialMethod: 'cash', autoConfirm: false })}
        >
          دفع
        </Button>
        <Button disabled={items.length === 0} onClick={() => payAtOnce('cash')}>
          نقدي فوري
        </Button>
        <Button disabled={items.length === 0} onClick={() => payAtOnce(isSudan ? 'bankak' : 'card')}>
          {isSudan ? 'بنكك' : 'شبكة فوري'}
        </Button>
      </div>
      <CheckoutDialog
        open={paying !== null}
        {...paying}
        preselectedCustomerId={customerId}
        onClose={() => setPaying(null)}
        onDone={(outcome) => {
          toast.success(`تم البيع بنجاح — ${outcome.invoiceNumber}`)
          finishCartHandoff(outcome)
          refresh()
          inputRef.current?.focus()
        }}
      />
    </div>
  )
}
