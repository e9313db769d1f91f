/*
 * Shows the amount due in large type above three smaller figures: the gross total, the discount,
 * and lines against pieces. The items come from the cart store and the due amount and discount
 * from useAmountDue, so the card keeps no state of its own.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import { cartGross, cartQuantity } from '#src/domain/cart/totals.ts'
import { classNames } from '#src/ui/class-names.ts'
import { FigurePair } from '#src/ui/summary.tsx'
import { lessDiscount, TotalLabel } from '../cart/cart-totals.tsx'
import { useAmountDue } from '../layout/amount-due.tsx'

/** The cart in figures. */
export function CartSummaryCard() {
  const items = useCart((cart) => cart.items)
  const money = useMoney()
  // beforeTax is taken out only to keep it from the rest object, which is spread onto TotalLabel
  // as props.
  const { due, discount, beforeTax: _, ...notes } = useAmountDue()
  // The labels also serve as React keys, so they must differ. Only the discount can be marked, and
  // only when it is above zero.
  const figures = [
    { label: 'الإجمالي قبل الخصم', value: money.format(cartGross(items)) },
    { label: 'الخصم', value: lessDiscount(discount, money), isMarked: discount > 0 },
    {
      label: 'الأصناف / القطع',
      value: <FigurePair>{`${items.length} / ${formatQty(cartQuantity(items))}`}</FigurePair>,
    },
  ]
  return (
    <div className="card shrink-0 px-3 py-1.5">
      <div className="flex items-center justify-between gap-3">
        <TotalLabel {...notes} className="text-secondary text-sm" />
        <span className="num font-extrabold text-2xl text-primary-ink">{money.format(due)}</span>
      </div>
      <dl className="flex justify-between gap-3 border-border border-t pt-1 text-2xs">
        {figures.map(({ label, value, isMarked }) => (
          <div key={label}>
            <dt className="text-secondary">{label}</dt>
            <dd className={classNames('num font-bold text-xs', isMarked && 'text-danger')}>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
