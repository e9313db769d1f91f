import { useMemo } from 'react'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import { cartSubtotal, splitTaxByRate, totalDue } from '#src/domain/cart/totals.ts'
import { resolveTaxRate } from '#src/domain/catalogue/tax.ts'
import { usePosTaxRates } from '#src/domain/catalogue/use-catalogue.ts'
import { usePosTaxSettings } from '#src/domain/settings/pos-settings.ts'
import { classNames } from '#src/ui/class-names.ts'

/**
 * What the customer is going to pay. Prices in the cart are without tax; who says the sum aloud, or types it into a card
 * terminal before a payment of one press, needs it with.
 */
export function AmountDue({ className }: { className?: string }) {
  const items = useCart((cart) => cart.items)
  const money = useMoney()
  const decimals = useAppStore((state) => state.currency.decimals)
  const { data: rates } = usePosTaxRates()
  const { taxRate } = usePosTaxSettings()
  const { tax, due } = useMemo(() => {
    const taxed = items.map((line) => ({
      ...line,
      taxRate: resolveTaxRate(rates ?? [], line.taxRateId, taxRate),
    }))
    const { totalTax: tax } = splitTaxByRate(taxed, 0, 0, 0, decimals)
    return { tax, due: totalDue(cartSubtotal(items), { discount: 0, tax, fee: 0 }, decimals) }
  }, [items, rates, taxRate, decimals])
  if (items.length === 0) return null
  return (
    <span className={classNames('flex flex-col items-end leading-tight', className)}>
      <span className="num">{money.format(due)}</span>
      {tax > 0 && <span className="font-normal text-2xs opacity-80">شامل الضريبة</span>}
    </span>
  )
}
