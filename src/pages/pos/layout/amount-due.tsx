import { useMemo } from 'react'
import { useStore } from 'zustand'
import { useMoney } from '#src/core/app-store.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import { resolveTaxRate } from '#src/domain/catalogue/tax.ts'
import { usePosTaxRates } from '#src/domain/catalogue/use-catalogue.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { classNames } from '#src/ui/class-names.ts'
import { checkoutFigures } from '../checkout/checkout-figures.ts'
import { openingForm } from '../checkout/checkout-form.ts'
import { useCheckoutRules } from '../checkout/use-checkout.ts'

export interface SumToPay {
  due: number
  isTaxed: boolean
  /** Paid in advance, and taken off already. */
  advance: number
}

export interface AmountDue extends SumToPay {
  /** Off the lines and off the whole invoice. */
  discount: number
  beforeTax: number
}

/**
 * What the payment dialog is going to ask for, with tax, offers and delivery. Prices in the cart are without tax; who says
 * the sum aloud, or types it into a card terminal before a payment of one press, needs this one.
 */
export function useAmountDue(): AmountDue {
  const items = useCart((cart) => cart.items)
  const invoiceRuleDiscounts = useCart((cart) => cart.invoiceRuleDiscounts)
  const foodOrder = useCart((cart) => cart.foodOrder)
  const handoff = useStore(handoffStore)
  const rules = useCheckoutRules()
  const { data: rates } = usePosTaxRates()
  return useMemo(() => {
    if (items.length === 0) return { due: 0, isTaxed: false, advance: 0, discount: 0, beforeTax: 0 }
    const taxed = items.map((line) => ({
      ...line,
      taxRate: resolveTaxRate(rates ?? [], line.taxRateId, rules.defaultTaxRate),
    }))
    const form = openingForm({
      initialMethod: 'cash',
      autoConfirm: true,
      preselectedCustomerId: null,
      handoff,
      foodOrder,
      rules,
    })
    const cart = { items: taxed, invoiceRuleDiscounts, coupon: null }
    const { due, totals, partyAmount: advance } = checkoutFigures(cart, form, null, rules)
    const { itemDiscount, effectiveInvoiceDiscount, taxable: beforeTax } = totals
    return {
      due,
      isTaxed: totals.tax.totalTax > 0,
      advance,
      discount: itemDiscount + effectiveInvoiceDiscount,
      beforeTax,
    }
  }, [items, invoiceRuleDiscounts, foodOrder, handoff, rules, rates])
}

const noteLook = 'whitespace-nowrap font-normal text-2xs opacity-80'

/** Stands under or beside every large sum of the till that has tax in it. */
export const TaxIncluded = ({ className }: { className?: string }) => (
  <span className={classNames(noteLook, className)}>شامل الضريبة</span>
)

/** What the sum to pay is made of. */
export function SumNotes({ isTaxed, advance }: Omit<SumToPay, 'due'>) {
  const money = useMoney()
  return (
    <>
      {isTaxed && <TaxIncluded />}
      {advance > 0 && <span className={noteLook}>{`بعد عربون ${money.format(advance)}`}</span>}
    </>
  )
}

export function AmountDue({ className }: { className?: string }) {
  const money = useMoney()
  const { due, ...notes } = useAmountDue()
  const isEmpty = useCart((cart) => cart.items.length === 0)
  if (isEmpty) return null
  return (
    <span className={classNames('flex flex-col items-end leading-tight', className)}>
      <span className="num">{money.format(due)}</span>
      <SumNotes {...notes} />
    </span>
  )
}
