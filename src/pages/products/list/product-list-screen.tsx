/*
 * Shows the product list with its search, filters and counts, and opens the tools and dialogs that
 * work on it. Search, filters and paging live in the list state passed in, which feeds the page
 * query, while the counts follow the date alone. Choices from the rows and from the catalogue menu
 * end in one of three ways: a route, a delete request or the single dialog state, from which the
 * dialogs at the bottom are rendered.
 */
import { Suspense, useState } from 'react'
import { useNavigate } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { type ProductFilter, productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { useProductStats, useProductsPage } from '#src/domain/catalogue/use-products.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, type ListState } from '#src/ui/list-body.tsx'
import { StatPill } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { ProductDetailsDialog } from '../details/product-details-dialog.tsx'
import { TesterSampleDialog } from '../details/tester-sample-dialog.tsx'
import { VariantMatrixDialog } from '../details/variant-matrix-dialog.tsx'
import {
  BarcodeLabelDialog,
  BulkRevalueDialog,
  ProductImportScreen,
  QuickBulkEntryDialog,
  ShelfLabelsDialog,
} from '../product-tools.ts'
import { CatalogueMenu, type CatalogueTool } from './catalogue-menu.tsx'
import { type ProductAction, useProductActions } from './product-actions.tsx'
import { ProductCard } from './product-card.tsx'
import { useProductColumns } from './product-columns.tsx'
import { productsReportTable } from './product-export.ts'

/**
 * One value for all dialogs, so two can never be open together. Kinds about a product must carry
 * it, while the catalogue tools have none. Excluded are the actions that navigate or delete
 * instead of opening a dialog.
 */
type OpenDialog =
  | { kind: Exclude<ProductAction, 'edit' | 'delete'>; product: ProductRecord }
  | { kind: Exclude<CatalogueTool, 'insights' | 'import'> }
  | null

export type ProductListFilters = Pick<ProductFilter, 'stock' | 'date'>

/** The whole catalogue, active or not, and the doors to everything that is done with it. */
export function ProductListScreen({ list }: { list: ListState<ProductListFilters> }) {
  const api = useApi()
  const money = useMoney()
  const navigate = useNavigate()
  const { phone } = useViewport()
  const { stock, date } = list.filters
  // Gets neither the search nor the stock filter, so the numbers on the pills stay put while the
  // user switches between them.
  const stats = useProductStats(date)
  const page = useProductsPage(list.params)
  // Undefined until the first page has arrived, which differs from an empty array, the answer when
  // nothing matches.
  const rows = page.data?.rows

  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // Asks before it deletes, then has the product queries refreshed, so that the list and counts
  // reflect the outcome.
  const remove = useAction({
    call: ({ id }: ProductRecord) => productsApi.remove(api, id),
    confirm: ({ name }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف "${name}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    // A product with recorded movements is deactivated instead of deleted, and the message tells
    // the user which of the two happened.
    success: (outcome) =>
      outcome === 'deleted' ? 'تم حذف المنتج' : 'للمنتج حركات محفوظة، فأُوقف بيعه بدلاً من حذفه',
    refresh: productQueries,
  })
  // Editing and deleting are taken out first, which narrows the kind to those the dialog state
  // accepts. The resulting renderer serves both the table's last column and the phone card.
  const actions = useProductActions((kind, product) => {
    if (kind === 'edit') void navigate(`/products/edit/${product.id}`)
    else if (kind === 'delete') void remove.run(product)
    else setDialog({ kind, product })
  })
  const columns = useProductColumns()

  // Gives a pill its selected look and its click. The stock value pill gets neither, because it
  // shows a sum and is no filter.
  const pill = (key: ProductFilter['stock']) => ({
    selected: stock === key,
    // Pressing 'all' sets it outright; the other pills toggle, so pressing the selected one again
    // takes the filter off.
    onClick: () => (key === 'all' ? list.setFilter('stock', key) : list.toggleFilter('stock', key)),
  })
  // Needs a loaded total of exactly 0, so the welcome does not flash while the counts load. The
  // second condition matters because the counts depend on the date: a range without products also
  // gives 0, though the store may have many.
  const isNew = stats.data?.total === 0 && !list.filtered

  // The report is fetched when the export asks for it, with the current search and filters but no
  // page, so it covers more than the rows on screen. Import and quick entry have header buttons
  // only off the phone, where the menu offers them instead. Dialogs from the product tools sit in
  // a Suspense without fallback, so nothing is drawn in their place while one loads.
  return (
    <Page>
      <PageHeader
        title="المنتجات"
        actions={
          <>
            <CatalogueMenu
              onSelect={(kind) =>
                kind === 'insights' || kind === 'import' ? void navigate(kind) : setDialog({ kind })
              }
            />
            <ExportButton
              label="تصدير التقرير"
              payload={async () =>
                productsReportTable(
                  await productsApi.matching(api, { search: list.search, ...list.filters }),
                  date,
                  money,
                )
              }
            />
            {!phone && ProductImportScreen && (
              <Button size="sm" icon="upload" onClick={() => void navigate('import')}>
                استيراد
              </Button>
            )}
            {!phone && QuickBulkEntryDialog && (
              <Button size="sm" icon="bolt" onClick={() => setDialog({ kind: 'bulk-entry' })}>
                إدخال سريع
              </Button>
            )}
            <Button size="sm" variant="primary" icon="add" onClick={() => void navigate('add')}>
              إضافة منتج
            </Button>
          </>
        }
      />
      {isNew && <Welcome onBulkEntry={() => setDialog({ kind: 'bulk-entry' })} />}
      {stats.data && (
        <ScrollRow>
          <StatPill label="الإجمالي" value={stats.data.total} {...pill('all')} />
          <StatPill label="مخزون منخفض" tone="warning" value={stats.data.low} {...pill('low')} />
          <StatPill label="نفد" tone="danger" value={stats.data.out} {...pill('out')} />
          <StatPill label="بدون باركود" tone="muted" value={stats.data.noBarcode} {...pill('no_barcode')} />
          <StatPill label="قيمة المخزون" value={money.format(stats.data.stockValue)} />
        </ScrollRow>
      )}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث بالاسم أو الباركود..."
          className="min-w-44 flex-1 md:max-w-96"
        />
        <DateRangePicker dense value={date} onChange={(range) => list.setFilter('date', range)} />
      </FilterBar>
      <ListBody
        query={[page, stats]}
        rows={rows}
        rowKey={({ id }) => id}
        columns={[...columns, { key: 'actions', align: 'end', width: 88, cell: actions }]}
        card={(product) => <ProductCard product={product} actions={actions(product)} />}
        onRowClick={(product) => setDialog({ kind: 'details', product })}
        pager={{ ...list, total: page.data?.total }}
        empty={{ icon: 'inventory_2', title: list.filtered ? 'لا توجد نتائج' : 'لا توجد منتجات' }}
      />
      {dialog?.kind === 'details' && <ProductDetailsDialog product={dialog.product} onClose={close} />}
      {dialog?.kind === 'matrix' && <VariantMatrixDialog product={dialog.product} onClose={close} />}
      {dialog?.kind === 'tester' && <TesterSampleDialog product={dialog.product} onClose={close} />}
      <Suspense>
        {dialog?.kind === 'barcode' && BarcodeLabelDialog && (
          <BarcodeLabelDialog product={dialog.product} onClose={close} />
        )}
        {dialog?.kind === 'labels' && ShelfLabelsDialog && <ShelfLabelsDialog onClose={close} />}
        {dialog?.kind === 'bulk-entry' && QuickBulkEntryDialog && <QuickBulkEntryDialog onClose={close} />}
        {dialog?.kind === 'revalue' && BulkRevalueDialog && <BulkRevalueDialog onClose={close} />}
      </Suspense>
    </Page>
  )
}

/** For a store without a single product. */
function Welcome({ onBulkEntry }: { onBulkEntry: () => void }) {
  // Adding and importing are routes that this card opens itself, whereas quick entry is a dialog
  // owned by the screen and therefore comes in as a callback. The buttons for quick entry and
  // import appear only if those tools are present.
  const navigate = useNavigate()
  return (
    <Card className="flex flex-wrap items-center gap-x-6 gap-y-4 bg-accent-light/50 p-5">
      <div className="min-w-64 flex-1">
        <h2 className="font-extrabold text-lg text-primary-ink">ابدأ بإضافة أصناف متجرك بسهولة</h2>
        <p className="text-secondary text-sm">
          يمكنك إضافة صنف واحد، أو تعبئة عدة أصناف دفعة واحدة بالجدول السريع، أو استيراد ملف Excel.
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" icon="add" onClick={() => void navigate('add')}>
          إضافة أول منتج
        </Button>
        {QuickBulkEntryDialog && (
          <Button icon="bolt" onClick={onBulkEntry}>
            إدخال سريع بالجدول
          </Button>
        )}
        {ProductImportScreen && (
          <Button icon="upload" onClick={() => void navigate('import')}>
            استيراد Excel
          </Button>
        )}
      </div>
    </Card>
  )
}
