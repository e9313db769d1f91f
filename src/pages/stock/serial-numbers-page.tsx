/*
 * Shows serial numbers page by page, filtered by product, status and search, with a pill per
 * status, an export and the dialogs for receiving and marking as defective. The product is kept in
 * state of its own, while status, search and page live in the list state; together they form one
 * `filter` that both the list and the export use. The rows of the current page then decide which
 * document numbers are looked up. Restoring runs straight from a row, whereas marking as defective
 * goes through its dialog to ask for a reason.
 */
import { useState } from 'react'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { type SerialRecord, serialStatuses, serialStatusLabel } from '#src/domain/catalogue/stock-records.ts'
import { serialNumbersApi } from '#src/domain/stock/serials.ts'
import { stockQueries } from '#src/domain/stock/use-stock.ts'
import {
  useSerialDocuments,
  useSerialNumbers,
  useSerialStatusCounts,
} from '#src/domain/stock/use-stock-documents.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, StatPill } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { ProductFilter } from './chosen-product.tsx'
import { MarkDefectiveDialog, ReceiveSerialsDialog } from './serial-dialogs.tsx'

/**
 * The defective dialog carries its serial in the state, so it cannot be open without one.
 */
type OpenDialog = { kind: 'receive' } | { kind: 'defective'; serial: SerialRecord } | null

/**
 * Statuses that are not listed here get an undefined tone.
 */
const pillTones: Record<string, 'danger' | 'warning'> = { defective: 'danger', returned: 'warning' }

/** Every piece that has a number of its own: where it is, and how long its warranty runs. */
export default function SerialNumbersPage() {
  const api = useApi()
  const [product, setProduct] = useState<ProductRecord | null>(null)
  // Null stands for all products, in the list as well as in the counts.
  const productId = product?.id ?? null
  const list = useListState({ status: null as string | null }, { pageSize: 50 })
  const { status } = list.filters
  // Holds no page, so that the export can pass it on as it is; the list query adds `page` and
  // `pageSize` itself.
  const filter = { productId, status, search: list.search }
  const query = useSerialNumbers({ ...filter, page: list.page, pageSize: list.pageSize })
  // Depends on the rows of the query above. Until those arrive it is asked about an empty list,
  // and documents show as a dash.
  const documents = useSerialDocuments(query.data?.rows ?? []).data
  // Counted by product alone: neither the search nor the chosen status changes the figures on the
  // pills.
  const counts = useSerialStatusCounts(productId).data
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // No `confirm` here: one click on the row puts the number back in stock, and `restore.busy`
  // disables that button on the other rows meanwhile.
  const restore = useAction({
    call: (serial: SerialRecord) => serialNumbersApi.restore(api, serial),
    success: 'تمت إعادة الرقم إلى المخزون',
    refresh: stockQueries,
  })

  // Goes back to the first page along with the product. Otherwise someone on the third page of all
  // numbers who picks a product with 20 of them would look at an empty page, as 50 fit on one.
  function show(next: ProductRecord | null): void {
    setProduct(next)
    list.setPage(0)
  }

  // Reads the list anew with the current filter but without page limits, instead of using the rows
  // on screen. The two calls run in sequence because the documents are looked up for the serials
  // just read.
  async function exported(): Promise<ExportTable> {
    const serials = await serialNumbersApi.list(api, filter)
    return serialExport(product, serials, await serialNumbersApi.documents(api, serials))
  }

  // A number in stock can just be marked, a defective one just be restored; any other status, such
  // as returned, offers both. The table column and the card share this function.
  const actions = (serial: SerialRecord) => (
    <span className="inline-flex gap-1">
      {serial.status !== 'in_stock' && (
        <IconButton
          icon="undo"
          tone="success"
          title="إعادة للمخزون"
          disabled={restore.busy}
          onClick={() => void restore.run(serial)}
        />
      )}
      {serial.status !== 'defective' && (
        <IconButton
          icon="warning"
          tone="danger"
          title="وسم كتالف"
          onClick={() => setDialog({ kind: 'defective', serial })}
        />
      )}
    </span>
  )
  // `serialColumns` is declared further down the module. That is fine, as this runs on render,
  // after the module has been evaluated. The columns added here need the state of the page: the
  // looked-up documents and the actions.
  const columns: DataTableColumn<SerialRecord>[] = [
    ...serialColumns,
    {
      key: 'doc',
      header: 'المستند',
      cell: (serial) => <span className="num font-mono text-xs">{documentOf(serial, documents)}</span>,
    },
    {
      key: 'warranty',
      header: 'الضمان',
      cell: (serial) => <Warranty until={serial.warranty_until} />,
    },
    { key: 'actions', align: 'end', cell: actions },
  ]

  // The first pill adds up the counts of all statuses, and a status without an entry shows 0; `…`
  // means that the counts are not read yet. The export waits for the first list data. The
  // receiving dialog starts with the product of the filter, if there is one.
  return (
    <Page>
      <PageHeader
        title="الأرقام التسلسلية"
        actions={
          <>
            <ExportButton disabled={!query.data} payload={exported} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'receive' })}>
              استلام أرقام
            </Button>
          </>
        }
      />
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث برقم تسلسلي (في كل الأصناف)"
          className="min-w-56 flex-1 md:max-w-80"
        />
        <ProductFilter
          product={product}
          onPick={show}
          placeholder="تصفية بصنف"
          clearLabel="كل الأصناف"
          onClear={() => show(null)}
        />
      </FilterBar>
      <ScrollRow>
        <StatPill
          label="الكل"
          value={counts ? [...counts.values()].reduce((sum, count) => sum + count, 0) : '…'}
          selected={status === null}
          onClick={() => list.setFilter('status', null)}
        />
        {serialStatuses.rows.map(({ key }) => (
          <StatPill
            key={key}
            label={serialStatuses.shown(key)}
            tone={pillTones[key]}
            value={counts ? (counts.get(key) ?? 0) : '…'}
            selected={status === key}
            onClick={() => list.setFilter('status', key)}
          />
        ))}
      </ScrollRow>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={(serial) => serial.id}
        columns={columns}
        card={(serial) => (
          <RowCard
            title={<span className="num">{serial.serial}</span>}
            notes={
              <>
                <SerialStatus serial={serial} />
                <Name>{serial.product_name ?? '—'}</Name>
                {(serial.sale_id ?? serial.purchase_order_id) && (
                  <span className="num">{documentOf(serial, documents)}</span>
                )}
                {serial.warranty_until && (
                  <span>
                    الضمان <Warranty until={serial.warranty_until} />
                  </span>
                )}
              </>
            }
            actions={actions(serial)}
          />
        )}
        pager={{ ...list, total: query.data?.total }}
        empty={{
          icon: 'qr_code_2',
          title: 'لا توجد أرقام تسلسلية مطابقة',
          hint: 'استلم أرقاماً جديدة أو استلم أمر شراء لصنف متتبَّع بالأرقام',
        }}
      />
      {dialog?.kind === 'receive' && <ReceiveSerialsDialog product={product} onClose={close} />}
      {dialog?.kind === 'defective' && <MarkDefectiveDialog serial={dialog.serial} onClose={close} />}
    </Page>
  )
}

