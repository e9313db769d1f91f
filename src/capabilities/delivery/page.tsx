/*
 * Lists delivery notes by page, with filters, and lets the user create, edit, print, delete,
 * export them or change their status. Status, date range and search text form one filter, which
 * feeds both the list query and the export, so the two select by the same terms. A card only
 * reports an action key; the handler from `useNoteActions` turns it into a dialog, a printout or a
 * server call. An address that names a sale is a second way into the dialog: the sale, its items
 * and its refunds are read first and become a draft. Closing the dialog clears that address.
 */
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { DocumentCard, documentActions } from '#src/domain/documents/document-card.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { refundsApi } from '#src/domain/sales/refunds.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, StatPill } from '#src/ui/notice.tsx'
import { usePrintedStore } from '#src/ui/printed-store.ts'
import { printDocumentHtml } from '#src/ui/report-print.ts'
import { SearchInput } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  buildDeliveryPrefill,
  type DeliveryFilter,
  type DeliveryNote,
  type DeliveryStatus,
  deliveryNotesService,
  deliveryStatuses,
  deliveryStatusInfo,
  withoutReturned,
} from './delivery-notes.ts'
import { deliveryNoteHtml } from './delivery-print.ts'
import { DeliveryNoteDialog, type DeliveryStart } from './note-dialog.tsx'
import { deliveryQueries, useDeliveryCounts, useDeliveryNotes } from './use-delivery-notes.ts'

/**
 * Null means closed. A `new` dialog without `start` comes from the button in the header, one with
 * `start` from a sale in the address.
 */
type OpenDialog = { kind: 'new'; start?: DeliveryStart } | { kind: 'edit'; note: DeliveryNote } | null

/** `?new=1&sale=<id>` begins a note for the goods of this sale. */
export default function DeliveryNotesPage() {
  const api = useApi()
  const list = useListState<Pick<DeliveryFilter, 'status' | 'date'>>({ status: 'all', date: allDatesRange })
  const { status, date } = list.filters
  // Trimmed here and not in the list state, so the box keeps the spaces that the user types while
  // " 12 " and "12" ask the server for the same rows.
  const filter: DeliveryFilter = { status, date, search: list.search.trim() }
  const query = useDeliveryNotes({ ...filter, page: list.page, pageSize: list.pageSize })
  // Asked for without the filter, so the figures on the pills do not follow the chosen dates or
  // the search text.
  const counts = useDeliveryCounts().data
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const leaveSale = useSaleOfAddress((start) => setDialog({ kind: 'new', start }))
  const choose = useNoteActions((note) => setDialog({ kind: 'edit', note }))
  const total = query.data?.total

  // The page and its size come from `allPages` and not from the pager of the list, so the export
  // reaches beyond the rows on screen.
  const everything = async () =>
    notesExport(
      await allPages(
        async (page, pageSize) => (await deliveryNotesService.page(api, { ...filter, page, pageSize })).rows,
      ),
      date,
    )
  // Until the counts arrive the pill shows "…". A count of 0 still shows as 0, because `??`
  // replaces only null and undefined.
  const pill = (key: DeliveryFilter['status'], value: number | undefined) => ({
    value: value ?? '…',
    selected: status === key,
    onClick: () => list.setFilter('status', key),
  })
  return (
    <Page>
      <PageHeader
        title="سندات التوصيل"
        actions={
          <>
            {typeof total === 'number' && <Badge title="المعروض">{total}</Badge>}
            <ExportButton disabled={!query.data} payload={everything} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
              سند جديد
            </Button>
          </>
        }
      />
      <ScrollRow>
        <StatPill label="الكل" tone="muted" {...pill('all', counts?.total)} />
        <StatPill label="قيد التوصيل" tone="primary" {...pill('pending', counts?.pending)} />
        <StatPill label="تم التسليم" tone="success" {...pill('delivered', counts?.delivered)} />
        <StatPill label="ملغي" tone="danger" {...pill('cancelled', counts?.cancelled)} />
      </ScrollRow>
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث برقم السند أو العميل أو السائق أو المركبة..."
          aria-label="بحث"
          className="min-w-44 flex-1 md:max-w-96"
        />
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(note) => <NoteCard note={note} onAction={(key) => void choose(key, note)} />}
        pager={{ ...list, total: total ?? null }}
        empty={{ icon: 'truck', title: 'لا توجد سندات توصيل' }}
      />
      {dialog && (
        <DeliveryNoteDialog
          {...(dialog.kind === 'edit' ? { existing: dialog.note } : { start: dialog.start })}
          onClose={() => {
            // The address has to be cleared along with the dialog, or a reload of the page would
            // begin the same note again. After a dialog opened by a button, `leaveSale` finds no
            // `new` in the address and does nothing.
            setDialog(null)
            leaveSale()
          }}
        />
      )}
    </Page>
  )
}

