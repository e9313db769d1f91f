/*
 * Shows the promotions report for a chosen period as three tiles and a table with one row for each
 * rule, and offers the same rows for export. One query feeds all of it, and `columnsOf` and
 * `reportTable` lay out the same six facts for the screen and for the file. A server answer of
 * null has already become a report of zeros, so it appears as zero tiles over an empty table and
 * not as an error.
 */
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Card } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { isQueryPending, QueryLoadState } from '#src/ui/query-state.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { promotionTypeLabel } from '../promotion-words.ts'
import type { PromotionReport, PromotionReportRow } from '../promotions-service.ts'
import { usePromotionsReport } from '../use-promotions.ts'

/** What each promotion gave in the period, and on how much trade. */
export default function PromotionsReportEntry({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const money = useMoney()
  // The `enabled` argument is left at its default here, so the report is requested as soon as the
  // entry is shown.
  const query = usePromotionsReport(range)
  const { data: report, error, refetch } = query
  // The tiles need a report, while the table also takes over when the query has failed without
  // one: it then gets no rows but the error and a way to retry. The export button stays disabled
  // until a report exists, and its payload is a function, so the table for the file is not built
  // on each render.
  return (
    <Card className="flex min-w-0 break-inside-avoid flex-col gap-3 p-4">
      <SectionTitle
        action={
          <ExportButton
            disabled={!report}
            payload={() => report && reportTable(report, range.label, money)}
          />
        }
      >
        {`أداء العروض الترويجية — ${range.label}`}
      </SectionTitle>
      {report && (
        <div className="grid grid-cols-3 gap-2 max-sm:grid-cols-1">
          <StatTile
            icon="receipt_long"
            label="فواتير بعروض"
            value={formatQtyCompact(report.sales_with_promotions)}
          />
          <StatTile
            icon="local_offer"
            label="إجمالي ما وفّره العملاء"
            value={money.format(report.total_discount)}
            tone="success"
          />
          <StatTile icon="sell" label="عروض سارية الآن" value={formatQtyCompact(report.active_promotions)} />
        </div>
      )}
      {isQueryPending(query) ? (
        <QueryLoadState q={query} />
      ) : (
        <DataTable
          dense
          rows={report?.rules}
          rowKey={({ rule_id }) => rule_id}
          columns={columnsOf(money)}
          error={error}
          onRetry={() => void refetch()}
          emptyTitle="لم يُطبَّق أي عرض في هذه الفترة"
        />
      )}
    </Card>
  )
}

/**
 * A function and not a constant, because the money cells need the formatter that the component
 * reads from its hook.
 */
const columnsOf = (money: MoneyFormatter): DataTableColumn<PromotionReportRow>[] => [
  {
    key: 'name',
    header: withEnglish('العرض', 'Promotion'),
    // The type badge is left out when `promotionTypeLabel` finds no words for the kind. The
    // 'stopped' badge needs an explicit false: `is_active` may be null when the server says
    // nothing, and null shows no badge.
    cell: ({ name, kind, is_active }) => (
      <span className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1">
        <Name className="font-semibold">{name}</Name>
        {promotionTypeLabel(kind) && <Badge>{promotionTypeLabel(kind)}</Badge>}
        {is_active === false && <Badge tone="warning">متوقف</Badge>}
      </span>
    ),
  },
  {
    key: 'applications',
    header: 'مرات التطبيق',
    align: 'figure',
    cell: ({ applications }) => <span className="num">{formatQtyCompact(applications)}</span>,
  },
  {
    key: 'qty',
    header: 'الكمية',
    align: 'figure',
    hideOnMobile: true,
    // Hidden on small screens like the revenue column; the exported file carries both regardless.
    cell: ({ qty }) => <span className="num">{formatQtyCompact(qty)}</span>,
  },
  {
    key: 'discount',
    header: 'إجمالي الخصم',
    align: 'figure',
    cell: ({ discount }) => <b className="num text-danger">{money.format(discount)}</b>,
  },
  {
    key: 'revenue',
    header: 'إيراد الفواتير',
    align: 'figure',
    hideOnMobile: true,
    cell: ({ revenue }) => <span className="num">{money.format(revenue)}</span>,
  },
]

/**
 * The headings, each row and the footer hold six cells in the same order, so a column added to one
 * has to be added to the others. The footer takes the report's own `sales_with_promotions` and
 * `total_discount` instead of adding up the rows, and so agrees with the tiles on the screen.
 * Quantity and revenue have no total there.
 */
const reportTable = (report: PromotionReport, period: string, money: MoneyFormatter): ExportTable => ({
  title: 'أداء العروض الترويجية',
  fileBaseName: 'promotions_report',
  subtitle: period,
  // untranslated: exports are Arabic
  columns: ['العرض', 'النوع', 'مرات التطبيق', 'الكمية', 'إجمالي الخصم', 'إيراد الفواتير'],
  rows: report.rules.map((rule) => [
    rule.name,
    promotionTypeLabel(rule.kind) || '—',
    formatQtyCompact(rule.applications),
    formatQtyCompact(rule.qty),
    money.format(rule.discount),
    money.format(rule.revenue),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    formatQtyCompact(report.sales_with_promotions),
    '',
    money.format(report.total_discount),
    '',
  ],
})
