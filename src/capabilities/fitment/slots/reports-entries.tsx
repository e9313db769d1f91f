/*
 * Reports sales by vehicle for the chosen range: a card with a bar for each vehicle, and a table
 * to export. One query feeds both, but they show different amounts of it: the card takes the first
 * ten rows in the order they arrive, the export takes all of them.
 */
import { useQuery } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { ProgressBar } from '#src/ui/charts.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { type FitmentTopRow, fitmentService } from '../fitment-service.ts'

/** For which vehicles most parts were sold. */
export default function FitmentTopReport({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const api = useApi()
  const money = useMoney()
  // The period goes into the query key as well as into the call, so each range has its own cached
  // result and a new range loads by itself.
  const period = rangeToRpc(range)
  const query = useQuery({
    queryKey: queryKeys.rpc('report_fitment_top', period),
    queryFn: () => fitmentService.topByVehicle(api, period),
  })
  const { data: rows } = query
  // The longest bar, taken from all rows and not just the ten shown. Totals of 400 and 100 give
  // bars of 1 and 0.25. The leading 0 covers missing or empty rows, for which Math.max would give
  // -Infinity, and the bar below checks for 0 before it divides.
  const highest = Math.max(0, ...(rows ?? []).map((row) => row.total))
  // The export button is off until rows are there. In the list, make and model are joined by a
  // line break to form the key, so "A B" with "C" differs from "A" with "B C".
  return (
    <QueryCard
      title={`الأكثر طلباً حسب المركبة — ${range.label}`}
      action={<ExportButton disabled={!rows} payload={() => rows && reportTable(rows, range.label, money)} />}
      query={query}
      failure="تعذّر تحميل التقرير"
      empty={(found) =>
        found.length === 0 &&
        'لا فواتير موسومة بمركبة في هذه الفترة — اختر المركبة من لوحة «المركبة» في الكاشير'
      }
      className="break-inside-avoid"
    >
      {(found) => (
        <ul className="flex flex-col gap-2.5">
          {found.slice(0, 10).map((row) => (
            <li key={`${row.make}\n${row.model}`}>
              <div className="flex flex-wrap items-baseline gap-x-3 pb-1 text-sm">
                <span className="flex min-w-0 flex-1 font-semibold">
                  <Name>{[row.make, row.model].filter(Boolean).join(' ')}</Name>
                </span>
                <span className="text-secondary text-xs">
                  {`${row.invoices} فاتورة · ${formatQty(row.qty)} قطعة`}
                </span>
                <b className="num">{money.format(row.total)}</b>
              </div>
              <ProgressBar value={highest > 0 ? row.total / highest : 0} />
            </li>
          ))}
        </ul>
      )}
    </QueryCard>
  )
}

/**
 * Cells are formatted texts, in the order of `columns`. An empty make or model becomes a dash,
 * while the card just leaves it out.
 */
const reportTable = (rows: readonly FitmentTopRow[], period: string, money: MoneyFormatter): ExportTable => ({
  title: 'الأكثر طلباً حسب المركبة',
  fileBaseName: 'fitment_top',
  subtitle: period,
  columns: ['الماركة', 'الموديل', 'الفواتير', 'القطع', 'الإجمالي'],
  rows: rows.map(({ make, model, invoices, qty, total }) => [
    make || '—',
    model || '—',
    String(invoices),
    formatQty(qty),
    money.format(total),
  ]),
})
