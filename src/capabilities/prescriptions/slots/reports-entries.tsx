/*
 * Adds two cards to the reports, the register of controlled medicines and the expiring stock, both
 * for the range chosen there. The register's card loads the whole period, sums it up and lists its
 * first rows, while the export takes all the loaded rows.
 */
import { useHasPermission } from '#src/access/use-access.ts'
import { formatDate } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import { ExpiringStockCard } from '#src/domain/stock/expiring-stock-card.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { registerExport } from '../controlled-register.tsx'
import { useControlledDrugRegister } from '../use-prescriptions.ts'

export default function PrescriptionsReports(props: SlotProps<'reports.entries'>) {
  // Tested outside the card, so the register is not even requested for a user without the
  // permission. The expiring stock is shown either way.
  const seesRegister = useHasPermission('reports')
  return (
    <>
      {seesRegister && <ControlledDrugsReportCard {...props} />}
      <ExpiringStockCard range={props.ctx.range} />
    </>
  )
}

/**
 * Rows beyond these are only counted: of 11, eight are listed and the last line speaks of 3 more.
 * Nothing is sorted here, so which rows come first depends on the order the register gives them
 * in. The totals above the list cover all 11.
 */
const shownHere = 8

/** The newest entries of the register in the period. */
function ControlledDrugsReportCard({ ctx: { range } }: SlotProps<'reports.entries'>) {
  // Renamed to the argument names of the register's hook, which also puts them in its query key,
  // so another range has its own cache entry.
  const { from: p_from, to: p_to } = rangeToRpc(range)
  const query = useControlledDrugRegister({ p_from, p_to })
  // Undefined until the register has loaded, which keeps the export button disabled.
  const { data } = query
  return (
    <QueryCard
      title={`سجل الأدوية المراقبة — ${range.label}`}
      action={<ExportButton disabled={!data} payload={() => data && registerExport(data, range.label)} />}
      query={query}
      failure="تعذّر تحميل سجل الأدوية المراقبة"
      empty={(rows) => rows.length === 0 && 'لا صرف لأدوية مراقبة ضمن الفترة'}
      className="break-inside-avoid"
    >
      {(rows) => (
        <>
          <p className="text-secondary text-sm">
            {`${rows.length} عملية صرف · ${formatQty(rows.reduce((sum, row) => sum + row.quantity, 0))} وحدة`}
          </p>
          <ul className="divide-y divide-border">
            {rows.slice(0, shownHere).map((row) => (
              <li key={row.line_id} className="flex items-baseline gap-3 py-1 text-sm">
                <span className="num text-secondary text-xs">{formatDate(row.sold_at)}</span>
                <span className="flex min-w-0 flex-1">
                  <Name className="font-semibold">{row.product_name}</Name>
                </span>
                <b className="num">{`× ${formatQty(row.quantity)}`}</b>
                <span className="flex w-48 shrink-0 text-secondary text-xs max-md:hidden">
                  <Name joined>{[row.patient_name, row.rx_number].filter(Boolean).join(' · ') || '—'}</Name>
                </span>
              </li>
            ))}
          </ul>
          {rows.length > shownHere && (
            <p className="text-hint text-xs">
              {`و${rows.length - shownHere} عملية أخرى — الكامل في شاشة الوصفات ⇒ سجل الأدوية المراقبة`}
            </p>
          )}
        </>
      )}
    </QueryCard>
  )
}
