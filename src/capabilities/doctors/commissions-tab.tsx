/*
 * Reports what each doctor has earned over a chosen period, for users who hold the reports
 * permission. The date range drives the query, and the rows it returns feed the table, the totals
 * under it and the export alike. The totals are added up here from those rows, through sumOf, so
 * the screen and the exported sheet rest on the same sums. Until the rows arrive, the export
 * button is disabled and the totals cell stays empty.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { Card, FilterBar } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { commissionRates, type DoctorCommissionRow } from './doctors.ts'
import { commissionBaseLabel } from './settings.ts'
import { useDoctorCommissions } from './use-doctors.ts'

/**
 * The report is a component of its own so that its query hook does not run for a user without the
 * permission, who gets the locked notice instead.
 */
export function DoctorCommissionsTab() {
  return useHasPermission('reports') ? (
    <Commissions />
  ) : (
    <Card>
      <EmptyState icon="lock" title="تقرير العمولات يحتاج صلاحية التقارير" />
    </Card>
  )
}

/** What the percentage is taken of; the same word means something else on a tax return. */
export const baseAmountHeading = () => withEnglish('الوعاء', 'Base amount')

/**
 * No rows give 0; commissions of 30 and 12.5 give 42.5.
 */
export const sumOf = (
  rows: readonly DoctorCommissionRow[],
  key: 'invoices' | 'base_amount' | 'commission',
): number => rows.reduce((sum, row) => sum + row[key], 0)

function Commissions() {
  const money = useMoney()
  // Starts with all dates; another choice changes the parameters of the query and the period named
  // in the exported title.
  const [range, setRange] = useState(allDatesRange)
  const query = useDoctorCommissions(dateRangeParams(range))
  const rows = query.data
  return (
    <>
      <FilterBar>
        <DateRangePicker dense value={range} onChange={setRange} />
        <span className="ms-auto">
          <ExportButton
            disabled={!rows}
            payload={() => rows && commissionsExport(rows, dateRangeLabel(range), money)}
          />
        </span>
      </FilterBar>
      <ListBody
        query={query}
        rows={rows}
        rowKey={({ doctor_id }) => doctor_id}
        footer={
          <tr>
            <td colSpan={20} className="td sticky bottom-0 bg-accent-light">
              {rows && <Totals rows={rows} />}
            </td>
          </tr>
        }
        empty={{ icon: 'medical_services', title: 'لا أطباء ولا فواتير ضمن الفترة' }}
        columns={[
          {
            key: 'doctor',
            header: 'الطبيب',
            cell: ({ doctor_name, specialty }) => (
              <span className="flex min-w-0 flex-col">
                <span className="flex min-w-0">
                  <Name className="font-semibold">{doctor_name}</Name>
                </span>
                {specialty && (
                  <span className="flex min-w-0 text-secondary text-xs">
                    <Name>{specialty}</Name>
                  </span>
                )}
              </span>
            ),
          },
          { key: 'percent', header: 'النسبة', align: 'figure', cell: commissionRates },
          {
            key: 'base',
            header: 'الأساس',
            hideOnMobile: true,
            // The scope is looked at first: a row with scope services shows the service items even
            // if its base is gross. The base decides between total and net for the other scope
            // alone.
            cell: (row) =>
              row.commission_scope === 'services'
                ? 'بنود الخدمة'
                : row.commission_base === 'gross'
                  ? withEnglish('الإجمالي', 'Total')
                  : withEnglish('الصافي', 'Net'),
          },
          { key: 'invoices', header: 'الفواتير', align: 'figure', cell: (row) => row.invoices },
          {
            key: 'amount',
            header: baseAmountHeading(),
            align: 'figure',
            hideOnMobile: true,
            cell: (row) => money.format(row.base_amount),
          },
          {
            key: 'commission',
            header: 'العمولة',
            align: 'figure',
            cell: (row) => <b>{money.format(row.commission)}</b>,
          },
        ]}
      />
    </>
  )
}

function Totals({ rows }: { rows: readonly DoctorCommissionRow[] }) {
  const money = useMoney()
  return (
    <div className="flex flex-wrap items-baseline justify-between gap-x-6">
      <span className="text-secondary">
        {`${sumOf(rows, 'invoices')} فاتورة · الوعاء ${money.format(sumOf(rows, 'base_amount'))}`}
      </span>
      <span>
        إجمالي العمولات: <b className="num">{money.format(sumOf(rows, 'commission'))}</b>
      </span>
    </div>
  )
}

/**
 * Columns, rows and footer must keep the same seven cells in the same order. The footer has the
 * label, three blanks for columns that can't be added up, then invoices, base amount and
 * commission. Amounts go through money.number here, not money.format as on screen, and the base is
 * spelled out with the longer label from the settings.
 */
const commissionsExport = (
  rows: readonly DoctorCommissionRow[],
  period: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: `عمولات الأطباء — ${period}`,
  fileBaseName: 'doctor_commissions',
  columns: ['الطبيب', 'التخصص', 'النسبة', 'الأساس', 'الفواتير', 'الوعاء', 'العمولة'],
  rows: rows.map((row) => [
    row.doctor_name,
    row.specialty ?? '',
    commissionRates(row),
    row.commission_scope === 'services' ? 'بنود الخدمة' : commissionBaseLabel(row.commission_base),
    String(row.invoices),
    money.number(row.base_amount),
    money.number(row.commission),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    '',
    '',
    String(sumOf(rows, 'invoices')),
    money.number(sumOf(rows, 'base_amount')),
    money.number(sumOf(rows, 'commission')),
  ],
})
