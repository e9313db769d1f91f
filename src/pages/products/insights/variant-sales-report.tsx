/*
 * Shows sales in a date range, grouped by a variant property that the user picks. The chosen group
 * drives the query, the heading of the first column and the name of the exported file. Totals are
 * summed here from the fetched rows and serve the footer, the share column and the export alike.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatQty, formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import {
  fetchVariantSales,
  type VariantGroup,
  type VariantSalesRow,
  variantGroupLabels,
} from '#src/domain/catalogue/variants.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'

/**
 * The order of the keys in `variantGroupLabels` is the order of the buttons. `Object.keys` gives
 * plain strings, hence the cast.
 */
const groups = Object.keys(variantGroupLabels) as VariantGroup[]

export function VariantSalesReport({ range }: { range: DateRange }) {
  const api = useApi()
  const money = useMoney()
  const { variantSizeLabel: sizes } = useProductFormOptions()
  // The spread comes first so that the store's own word for size replaces the general label, both
  // alone and in the pair with colour.
  const labels = { ...variantGroupLabels, size: sizes, color_size: `اللون / ${sizes}` }
  const [group, setGroup] = useState<VariantGroup>('size')
  // Range and group are both in the key, so going back to a group seen within the last minute
  // shows its cached rows without a new request.
  const query = useQuery({
    queryKey: queryKeys.rpc('report_variant_sales', { ...dateRangeParams(range), group }),
    queryFn: () => fetchVariantSales(api, range, group),
    staleTime: 60_000,
  })
  const rows = query.data
  // Also the divisor of the share column, so it has to cover all rows; 0 while nothing is loaded.
  const qty = rows?.reduce((sum, row) => sum + row.qty, 0) ?? 0
  const total = rows?.reduce((sum, row) => sum + row.total, 0) ?? 0

  const columns: DataTableColumn<VariantSalesRow>[] = [
    { key: 'label', header: labels[group], cell: ({ label }) => <Name className="font-bold">{label}</Name> },
    {
      key: 'invoices',
      header: 'الفواتير',
      align: 'figure',
      hideOnMobile: true,
      cell: ({ invoices }) => formatQtyCompact(invoices),
    },
    { key: 'qty', header: 'الكمية', align: 'figure', cell: (row) => formatQty(row.qty) },
    {
      key: 'share',
      header: 'الحصة',
      align: 'figure',
      hideOnMobile: true,
      // With 3 of 8 pieces sold the share is 37.5, shown as 38%. Each row is rounded by itself, so
      // the column need not add up to 100: three equal rows show 33% each. A total of 0 gets a
      // dash, as dividing by it gives no number.
      cell: (row) => (qty === 0 ? '—' : `${Math.round((row.qty / qty) * 100)}%`),
    },
    {
      key: 'total',
      header: 'المبيعات',
      align: 'figure',
      cell: (row) => <b className="num">{money.format(row.total)}</b>,
    },
    {
      key: 'discount',
      header: 'الخصم',
      align: 'figure',
      hideOnMobile: true,
      cell: ({ discount }) => <span className="num">{money.format(discount)}</span>,
    },
  ]
  // Each row and the totals must follow the order of `columns`, five cells each. The share is left
  // out, and the totals leave invoices and discount blank. The group goes into the file name, as
  // in `variant_sales_size`, which keeps exports of different groups apart.
  const exported = (): ExportTable | undefined =>
    rows && {
      title: `المبيعات حسب ${labels[group]}`,
      fileBaseName: `variant_sales_${group}`,
      subtitle: dateRangeLabel(range),
      columns: [labels[group], 'الفواتير', 'الكمية', 'المبيعات', 'الخصم'],
      rows: rows.map((row) => [
        row.label,
        formatQtyCompact(row.invoices),
        formatQty(row.qty),
        money.format(row.total),
        money.format(row.discount),
      ]),
      footerTotals: ['الإجمالي', '', formatQty(qty), money.format(total), ''],
    }

  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <SegmentedControl
          label="التجميع"
          value={group}
          onChange={setGroup}
          options={groups.map((value) => ({ value, label: labels[value] }))}
        />
        <ExportButton disabled={!rows} payload={exported} />
      </div>
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={({ key }) => key}
        columns={columns}
        footer={
          <tr>
            <td className="td" colSpan={columns.length}>
              {`الإجمالي: ${formatQty(qty)} قطعة · ${money.format(total)}`}
            </td>
          </tr>
        }
        empty={{ icon: 'straighten', title: 'لا مبيعات في هذه الفترة' }}
      />
    </>
  )
}
