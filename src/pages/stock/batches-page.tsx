/*
 * Lists product batches with their expiry, quantity and cost, and lets the user add a batch,
 * change its quantity, delete it or export the list. The chosen product decides what the one query
 * loads; the expiry filter then works on the loaded rows without asking the server again. The
 * table, the cards and the export take the same filtered rows, while the figures on the filter
 * pills come from the unfiltered ones. `Expiry` and `Quantity` draw a batch alike in table and
 * card.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { daysToExpiry, expiryText } from '#src/domain/catalogue/expiry.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import type { BatchRecord } from '#src/domain/catalogue/stock-records.ts'
import { matchesExpiryFilter, productBatchesApi } from '#src/domain/stock/batches.ts'
import { stockQueries } from '#src/domain/stock/use-stock.ts'
import { useProductBatches } from '#src/domain/stock/use-stock-documents.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { StatPill } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { BatchQtyDialog, NewBatchDialog } from './batch-dialogs.tsx'
import { ProductFilter } from './chosen-product.tsx'

/**
 * Each open dialog carries the record it was opened with, so choosing another product or filter
 * meanwhile doesn't change what the dialog works on. Null means that none is open, and two can't
 * be open at once.
 */
type OpenDialog = { kind: 'new'; product: ProductRecord } | { kind: 'quantity'; batch: BatchRecord } | null

/**
 * The keys do double duty: they type the filter state below and go to `matchesExpiryFilter` as
 * they are. `as const` keeps them literal, so a misspelt key fails to compile. The order here is
 * the order of the pills.
 */
const expiryFilters = [
  { key: 'all', label: 'الكل', tone: 'primary' },
  { key: 'near', label: 'قريبة الانتهاء', tone: 'warning' },
  { key: 'expired', label: 'منتهية', tone: 'danger' },
] as const

