/*
 * Adds a card on expiry to the reports, with the value at cost of what has expired and what soon
 * will. The chosen number of days drives the query, and its one answer fills the badges, the table
 * and the export. Money is formatted with the store's formatter, which the component gets from a
 * hook and hands to the columns and the export.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { expiryText } from '#src/domain/catalogue/expiry.ts'
import {
  type ExpiringGoods,
  type ExpiryReport,
  expiringGoodsKey,
  useExpiryReport,
} from '#src/domain/stock/expiring-stock.ts'
import { Card } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { isQueryPending, QueryLoadState } from '#src/ui/query-state.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { alertDays, useAlertDays } from '../alert-days.ts'

export default function ExpiryReportEntry() {
  // Without the permission `ExpiryReportCard` is not mounted, so none of its hooks run and no
  // report is loaded.
  return useHasPermission('products') && <ExpiryReportCard />
}

/** What lies on the shelf past its date or soon will, and what it has cost. */
function ExpiryReportCard() {
  const money = useMoney()
  const usual = useAlertDays()
  // The setting is the starting value and no more: once the card is mounted, `days` moves by the
  // control alone. `as const` keeps the type to the three texts that the control offers, where a
  // plain template would be any string.
  const [days, setDays] = useState(`${usual}` as const)
  // Each number of days is a report of its own. It stays fresh for 60,000 ms, so going from 30 to
  // 60 and back within a minute uses the answer that is already there.
  const query = useExpiryReport(Number(days), { staleTime: 60_000 })
  // The error and `refetch` go to the table, which offers the retry.
  const { data: report, error, refetch } = query
  return (
    <Card className="flex min-w-0 break-inside-avoid flex-col gap-3 p-4">
      <SectionTitle
        action={<ExportButton disabled={!report} payload={() => report && reportTable(report, money)} />}
      >
        الصلاحية والدفعات
      </SectionTitle>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <SegmentedControl label="أيام الصلاحية" options={alertDays} value={days} onChange={setDays} />
        {report && (
          <span className="flex flex-wrap gap-1.5">
            <Badge tone="danger">
              {`منتهية: ${report.expired_count} · ${money.format(report.expired_value)}`}
            </Badge>
            <Badge tone="warning">
              {`تنتهي خلال ${days} يوماً: ${report.soon_count} · ${money.format(report.soon_value)}`}
            </Badge>
          </span>
        )}
      </div>
      {isQueryPending(query) ? (
        <QueryLoadState q={query} />
      ) : (
        <DataTable
          dense
          rows={report?.rows}
          rowKey={expiringGoodsKey}
          columns={columnsOf(money)}
          error={error}
          onRetry={() => void refetch()}
          emptyTitle="لا أصناف منتهية أو قريبة الانتهاء"
        />
      )}
    </Card>
  )
}

/**
 * A function, because the cost column needs the formatter and a hook cannot be called at module
 * level.
 */
const columnsOf = (money: MoneyFormatter): DataTableColumn<ExpiringGoods>[] => [
  {
    key: 'name',
    header: 'الصنف',
    cell: ({ product_name }) => <Name className="font-semibold">{product_name}</Name>,
  },
  {
    key: 'batch',
    header: 'التشغيلة',
    ltr: true,
    hideOnMobile: true,
    cell: ({ batch_number }) => batch_number ?? '—',
  },
  { key: 'expiry', header: 'الانتهاء', ltr: true, cell: ({ expiry_date }) => formatDate(expiry_date) },
  {
    key: 'status',
    header: 'الحالة',
    // Goods count as expired from the day after their date: -1 is red, while 0, the last day, is
    // still a warning. The status in the export draws the line at the same place.
    cell: (goods) => <Badge tone={goods.days_left < 0 ? 'danger' : 'warning'}>{expiryText(goods)}</Badge>,
  },
  {
    key: 'qty',
    header: withEnglish('الرصيد', 'Stock'),
    align: 'end',
    cell: ({ qty, unit }) => (
      <span>
        <span className="num">{formatQty(qty)}</span> {unit}
      </span>
    ),
  },
  {
    key: 'value',
    header: 'قيمة التكلفة',
    align: 'figure',
    hideOnMobile: true,
    // Hidden on mobile like the batch; the export has both columns whatever the screen.
    cell: ({ cost_value }) => <span className="num">{money.format(cost_value)}</span>,
  },
]

/**
 * Title and file name take the days from the report itself, so they name the period that the rows
 * belong to. The total adds both parts: 120 expired and 80 soon give 200. Quantities get no total,
 * and the cell under the status holds the two counts instead.
 */
const reportTable = (report: ExpiryReport, money: MoneyFormatter): ExportTable => ({
  title: `الصلاحية والدفعات — خلال ${report.days} يوماً`,
  fileBaseName: `expiry_report_${report.days}`,
  columns: ['الصنف', 'التشغيلة', 'الانتهاء', 'الحالة', 'الرصيد', 'الوحدة', 'قيمة التكلفة'],
  rows: report.rows.map((goods) => [
    goods.product_name,
    goods.batch_number ?? '—',
    goods.expiry_date,
    goods.days_left < 0 ? 'منتهية' : 'تنتهي قريباً',
    formatQty(goods.qty),
    goods.unit ?? '',
    money.format(goods.cost_value),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    '',
    `${report.expired_count} منتهية · ${report.soon_count} قريبة`,
    '',
    '',
    money.format(report.expired_value + report.soon_value),
  ],
})
