/*
 * Lists the controlled drugs sold within a date range, as a table or as cards, and exports them.
 * The range filter drives the query, whose full answer is kept: the list shows one page cut from
 * it, while the export takes all of it. The columns and the export are defined separately, so a
 * change to the fields of one doesn't reach the other.
 */
import { allDatesRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { FilterBar } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import type { ControlledDispenseRow } from './prescriptions.ts'
import { useControlledDrugRegister } from './use-prescriptions.ts'

/** What of controlled drugs has left the shop, to whom and on whose word. */
export function ControlledDrugRegisterView() {
  // Opens on all dates, so nothing is hidden until a range is picked.
  const list = useListState({ range: allDatesRange })
  const { range } = list.filters
  const query = useControlledDrugRegister(dateRangeParams(range))
  // Undefined until the query has answered, which disables the export and leaves the pager's total
  // null. An empty answer is still an array, so an empty register can be exported.
  const rows = query.data
  // Pages count from 0: with 20 rows a page, page 1 shows the rows at index 20 to 39. The cut is
  // made here and not by the query.
  const { page, pageSize } = list
  return (
    <>
      <FilterBar>
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
        <span className="ms-auto">
          <ExportButton
            disabled={!rows}
            payload={() => rows && registerExport(rows, dateRangeLabel(range), { withDosage: true })}
          />
        </span>
      </FilterBar>
      <ListBody
        query={query}
        rows={rows?.slice(page * pageSize, (page + 1) * pageSize)}
        rowKey={({ line_id }) => line_id}
        columns={columnsOf()}
        card={(row) => (
          <RowCard
            title={<Name joined>{row.product_name}</Name>}
            notes={
              <>
                <span className="num">{formatDateTime(row.sold_at)}</span>
                {row.patient_name && <Name>{row.patient_name}</Name>}
                {row.rx_number && <span className="num">{row.rx_number}</span>}
                {row.dosage && <Name joined>{row.dosage}</Name>}
              </>
            }
            end={<Quantity {...row} />}
          />
        )}
        pager={{ ...list, total: rows?.length ?? null }}
        empty={{
          icon: 'medication',
          title: 'لا صرف لأدوية مراقبة ضمن الفترة',
          hint: 'يظهر هنا كل بند بيع لصنف موسوم «مراقَب» في نموذج المنتج',
        }}
      />
    </>
  )
}

/** In red where it came back. */
const Quantity = ({ quantity }: Pick<ControlledDispenseRow, 'quantity'>) => (
  <b className={classNames('num', quantity < 0 && 'text-danger')}>{formatQty(quantity)}</b>
)

/**
 * A function, so the wording is asked for when the columns are built and not once when the module
 * loads.
 */
const rxHeading = () => withEnglish('الوصفة', 'Prescription')
/**
 * An empty string gets the dash as well as null does.
 */
const nameOr = (text: string | null) => (text ? <Name>{text}</Name> : '—')

/**
 * Built anew on each render, together with the heading above. The columns marked hideOnMobile hold
 * details that a narrow table can do without.
 */
const columnsOf = (): DataTableColumn<ControlledDispenseRow>[] => [
  { key: 'time', header: 'التاريخ', ltr: true, cell: (row) => formatDateTime(row.sold_at) },
  {
    key: 'invoice',
    header: 'الفاتورة',
    ltr: true,
    hideOnMobile: true,
    // Only a missing number gets the dash; an empty string would stay empty.
    cell: (row) => row.invoice_number ?? '—',
  },
  {
    key: 'product',
    header: 'الدواء',
    // The dosage has no column of its own on screen: it stands under the product name when there
    // is one.
    cell: (row) => (
      <span className="flex min-w-0 flex-col items-start">
        <Name joined className="font-semibold">
          {row.product_name}
        </Name>
        {row.dosage && (
          <Name joined className="text-secondary text-xs">
            {row.dosage}
          </Name>
        )}
      </span>
    ),
  },
  {
    key: 'quantity',
    header: 'الكمية',
    align: 'figure',
    // The same component serves the cards, so a returned quantity such as -2 is red in both
    // layouts.
    cell: (row) => <Quantity {...row} />,
  },
  { key: 'patient', header: 'المريض', cell: (row) => nameOr(row.patient_name) },
  { key: 'doctor', header: 'الطبيب', hideOnMobile: true, cell: (row) => nameOr(row.doctor_name) },
  { key: 'rx', header: rxHeading(), ltr: true, hideOnMobile: true, cell: (row) => row.rx_number ?? '—' },
  { key: 'cashier', header: 'الصارف', hideOnMobile: true, cell: (row) => nameOr(row.cashier) },
]

/**
 * Turns the given rows into an export table without paging or filtering them: the caller decides
 * what goes in, and the period is only text for the title. Dosage is left out unless asked for, as
 * the view above does.
 */
export function registerExport(
  rows: readonly ControlledDispenseRow[],
  period: string,
  { withDosage = false } = {},
): ExportTable {
  // Gives a list of one cell or none, to be spread into place. Heading and row cells both go
  // through it, so they appear or vanish together: nine columns with the dosage, eight without.
  const dosage = <T,>(cell: T) => (withDosage ? [cell] : [])
  // Missing values are exported as empty cells, not as the dash shown on screen.
  return {
    title: `سجل الأدوية المراقبة — ${period}`,
    fileBaseName: 'controlled_drug_register',
    columns: [
      'التاريخ',
      'الفاتورة',
      'الدواء',
      'الكمية',
      ...dosage('الجرعة'),
      'المريض',
      'الطبيب',
      'الوصفة',
      'الصارف',
    ],
    rows: rows.map((row) => [
      formatDateTime(row.sold_at),
      row.invoice_number ?? '',
      row.product_name,
      formatQty(row.quantity),
      ...dosage(row.dosage ?? ''),
      row.patient_name ?? '',
      row.doctor_name ?? '',
      row.rx_number ?? '',
      row.cashier ?? '',
    ]),
  }
}