/** Which pieces expire when: those of one product, or all that have expired or soon will. */
export default function BatchesPage() {
  const api = useApi()
  const money = useMoney()
  // Null stands for no choice, which changes more than the query: the table gains a product
  // column, the button for a new batch is disabled, and the empty list gets another text.
  const [product, setProduct] = useState<ProductRecord | null>(null)
  // The cast gives the filter the type of all keys in `expiryFilters` instead of one inferred from
  // 'all' alone.
  const list = useListState({ expiry: 'all' as (typeof expiryFilters)[number]['key'] })
  const { expiry } = list.filters
  const query = useProductBatches(product?.id ?? null)
  const batches = query.data
  // Undefined until the query has data, and that is what disables the export. A filter that
  // matches nothing gives an empty array, which is truthy, so an empty list can still be exported.
  const shown = batches?.filter((batch) => matchesExpiryFilter(batch, expiry))
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // The batch given to `run` reaches both the question and the call. There is one such action for
  // the whole page, so its `busy` disables the delete button of every row while one deletion is
  // running.
  const remove = useAction({
    call: ({ id }: BatchRecord) => productBatchesApi.remove(api, id),
    confirm: ({ batch_number }) => ({
      title: 'حذف الدفعة',
      body: `حذف الدفعة ${batch_number} نهائياً؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف الدفعة',
    refresh: stockQueries,
  })

  // Used by the last table column and by the card, so both offer the same two buttons.
  const actions = (batch: BatchRecord) => (
    <span className="inline-flex gap-1">
      <IconButton icon="tune" title="تعديل الكمية" onClick={() => setDialog({ kind: 'quantity', batch })} />
      <IconButton
        icon="delete"
        tone="danger"
        title="حذف"
        disabled={remove.busy}
        onClick={() => void remove.run(batch)}
      />
    </span>
  )
  // With a product chosen, its name would only repeat itself from row to row, so that column is
  // left out. The cost and action columns are built here because they need `money` and `actions`
  // from the component; the others stand at module level.
  const columns: DataTableColumn<BatchRecord>[] = [
    ...(product ? [] : [productColumn]),
    ...batchColumns,
    {
      key: 'cost',
      header: 'التكلفة',
      align: 'figure',
      cell: (batch) => <span className="num">{money.format(batch.cost_price)}</span>,
    },
    { key: 'actions', align: 'end', cell: actions },
  ]

  // The pills count over `batches`, not `shown`: picking one filter leaves the figures on the
  // others as they were. `??` shows the dots only while nothing is loaded; a count of 0 appears as
  // 0.
  return (
    <Page>
      <PageHeader
        title="دفعات الأصناف"
        actions={
          <>
            <ExportButton disabled={!shown} payload={() => shown && batchExport(product, shown, money)} />
            <Button
              size="sm"
              variant="primary"
              icon="add"
              disabled={!product}
              title={product ? undefined : 'اختر صنفاً أولاً'}
              onClick={() => product && setDialog({ kind: 'new', product })}
            >
              دفعة جديدة
            </Button>
          </>
        }
      />
      <FilterBar>
        <ProductFilter
          product={product}
          onPick={setProduct}
          placeholder="اختر صنفاً لعرض دفعاته"
          clearLabel="كل الأصناف"
          onClear={() => setProduct(null)}
        >
          — الرصيد الكلي <span className="num">{formatQtyCompact(product?.stock_qty)}</span> {product?.unit}
        </ProductFilter>
        {expiryFilters.map(({ key, label, tone }) => (
          <StatPill
            key={key}
            label={label}
            tone={tone}
            value={batches?.filter((batch) => matchesExpiryFilter(batch, key)).length ?? '…'}
            selected={expiry === key}
            onClick={() => list.setFilter('expiry', key)}
          />
        ))}
      </FilterBar>
      <ListBody
        query={query}
        rows={shown}
        rowKey={(batch) => batch.id}
        columns={columns}
        card={(batch) => (
          <RowCard
            title={<Name>{batch.product_name ?? '—'}</Name>}
            notes={
              <>
                <b className="num">{batch.batch_number}</b>
                <Expiry batch={batch} />
              </>
            }
            end={<Quantity batch={batch} />}
            actions={actions(batch)}
          />
        )}
        empty={
          product
            ? {
                icon: 'layers_outlined',
                title: 'لا توجد دفعات لهذا الصنف',
                hint: 'أضف دفعة جديدة أو استلم أمر شراء برقم دفعة',
              }
            : {
                icon: 'layers_outlined',
                title: 'لا توجد دفعات منتهية أو قريبة الانتهاء',
                hint: 'اختر صنفاً لعرض دفعاته',
              }
        }
      />
      {dialog?.kind === 'new' && <NewBatchDialog product={dialog.product} onClose={close} />}
      {dialog?.kind === 'quantity' && <BatchQtyDialog batch={dialog.batch} onClose={close} />}
    </Page>
  )
}

const productColumn: DataTableColumn<BatchRecord> = {
  key: 'product',
  header: 'الصنف',
  cell: (batch) => <Name>{batch.product_name ?? '—'}</Name>,
}

const batchColumns: DataTableColumn<BatchRecord>[] = [
  { key: 'no', header: 'رقم الدفعة', ltr: true, cell: (batch) => <b>{batch.batch_number}</b> },
  { key: 'expiry', header: 'الصلاحية', cell: (batch) => <Expiry batch={batch} /> },
  {
    key: 'qty',
    header: 'الكمية',
    align: 'figure',
    cell: (batch) => <Quantity batch={batch} />,
  },
]

/**
 * Nothing left is greyed: 0 and -2 are both muted, 1 is not.
 */
const Quantity = ({ batch: { qty } }: { batch: BatchRecord }) => (
  <span className={classNames('num font-bold', qty <= 0 && 'text-hint')}>{formatQtyCompact(qty)}</span>
)

function Expiry({ batch }: { batch: BatchRecord }) {
  const days = daysToExpiry(batch)
  // Expired batches count as near too, and the sign then picks the colour: -3 is bold and red, 0
  // and 30 are bold in the warning colour, 31 is plain. Null, a batch without a day count, stays
  // plain as well. The 30 belongs to this colouring alone; changing it doesn't move the expiry
  // filter.
  const near = days !== null && days <= 30
  return (
    <span
      className={classNames(
        'inline-flex flex-wrap items-baseline gap-x-1.5',
        near && 'font-bold',
        near && (days < 0 ? 'text-danger' : 'text-warning-ink'),
      )}
    >
      <span className="num">{formatDate(batch.expiry_date)}</span>
      <span className="text-2xs">· {expiryText(batch)}</span>
    </span>
  )
}

/**
 * Takes the rows as filtered on the page, so the exported table holds what the list shows.
 * Columns, row cells and footer cells match by position: a new column needs an entry in all three.
 */
function batchExport(
  product: ProductRecord | null,
  batches: readonly BatchRecord[],
  money: MoneyFormatter,
): ExportTable {
  // The total adds up the raw quantities and formats only the sum: batches of 5 and 7 give a count
  // of 2 and a quantity of 12. The sum starts from 0, so an empty list totals 0 instead of
  // throwing.
  return {
    title: 'دفعات الأصناف',
    fileBaseName: 'product_batches',
    subtitle: product?.name ?? 'الدفعات المنتهية والقريبة',
    columns: ['الصنف', 'رقم الدفعة', 'الصلاحية', 'الكمية', 'التكلفة', 'الحالة'],
    rows: batches.map((batch) => [
      batch.product_name ?? product?.name ?? '—',
      batch.batch_number,
      formatDate(batch.expiry_date),
      formatQtyCompact(batch.qty),
      money.number(batch.cost_price),
      expiryText(batch),
    ]),
    footerTotals: [
      'الإجمالي',
      `${batches.length} دفعة`, // untranslated: exports are Arabic
      '',
      formatQtyCompact(batches.reduce((sum, { qty }) => sum + qty, 0)),
      '',
      '',
    ],
  }
}