const serialColumns: DataTableColumn<SerialRecord>[] = [
  { key: 'serial', header: 'الرقم التسلسلي', ltr: true, cell: (serial) => <b>{serial.serial}</b> },
  { key: 'product', header: 'الصنف', cell: (serial) => <Name>{serial.product_name ?? '—'}</Name> },
  {
    key: 'status',
    header: 'الحالة',
    cell: (serial) => <SerialStatus serial={serial} />,
  },
]

/**
 * The notes of the serial show as the title of its badge; with null notes the title is left out.
 */
const SerialStatus = ({ serial }: { serial: SerialRecord }) => (
  <Badge {...serialStatuses.badge(serial.status)} title={serial.notes ?? undefined} />
)

/**
 * A number that was both bought and sold shows its sale, as `sale_id` is tried first. The dash
 * covers a number without a document, one whose document was not found and a lookup that is still
 * running.
 */
const documentOf = (
  { sale_id, purchase_order_id }: SerialRecord,
  numbers: ReadonlyMap<string, string> | undefined,
): string => numbers?.get(sale_id ?? purchase_order_id ?? '') ?? '—'

function Warranty({ until }: { until: string | null }) {
  if (!until) return '—'
  // Cuts a timestamp down to its day, so two ISO dates are compared as text, which sorts them by
  // time. The last day itself still counts as covered.
  const isValid = until.slice(0, 10) >= todayIso()
  return (
    <span className={isValid ? 'num font-semibold text-primary' : 'num text-secondary'}>
      {`${formatDate(until)}${isValid ? ' ✓' : ''}`}
    </span>
  )
}

/**
 * Builds the table from the serials and documents it is given and reads nothing from the page, so
 * both must come from the same query.
 */
function serialExport(
  product: ProductRecord | null,
  serials: readonly SerialRecord[],
  documents: ReadonlyMap<string, string>,
): ExportTable {
  // Headings, row cells and footer cells are matched by position: each has six entries, and a new
  // column has to be added to all three at the same place. The subtitle names the product filter;
  // a status or search that also narrowed the rows is not mentioned in it.
  return {
    title: 'الأرقام التسلسلية',
    fileBaseName: 'serial_numbers',
    subtitle: product?.name ?? 'كل الأصناف',
    columns: ['الرقم التسلسلي', 'الصنف', 'الحالة', 'الفاتورة/الأمر', 'الضمان حتى', 'التاريخ'],
    rows: serials.map((serial) => [
      serial.serial,
      serial.product_name ?? '—',
      serialStatusLabel(serial.status),
      documentOf(serial, documents),
      formatDate(serial.warranty_until),
      formatDate(serial.created_at),
    ]),
    footerTotals: ['الإجمالي', `${serials.length} رقم`, '', '', '', ''],
  }
}
