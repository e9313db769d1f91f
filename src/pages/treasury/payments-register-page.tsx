/*
 * Shows the treasury's movements one page at a time, with filters, totals above the list and an
 * export. One filter made of dates, kind, method and search text goes to the page query, the
 * totals query and the export, so that all three speak of the same movements. The totals are asked
 * for separately because the rows on screen are just one page of the result. The export does not
 * use what is on screen but reads everything again when it is pressed.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangePreset } from '#src/core/date-presets.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { chequeStatusLabel, shownChequeStatus } from '#src/domain/accounting/cheque-status.ts'
import { SourceEntriesButton } from '#src/domain/accounting/source-entries.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Figures, FilterBar, KpiCard, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import {
  type PaymentsRegisterRow,
  paymentsRegisterKindLabel,
  paymentsRegisterKinds,
  paymentsRegisterMethodLabel,
  paymentsRegisterService,
  type RegisterTotals,
  registerRowDate,
} from './payments-register.ts'

/**
 * Shared by the page header and the exported table.
 */
const title = 'سجل المدفوعات والمقبوضات'

/** All money that came in or went out through the treasury, whichever document it was. */
export default function PaymentsRegisterPage() {
  const api = useApi()
  const money = useMoney()
  const { w } = useViewport()
  // Opens on the month preset with 50 rows a page. "No restriction" is written in two ways: 'all'
  // is a real option of the kind, while an empty method shows the placeholder of its field.
  const list = useListState<{ date: DateRange; kind: string; method: string }>(
    { date: dateRangePreset('month'), kind: 'all', method: '' },
    { pageSize: 50 },
  )
  const { date, kind, method } = list.filters
  // A new object on each render, which does no harm in a query key: keys are compared by content,
  // not by identity.
  const filter = { date, kind, method, search: list.search }
  // The key is built from `list.params` while the call reads `filter` and `list`, so whatever the
  // call depends on has to be in those params, or a change would not fetch anew. The previous rows
  // stay on screen until the next page or filter has its answer, which keeps the table from
  // emptying in between.
  const query = useQuery({
    queryKey: queryKeys.list('payments_register', list.params),
    queryFn: () => paymentsRegisterService.page(api, filter, list),
    placeholderData: keepPreviousData,
  })
  // Has no placeholder, unlike the rows: after a filter change the figures disappear until their
  // own answer is there, so old totals never stand above a new filter.
  const totals = useQuery({
    queryKey: queryKeys.rpc('payments_register_totals', filter),
    queryFn: () => paymentsRegisterService.totals(api, filter),
  })
  // The key carries no filter, so the choice of methods stays the same whatever else is selected.
  // For one minute a loaded list counts as fresh and is not fetched again.
  const methods = useQuery({
    queryKey: ['rpc', 'payments_register_methods'],
    queryFn: () => paymentsRegisterService.methods(api),
    staleTime: 60_000,
  })

  // Rows and totals are read side by side, and if either fails the whole export fails, so no table
  // is made with one of them lacking.
  async function everything(): Promise<ExportTable> {
    const [rows, sums] = await Promise.all([
      allPages(async (page, pageSize) => {
        // Page number and size come from `allPages`, not from the list on screen. The combined id
        // made below stays internal, as the exported cells do not include it.
        const read = await paymentsRegisterService.page(api, filter, { page, pageSize })
        // Two kinds may share an identifier.
        return read.rows.map((row) => ({ ...row, id: `${row.kind} ${row.id}` }))
      }),
      paymentsRegisterService.totals(api, filter),
    ])
    return registerExport(rows, sums, date, money)
  }

  // The export button goes by the rows of the page on screen, and is disabled while there are
  // none.
  return (
    <Page>
      <PageHeader
        title={title}
        actions={<ExportButton disabled={!query.data?.rows.length} payload={everything} />}
      />
      {totals.data && <TotalFigures {...totals.data} />}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث بالطرف أو المرجع"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
        <SelectField
          aria-label="نوع الحركة"
          value={kind}
          onChange={(event) => list.setFilter('kind', event.target.value)}
          options={[
            { value: 'all', label: 'نوع الحركة: الكل' },
            ...paymentsRegisterKinds.map((value) => ({ value, label: paymentsRegisterKindLabel(value) })),
          ]}
        />
        <SelectField
          aria-label="طريقة الدفع"
          value={method}
          onChange={(event) => list.setFilter('method', event.target.value)}
          placeholder="طريقة الدفع: الكل"
          options={(methods.data ?? []).map((value) => ({
            value,
            label: paymentsRegisterMethodLabel(value),
          }))}
        />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={(row) => `${row.kind} ${row.id}`}
        columns={registerColumns(money, w >= 1200)}
        card={(row) => (
          <RowCard
            title={<Name>{row.party_name}</Name>}
            notes={
              <>
                <Kind row={row} />
                <span className="num">{registerRowDate(row)}</span>
                <span>{paymentsRegisterMethodLabel(row.method)}</span>
              </>
            }
            end={<Amount row={row} money={money} />}
            actions={<Entries row={row} />}
          />
        )}
        pager={{ ...list, total: query.data?.total }}
        empty={{ icon: 'list_alt', title: 'لا توجد حركات في هذه الفترة' }}
      />
    </Page>
  )
}

