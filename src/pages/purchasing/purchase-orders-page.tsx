/*
 * Shows the purchase orders of a date range with figures, filters, an export and the dialogs that
 * create, receive and inspect an order. The date range goes into the query, while status and
 * supplier search narrow the loaded orders in memory, so the figures keep covering the whole range
 * when those two change. One dialog state decides which dialog is open and carries the order it
 * works on. Deleting runs through an action that asks first and names purchasingQueries as what to
 * refresh.
 */
import { useMemo, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import {
  isOpenOrder,
  type PurchaseOrder,
  purchaseOrderStatuses,
  purchaseOrderStatusLabel,
  purchaseOrdersApi,
} from '#src/domain/purchasing/purchase-orders.ts'
import { purchasingQueries, usePurchaseOrders } from '#src/domain/purchasing/use-purchasing.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { NewPurchaseOrderDialog } from './new-purchase-order-dialog.tsx'
import { PurchaseOrderDetailDialog } from './purchase-order-detail-dialog.tsx'
import { ReceivePurchaseOrderDialog } from './receive-purchase-order-dialog.tsx'
import { sumOf } from './sums.ts'

/**
 * At most one dialog is open at a time. Receiving and detail can't be opened without an order;
 * null means that none is open.
 */
type OpenDialog = { kind: 'new' } | { kind: 'receive' | 'detail'; order: PurchaseOrder } | null

/**
 * The literal types kept by "as const" feed StatusFilter, so a filter added here won't compile
 * until passes has a test for it.
 */
const purchaseOrderFilters = [
  { value: 'all', label: 'الكل' },
  { value: 'pending', label: 'قيد الانتظار' },
  { value: 'received', label: 'مستلمة' },
] as const
type StatusFilter = (typeof purchaseOrderFilters)[number]['value']

const isReceived = ({ status }: PurchaseOrder) => status === 'received'
/**
 * The pending filter goes by isOpenOrder, as do the first figure and the receive button, so the
 * three agree on which orders are still open.
 */
const passes: Record<StatusFilter, (order: PurchaseOrder) => boolean> = {
  all: () => true,
  pending: isOpenOrder,
  received: isReceived,
}

/** What was ordered from suppliers, and what of it has come. */
export default function PurchaseOrdersPage() {
  const api = useApi()
  const money = useMoney()
  const list = useListState<{ status: StatusFilter; date: DateRange }>({ status: 'all', date: allDatesRange })
  const { status, date } = list.filters
  // One read for the figures and the list: the two always agree.
  const query = usePurchaseOrders({ status: 'all', date })
  // Stays undefined until the query has data, which the export and the list must cope with. An
  // order has to pass both the chip and the search.
  const orders = useMemo(() => {
    const isFound = searched(list.search)
    return query.data?.filter((order) => passes[status](order) && isFound(order.supplier_name))
  }, [query.data, status, list.search])
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // The number of removed orders decides the outcome: above 0 gives the success text, while 0
  // gives null there and a warning from onDone, because the request went through but deleted
  // nothing.
  const remove = useAction({
    call: ({ id }: PurchaseOrder) => purchaseOrdersApi.remove(api, id),
    confirm: () => ({
      title: 'تأكيد الحذف',
      body: 'هل تريد حذف أمر الشراء؟',
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: (removed) => (removed > 0 ? 'تم حذف أمر الشراء' : null),
    refresh: purchasingQueries,
    onDone: (removed) => {
      if (removed === 0) toast.warning('لا يمكن حذف أمر مستلم')
    },
  })

  // Used for the table column and for the cards. Receiving goes by isOpenOrder and deleting by the
  // exact status 'pending', so the two buttons need not appear together; an order that meets
  // neither gets an empty span. A deletion under way disables the delete button of every row.
  const actions = (order: PurchaseOrder) => (
    <span className="inline-flex gap-1">
      {isOpenOrder(order) && (
        <IconButton
          icon="arrow_downward"
          tone="primary"
          title="استلام"
          onClick={() => setDialog({ kind: 'receive', order })}
        />
      )}
      {order.status === 'pending' && (
        <IconButton
          icon="delete"
          tone="danger"
          title="حذف"
          disabled={remove.busy}
          onClick={() => void remove.run(order)}
        />
      )}
    </span>
  )

  const columns: DataTableColumn<PurchaseOrder>[] = [
    { key: 'supplier', header: 'المورد', cell: (order) => <SupplierOf order={order} /> },
    { key: 'number', header: 'رقم الأمر', ltr: true, cell: (order) => order.po_number ?? '—' },
    { key: 'date', header: 'التاريخ', ltr: true, cell: (order) => formatDate(order.created_at) },
    { key: 'status', header: 'الحالة', cell: (order) => <OrderStatus order={order} /> },
    {
      key: 'total',
      header: 'الإجمالي',
      align: 'figure',
      cell: (order) => <span className="num font-semibold">{money.format(order.total)}</span>,
    },
    { key: 'actions', align: 'end', width: 96, cell: actions },
  ]

  // The figures take query.data, while the list and the export take the filtered orders. With the
  // search narrowed to one supplier, the export holds and totals only his orders, while the
  // figures still count everybody's. Before the first data the export payload is undefined.
  return (
    <Page>
      <PageHeader
        title="أوامر الشراء"
        actions={
          <>
            <ExportButton payload={() => orders && ordersExport(orders, date, money)} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
              أمر شراء جديد
            </Button>
          </>
        }
      />
      {query.data && <OrderFigures orders={query.data} />}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث بالمورد..."
          aria-label="ابحث بالمورد"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <FilterChips
          label="الحالة"
          options={purchaseOrderFilters}
          value={status}
          onChange={(next) => list.setFilter('status', next)}
        />
        <DateRangePicker dense value={date} onChange={(range) => list.setFilter('date', range)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={orders}
        rowKey={(order) => order.id}
        columns={columns}
        onRowClick={(order) => setDialog({ kind: 'detail', order })}
        empty={{ icon: 'cart', title: list.filtered ? 'لا توجد نتائج' : 'لا توجد أوامر شراء' }}
        card={(order) => (
          <RowCard
            title={<SupplierOf order={order} />}
            notes={
              <>
                <OrderStatus order={order} />
                <span className="num">{order.po_number}</span>
                <span className="num">{formatDate(order.created_at)}</span>
              </>
            }
            end={<span className="num font-bold">{money.format(order.total)}</span>}
            actions={actions(order)}
          />
        )}
      />
      {dialog?.kind === 'new' && <NewPurchaseOrderDialog onClose={close} />}
      {dialog?.kind === 'receive' && <ReceivePurchaseOrderDialog order={dialog.order} onClose={close} />}
      {dialog?.kind === 'detail' && <PurchaseOrderDetailDialog order={dialog.order} onClose={close} />}
    </Page>
  )
}

/**
 * Expects the orders before status and search are applied; filtered ones would make a card drop to
 * zero as soon as the other chip is chosen.
 */
function OrderFigures({ orders }: { orders: readonly PurchaseOrder[] }) {
  const money = useMoney()
  // Two orders of 100 and 50.5 give the count 2, a dot and the formatted sum of 150.5.
  const countAndSum = (some: readonly PurchaseOrder[]) =>
    `${some.length} · ${money.format(sumOf(some, ({ total }) => total))}`
  return (
    <Figures>
      <StatCard
        icon="clock"
        tone="warning"
        label="قيد الانتظار"
        value={countAndSum(orders.filter(isOpenOrder))}
      />
      <StatCard icon="check" tone="success" label="مستلمة" value={countAndSum(orders.filter(isReceived))} />
      <StatCard icon="cart" label="الإجمالي" value={money.format(sumOf(orders, ({ total }) => total))} />
    </Figures>
  )
}

/**
 * The truth test treats an empty name like a missing one, so neither leaves the cell blank.
 */
const SupplierOf = ({ order }: { order: PurchaseOrder }) =>
  order.supplier_name ? <Name>{order.supplier_name}</Name> : <span className="text-secondary">غير محدد</span>

const OrderStatus = ({ order }: { order: PurchaseOrder }) => (
  <Badge tone={purchaseOrderStatuses.tone(order.status)}>{purchaseOrderStatusLabel(order.status)}</Badge>
)

/**
 * Builds the table from whatever orders it is given, with amounts already formatted as text; the
 * sum is taken from the numbers, not from those texts. footerTotals has one entry per column: two
 * blanks, the word for the total under the status, and the sum under the amounts.
 */
const ordersExport = (
  orders: readonly PurchaseOrder[],
  date: DateRange,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'تقرير أوامر الشراء',
  fileBaseName: 'purchase_orders',
  subtitle: dateRangeLabel(date),
  columns: ['المورد', 'التاريخ', 'الحالة', 'الإجمالي'],
  rows: orders.map((order) => [
    order.supplier_name ?? 'غير محدد',
    formatDate(order.created_at),
    purchaseOrderStatusLabel(order.status),
    money.format(order.total),
  ]),
  footerTotals: ['', '', 'الإجمالي', money.format(sumOf(orders, ({ total }) => total))],
})