/** Reads the sale that the address names, once; the answer takes it out of the address again. */
function useSaleOfAddress(onRead: (start: DeliveryStart) => void): () => void {
  const api = useApi()
  const [params, setParams] = useSearchParams()
  // Both parameters are needed: `sale` without `new=1`, or `new=1` without `sale`, gives null and
  // nothing is read.
  const saleId = params.get('new') === '1' ? params.get('sale') : null

  // biome-ignore lint/correctness/useExhaustiveDependencies: the page opens the dialog for each sale once
  useEffect(() => {
    if (!saleId) return
    // Belongs to this run of the effect alone. If the address moves from sale A to sale B, the
    // cleanup turns A's flag off, and a late answer for A neither opens a dialog nor shows an
    // error.
    let isHere = true
    // A sale that is not found answers null and opens nothing, without a message. The errors
    // thrown by `readStart` reach the user as a toast.
    readStart(api, saleId).then(
      (start) => isHere && start && onRead(start),
      (error) => isHere && toast.error(error),
    )
    return () => {
      isHere = false
    }
  }, [api, saleId])

  return () => {
    if (!params.has('new')) return
    // Edits a copy, so that other parameters of the address survive and the current `params`
    // object stays as it is.
    const next = new URLSearchParams(params)
    next.delete('new')
    next.delete('sale')
    // Replaces the history entry, so that the back button does not return to the address that
    // opens the dialog.
    setParams(next, { replace: true })
  }
}

/**
 * Gathers what a note for this sale starts with. The first three reads do not depend on each other
 * and run together; the items of the refunds must wait, since they need the refund ids. Gives null
 * for an unknown sale and throws a message for the user when the sale is voided or nothing of it
 * is left to deliver.
 */
async function readStart(api: ReturnType<typeof useApi>, saleId: string): Promise<DeliveryStart | null> {
  const [sale, sold, refunds] = await Promise.all([
    salesApi.byId(api, saleId),
    salesApi.items(api, saleId),
    refundsApi.bySale(api, saleId),
  ])
  if (!sale) return null
  if (sale.status === 'voided') throw new Error('هذه الفاتورة ملغاة — لا أصناف منها للتوصيل')
  // One read for each refund; if one fails, the whole start fails, so a draft is not built from
  // half of the returns. Without refunds this is an empty list.
  const returned = await Promise.all(refunds.map(({ id }) => refundsApi.items(api, id)))
  const items = withoutReturned(sold, returned.flat())
  if (items.length === 0) throw new Error('أُرجعت أصناف هذه الفاتورة كلها — لا شيء منها للتوصيل')
  const { customer_id: customerId, customer_name: customerName, invoice_number: invoiceNumber } = sale
  // Whoever may not read customers writes the address down.
  const address = customerId && (await deliveryNotesService.addressOf(api, customerId).catch(() => null))
  // `address` is empty when the sale has no customer or the customer could not be read; the draft
  // is built all the same.
  return { draft: buildDeliveryPrefill({ invoiceNumber, customerName, address }, items), saleId, customerId }
}

/**
 * Joins the actions of a card behind one function. Editing is handed back to the page, which owns
 * the dialog, while the status change and the deletion go to the server and then refresh
 * `deliveryQueries`.
 */
