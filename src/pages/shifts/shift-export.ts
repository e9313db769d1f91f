/*
 * Turns a list of shifts into a table for export: a row of formatted text for each shift and a
 * footer with the totals. Cells are matched to headings by position, so a column that is added or
 * moved must change in `columns`, `rows` and `footerTotals` alike.
 */
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { expectedCash, type Shift, shiftDuration, shiftTotals } from '#src/domain/shifts/shift.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { shiftStatuses } from './shift-statuses.ts'

/** The shown shifts as they are saved and printed. */
export function shiftExport(shifts: readonly Shift[], range: DateRange, money: MoneyFormatter): ExportTable {
  // The totals cover exactly the shifts passed in, so the caller filters them first.
  const totals = shiftTotals(shifts)
  // A difference of 0 is still printed as money, because the test is for null. Without a
  // difference, a closed shift reads as not counted and any other gets a dash.
  return {
    title: 'الورديات',
    fileBaseName: 'shifts',
    subtitle: dateRangeLabel(range),
    columns: [
      'تاريخ الفتح',
      'المستخدم',
      'الحالة',
      'الافتتاحي',
      'المبيعات',
      'المرتجعات',
      'المصروفات',
      'الإغلاق',
      'المدة',
      'المتوقع',
      'الفرق',
    ],
    rows: shifts.map((shift) => [
      formatDateTime(shift.opened_at),
      shift.user_name ?? '-',
      shiftStatuses.label(shift.status),
      money.format(shift.opening_balance),
      money.format(shift.total_sales),
      money.format(shift.total_refunds),
      money.format(shift.total_expenses),
      shift.closed_at ? formatDateTime(shift.closed_at) : 'لم تغلق',
      shiftDuration(shift.opened_at, shift.closed_at),
      money.format(expectedCash(shift)),
      shift.difference !== null ? money.format(shift.difference) : shift.status === 'closed' ? 'دون عدّ' : '—',
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      `${shifts.length} وردية`,
      money.format(totals.opening),
      money.format(totals.sales),
      money.format(totals.refunds),
      money.format(totals.expenses),
      '',
      '',
      money.format(totals.expected),
      '',
    ],
  }
}
