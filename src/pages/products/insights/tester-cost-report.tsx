/*
 * Lists the testers withdrawn in a date range with what they cost, and offers the same rows for
 * export. One query feeds the table, the total and the export, so the three agree. Until it has
 * data, `rows` is undefined, which disables the export button.
 */
import { useQuery } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { fetchTesterWithdrawals, type TesterWithdrawal, testerNote } from '#src/domain/catalogue/testers.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'

export function TesterCostReport({ range }: { range: DateRange }) {
  const api = useApi()
  const money = useMoney()
  // The range is part of the key, so each range has its own cached result. For a minute that
  // result counts as fresh, and coming back to the tab does not fetch it again.
  const query = useQuery({
    queryKey: queryKeys.list('stock_adjustments', { testers: range }),
    queryFn: () => fetchTesterWithdrawals(api, range, money.decimals),
    staleTime: 60_000,
  })
  const rows = query.data
  // Adds up the cost of the rows, for instance 2.5 + 4 = 6.5, and is 0 while nothing is loaded.
  // The table's footer and the export both use this figure.
  const cost = rows?.reduce((sum, row) => sum + row.cost_value, 0) ?? 0

  const columns: DataTableColumn<TesterWithdrawal>[] = [
    {
      key: 'date',
      header: 'التاريخ',
      ltr: true,
      hideOnMobile: true,
      cell: ({ created_at }) => formatDateTime(created_at),
    },
    {
      key: 'product',
      header: 'الصنف',
      cell: ({ product_name }) => <Name className="font-bold">{product_name}</Name>,
    },
    { key: 'quantity', header: 'الكمية', cell: ({ quantity, unit }) => `${formatQty(quantity)} ${unit}` },
    {
      key: 'cost',
      header: 'الكلفة',
      align: 'figure',
      cell: ({ cost_value }) => <b className="num text-danger">{money.format(cost_value)}</b>,
    },
    {
      key: 'note',
      header: 'الملاحظة',
      hideOnMobile: true,
      // A note that comes out empty shows a dash. The export takes `reason` as it is stored,
      // without `testerNote`.
      cell: ({ reason }) => <Name>{testerNote(reason) || '—'}</Name>,
    },
  ]
  // Called for the payload, so the table is built from the rows at hand, and is undefined without
  // them. Cells are matched by position: each row and `footerTotals` need six entries in the order
  // of `columns`. Quantity and unit share a column on the screen but are two here, and the total
  // leaves the unit blank because it adds quantities of whatever units the rows have.
  const exported = (): ExportTable | undefined =>
    rows && {
      title: 'كلفة العيّنات والتسترات',
      fileBaseName: 'testers_cost',
      subtitle: dateRangeLabel(range),
      columns: ['التاريخ', 'الصنف', 'الكمية', 'الوحدة', 'الكلفة', 'الملاحظة'],
      rows: rows.map((row) => [
        formatDateTime(row.created_at),
        row.product_name,
        formatQty(row.quantity),
        row.unit,
        money.format(row.cost_value),
        row.reason,
      ]),
      footerTotals: [
        'الإجمالي',
        '',
        formatQty(rows.reduce((sum, { quantity }) => sum + quantity, 0)),
        '',
        money.format(cost),
        '',
      ],
    }

  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h2 className="font-bold text-base">{`كلفة العيّنات والتسترات — ${dateRangeLabel(range)}`}</h2>
        <ExportButton disabled={!rows} payload={exported} />
      </div>
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={({ id }) => id}
        columns={columns}
        empty={{
          icon: 'water_drop',
          title: 'لا عيّنات مسجَّلة في هذه الفترة — سجّلها من «عيّنة/تستر» في قائمة المنتجات',
        }}
        footer={
          <tr>
            <td className="td" colSpan={columns.length}>
              {`${rows?.length} تسجيل · الكلفة الإجمالية ${money.format(cost)}`}
            </td>
          </tr>
        }
      />
    </>
  )
}
