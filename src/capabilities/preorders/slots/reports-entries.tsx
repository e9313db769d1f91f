/*
 * Reports the preorders due in the chosen period, one row per day, with a summary line and an
 * export. One query feeds both the table and the export. Both take their sums from totalsOf and
 * each day's remainder from leftOf, so the screen and the exported table agree.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { DataTable } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { FigurePair } from '#src/ui/summary.tsx'
import { type PreorderDueDay, usePreordersDue } from '../preorders.ts'

/**
 * What is still to be paid, never below zero: a total of 100 with a deposit of 120 leaves 0, not
 * -20.
 */
const leftOf = ({ total, deposit }: Pick<PreorderDueDay, 'total' | 'deposit'>) => Math.max(0, total - deposit)

/** The open preorders by the day on which they are fetched. */
export default function PreordersDueReport({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const money = useMoney()
  const { from: p_from, to: p_to } = rangeToRpc(range)
  // The export payload is a function, so its table is built from this data only when asked for.
  // With no rows or no data yet, the button is disabled.
  const query = usePreordersDue({ p_from, p_to })
  return (
    <QueryCard
      title={`الطلبات المسبقة المستحقة — ${range.label}`}
      action={
        <ExportButton
          disabled={!query.data?.length}
          payload={() => query.data && reportTable(query.data, range.label, money)}
        />
      }
      query={query}
    >
      {(days) => {
        // Summed over all days of the answer. The summary line below is left out when there are
        // none, and the table shows its empty title instead.
        const { orders, total, deposit } = totalsOf(days)
        return (
          <>
            <DataTable
              dense
              rows={days}
              rowKey={(day) => day.due_day}
              emptyTitle="لا طلبات مسبقة مفتوحة تستحق في هذه الفترة"
              columns={[
                { key: 'day', header: 'يوم الاستلام', ltr: true, cell: (day) => formatDate(day.due_day) },
                { key: 'orders', header: 'طلبات', align: 'figure', cell: (day) => day.orders },
                { key: 'total', header: 'الإجمالي', align: 'figure', cell: (day) => money.number(day.total) },
                {
                  key: 'deposit',
                  header: 'العربون',
                  align: 'figure',
                  hideOnMobile: true,
                  cell: (day) => money.number(day.deposit),
                },
                {
                  key: 'left',
                  header: 'المتبقي',
                  align: 'figure',
                  // Worked out per day from that day's sums, so a surplus deposit on one day
                  // doesn't lower another day's remainder.
                  cell: (day) => money.number(leftOf(day)),
                },
                {
                  key: 'states',
                  header: 'جاهز / قيد الإنتاج',
                  hideOnMobile: true,
                  cell: (day) => <FigurePair>{`${day.ready} / ${day.in_production}`}</FigurePair>,
                },
              ]}
            />
            {days.length > 0 && (
              <p className="text-secondary text-sm">
                {`${orders} طلب · الإجمالي ${money.format(total)} · عربون مقبوض ${money.format(deposit)}`}
              </p>
            )}
          </>
        )
      }}
    </QueryCard>
  )
}

function totalsOf(days: readonly PreorderDueDay[]) {
  // Starts from 0, so an empty period gives zeros. The key is limited to the numeric fields of a
  // day.
  const sum = (key: 'orders' | 'total' | 'deposit' | 'ready' | 'in_production') =>
    days.reduce((all, day) => all + day[key], 0)
  return { orders: sum('orders'), total: sum('total'), deposit: sum('deposit') }
}

/**
 * Builds the exported table with money as plain numbers and no currency wording from format.
 * Headings, row cells and footer cells are matched by position, seven of each, so a new column has
 * to be added in all three places.
 */
function reportTable(days: readonly PreorderDueDay[], subtitle: string, money: MoneyFormatter): ExportTable {
  // The footer's remainder isn't total minus deposit but the sum of the daily remainders. With
  // days of 100 total and 120 deposit, and 50 total and 10 deposit, it is 0 + 40 = 40, while 150 -
  // 130 would give 20 and not match the column above.
  const { orders, total, deposit } = totalsOf(days)
  return {
    title: 'الطلبات المسبقة المستحقة',
    subtitle,
    fileBaseName: 'preorders_due',
    columns: ['يوم الاستلام', 'طلبات', 'الإجمالي', 'العربون', 'المتبقي', 'جاهز', 'قيد الإنتاج'],
    rows: days.map((day) => [
      formatDate(day.due_day),
      String(day.orders),
      money.number(day.total),
      money.number(day.deposit),
      money.number(leftOf(day)),
      String(day.ready),
      String(day.in_production),
    ]),
    footerTotals: [
      'الإجمالي',
      String(orders),
      money.number(total),
      money.number(deposit),
      money.number(days.reduce((sum, day) => sum + leftOf(day), 0)),
      '',
      '',
    ],
  }
}
