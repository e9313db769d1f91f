/*
 * Draws the foot of the cart in three shapes: a dark bar with a large total, a slim strip, and a
 * phone version that unfolds. All three take the sum to pay, the discount and the tax notes from
 * useAmountDue, while counts and the sum before discount come from the cart's lines. TotalLabel
 * and lessDiscount are shared, so that the word beside the sum and the sign of a discount read
 * alike.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { cartGross, cartQuantity } from '#src/domain/cart/totals.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { FigurePair, SummaryRow } from '#src/ui/summary.tsx'
import { SumNotes, type SumToPay, useAmountDue } from '../layout/amount-due.tsx'

export interface GrandTotalBarProps {
  /**
   * The caller's sum of the lines before discount. It is shown as a figure of its own and takes no
   * part in working out the sum to pay.
   */
  before: number
  /** Lines. */
  count: number
  /** Pieces. */
  qty: number
}

export function GrandTotalBar({ before, count, qty }: GrandTotalBarProps) {
  const money = useMoney()
  // What is left after the three figures goes on to TotalLabel as it is, so a note added to
  // useAmountDue reaches the label without a change here.
  const { due, discount, beforeTax, ...notes } = useAmountDue()
  // The labels are the React keys below and must differ. The figure before tax joins when the sale
  // is taxed; without tax the list has three entries instead of four.
  const figures = [
    { label: 'قبل الخصم', value: money.format(before) },
    { label: 'الخصم', value: lessDiscount(discount, money), marked: discount > 0 },
    ...(notes.isTaxed ? [{ label: 'قبل الضريبة', value: money.format(beforeTax) }] : []),
    { label: 'الأصناف / القطع', value: <FigurePair>{`${count} / ${formatQty(qty)}`}</FigurePair> },
  ]
  return (
    <div className="on-dark flex shrink-0 flex-wrap items-center justify-between gap-x-4 bg-primary px-3 py-1.5 text-on-primary">
      <span className="flex items-center gap-2.5">
        <TotalLabel {...notes} className="text-sm" />
        <span className="num font-extrabold text-3xl">{money.format(due)}</span>
      </span>
      <span className="flex gap-4">
        {figures.map(({ label, value, marked }) => (
          <span key={label} className="flex flex-col text-center text-2xs">
            <span className="opacity-80">{label}</span>
            <span className={classNames('num font-bold text-xs', marked && 'text-accent')}>{value}</span>
          </span>
        ))}
      </span>
    </div>
  )
}

/** The word and, below it, what is in the sum: nobody may take it for the sum of the lines. */
export const TotalLabel = ({ className, ...notes }: Omit<SumToPay, 'due'> & { className?: string }) => (
  <span className={classNames('flex flex-col font-bold leading-tight', className)}>
    <span>الإجمالي</span>
    <SumNotes {...notes} />
  </span>
)

/** Where the total already stands large beside the cart. */
export function CartStrip({ items }: { items: readonly CartLine[] }) {
  const money = useMoney()
  // The hooks run before the early return for an empty cart, since React needs them in the same
  // order at each drawing.
  const { due, discount, beforeTax, ...notes } = useAmountDue()
  // With no lines the strip takes no room at all, unlike PhoneTotals, which keeps standing with
  // zero counts.
  if (items.length === 0) return null
  return (
    <div className="flex shrink-0 flex-wrap items-center gap-x-4 border-border border-t bg-surface-variant px-3 py-1.5 font-semibold text-secondary text-xs">
      <span>الأصناف: {items.length}</span>
      <span>القطع: {formatQty(cartQuantity(items))}</span>
      {discount > 0 && <span className="text-danger">الخصم: -{money.format(discount)}</span>}
      {notes.isTaxed && <span>قبل الضريبة: {money.format(beforeTax)}</span>}
      <span className="ms-auto flex items-center gap-2.5 text-primary-ink">
        <TotalLabel {...notes} />
        <span className="num font-extrabold text-2xl">{money.format(due)}</span>
      </span>
    </div>
  )
}

export function PhoneTotals({ items }: { items: readonly CartLine[] }) {
  const money = useMoney()
  // beforeTax isn't shown on the phone. It is named here just to keep it out of notes, which are
  // spread into TotalLabel.
  const { due, discount, beforeTax: _, ...notes } = useAmountDue()
  // Folded at first: the subtotal and the sum to pay are in sight either way, the counts and the
  // discount row wait for a press.
  const [open, setOpen] = useState(false)
  // Pieces are the summed quantities and not the lines: two lines with quantities 3 and 1 make 2
  // items and 4 pieces.
  const pieces = formatQty(cartQuantity(items))
  return (
    <div className="shrink-0 border-border border-t bg-surface px-3 py-1">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="touch-target flex w-full items-center gap-2 py-0.5 text-secondary text-xs"
      >
        <span>{`المجموع الفرعي (${items.length} صنف · ${pieces} قطعة)`}</span>
        <span className="ms-auto">
          <span className="num">{money.format(cartGross(items))}</span>
        </span>
        <Icon name={open ? 'expand_more' : 'expand_less'} size={14} />
      </button>
      {open && (
        <>
          <SummaryRow
            label="عدد الأصناف / القطع"
            value={<FigurePair>{`${items.length} / ${pieces}`}</FigurePair>}
          />
          <SummaryRow
            label="إجمالي الخصومات"
            value={lessDiscount(discount, money)}
            tone={discount > 0 ? 'success' : undefined}
          />
        </>
      )}
      <div className="flex items-center justify-between">
        <TotalLabel {...notes} className="flex-row items-baseline gap-1.5" />
        <span className="num font-extrabold text-2xl text-primary-ink">{money.format(due)}</span>
      </div>
    </div>
  )
}

/**
 * The minus is put in front of the formatted amount. Zero, or anything below it, gives a plain
 * formatted 0, so neither "-0" nor a double minus can appear.
 */
export const lessDiscount = (discount: number, money: MoneyFormatter): string =>
  discount > 0 ? `-${money.format(discount)}` : money.format(0)
