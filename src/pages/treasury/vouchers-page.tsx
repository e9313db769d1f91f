/*
 * Shows receipts or payments of a chosen period, and lets a user with the permission add or delete
 * them. useDocuments joins the server's page with vouchers that still wait on this device, and its
 * results feed the list, the total and the export. The type and range in the list state steer the
 * request, the filter for local vouchers and the titles alike. The cell functions are shared by
 * the table columns and the phone cards, so both show the same thing.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { SourceEntriesButton } from '#src/domain/accounting/source-entries.tsx'
import {
  isAskedVoucher,
  queuedVoucher,
  type Voucher,
  type VoucherType,
  voucherMethodLabel,
  voucherPartyText,
  vouchersApi,
  voucherTypeLabel,
  waitingVoucherNote,
} from '#src/domain/accounting/vouchers.ts'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { firstVouchers } from '#src/offline/prefetch.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { StatPill, ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { DocumentNotes } from './document-notes.tsx'
import { NewVoucherDialog } from './new-voucher-dialog.tsx'
import { documentQueries, useDocuments } from './use-documents.ts'
import { usePrintVoucher } from './use-print-voucher.ts'

/**
 * The values are the voucher types themselves: the chosen one goes straight into the type filter.
 */
const views = [
  { value: 'receipt', label: 'سندات القبض', icon: 'arrow_downward' },
  { value: 'payment', label: 'سندات الصرف', icon: 'arrow_forward' },
] as const

/**
 * Rounds once after adding, so that float remainders don't pile up; an empty list gives 0.
 */
const sumOf = (vouchers: readonly Voucher[]) => round4(vouchers.reduce((sum, { amount }) => sum + amount, 0))