/**
 * The net figure comes with the totals and is not worked out here. It turns red below zero;
 * exactly zero keeps the ordinary tone.
 */
function TotalFigures({ inTotal, outTotal, net }: RegisterTotals) {
  const money = useMoney()
  return (
    <Figures>
      <KpiCard icon="arrow_downward" tone="success" label="مقبوضات" value={money.format(inTotal)} />
      <KpiCard icon="arrow_upward" tone="danger" label="مدفوعات" value={money.format(outTotal)} />
      <KpiCard
        icon="balance"
        tone={net < 0 ? 'danger' : 'primary'}
        label="الصافي"
        value={money.format(net)}
      />
    </Figures>
  )
}

/**
 * The user column is added from a window width of 1200 on, just before the entries. Narrower
 * windows leave it out, but the export has it at any width.
 */
const registerColumns = (
  money: MoneyFormatter,
  withUsers: boolean,
): DataTableColumn<PaymentsRegisterRow>[] => [
  { key: 'date', header: 'التاريخ', ltr: true, cell: registerRowDate },
  { key: 'kind', header: 'النوع', cell: (row) => <Kind row={row} /> },
  { key: 'party', header: 'الطرف', cell: (row) => <Name>{row.party_name}</Name> },
  {
    key: 'method',
    header: 'الطريقة',
    cell: (row) => <span className="whitespace-nowrap">{paymentsRegisterMethodLabel(row.method)}</span>,
  },
  {
    key: 'reference',
    header: 'المرجع',
    hideOnMobile: true,
    // Without a reference the cell stays empty instead of holding an empty name element.
    cell: (row) => row.reference && <Name>{row.reference}</Name>,
  },
  { key: 'amount', header: 'المبلغ', align: 'figure', cell: (row) => <Amount row={row} money={money} /> },
  ...(withUsers ? [userColumn] : []),
  { key: 'entry', header: 'القيد', width: 64, cell: (row) => <Entries row={row} /> },
]

/**
 * Declared after the function that uses it, which works because that function is not called until
 * the page renders.
 */
const userColumn: DataTableColumn<PaymentsRegisterRow> = {
  key: 'user',
  header: 'المستخدم',
  cell: (row) => row.user_name && <Name>{row.user_name}</Name>,
}

type RowProps = { row: PaymentsRegisterRow }

/**
 * The badge's colour tells the direction and its text the kind. A status follows only on rows that
 * carry one, and its wording depends on the direction as well.
 */
const Kind = ({ row: { kind, direction, status } }: RowProps) => (
  <span className="inline-flex items-center gap-1.5 whitespace-nowrap">
    <ToneBadge tone={direction === 'in' ? 'success' : 'danger'}>{paymentsRegisterKindLabel(kind)}</ToneBadge>
    {status && <span className="text-secondary text-xs">{shownChequeStatus(direction, status)}</span>}
  </span>
)

/**
 * Bounced and cancelled are tested before the direction, so such a row is never coloured as money
 * in or out. Its sign remains: a bounced incoming cheque of 500 reads +500, greyed and struck
 * through.
 */
const Amount = ({ row: { direction, amount, status }, money }: RowProps & { money: MoneyFormatter }) => (
  <b
    className={`num ${
      // It has brought nothing, and the totals leave it out.
      status === 'bounced' || status === 'cancelled'
        ? 'text-hint line-through'
        : direction === 'in'
          ? 'text-primary-ink'
          : 'text-danger'
    }`}
  >
    {`${direction === 'in' ? '+' : '−'}${money.format(amount)}`}
  </b>
)

/**
 * A movement without a source has no entries to open, so no button is drawn.
 */
const Entries = ({ row: { source_id: sourceId, kind } }: RowProps) =>
  sourceId && <SourceEntriesButton sourceId={sourceId} title={`قيود ${paymentsRegisterKindLabel(kind)}`} />

/**
 * The single signed amount of the screen becomes two columns here, one for money in and one for
 * money out, with the other left blank. The footer takes its sums from the totals that were
 * fetched, not from adding up the rows. Cells are matched by position, eight in the headings, the
 * rows and the footer alike. The status is worded by `chequeStatusLabel`, whereas the badge on
 * screen uses `shownChequeStatus`.
 */
const registerExport = (
  rows: readonly PaymentsRegisterRow[],
  { inTotal, outTotal }: RegisterTotals,
  date: DateRange,
  money: MoneyFormatter,
): ExportTable => ({
  title,
  fileBaseName: 'payments_register',
  subtitle: `${dateRangeLabel(date)} · عدد الحركات: ${rows.length}`,
  columns: ['التاريخ', 'النوع', 'الطرف', 'الطريقة', 'المرجع', 'مقبوض', 'مدفوع', 'المستخدم'],
  rows: rows.map((row) => [
    registerRowDate(row),
    row.status
      ? `${paymentsRegisterKindLabel(row.kind)} — ${chequeStatusLabel(row.direction, row.status)}`
      : paymentsRegisterKindLabel(row.kind),
    row.party_name,
    paymentsRegisterMethodLabel(row.method),
    row.reference ?? '',
    row.direction === 'in' ? money.format(row.amount) : '',
    row.direction === 'out' ? money.format(row.amount) : '',
    row.user_name ?? '',
  ]),
  footerTotals: ['الإجمالي', '', '', '', '', money.format(inTotal), money.format(outTotal), ''],
})