function useNoteActions(edit: (note: DeliveryNote) => void) {
  const api = useApi()
  const store = usePrintedStore()
  const setStatus = useAction({
    call: ({ note, status }: { note: DeliveryNote; status: DeliveryStatus }) =>
      deliveryNotesService.setStatus(api, note, status),
    refresh: deliveryQueries,
  })
  const remove = useAction({
    call: ({ id }: DeliveryNote) => deliveryNotesService.remove(api, id),
    confirm: ({ note_number }) => ({
      title: withEnglish('حذف السند', 'Delete delivery note'),
      body: `هل تريد حذف السند "${note_number}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: deliveryQueries,
  })

  async function print(note: DeliveryNote): Promise<void> {
    // The sale is read only for its invoice number. If that read fails, the note still prints,
    // with null in place of the number.
    const sale = note.sale_id && (await salesApi.byId(api, note.sale_id).catch(() => null))
    await printDocumentHtml(
      deliveryNoteHtml(note, { store, invoiceNumber: sale ? sale.invoice_number : null }),
    )
  }

  // A key other than edit, print or delete is taken for a status: "status:delivered" loses its
  // prefix and becomes "delivered". The cast checks nothing at run time, so a new kind of action
  // needs its own branch before the last one.
  return async (key: string, note: DeliveryNote): Promise<void> => {
    if (key === 'edit') edit(note)
    else if (key === 'print') await print(note)
    else if (key === 'delete') await remove.run(note)
    else await setStatus.run({ note, status: key.replace('status:', '') as DeliveryStatus })
  }
}

/**
 * Each `status` ends up in `setStatus` as the new value, so it has to be a real `DeliveryStatus`.
 * `as const` keeps the literal types.
 */
const moves = [
  { status: 'delivered', label: 'تحديد كمُسلَّم' },
  { status: 'cancelled', label: 'إلغاء السند' },
  { status: 'pending', label: 'إرجاع لقيد التوصيل' },
] as const

function NoteCard({ note, onAction }: { note: DeliveryNote; onAction: (key: string) => void }) {
  const { phone } = useViewport()
  // Tone and badge both follow this key and not the raw status. Pending and delivered have tones
  // of their own; what remains, cancelled included, is muted.
  const { key } = deliveryStatusInfo(note.status)
  return (
    <DocumentCard
      icon="local_shipping"
      tone={key === 'pending' ? 'primary' : key === 'delivered' ? 'success' : 'muted'}
      number={note.note_number}
      badges={<Badge {...deliveryStatuses.badge(key)} />}
      end={<span className="num shrink-0 text-2xs text-secondary">{formatDate(note.created_at)}</span>}
      actions={documentActions(note.status, moves)}
      onAction={onAction}
    >
      {note.customer_name ? (
        <Name className="font-semibold text-ink">{note.customer_name}</Name>
      ) : (
        withEnglish('بدون عميل', 'No customer')
      )}
      {note.driver_name && <Name>{note.driver_name}</Name>}
      {note.vehicle_no && !phone && <Name>{note.vehicle_no}</Name>}
      {`${note.items_json.length} بند`}
    </DocumentCard>
  )
}

/**
 * The cells of a row must stay in the order of `columns`, as nothing but position ties them
 * together. A note without a customer gets the same Arabic words as on its card, so the cell is
 * not blank.
 */
const notesExport = (notes: readonly DeliveryNote[], date: DateRange): ExportTable => ({
  title: 'تقرير سندات التوصيل',
  fileBaseName: 'delivery_notes',
  subtitle: dateRangeLabel(date),
  columns: ['رقم السند', 'التاريخ', 'العميل', 'الحالة', 'السائق', 'المركبة', 'عدد البنود'],
  rows: notes.map((note) => [
    note.note_number,
    formatDate(note.created_at),
    note.customer_name || 'بدون عميل',
    deliveryStatusInfo(note.status).label,
    note.driver_name,
    note.vehicle_no,
    String(note.items_json.length),
  ]),
})
