/*
 * Edits cost and sell price, with the wholesale price and its minimum quantity where the store's
 * features include them. Below the fields, badges work out from the typed texts what a piece earns
 * or loses, before anything is saved. If the chosen tax rate is above zero, the selling prices
 * carry a hint that they are meant before tax.
 */
import { useMoney } from '#src/core/app-store.ts'
import { usePriceWithTax } from '#src/domain/catalogue/use-price-with-tax.ts'
import { Card, SectionHeading } from '#src/ui/card.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { numberOrZero } from './product-form.ts'
import type { ProductEditorState } from './use-product-editor.ts'

export function PricesSection({ editor: { form, features } }: { editor: ProductEditorState }) {
  const { cost, sell, wholesale, taxRateId } = form.values
  // Only the percentage is wanted, so the price passed in is 0. An empty rate in the form means
  // the store's own and is passed as null.
  const isTaxed = usePriceWithTax()(0, taxRateId || null).percent > 0
  const taxHint = isTaxed ? 'قبل الضريبة' : undefined
  return (
    <Card className="flex flex-col gap-3 p-4">
      <SectionHeading level={2}>الأسعار</SectionHeading>
      <div className="field-row grid-cols-2 gap-3">
        <AmountField label="سعر التكلفة" {...form.field('cost')} />
        <AmountField label="سعر البيع" hint={taxHint} {...form.field('sell')} />
        {features.wholesale && (
          <>
            <AmountField label="سعر الجملة" hint={taxHint} {...form.field('wholesale')} />
            <QuantityField label="أدنى كمية جملة" {...form.field('minOrder')} />
          </>
        )}
      </div>
      <div className="flex flex-wrap gap-2 empty:hidden">
        <Margin label="البيع" cost={numberOrZero(cost)} price={numberOrZero(sell)} />
        {features.wholesale && (
          <Margin label="الجملة" cost={numberOrZero(cost)} price={numberOrZero(wholesale)} />
        )}
      </div>
    </Card>
  )
}

/** What a piece earns at this price. */
function Margin({ label, cost, price }: { label: string; cost: number; price: number }) {
  const money = useMoney()
  // Nothing is shown until both figures are above 0, which also keeps the division by cost below
  // from dividing by 0.
  if (cost <= 0 || price <= 0) return null
  const amount = price - cost
  // The badge names the loss in words, so the amount is turned positive: cost 5 and price 4 show a
  // loss of 1.
  if (amount < 0) {
    return (
      <Badge tone="danger" className="text-xs">
        <Icon name="arrow_downward" size={12} /> {`${label}: خسارة ${money.format(-amount)}`}
      </Badge>
    )
  }
  // The percentage is of the cost, not of the price: cost 4 and price 5 earn 1, shown as 25.
  // Selling at cost counts as a profit of 0.
  return (
    <Badge tone="success" className="text-xs">
      {`${label}: ربح ${money.format(amount)} (${((amount / cost) * 100).toFixed(0)}٪)`}
    </Badge>
  )
}
