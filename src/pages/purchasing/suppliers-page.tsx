/*
 * Lists suppliers page by page under a search and a period, and is the starting point for adding,
 * editing, paying, deleting and looking into them. The list state feeds the page query, while the
 * figures on top come from a separate query that knows only the period. One dialog state holds the
 * kind of dialog and the supplier it is for; the row buttons, the row click and the detail dialog
 * all work by setting it. Deleting goes through `askToRemove`, which turns away suppliers who are
 * still owed. The export loads the full supplier list and applies search and period itself.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel, inDateRange } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { type Supplier, suppliersApi } from '#src/domain/purchasing/suppliers.ts'
import { supplierQueries, useSupplierStats, useSuppliersPage } from '#src/domain/purchasing/use-purchasing.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { sumOf } from './sums.ts'
import { SupplierDetailDialog } from './supplier-detail-dialog.tsx'
import { SupplierFormDialog } from './supplier-form-dialog.tsx'
import { SupplierHistoryDialog } from './supplier-history-dialog.tsx'
import { SupplierPaymentDialog } from './supplier-payment-dialog.tsx'
import { SupplierStatementDialog } from './supplier-statement-dialog.tsx'

/**
 * Every kind but `add` carries a supplier, so the dialogs for an existing record can't be opened
 * without one. The kinds with a supplier share one member, which lets the detail dialog switch to
 * another kind by spreading the current state.
 */
type OpenDialog =
  { kind: 'add' } | { kind: 'edit' | 'detail' | 'pay' | 'history' | 'statement'; supplier: Supplier } | null

/**
 * The one test for debt on this page: it governs the payment button, the badge, the colour of the
 * balance and whether a delete may go ahead. A balance of 0 or below counts as settled.
 */
const isOwed = ({ balance }: Supplier) => balance > 0

