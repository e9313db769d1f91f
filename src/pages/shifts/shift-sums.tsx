/*
 * Shows how the cash of a shift adds up, what was counted against it, and the totals over all
 * means of payment. `ShiftSums` reads the detailed figures through `useShiftFigures` and lets
 * `CashLines` list them; until they arrive, or where there are none, it works from the shift
 * itself. The caller supplies the count and the wording of the difference.
 */
import { useMoney } from '#src/core/app-store.ts'
import {
  cashDifference,
  cashExpenses,
  expectedCash,
  type Shift,
  type ShiftLiveStats,
} from '#src/domain/shifts/shift.ts'
import { LoadingBlock } from '#src/ui/states.tsx'
import { Divider, DotStatRow } from './figure-lines.tsx'
import { useShiftFigures } from './use-shift-figures.ts'

/** What the expected cash of a drawer is made of: the lines add up to it. */
export function CashLines({ shift, figures }: { shift: Shift; figures: ShiftLiveStats }) {
  const money = useMoney()
  const expenses = cashExpenses(shift, figures)
  // True when all expenses were paid from the drawer, and the row is then simply called expenses.
  // With 80 in cash out of 100 it is named cash expenses, and `ShiftSums` shows the 100 further
  // down.
  const isAllCash = cashDifference(expenses, figures.total_expenses) === 0
  // A zero in either gets no row, which leaves the sum of the lines unchanged.
  const { cash_customer_payments: received, cash_supplier_payments: paidOut } = figures
  return (
    <>
      <DotStatRow label="الافتتاحي" value={money.format(shift.opening_balance)} tone="info" />
      <DotStatRow label="مبيعات نقدية" value={money.format(figures.cash_sales)} tone="success" />
      <DotStatRow label="مرتجعات نقدية" value={money.format(figures.cash_refunds)} tone="danger" />
      <DotStatRow
        label={isAllCash ? 'المصروفات' : 'مصروفات نقدية'}
        value={money.format(expenses)}
        tone="warning"
      />
      {received !== 0 && (
        <DotStatRow label="مقبوضات نقدية أخرى" value={money.format(received)} tone="success" />
      )}
      {paidOut !== 0 && (
        <DotStatRow label="مدفوعات نقدية أخرى" value={money.format(paidOut)} tone="warning" />
      )}
    </>
  )
}

type ShiftSumsProps = {
  shift: Shift
  /** Null when nobody counted. */
  counted: number | null
  /** How the difference is called, and whether it is well. */
  verdict: (difference: number) => { label: string; tone: 'success' | 'danger' }
}

/** The cash of a shift, and below it all that was sold and came back, however it was paid. */
export function ShiftSums({ shift, counted, verdict }: ShiftSumsProps) {
  const money = useMoney()
  // Undefined means still reading, and null means that there are no detailed figures. The strict
  // comparisons below keep the two apart: the first shows the loading block, the second the
  // opening balance alone.
  const figures = useShiftFigures(shift)
  // While the figures are being read the expected cash comes from the shift, so the amount may
  // change once they arrive.
  const expected = figures?.expected_cash ?? expectedCash(shift)
  // With 480 counted and 500 expected this is -20, and `verdict` turns it into a label and a tone.
  // The 0 for a missing count is not shown, because its rows are left out.
  const difference = counted === null ? 0 : cashDifference(counted, expected)
  // Both sources use the same three field names, so one destructuring serves either.
  const { total_sales: sales, total_refunds: refunds, total_expenses: expenses } = figures ?? shift
  // Total expenses get their own row where the lines above do not already tell them: when part was
  // not paid in cash, or when there are no detailed figures. While they are being read this is
  // false.
  const paidOtherwise = figures
    ? cashDifference(cashExpenses(shift, figures), expenses) !== 0
    : figures === null
  return (
    <>
      {figures === undefined && <LoadingBlock />}
      {figures && <CashLines shift={shift} figures={figures} />}
      {figures === null && (
        <DotStatRow label="الافتتاحي" value={money.format(shift.opening_balance)} tone="info" />
      )}
      <Divider />
      <DotStatRow bold label="المتوقع" value={money.format(expected)} />
      {counted !== null && (
        <>
          <DotStatRow bold label="الفعلي" value={money.format(counted)} />
          <DotStatRow bold value={money.format(difference)} {...verdict(difference)} />
        </>
      )}
      <Divider />
      <DotStatRow label="إجمالي المبيعات" value={money.format(sales)} tone="success" />
      <DotStatRow label="إجمالي المرتجعات" value={money.format(refunds)} tone="danger" />
      {paidOtherwise && <DotStatRow label="إجمالي المصروفات" value={money.format(expenses)} tone="warning" />}
    </>
  )
}