/** Money that came in or went out against an account, each with its paper to be signed. */
export default function VouchersPage() {
  const api = useApi()
  const money = useMoney()
  // Its cards have no row of totals.
  const { phone } = useViewport()
  const mayWrite = useHasPermission('vouchers')
  // Opens on receipts of all dates. The page size of 200 is also the limit below which no pager is
  // shown: 200 vouchers have none, 201 have one.
  const list = useListState<{ type: VoucherType; range: DateRange }>(
    { type: 'receipt', range: allDatesRange },
    { pageSize: 200 },
  )
  const { type, range } = list.filters
  const { page, pageSize } = list
  // What is left in documents is read below for its page, the server's answer, which is absent
  // while the device is cut off.
  const { query, rows, here, isWaiting, ...documents } = useDocuments({
    name: 'vouchers',
    kind: 'voucher_create',
    params: { type, range, page, pageSize },
    first: firstVouchers(type),
    // The filters and page used here must be those in params, since params form the query key: a
    // value used in the request but missing from the key would show the answer to an older
    // question.
    read: () => vouchersApi.page(api, list.filters, page, pageSize),
    queued: queuedVoucher,
    // Local vouchers never passed the server's filter, so the same type and range are applied to
    // them here.
    matching: (vouchers) => vouchers.filter((voucher) => isAskedVoucher(voucher, list.filters)),
  })
  // The dialog is mounted only while this is true, so each opening starts with a fresh form.
  const [isNew, setIsNew] = useState(false)
  const print = usePrintVoucher()
  // The server's total covers the whole filter, not just the page in view, and local vouchers are
  // added to it. With 1,200 from the server and one waiting voucher of 50 it is 1,250. When cut
  // off, the server's part is 0 and here holds everything that is known.
  const total = money.format(round4((documents.page?.total ?? 0) + sumOf(here)))

  // Asks first, naming the voucher number. The refresh reaches beyond the voucher list, as the
  // reversing entry also changes the ledger and what people owe.
  const cancel = useAction({
    call: ({ id }: Voucher) => vouchersApi.cancel(api, id),
    confirm: ({ voucher_number }) => ({
      title: 'حذف السند',
      body: `سيُرحَّل قيد عكسي للسند ${voucher_number} ثم يُحذف السند. لن تُحذف أي قيود — الأثر التدقيقي محفوظ. متابعة؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: (_, { voucher_number }) => `تم حذف السند ${voucher_number}`,
    failure: 'تعذّر حذف السند',
    refresh: documentQueries,
  })

  // Exports everything that matches the filters, not just the page in view: the server's pages are
  // fetched one after another on demand and placed after the local vouchers. If a page can't be
  // read, the promise rejects and no partial table comes out.
  async function everything(): Promise<ExportTable> {
    const posted = await allPages((next, size) => vouchersApi.list(api, list.filters, next, size))
    return vouchersExport([...here, ...posted], type, range, money)
  }

  // A waiting voucher can be printed, but it has no ledger entries to open and nothing on the
  // server to delete, so those two buttons are left out. Deleting also needs the write permission.
  const actions = (voucher: Voucher) => (
    <span className="flex justify-end gap-1">
      <IconButton icon="print" title="طباعة السند" onClick={() => print(voucher)} />
      {!isWaiting(voucher) && (
        <>
          <SourceEntriesButton sourceId={voucher.id} title={`قيود السند ${voucher.voucher_number}`} />
          {mayWrite && (
            <IconButton
              icon="delete"
              tone="danger"
              title="حذف السند"
              disabled={cancel.busy}
              onClick={() => void cancel.run(voucher)}
            />
          )}
        </>
      )}
    </span>
  )
  // The color follows the voucher's own type, not the filter, so it stays right while rows of the
  // previous answer are still shown.
  const amount = (voucher: Voucher) => (
    <b className={`num ${voucher.type === 'receipt' ? 'text-primary' : 'text-danger'}`}>
      {money.format(voucher.amount)}
    </b>
  )
  const number = (voucher: Voucher) => (
    <span className="inline-flex items-center gap-2">
      <span className="num font-mono font-semibold">{voucher.voucher_number}</span>
      <ToneBadge>{voucherMethodLabel(voucher.method)}</ToneBadge>
    </span>
  )
  const notes = (voucher: Voucher) => (
    <DocumentNotes notes={voucher.notes} isWaiting={isWaiting(voucher)} waitingNote={waitingVoucherNote} />
  )
  // The footer is laid out against this order: its label spans number, date, party and notes, the
  // total stands under the amount, and an empty cell closes the row under the actions.
  const columns: DataTableColumn<Voucher>[] = [
    { key: 'number', header: 'رقم السند', cell: number },
    { key: 'date', header: 'التاريخ', ltr: true, cell: ({ voucher_date }) => formatDate(voucher_date) },
    { key: 'party', header: 'الطرف', cell: (voucher) => <VoucherParty voucher={voucher} /> },
    {
      key: 'notes',
      header: 'ملاحظات',
      minWidth: '12rem',
      cell: notes,
    },
    { key: 'amount', header: 'المبلغ', align: 'figure', cell: amount },
    { key: 'actions', align: 'end', cell: actions },
  ]

  return (
    <Page>
      <PageHeader
        title="سندات القبض والصرف"
        actions={
          <>
            <ExportButton disabled={!rows?.length} payload={everything} />
            {mayWrite && (
              <Button size="sm" variant="primary" icon="plus" onClick={() => setIsNew(true)}>
                {type === 'receipt' ? 'سند قبض' : 'سند صرف'}
              </Button>
            )}
          </>
        }
      />
      <FilterBar>
        <SegmentedControl
          label="نوع السند"
          value={type}
          onChange={(next) => list.setFilter('type', next)}
          options={views}
        />
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
        {phone && rows && rows.length > 0 && <StatPill label="الإجمالي" value={total} />}
      </FilterBar>
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={({ id }) => id}
        columns={columns}
        isPending={isWaiting}
        card={(voucher) => (
          <RowCard
            title={number(voucher)}
            notes={
              <>
                {voucher.party_name && <VoucherParty voucher={voucher} />}
                <span className="num">{formatDate(voucher.voucher_date)}</span>
                {notes(voucher)}
              </>
            }
            end={amount(voucher)}
            actions={actions(voucher)}
          />
        )}
        footer={
          <tr>
            <TotalCell span={4}>الإجمالي</TotalCell>
            <TotalCell figure>{total}</TotalCell>
            <TotalCell />
          </tr>
        }
        {...(documents.page &&
          documents.page.count > pageSize && { pager: { ...list, total: documents.page.count } })}
        empty={{ icon: 'receipt', title: type === 'receipt' ? 'لا توجد سندات قبض' : 'لا توجد سندات صرف' }}
      />
      {isNew && <NewVoucherDialog type={type} onPrint={print} onClose={() => setIsNew(false)} />}
    </Page>
  )
}

/**
 * Without a name there is a dash, even if a type is set. A type other than 'supplier' is labelled
 * as a customer, and a missing type has no label.
 */
const VoucherParty = ({ voucher }: { voucher: Voucher }) => {
  const { party_name: name, party_type: type } = voucher
  if (!name) return <span className="text-hint">—</span>
  return (
    <span className="flex min-w-0 items-baseline gap-1.5">
      {type && <span className="text-secondary text-xs">{type === 'supplier' ? 'مورد' : 'عميل'}</span>}
      <Name>{name}</Name>
    </span>
  )
}

/**
 * Adds up the rows it is given instead of taking the total on screen, so the footer always fits
 * the exported rows. Each row and the footer have seven cells in the order of the columns; a new
 * column must be added to all three.
 */
const vouchersExport = (
  vouchers: readonly Voucher[],
  type: VoucherType,
  range: DateRange,
  money: MoneyFormatter,
): ExportTable => ({
  title: type === 'receipt' ? 'سندات القبض' : 'سندات الصرف',
  fileBaseName: `${type}_vouchers`,
  subtitle: `الفترة: ${dateRangeLabel(range)}`,
  columns: ['رقم السند', 'التاريخ', 'النوع', 'الطرف', 'طريقة الدفع', 'ملاحظات', 'المبلغ'],
  rows: vouchers.map((voucher) => [
    voucher.voucher_number,
    formatDate(voucher.voucher_date),
    voucherTypeLabel(voucher.type),
    voucherPartyText(voucher),
    voucherMethodLabel(voucher.method),
    voucher.notes ?? '',
    money.format(voucher.amount),
  ]),
  footerTotals: ['الإجمالي', '', '', '', '', '', money.format(sumOf(vouchers))],
})
