/*
 * Lists insurance claims by status and date range, with their totals and an export. The filters
 * become one `search` object that the page, the totals and the export share, so all three speak of
 * the same claims. The page query brings only the rows on the screen; the pager's count and the
 * sum below the list come from the totals query. The export loads its own data when it is asked
 * for.
 */
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type ClaimStatus, claimStatuses } from '#src/domain/customers/claim-statuses.ts'
import { FilterBar } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { DotLine } from '#src/ui/dot-line.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { ClaimStatusMenu } from './claim-status-menu.tsx'
import { type ClaimTotals, claimsService, type InsuranceClaimRow, patientOf } from './claims.ts'
import { useClaimsPage, useClaimTotals } from './use-insurance.ts'

/**
 * A claim is known by its sale: `sale_id` is the key of its row here and what the status menu
 * sends.
 */
export function ClaimsTab() {
  const api = useApi()
  const money = useMoney()
  // Starts with no status chosen and the range for all dates. Filters and page live together in
  // `list`, which also goes to the pager.
  const list = useListState({ status: 'all' as ClaimStatus | 'all', range: allDatesRange })
  const { status, range } = list.filters
  // 'all' exists only for the filter chips; the service gets null in its place.
  const search = { ...dateRangeParams(range), p_status: status === 'all' ? null : status }
  const query = useClaimsPage(search, list.page, list.pageSize)
  // Takes no page, so its figures cover the whole filter: with 120 claims the pager counts 120
  // whichever page is open. Until they arrive the pager's total is null and the line below the
  // list is left out, as it is when there are no claims.
  const { data: totals } = useClaimTotals(search)
  return (
    <>
      <FilterBar>
        <FilterChips
          label="حالة المطالبة"
          options={claimStatuses.filters()}
          value={status}
          onChange={(next) => list.setFilter('status', next)}
        />
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
        <span className="ms-auto">
          <ExportButton
            disabled={!query.data}
            payload={async () => {
              // The rows on the screen are one page only, so the export asks for all that match
              // the filter. Both calls start together, and if either fails there is no table,
              // rather than one without its sums.
              const [rows, sums] = await Promise.all([
                claimsService.all(api, search),
                claimsService.totals(api, search),
              ])
              return claimsExport(rows, sums, dateRangeLabel(range), money)
            }}
          />
        </span>
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ sale_id }) => sale_id}
        columns={columnsOf(money)}
        card={(claim) => (
          <RowCard
            title={<span className="num">{claim.invoice_number ?? '—'}</span>}
            notes={
              <>
                <Name>{claim.insurer_name ?? '—'}</Name>
                {patientOf(claim) && <Name>{patientOf(claim)}</Name>}
                <span className="num">{formatDate(claim.created_at)}</span>
              </>
            }
            end={
              <span className="flex flex-col items-end gap-1">
                <b className="num">{money.format(claim.share)}</b>
                <Badge {...claimStatuses.badge(claim.status)} />
              </span>
            }
            actions={<ClaimStatusMenu claim={claim} />}
          />
        )}
        pager={{ ...list, total: totals?.claims ?? null }}
        empty={{
          icon: 'receipt_long',
          title: 'لا مطالبات ضمن الفلتر',
          hint: 'تُنشأ المطالبة تلقائياً حين يُقسَّم الدفع في الكاشير على شركة تأمين',
        }}
      />
      {totals && totals.claims > 0 && (
        <div className="flex flex-wrap items-baseline justify-between gap-x-6 gap-y-1 px-1 text-sm">
          <span className="text-secondary">{`${totals.claims} مطالبة`}</span>
          <span>
            حصص الشركات: <b className="num">{money.format(totals.share)}</b>
          </span>
        </div>
      )}
    </>
  )
}

/**
 * Built from `money` because the amounts are formatted inside the cells. The card in ClaimsTab
 * draws the same claims in another layout, so a new field may have to be added in both.
 */
const columnsOf = (money: MoneyFormatter): DataTableColumn<InsuranceClaimRow>[] => [
  { key: 'invoice', header: 'الفاتورة', ltr: true, cell: (claim) => <b>{claim.invoice_number ?? '—'}</b> },
  { key: 'date', header: 'التاريخ', ltr: true, cell: ({ created_at }) => formatDate(created_at) },
  {
    key: 'insurer',
    header: 'الشركة / المريض',
    // Insurer and patient share a column. A missing insurer shows a dash, while an empty patient
    // name or policy number is left out of the second line.
    cell: (claim) => (
      <span className="flex min-w-0 flex-col">
        <span className="flex min-w-0">
          <Name className="font-semibold">{claim.insurer_name ?? '—'}</Name>
        </span>
        <DotLine>
          {patientOf(claim) && <Name>{patientOf(claim)}</Name>}
          {claim.policy_no && (
            <span>
              بوليصة <span className="num">{claim.policy_no}</span>
            </span>
          )}
        </DotLine>
      </span>
    ),
  },
  { key: 'total', header: 'الإجمالي', align: 'figure', cell: ({ total }) => money.format(total) },
  { key: 'share', header: 'حصة الشركة', align: 'figure', cell: ({ share }) => <b>{money.format(share)}</b> },
  { key: 'copay', header: 'التحمّل', align: 'figure', cell: ({ copay }) => money.format(copay) },
  { key: 'status', header: 'الحالة', cell: ({ status }) => <Badge {...claimStatuses.badge(status)} /> },
  { key: 'actions', align: 'end', cell: (claim) => <ClaimStatusMenu claim={claim} /> },
]

/**
 * Missing texts become empty cells here, not the dashes of the screen, and amounts go through
 * money.number instead of money.format. The sums come from the service and are not added up from
 * the rows. Headings, rows and footer are matched by position: nine cells each, with the three
 * sums in places six to eight. A new column must therefore go into all three lists at the same
 * place, or the sums end up under the wrong headings.
 */
const claimsExport = (
  rows: readonly InsuranceClaimRow[],
  totals: ClaimTotals,
  period: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: `مطالبات التأمين — ${period}`,
  fileBaseName: 'insurance_claims',
  columns: [
    'الفاتورة',
    'التاريخ',
    'الشركة',
    'المريض',
    'البوليصة',
    'الإجمالي',
    'حصة الشركة',
    'التحمّل',
    'الحالة',
  ],
  rows: rows.map((claim) => [
    claim.invoice_number ?? '',
    formatDate(claim.created_at),
    claim.insurer_name ?? '',
    patientOf(claim),
    claim.policy_no ?? '',
    money.number(claim.total),
    money.number(claim.share),
    money.number(claim.copay),
    claimStatuses.label(claim.status),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    '',
    '',
    '',
    money.number(totals.total),
    money.number(totals.share),
    money.number(totals.copay),
    '',
  ],
})