/** Who delivers, and what each of them gets. */
export default function SuppliersPage() {
  const api = useApi()
  const money = useMoney()
  const list = useListState<{ date: DateRange }>({ date: allDatesRange })
  // `list.params` carries the search and the period, and the export is given the same object, so
  // both start from the same filter.
  const query = useSuppliersPage(list.params)
  // Depends on the period alone: typing a search narrows the rows but leaves these figures as they
  // are. Until they arrive, the badge in the title and the cards are not drawn.
  const stats = useSupplierStats(list.filters.date).data
  // Holds the supplier as he was when the row was clicked; a later refresh of the list does not
  // change the copy in an open dialog.
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // Carries its own confirmation, so callers just run it. The failure text hints at linked
  // records, as a supplier without debt may still have some.
  const remove = useAction({
    call: ({ id }: Supplier) => suppliersApi.remove(api, id),
    confirm: ({ name }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف المورد "${name}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف المورد',
    failure: 'تعذّر حذف المورد — قد يكون مرتبطًا بعمليات',
    refresh: supplierQueries,
  })

  // Comes before `remove` so that a supplier with a balance never gets to the delete question.
  function askToRemove(supplier: Supplier): void {
    // With a balance of 0 this goes on to the confirmation in `remove`; with 250 it falls through
    // to a notice that names the amount, and no delete is run. `return void` ends the function
    // while dropping the result of `run`.
    if (!isOwed(supplier)) return void remove.run(supplier)
    void confirmDialog({
      title: 'تنبيه',
      body: `لا يمكن حذف المورد "${supplier.name}" لأن عليه رصيد ${money.format(supplier.balance)}`,
      confirmLabel: 'حسناً',
      notice: true,
    })
  }

  // Used as the last table column and on the card. The delete button stays enabled for a supplier
  // who is owed, because the click is what explains the refusal; it is disabled only while a
  // delete is running, and then on all rows, since they share one `remove`.
  const actions = (supplier: Supplier) => (
    <span className="inline-flex gap-1">
      {isOwed(supplier) && (
        <IconButton
          icon="payments"
          tone="success"
          title="تسجيل دفعة"
          onClick={() => setDialog({ kind: 'pay', supplier })}
        />
      )}
      <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ kind: 'edit', supplier })} />
      <IconButton
        icon="delete"
        tone="danger"
        title="حذف"
        disabled={remove.busy}
        onClick={() => askToRemove(supplier)}
      />
    </span>
  )

  // Shared by the table and the card; only an owed balance is coloured, a settled or negative one
  // keeps the normal text colour.
  const balance = (supplier: Supplier) => (
    <span className={`num font-semibold ${isOwed(supplier) ? 'text-danger' : ''}`}>
      {money.format(supplier.balance)}
    </span>
  )

  // Built anew on each render, because the cells close over `money`, the dialog setter and the
  // busy state of `remove`.
  const columns: DataTableColumn<Supplier>[] = [
    { key: 'name', header: 'الاسم', cell: ({ name }) => <Name className="font-semibold">{name}</Name> },
    { key: 'phone', header: 'الهاتف', ltr: true, cell: ({ phone }) => phone },
    {
      key: 'since',
      header: 'تاريخ الإضافة',
      ltr: true,
      hideOnMobile: true,
      cell: (supplier) => formatDate(supplier.created_at),
    },
    { key: 'state', header: 'الحالة', cell: (supplier) => <DueBadge supplier={supplier} /> },
    { key: 'balance', header: 'الرصيد', align: 'figure', cell: balance },
    { key: 'actions', align: 'end', width: 128, cell: actions },
  ]

  // From the detail dialog, `{ ...dialog, kind: 'pay' }` keeps the supplier and swaps only the
  // kind, so the detail dialog gives way to the payment dialog, and closing that one leads back to
  // the list. The export waits for the first page of data before it is enabled, then fetches all
  // suppliers at the moment it is asked for its payload.
  return (
    <Page>
      <PageHeader
        title={<>الموردون {stats && <Badge className="num align-middle">{stats.total}</Badge>}</>}
        actions={
          <>
            <ExportButton
              disabled={!query.data}
              payload={async () => suppliersExport(await suppliersApi.all(api), list.params, money)}
            />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'add' })}>
              إضافة مورد
            </Button>
          </>
        }
      />
      {stats && (
        <Figures>
          <StatCard icon="truck" tone="success" label="نشط" value={stats.active} />
          <StatCard icon="payments" label="إجمالي الأرصدة" value={money.format(stats.totalBalance)} />
        </Figures>
      )}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث بالاسم أو الهاتف..."
          aria-label="ابحث بالاسم أو الهاتف"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <DateRangePicker
          dense
          value={list.filters.date}
          onChange={(range) => list.setFilter('date', range)}
        />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        columns={columns}
        onRowClick={(supplier) => setDialog({ kind: 'detail', supplier })}
        pager={{ ...list, total: query.data?.total }}
        empty={{ icon: 'truck', title: list.filtered ? 'لا توجد نتائج' : 'لا يوجد موردون' }}
        card={(supplier) => (
          <RowCard
            title={<Name>{supplier.name}</Name>}
            notes={
              <>
                <DueBadge supplier={supplier} />
                <span className="num">{supplier.phone}</span>
              </>
            }
            end={balance(supplier)}
            actions={actions(supplier)}
          />
        )}
      />
      {dialog?.kind === 'add' && <SupplierFormDialog onClose={close} />}
      {dialog?.kind === 'edit' && <SupplierFormDialog existing={dialog.supplier} onClose={close} />}
      {dialog?.kind === 'pay' && <SupplierPaymentDialog supplier={dialog.supplier} onClose={close} />}
      {dialog?.kind === 'history' && <SupplierHistoryDialog supplier={dialog.supplier} onClose={close} />}
      {dialog?.kind === 'statement' && <SupplierStatementDialog supplier={dialog.supplier} onClose={close} />}
      {dialog?.kind === 'detail' && (
        <SupplierDetailDialog
          supplier={dialog.supplier}
          onClose={close}
          onEdit={() => setDialog({ ...dialog, kind: 'edit' })}
          onPay={() => setDialog({ ...dialog, kind: 'pay' })}
          onHistory={() => setDialog({ ...dialog, kind: 'history' })}
          onStatement={() => setDialog({ ...dialog, kind: 'statement' })}
        />
      )}
    </Page>
  )
}

/**
 * Has just two states, so a supplier with a negative balance is shown as settled too.
 */
const DueBadge = ({ supplier }: { supplier: Supplier }) =>
  isOwed(supplier) ? <Badge tone="danger">مستحق</Badge> : <Badge tone="success">مسدَّد</Badge>

/** All that the search and the period leave, not the page in view alone. */
function suppliersExport(
  all: readonly Supplier[],
  { search, date }: { search: string; date: DateRange },
  money: MoneyFormatter,
): ExportTable {
  // Prepared once from the search text, then applied to the name and phone of each supplier.
  const isFound = searched(search)
  // Both tests must hold, so a supplier whose name matches but who was added outside the period is
  // left out. The list on the page gets the same search and period through its query; a change to
  // what counts as a match has to be made on both sides, or the export and the list will differ.
  const suppliers = all.filter(
    ({ name, phone, created_at }) => isFound(name, phone) && inDateRange(date, created_at),
  )
  // The footer sums the filtered suppliers, not all that were fetched: balances of 100 and 40 left
  // by the filter give 140. It stands third, under the balance column, and has to move along if
  // the columns are reordered.
  return {
    title: 'الموردون',
    fileBaseName: 'suppliers',
    subtitle: dateRangeLabel(date),
    columns: ['الاسم', 'الجوال', 'الرصيد', 'تاريخ الإضافة'],
    rows: suppliers.map((supplier) => [
      supplier.name,
      supplier.phone ?? '—',
      money.format(supplier.balance),
      formatDate(supplier.created_at),
    ]),
    footerTotals: ['', '', money.format(sumOf(suppliers, ({ balance }) => balance)), ''],
  }
}
