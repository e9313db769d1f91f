/*
 * Lists the dishes that have a recipe with cost and margin, sums them up in three figures, exports
 * them and opens the editor. Figures, table and export draw on the same query. A single `dialog`
 * state says which dialog is open: picking a product moves it from 'pick' to 'edit', while a click
 * on a row goes to 'edit' directly.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import type { PickerProduct } from '#src/domain/catalogue/records.ts'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { Button } from '#src/ui/button.tsx'
import { Figures, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { marginBadge, marginTone, recipeSummary } from './costing.ts'
import { RecipeEditor, type RecipeEditorProps } from './recipe-editor.tsx'
import { type RecipeCostRow, useRecipeCosts } from './recipes.ts'

/**
 * Null is closed. Being one value, it cannot have the picker and the editor open at once, and
 * 'edit' cannot exist without its dish.
 */
type OpenDialog = { kind: 'pick' } | { kind: 'edit'; parent: RecipeEditorProps['parent'] } | null

/** What each dish costs by its recipe, and what its price leaves. */
export default function RecipesPage() {
  const money = useMoney()
  // The dashboard card reads through the same hook, so both share one cached answer.
  const query = useRecipeCosts()
  // Empty while nothing has been read, which hides the figures and disables the export. The table
  // is given `query.data` itself, so it can still tell "not read yet" from "no recipes".
  const rows = query.data ?? []
  // Read with the page and not when the picker opens, so the picker has its own loading state for
  // a quick click.
  const products = usePickerProducts()
  // A row hands the editor only id, name and price, since the report has no unit; a picked product
  // is passed on whole. Closing either dialog returns to null.
  const [dialog, setDialog] = useState<OpenDialog>(null)
  // `lowest` is null just when there are no rows, so the whole block of figures hangs on it. Its
  // card turns red below 30 percent and is muted otherwise: the lowest margin is pointed at only
  // when it is bad.
  const { dishes, avgPct, lowest } = recipeSummary(rows)
  // Shared by the button in the header and the one in the empty list.
  const pick = () => setDialog({ kind: 'pick' })
  return (
    <Page>
      <PageHeader
        title="الوصفات وتكلفة الطبق"
        subtitle="مكوّنات الطبق تُخصم من المخزون عند البيع وتُحسب منها تكلفته وهامشه"
        actions={
          <>
            <RefreshButton query={query} />
            <ExportButton disabled={rows.length === 0} payload={() => costsExport(rows, money)} />
            <Button size="sm" variant="primary" icon="add" onClick={pick}>
              وصفة جديدة
            </Button>
          </>
        }
      />
      {lowest && (
        <Figures>
          <StatCard icon="menu_book" label="أطباق بوصفة" value={dishes} />
          <StatCard icon="chart" tone={marginTone(avgPct)} label="متوسط الهامش" value={`${avgPct}%`} />
          <StatCard
            icon="trending_down"
            tone={marginTone(lowest.margin_pct) === 'danger' ? 'danger' : 'muted'}
            label="أقل هامش"
            value={`${lowest.margin_pct}%`}
            sub={<Name>{lowest.product_name}</Name>}
          />
        </Figures>
      )}
      <ListBody
        dense
        query={query}
        rows={query.data}
        rowKey={(row) => row.product_id}
        columns={columnsOf(money)}
        onRowClick={({ product_id: id, product_name: name, sell_price }) =>
          setDialog({ kind: 'edit', parent: { id, name, sell_price } })
        }
        empty={{
          icon: 'menu_book',
          title: 'لا وصفات بعد',
          hint: 'اختر طبقاً وأضِف مكوّناته (دقيق 0.2 كجم، جبن 0.05 كجم…) — تُخصم عند كل بيع وتظهر تكلفته وهامشه',
          action: (
            <Button variant="primary" icon="add" onClick={pick}>
              إنشاء أول وصفة
            </Button>
          ),
        }}
      />
      <ProductPickDialog<PickerProduct>
        open={dialog?.kind === 'pick'}
        products={products.data ?? []}
        loading={products.isPending}
        onClose={() => setDialog(null)}
        onPick={(parent) => setDialog({ kind: 'edit', parent })}
      />
      {dialog?.kind === 'edit' && <RecipeEditor parent={dialog.parent} onClose={() => setDialog(null)} />}
    </Page>
  )
}

/** Elsewhere the same word means the parts of a bundle. */
const ingredientsText = () => withEnglish('المكوّنات', 'Ingredients')

/**
 * A function and not a constant, because the cells need the formatter and the ingredients header
 * is worded anew at each call instead of once on loading. On mobile the ingredients and the margin
 * are dropped; the percent remains.
 */
const columnsOf = (money: MoneyFormatter): DataTableColumn<RecipeCostRow>[] => [
  { key: 'dish', header: 'الطبق', cell: (row) => <Name className="font-semibold">{row.product_name}</Name> },
  {
    key: 'components',
    header: ingredientsText(),
    align: 'figure',
    hideOnMobile: true,
    // A number from the report, not the ingredients themselves.
    cell: (row) => row.components,
  },
  { key: 'price', header: 'سعر البيع', align: 'figure', cell: (row) => money.number(row.sell_price) },
  { key: 'cost', header: 'التكلفة', align: 'figure', cell: (row) => money.number(row.unit_cost) },
  {
    key: 'margin',
    header: 'الهامش',
    align: 'figure',
    hideOnMobile: true,
    // Taken from the report as it is; the editor works out its own margin from what is being
    // typed.
    cell: (row) => money.number(row.margin),
  },
  {
    key: 'pct',
    header: 'الهامش %',
    align: 'figure',
    // The badge has its own scale: from 30 to below 50 percent it is neutral where `marginTone`
    // would say 'warning', so only the two ends stand out.
    cell: (row) => <Badge tone={marginBadge(row.margin_pct)}>{`${row.margin_pct}%`}</Badge>,
  },
]

/**
 * Headers and cells are matched by position, so a column has to be added to both lists at the same
 * place. The cells are texts formatted as in the table, and the columns hidden on mobile are
 * included. The button gets this as a callback, so the table is built only when asked for.
 */
const costsExport = (rows: readonly RecipeCostRow[], money: MoneyFormatter): ExportTable => ({
  title: 'تكلفة الوصفات',
  fileBaseName: 'recipes',
  columns: ['الطبق', 'المكوّنات', 'سعر البيع', 'التكلفة', 'الهامش', 'الهامش %'],
  rows: rows.map((row) => [
    row.product_name,
    String(row.components),
    money.number(row.sell_price),
    money.number(row.unit_cost),
    money.number(row.margin),
    `${row.margin_pct}%`,
  ]),
})
