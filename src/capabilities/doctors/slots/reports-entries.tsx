/*
 * Shows what each doctor has earned in the period of the reports page, and exports the same answer
 * as a table. The period goes through `rangeToRpc` into the query, whose rows feed both the card
 * and the export. On screen, doctors with neither invoices nor commission are dropped; the export
 * keeps them.
 */
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { CompactTable } from '#src/ui/summary.tsx'
import { baseAmountHeading, sumOf } from '../commissions-tab.tsx'
import { commissionRates, type DoctorCommissionRow } from '../doctors.ts'
import { useDoctorCommissions } from '../use-doctors.ts'

export default function DoctorCommissionsReport(props: SlotProps<'reports.entries'>) {
  // The check stands in a component of its own, so that without the permission `Commissions` is
  // not mounted and its query does not run.
  return useHasPermission('reports') && <Commissions {...props} />
}

/**
 * Compares with zero instead of asking for more than zero: a row with 0 invoices and a commission
 * of -5 still shows. The rows it drops have a commission of 0, so the total in the foot, which
 * adds up all rows, agrees with the rows on screen.
 */
const hasEarned = ({ invoices, commission }: DoctorCommissionRow) => invoices !== 0 || commission !== 0

function Commissions({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const money = useMoney()
  const { from, to } = rangeToRpc(range)
  const query = useDoctorCommissions({ p_from: from, p_to: to })
  // Taken out of the query because the export button sits outside the part that `QueryCard`
  // renders with the rows. Until there is data the button is disabled, and its payload is
  // undefined.
  const { data } = query
  return (
    <QueryCard
      title={`عمولات الأطباء — ${range.label}`}
      action={<ExportButton disabled={!data} payload={() => data && reportTable(data, range.label, money)} />}
      query={query}
      empty={(rows) => !rows.some(hasEarned) && 'لا فواتير بطبيب ضمن الفترة'}
      className="break-inside-avoid"
    >
      {(rows) => (
        <CompactTable
          head={['الطبيب', 'النسبة', 'الفواتير', baseAmountHeading(), 'العمولة']}
          rows={rows.filter(hasEarned).map((row) => [
            <Name key="name">{row.doctor_name}</Name>,
            <span key="percent" className="num">
              {commissionRates(row)}
            </span>,
            <span key="invoices" className="num">
              {row.invoices}
            </span>,
            <span key="base" className="num">
              {money.format(row.base_amount)}
            </span>,
            <b key="commission" className="num">
              {money.format(row.commission)}
            </b>,
          ])}
          foot={[
            'إجمالي العمولات',
            '',
            '',
            '',
            <span key="commission" className="num">
              {money.format(sumOf(rows, 'commission'))}
            </span>,
          ]}
        />
      )}
    </QueryCard>
  )
}

/** All doctors, also those who have sold nothing. */
const reportTable = (
  rows: readonly DoctorCommissionRow[],
  period: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: `عمولات الأطباء — ${period}`,
  fileBaseName: 'doctor_commissions',
  columns: ['الطبيب', 'النسبة', 'الفواتير', 'الوعاء', 'العمولة'],
  rows: rows.map((row) => [
    row.doctor_name,
    commissionRates(row),
    String(row.invoices),
    money.number(row.base_amount),
    money.number(row.commission),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    String(sumOf(rows, 'invoices')),
    '',
    money.number(sumOf(rows, 'commission')),
  ],
})
