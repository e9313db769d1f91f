/*
 * Shows an account's cash book, one row per day with the opening balance, receipts, payments and
 * closing balance. The date range is turned into two fixed dates for the query, and the returned
 * days feed the table, its footer and the export alike. Receipts and payments are summed over the
 * period, whereas the balances are not, since each day's balance already contains the earlier
 * ones. The toolbar comes from the parent and gets the export button at its end.
 */
import { useMoney } from '#src/core/app-store.ts'
import { dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { round4 } from '#src/core/rounding.ts'
import { type CashBookDay, useDailyCashBook } from '#src/domain/accounting/cash-bank.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import type { AccountViewProps } from './cash-statement-view.tsx'

/** What came in and went out, day by day. */
export function CashBookView({ account, range, bar }: AccountViewProps) {
  const money = useMoney()
  // Either end of the range may be open, but the query is given both dates: a missing start
  // becomes 2000-01-01 and a missing end becomes today.
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const query = useDailyCashBook(account.code, from ?? '2000-01-01', to ?? todayIso())
  const days = query.data ?? []
  // Rounds once, after adding, because floating-point sums leave residue: 0.1 + 0.2 gives
  // 0.30000000000000004. With no days the sum is 0.
  const sum = (key: 'receipts' | 'payments') => round4(days.reduce((total, day) => total + day[key], 0))
  // The period's closing balance is that of the last row, which relies on the days arriving oldest
  // first. It is undefined for an empty period, where the footer shows 0.
  const closing = days.at(-1)?.closing
  const figure = (
    key: keyof CashBookDay,
    header: string,
    className: string,
  ): DataTableColumn<CashBookDay> => ({
    key,
    header,
    align: 'figure',
    // The key may be any field of the day, the date included, so Number brings the value to the
    // type the formatter needs. It is meant for the amount fields; a date string would come out as
    // NaN.
    cell: (day) => <span className={`num ${className}`}>{money.format(Number(day[key]))}</span>,
  })
  return (
    <>
      {bar(
        <ExportButton
          disabled={days.length === 0}
          payload={() => ({
            title: `يومية الصندوق — ${account.name}`,
            fileBaseName: `cash_book_${account.code}`,
            subtitle: `الفترة: ${dateRangeLabel(range)}`,
            columns: ['اليوم', 'افتتاحي', 'متحصلات', 'مدفوعات', 'ختامي'],
            rows: days.map((day) => [
              formatDate(day.day),
              ...[day.opening, day.receipts, day.payments, day.closing].map((amount) => money.format(amount)),
            ]),
            footerTotals: [
              'الإجمالي',
              '',
              money.format(sum('receipts')),
              money.format(sum('payments')),
              closing === undefined ? '' : money.format(closing),
            ],
          })}
        />,
      )}
      <ListBody
        dense
        query={query}
        rows={query.data}
        rowKey={({ day }) => day}
        columns={[
          { key: 'day', header: 'اليوم', ltr: true, cell: ({ day }) => formatDate(day) },
          figure('opening', 'الرصيد الافتتاحي', ''),
          figure('receipts', 'المتحصلات', 'text-primary'),
          figure('payments', 'المدفوعات', 'text-danger'),
          figure('closing', 'الرصيد الختامي', 'font-bold'),
        ]}
        footer={
          <tr>
            <TotalCell span={2}>الإجمالي</TotalCell>
            <TotalCell figure>{money.format(sum('receipts'))}</TotalCell>
            <TotalCell figure>{money.format(sum('payments'))}</TotalCell>
            <TotalCell figure>{money.format(closing ?? 0)}</TotalCell>
          </tr>
        }
        empty={{ icon: 'wallet', title: 'لا توجد أيام حركة في هذه الفترة' }}
      />
    </>
  )
}
