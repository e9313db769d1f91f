import { z } from 'zod'
import type { CurrentShift } from '#src/core/app-store.ts'
import type { Currency } from '#src/core/money.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'

const unknownAmount = z.number().nullable().default(null)

/** One cashier's time at a drawer. */
export const shift = z.object({
  id: z.string(),
  user_id: optionalText,
  user_name: optionalText,
  opening_balance: numberOrZero,
  /** Counted at the end; null when nobody counted. */
  closing_balance: unknownAmount,
  total_sales: numberOrZero,
  total_refunds: numberOrZero,
  total_expenses: numberOrZero,
  expected_balance: unknownAmount,
  actual_balance: unknownAmount,
  /** Counted less expected. */
  difference: unknownAmount,
  /** What the expected sum is made of, while the shift is open. */
  cash_sales: numberOrZero,
  cash_refunds: numberOrZero,
  cash_customer_payments: numberOrZero,
  cash_supplier_payments: numberOrZero,
  /** `open` or `closed`. */
  status: z.string().default('open'),
  opened_at: z.string(),
  closed_at: optionalText,
  notes: optionalText,
})
export type Shift = z.output<typeof shift>

/** Of a drawer that the server knows nothing of. */
export const noCash = { cash_sales: 0, cash_refunds: 0, cash_customer_payments: 0, cash_supplier_payments: 0 }

export const shiftLiveStats = z.object({
  total_sales: numberOrZero,
  total_refunds: numberOrZero,
  total_expenses: numberOrZero,
  cash_sales: numberOrZero,
  cash_refunds: numberOrZero,
  cash_customer_payments: numberOrZero,
  cash_supplier_payments: numberOrZero,
  expected_cash: numberOrZero,
})
export type ShiftLiveStats = z.output<typeof shiftLiveStats>

/** The figures of a drawer, and whether the server has just counted them: without it some of the money may be missing. */
export type ShiftFigures = ShiftLiveStats & { isComplete: boolean }

export const isShiftOpen = (shift: Pick<Shift, 'status'>): boolean => shift.status === 'open'

/** What should be in the drawer. Without the server's word, all that was sold counts as cash. */
export const expectedCash = (shift: Shift): number =>
  shift.expected_balance ??
  shift.opening_balance + shift.total_sales - shift.total_refunds - shift.total_expenses

/** Expenses that were paid out of the drawer: others, by card or transfer, have left its cash alone. */
export const cashExpenses = (shift: Pick<Shift, 'opening_balance'>, figures: ShiftLiveStats): number =>
  round4(
    shift.opening_balance +
      figures.cash_sales -
      figures.cash_refunds +
      figures.cash_customer_payments -
      figures.cash_supplier_payments -
      figures.expected_cash,
  )

/** Counted less expected, without the dust that subtraction leaves: 99.3 − 100.3 is −1 and no shortage. */
export const cashDifference = (counted: number, expected: number): number =>
  Math.round((counted - expected) * 10_000) / 10_000

export type ShiftDifference = 'surplus' | 'shortage' | 'balanced'

/** Small change of the currency either way counts as right. */
export function shiftDifferenceClass(difference: number, { smallChange }: Currency): ShiftDifference {
  if (difference > smallChange) return 'surplus'
  return difference < -smallChange ? 'shortage' : 'balanced'
}

export function shiftDuration(openedAt: string, closedAt?: string | null, now: Date = new Date()): string {
  const end = closedAt ? new Date(closedAt) : now
  const minutes = Math.max(0, Math.floor((end.getTime() - new Date(openedAt).getTime()) / 60_000))
  return minutes >= 60 ? `${Math.floor(minutes / 60)} ساعة و ${minutes % 60} دقيقة` : `${minutes} دقيقة`
}

export type ShiftTotals = {
  openCount: number
  sales: number
  refunds: number
  expenses: number
  opening: number
  expected: number
}

export function shiftTotals(shifts: readonly Shift[]): ShiftTotals {
  const totals: ShiftTotals = { openCount: 0, sales: 0, refunds: 0, expenses: 0, opening: 0, expected: 0 }
  for (const each of shifts) {
    if (isShiftOpen(each)) totals.openCount += 1
    totals.sales += each.total_sales
    totals.refunds += each.total_refunds
    totals.expenses += each.total_expenses
    totals.opening += each.opening_balance
    totals.expected += expectedCash(each)
  }
  return totals
}

export const toCurrentShift = (row: Pick<Shift, 'id' | 'opened_at' | 'opening_balance'>): CurrentShift => ({
  id: row.id,
  openedAt: row.opened_at,
  openingCash: row.opening_balance,
})
