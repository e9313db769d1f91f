/*
 * Turns the computed figures of a checkout into the lines the cashier reads: how the total is
 * built up, and what is due, paid and left over. Both views read the checkout state and change
 * nothing in it. For the breakdown, summaryRows and checkoutTaxRows first build plain Row objects
 * with signed amounts, and CheckoutSummary then maps these to markup, so which rows appear and
 * with what sign is settled before rendering. AmountDue works directly from the figures and picks
 * its rows by payment method.
 */
import { useMoney } from '#src/core/app-store.ts'
import { roundMoney } from '#src/core/rounding.ts'
import type { TaxSplit } from '#src/domain/cart/totals.ts'
import { serviceChargeLabel } from '#src/domain/orders/service-charge.ts'
import { Name } from '#src/ui/name.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import type { CheckoutState } from './use-checkout.ts'

type Part = { checkout: CheckoutState }
type Row = {
  /**
   * Stands in for the label as the React key. Discounts from rules all carry the same label, so
   * two of them would collide without it.
   */
  id?: string
  label: string
  /** What somebody has called it. */
  name?: string
  /**
   * Signed: a deduction is negative, and the danger tone follows from the sign.
   */
  amount: number
  bold?: boolean
}

/** How the total comes about. */
export function CheckoutSummary({ checkout }: Part) {
  const money = useMoney()
  // Rows without an id are keyed by label, so their labels must differ from one another.
  return summaryRows(checkout).map(({ id, label, name, amount, bold }) => (
    <SummaryRow
      key={id ?? label}
      label={
        name ? (
          <>
            {label} <Name>{name}</Name>
          </>
        ) : (
          label
        )
      }
      value={money.format(amount)}
      {...(bold && { bold })}
      {...(amount < 0 && { tone: 'danger' })}
    />
  ))
}

function summaryRows({ figures, form, rules }: CheckoutState): Row[] {
  const { totals } = figures
  // Gives a list of one or none, so that spreading it adds no row for zero or less. The amount
  // comes in positive and is negated here: 5 becomes -5.
  const off = (label: string, amount: number): Row[] => (amount > 0 ? [{ label, amount: -amount }] : [])
  const fee = (label: string, amount: number): Row[] => (amount > 0 ? [{ label, amount }] : [])
  // The subtotal already has the item discounts taken off, so they are added back before their own
  // row deducts them: 90 with 10 off shows as 100, then -10. The invoice discount is capped at the
  // subtotal, so 120 against 90 shows -90. The fee figure contains the service charge, which has a
  // row of its own: a fee of 15 with 10 for service shows 5 and 10.
  return [
    { label: 'المجموع الفرعي', amount: totals.subtotal + totals.itemDiscount },
    ...off('خصم الأصناف', totals.itemDiscount),
    ...figures.ruleDiscounts.map(({ ruleId, label, amount }) => ({
      id: ruleId,
      label: 'عرض:',
      name: label,
      amount: -amount,
    })),
    ...off('خصم نقاط الولاء', figures.loyaltyDiscount),
    ...off(`خصم الكوبون (${figures.coupon?.code ?? ''})`, figures.couponDiscount),
    ...off('خصم الفاتورة', Math.min(figures.invoiceDiscount, totals.subtotal)),
    ...checkoutTaxRows(totals.tax, rules.defaultTaxRate),
    ...fee(form.feeLabel ?? 'رسوم إضافية', roundMoney(figures.fee - figures.serviceCharge, rules.decimals)),
    ...fee(serviceChargeLabel(figures.servicePct), figures.serviceCharge),
  ]
}

/** One line of tax, or one for each rate and their sum. */
export function checkoutTaxRows(
  { byRate, isMixed, totalTax }: Pick<TaxSplit, 'byRate' | 'isMixed' | 'totalTax'>,
  defaultRate: number,
): Row[] {
  // 15 stays "15", while 7.5 becomes "7.50".
  const percent = (rate: number) => (Number.isInteger(rate) ? String(rate) : rate.toFixed(2))
  // Spreading makes a new array, so sorting leaves byRate untouched. The highest rate comes first
  // and a zero rate ends up last.
  const rates = [...byRate].sort(([one], [other]) => other - one)
  if (!isMixed) {
    // With no rate recorded the store's default names the row. A recorded rate of 0 is kept,
    // because ?? replaces just null and undefined.
    const rate = rates[0]?.[0] ?? defaultRate
    return totalTax > 0 ? [{ label: `الضريبة (${percent(rate)}%)`, amount: totalTax }] : []
  }
  // Mixed rates keep their zero-rated row, even at an amount of 0, and the sum is taken from
  // totalTax, not added up here.
  return [
    ...rates.map(([rate, amount]) => ({
      label: rate > 0 ? `ضريبة ${percent(rate)}%` : 'صفرية / معفاة',
      amount,
    })),
    { label: 'إجمالي الضريبة', amount: totalTax, bold: true },
  ]
}

/** Who pays the part of a sale that is not to be collected: the customer's own account, where they have paid in advance. */
export const shareLabel = ({ form, customer }: Pick<CheckoutState, 'form' | 'customer'>): string =>
  form.creditParty?.partyId === customer?.id ? 'من رصيد العميل المدفوع مقدماً' : 'على ذمة طرف آخر'

/** What must never leave the view: the total, who pays it, and the change. */
export function AmountDue({ checkout }: Part) {
  const { figures, form, rules, customer } = checkout
  const money = useMoney()
  const { total, partyAmount, due, paid, splitCash, splitRest } = figures
  // Positive is change to hand back, negative is still missing: 100 paid on 80 gives 20, 50 paid
  // gives -30. Rounding keeps a floating-point remainder from showing up as a tiny amount left. On
  // credit a shortfall is not shown as missing, since the due amount has its own row there.
  const difference = roundMoney(paid - due, rules.decimals)
  const row = (label: string, amount: number) => <SummaryRow label={label} value={money.format(amount)} />
  return (
    <div className="border-border-strong max-sm:w-full min-[900px]:mt-2 min-[900px]:border-t min-[900px]:pt-2">
      <SummaryRow
        bold
        label="الإجمالي"
        value={money.format(total)}
        className="flex-wrap justify-end! gap-y-0! text-xl *:first:me-auto *:last:text-3xl"
      />
      {partyAmount > 0 && (
        <>
          <SummaryRow label={shareLabel(checkout)} value={money.format(-partyAmount)} tone="danger" />
          <SummaryRow bold label="المستحق من العميل" value={money.format(due)} className="text-lg" />
        </>
      )}
      {/* Room for what any way to pay says here, so that the next one moves nothing. */}
      <div className="sm:min-h-12">
        {form.method === 'split' && row('نقدي', splitCash)}
        {form.method === 'split' && row(rules.isSudan ? 'بنكك' : 'شبكة / بطاقة', splitRest)}
        {form.method === 'credit' && row('المبلغ الآجل', due)}
        {form.method === 'credit' &&
          customer &&
          row('الرصيد الجديد', customer.balance + due + figures.advance)}
        {difference > 0 && (
          <SummaryRow bold label="الباقي" value={money.format(difference)} className="text-xl" />
        )}
        {difference < 0 && form.method !== 'credit' && (
          <SummaryRow
            bold
            label="المتبقي"
            value={money.format(-difference)}
            tone="danger"
            className="text-xl"
          />
        )}
      </div>
    </div>
  )
}
