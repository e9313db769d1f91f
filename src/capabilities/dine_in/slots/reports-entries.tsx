/*
 * Shows two reports for the range in the slot context: one of the tables, with an export, and one
 * of the order types, with a total below. The range becomes one RPC period that both hooks use, so
 * both cards cover the same time. The queries are separate, so each card loads or fails on its
 * own. The table on screen and the exported one are built separately from the same rows, so a new
 * column has to be added in both places.
 */
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { orderTypes } from '#src/domain/orders/records.ts'
import { BlockPair, TaxNote } from '#src/domain/reports/blocks.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { DataTable } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { type TableReportRow, useOrderTypeReport, useTableReport } from '../reports.ts'

/** How often each table was taken, and what came of each kind of order. */
export default function DineInReports({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const money = useMoney()
  const { from, to } = rangeToRpc(range)
  // Both hooks put this object into their query key. React Query compares keys by content, so a
  // new object on each render causes no new fetch.
  const period = { p_from: from, p_to: to }
  // The card and the export share this result, so the file holds the rows on screen. The export
  // button stays disabled while the data is undefined or empty.
  const tables = useTableReport(period)
  const types = useOrderTypeReport(period)
  // Adds up one column for the line under the order types: revenues of 120 and 80 give 200. The
  // cancelled orders are a column of their own and don't enter the order total.
  const sum = (rows: readonly { revenue: number; orders: number }[], key: 'revenue' | 'orders') =>
    rows.reduce((total, row) => total + row[key], 0)
  return (
    <BlockPair>
      <QueryCard
        title={`دوران الطاولات — ${range.label}`}
        action={
          <span className="flex shrink-0 items-center gap-2">
            <TaxNote />
            <ExportButton
              disabled={!tables.data?.length}
              payload={() => tables.data && tablesExport(tables.data, range.label, money)}
            />
          </span>
        }
        query={tables}
      >
        {(rows) => (
          <DataTable
            dense
            rows={rows}
            rowKey={(row) => row.table_id ?? row.table_name}
            emptyTitle="لا توجد طاولات"
            columns={[
              {
                key: 'table',
                header: 'الطاولة',
                // nameOf is a const declared further down. That works because cells are drawn at
                // render, after the module has finished loading.
                cell: (row) => <Name>{nameOf(row)}</Name>,
              },
              { key: 'orders', header: 'طلبات', align: 'figure', cell: (row) => row.orders },
              {
                key: 'guests',
                header: 'ضيوف',
                align: 'figure',
                hideOnMobile: true,
                cell: (row) => row.guests,
              },
              {
                key: 'revenue',
                header: 'الإيراد',
                align: 'figure',
                // Money and minutes use the same formatters here as in tablesExport, so the screen
                // and the file show the same text for a row.
                cell: (row) => money.number(row.revenue),
              },
              {
                key: 'ticket',
                header: 'متوسط الفاتورة',
                align: 'figure',
                hideOnMobile: true,
                // The average arrives with the row; it isn't worked out here from revenue and
                // orders.
                cell: (row) => money.number(row.avg_ticket),
              },
              {
                key: 'minutes',
                header: 'متوسط الجلوس (د)',
                align: 'figure',
                hideOnMobile: true,
                cell: (row) => formatQtyCompact(row.avg_minutes),
              },
            ]}
          />
        )}
      </QueryCard>
      <QueryCard title={`أنواع الطلب — ${range.label}`} action={<TaxNote />} query={types}>
        {(rows) => (
          <>
            <DataTable
              dense
              rows={rows}
              rowKey={(row) => row.order_type}
              emptyTitle="لا طلبات مغلقة في هذه الفترة"
              columns={[
                { key: 'type', header: 'النوع', cell: (row) => orderTypes.label(row.order_type) },
                { key: 'orders', header: 'مغلقة', align: 'figure', cell: (row) => row.orders },
                { key: 'cancelled', header: 'ملغاة', align: 'figure', cell: (row) => row.cancelled },
                {
                  key: 'revenue',
                  header: 'الإيراد',
                  align: 'figure',
                  // The total below adds the raw revenue numbers, not these formatted cells.
                  cell: (row) => money.number(row.revenue),
                },
                {
                  key: 'ticket',
                  header: 'متوسط الفاتورة',
                  align: 'figure',
                  hideOnMobile: true,
                  cell: (row) => money.number(row.avg_ticket),
                },
              ]}
            />
            {rows.length > 0 && (
              <p className="text-secondary text-sm">
                <span>الإيراد الكلي</span> <b className="num">{money.format(sum(rows, 'revenue'))}</b>{' '}
                <span>{`من ${sum(rows, 'orders')} طلب مغلق`}</span>
              </p>
            )}
          </>
        )}
      </QueryCard>
    </BlockPair>
  )
}

/**
 * T1 in the zone Hall reads "T1 (Hall)", without a zone just "T1", and a row with neither a name
 * nor a zone shows a dash.
 */
const nameOf = ({ table_name: name, zone }: TableReportRow) => (zone ? `${name} (${zone})` : name || '—')

/**
 * Cells are matched to headings by position, so columns, each row and footerTotals must all keep
 * the same seven entries in the same order. Name and zone get a column each here, where the screen
 * joins them.
 */
function tablesExport(rows: readonly TableReportRow[], subtitle: string, money: MoneyFormatter): ExportTable {
  // Only the counts and the revenue can be summed; the footer leaves both averages blank. An
  // average of 10 over 1 order and of 20 over 3 orders makes 17.5 overall, neither 30 nor 15.
  const total = (key: 'orders' | 'guests' | 'revenue') => rows.reduce((sum, row) => sum + row[key], 0)
  return {
    title: 'تقرير الطاولات',
    subtitle,
    fileBaseName: 'tables',
    columns: ['الطاولة', 'المنطقة', 'طلبات', 'ضيوف', 'الإيراد', 'متوسط الفاتورة', 'متوسط الجلوس (د)'],
    rows: rows.map((row) => [
      row.table_name || '—',
      row.zone ?? '',
      String(row.orders),
      String(row.guests),
      money.number(row.revenue),
      money.number(row.avg_ticket),
      formatQtyCompact(row.avg_minutes),
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      String(total('orders')),
      String(total('guests')),
      money.number(total('revenue')),
      '',
      '',
    ],
  }
}
