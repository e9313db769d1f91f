/*
 * Draws the page with the tables of the hall, the open takeaway and delivery orders, and the
 * history. Open orders are read once, get this device's own payments laid over them, and are then
 * grouped by table or filtered by type for the part on screen. Pressing a table or a card leads to
 * the order dialog, which receives only an id and reads the order itself. A new order is created
 * first and its dialog opened from the answer. One `dialog` state governs whatever is open above
 * the page.
 */
import { useState } from 'react'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useNow } from '#src/core/use-now.ts'
import { usePaidHere, withPaidHere } from '#src/domain/orders/paid-here.ts'
import {
  type DineOrder,
  type DiningTable,
  deliveryFeeOf,
  orderStates,
  orderTypes,
  paidForOrder,
  salesOfOrder,
} from '#src/domain/orders/records.ts'
import { openItems, openPieces } from '#src/domain/orders/split-bill.ts'
import { useOrderBill } from '#src/domain/orders/use-order-bill.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Page, PageHeader } from '#src/ui/card.tsx'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  diningService,
  type NewOrder,
  orderQueries,
  useDiningTables,
  useOpenOrders,
  useOrderHistory,
} from './dining-service.ts'
import { groupByZone, ordersByTable, sinceLabel } from './floor.ts'
import { OrderDetailDialog } from './order-dialog.tsx'
import { TableCard } from './table-card.tsx'
import { TablesManagerDialog } from './tables-dialog.tsx'

type OrderType = 'dine_in' | 'takeaway' | 'delivery'
/**
 * 'order' keeps an id rather than the order, so the dialog isn't tied to an old copy. 'several' is
 * for a table with two or more open orders, where one has to be chosen first.
 */
type OpenDialog =
  { kind: 'order'; id: string } | { kind: 'tables' } | { kind: 'several'; table: DiningTable } | null

/** The floor: who sits where, what is on its way out, and what was served before. */
export default function DineOrdersPage() {
  const api = useApi()
  const usual = useAppStore(({ settings }) => settings.orders_default_type)
  // Any setting other than takeaway or delivery, a missing one included, starts the page on the
  // hall. It is read for the first render only; after that the chips decide.
  const [type, setType] = useState<OrderType>(
    usual === 'takeaway' || usual === 'delivery' ? usual : 'dine_in',
  )
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const tables = useDiningTables()
  const query = useOpenOrders()
  const history = useOrderHistory()
  const paid = usePaidHere()
  // The counts, the floor and the cards below all work from this list and not from query.data, so
  // they agree on what this device has already been paid. Until the orders have loaded it is built
  // from an empty list.
  const orders = withPaidHere(query.data ?? [], paid, query.dataUpdatedAt)
  const byTable = ordersByTable(orders)
  const close = () => setDialog(null)
  // Asks for no more than an id, so cards, history rows, a new order and a merged one can all use
  // it.
  const show = (order: Pick<DineOrder, 'id'>) => setDialog({ kind: 'order', id: order.id })

  // The action's key serves as the id of the new order, so a request repeated with that key names
  // the same order. The dialog opens with the id from the answer, not with the one that was sent.
  const create = useAction({
    call: (order: NewOrder, id) => diningService.create(api, { id, ...order }),
    failure: 'تعذّر إنشاء الطلب',
    refresh: orderQueries,
    onDone: (order) => show({ id: order.order_id }),
  })

  // What a press does depends on how many open orders the table has: with 0 a new one is created,
  // 1 is opened directly, and from 2 on a list is shown to choose from.
  function press(table: DiningTable): void {
    const [order, ...more] = byTable.get(table.id) ?? []
    if (more.length > 0) setDialog({ kind: 'several', table })
    else if (order) show(order)
    else void create.run({ order_type: 'dine_in', table_id: table.id })
  }

  /** In a hall without tables, or where the sale of one that is gone was taken back. */
  const withoutTable = (list: readonly DiningTable[]) =>
    orders.filter(
      (order) => order.order_type === 'dine_in' && list.every((table) => table.id !== order.table_id),
    )

  // A table with two orders counts once here, while the number of orders beside it in the subtitle
  // also includes takeaway and delivery.
  const busyTables = byTable.size
  // Joins the three queries into something the refresh button can treat as one: it is busy while
  // any of them is read again, and a press reads them all.
  const all = {
    isRefetching: tables.isRefetching || query.isRefetching || history.isRefetching,
    refetch: () => [tables, query, history].map((each) => each.refetch()),
  }
  // In the hall the tables come first and the orders have a QueryBody of their own below, so the
  // floor can be drawn while orders still load. The empty notice waits until the orders are there
  // and none lacks a table, because it would otherwise hide them. With no tables at all, `every`
  // holds for each hall order, so all of them are listed under the floor.
  return (
    <Page>
      <PageHeader
        title="الطلبات والطاولات"
        subtitle={busyTables > 0 ? `${busyTables} طاولة مشغولة · ${orders.length} طلب مفتوح` : undefined}
        actions={
          <>
            <RefreshButton query={all} />
            <Button size="sm" icon="table" onClick={() => setDialog({ kind: 'tables' })}>
              إدارة الطاولات
            </Button>
          </>
        }
      />
      <FilterChips<OrderType>
        label="نوع الطلب"
        value={type}
        onChange={setType}
        options={[
          { value: 'dine_in', label: 'صالة', icon: 'table' },
          { value: 'takeaway', label: 'سفري', icon: 'cart' },
          { value: 'delivery', label: 'توصيل', icon: 'truck' },
        ]}
      />
      {type === 'dine_in' ? (
        <QueryBody
          query={tables}
          empty={(list) =>
            list.length === 0 &&
            query.data &&
            withoutTable(list).length === 0 && {
              icon: 'table_restaurant',
              title: 'لا توجد طاولات بعد — أضف طاولات من «إدارة الطاولات»',
            }
          }
        >
          {(list) => (
            <>
              <Floor tables={list} byTable={byTable} busy={create.busy} onPress={press} />
              {query.data ? (
                <OrdersWithoutTable orders={withoutTable(list)} onShow={show} />
              ) : (
                <QueryBody query={query}>{() => null}</QueryBody>
              )}
            </>
          )}
        </QueryBody>
      ) : (
        <QueryBody query={query}>
          {() => (
            <OrdersToGo
              type={type}
              orders={orders.filter((order) => order.order_type === type)}
              busy={create.busy}
              onNew={() => void create.run({ order_type: type })}
              onShow={show}
            />
          )}
        </QueryBody>
      )}
      <History query={history} onShow={show} />
      {dialog?.kind === 'order' && (
        <OrderDetailDialog orderId={dialog.id} onClose={close} onShow={(id) => show({ id })} />
      )}
      {dialog?.kind === 'tables' && <TablesManagerDialog onClose={close} />}
      {dialog?.kind === 'several' && (
        <Modal open size="sm" onClose={close} title={dialog.table.name}>
          <div className="flex flex-col gap-2">
            {(byTable.get(dialog.table.id) ?? []).map((order) => (
              <OrderCard key={order.id} order={order} onShow={show} />
            ))}
          </div>
        </Modal>
      )}
    </Page>
  )
}

interface FloorProps {
  tables: readonly DiningTable[]
  /**
   * Open orders by table id. A free table has no entry, which is what the count of taken tables
   * relies on.
   */
  byTable: ReadonlyMap<string, DineOrder[]>
  busy: boolean
  onPress: (table: DiningTable) => void
}

function Floor({ tables, byTable, busy, onPress }: FloorProps) {
  // Read once for the whole floor, so that all cards measure their time from the same moment.
  const now = useNow()
  const zones = groupByZone(tables)
  // A heading tells nothing when the general zone is the only one, so it is left out then. A
  // single zone with a name of its own still gets one.
  const isHeaded = zones.length > 1 || zones[0]?.[0] !== 'عام'
  return zones.map(([zone, inZone]) => {
    // Counts tables and not orders: in a zone of 6 tables where 2 have open orders, the heading
    // shows 2/6, even if one of them has several.
    const taken = inZone.filter((table) => byTable.has(table.id)).length
    return (
      <section key={zone} className="flex flex-col gap-2">
        {isHeaded && (
          <h2 className="flex items-baseline gap-2 font-bold text-sm">
            {zone === 'عام' ? <span>عام</span> : <Name>{zone}</Name>}
            <span className="font-normal text-secondary text-xs">{`· ${taken}/${inZone.length} مشغولة`}</span>
          </h2>
        )}
        <div className="grid grid-cols-2 gap-2 sm:grid-cols-[repeat(auto-fill,minmax(10.5rem,1fr))]">
          {inZone.map((table) => (
            <TableCard
              key={table.id}
              table={table}
              orders={byTable.get(table.id) ?? []}
              now={now}
              disabled={busy}
              onPress={() => onPress(table)}
            />
          ))}
        </div>
      </section>
    )
  })
}

interface OrderCardsProps {
  orders: readonly DineOrder[]
  onShow: (order: DineOrder) => void
}

/**
 * The grid shared by hall orders without a table and by orders to go.
 */
const OrderCards = ({ orders, onShow }: OrderCardsProps) => (
  <div className="grid gap-2 md:grid-cols-2 xl:grid-cols-3">
    {orders.map((order) => (
      <OrderCard key={order.id} order={order} onShow={onShow} />
    ))}
  </div>
)

/**
 * Gives false for an empty list, which React draws as nothing, so the heading disappears together
 * with the cards.
 */
const OrdersWithoutTable = (props: OrderCardsProps) =>
  props.orders.length > 0 && (
    <section className="flex flex-col gap-2">
      <SectionTitle>طلبات الصالة بلا طاولة</SectionTitle>
      <OrderCards {...props} />
    </section>
  )

interface OrdersToGoProps extends OrderCardsProps {
  /**
   * Narrower than the page's own type, as hall orders are started from a table and not from this
   * section's button.
   */
  type: 'takeaway' | 'delivery'
  busy: boolean
  onNew: () => void
}

/**
 * Unlike the section for orders without a table, this one stays when it is empty, because its
 * heading holds the button that starts a new order. Such an order is created with its type alone,
 * without a table.
 */
function OrdersToGo({ type, orders, busy, onNew, onShow }: OrdersToGoProps) {
  const isTakeaway = type === 'takeaway'
  return (
    <section className="flex flex-col gap-2">
      <SectionTitle
        action={
          <Button size="sm" variant="primary" icon="add" loading={busy} onClick={onNew}>
            طلب جديد
          </Button>
        }
      >
        {isTakeaway ? 'الطلبات السفرية النشطة' : 'طلبات التوصيل النشطة'}
      </SectionTitle>
      {orders.length === 0 && (
        <Card className="p-6 text-center text-secondary text-sm">
          {isTakeaway ? 'لا توجد طلبات سفرية نشطة' : 'لا توجد طلبات توصيل نشطة'}
        </Card>
      )}
      <OrderCards orders={orders} onShow={onShow} />
    </section>
  )
}

/**
 * Shown on the page and in the list for a table with several orders. The count of dishes is one of
 * lines, not pieces: three coffees on one line count as 1.
 */
function OrderCard({ order, onShow }: { order: DineOrder; onShow: (order: DineOrder) => void }) {
  const money = useMoney()
  const bill = useOrderBill()
  const now = useNow()
  // What is still to be billed and not the whole order: open pieces only, plus the delivery fee.
  // It is made the same way as the unbilled sum in the order dialog, so the two agree for the same
  // order.
  const left = bill(
    order,
    openItems(order).map((item) => ({ item, quantity: openPieces(item) })),
    deliveryFeeOf(order),
  ).due
  return (
    <button
      type="button"
      onClick={() => onShow(order)}
      className="card flex min-h-16 items-center gap-3 p-3 text-start hover:border-accent-ink"
    >
      <span className="flex min-w-0 flex-1 flex-col gap-0.5">
        <span className="flex items-center gap-2">
          <b className="num">{order.order_number}</b>
          <Badge {...orderStates.badge(order.status)} />
        </span>
        <span className="flex min-w-0 items-baseline gap-1 text-secondary text-xs">
          {order.customer_name ? <Name>{order.customer_name}</Name> : <span>بدون اسم</span>}
          {order.phone && <span className="num">· {order.phone}</span>}
        </span>
        <span className="text-secondary text-xs">
          {`${order.order_items.length} صنف · منذ ${sinceLabel(order.created_at, now)}`}
        </span>
      </span>
      <b className="num shrink-0">{money.format(left)}</b>
    </button>
  )
}

/**
 * Takes the full quantities, paid pieces included, because the history shows what an order came to
 * and not what is left of it.
 */
const dishesOf = ({ order_items }: DineOrder) =>
  order_items.map((item) => ({ item, quantity: item.quantity }))

/**
 * Lists earlier orders in a table. A row opens the same dialog as a card does; for a closed order
 * that dialog locks its header fields and offers only closing.
 */
function History({
  query,
  onShow,
}: {
  query: ReturnType<typeof useOrderHistory>
  onShow: (order: DineOrder) => void
}) {
  const money = useMoney()
  const bill = useOrderBill()
  const columns: DataTableColumn<DineOrder>[] = [
    { key: 'number', header: 'رقم الطلب', ltr: true, cell: (order) => order.order_number },
    {
      key: 'type',
      header: 'النوع',
      hideOnMobile: true,
      cell: (order) => orderTypes.label(order.order_type),
    },
    {
      key: 'status',
      header: 'الحالة',
      cell: (order) => {
        // The invoice number of the order's own sale is shown if there is one, and the count joins
        // it only from two sales on.
        const sales = salesOfOrder(order).length
        return (
          <span className="flex flex-wrap items-center gap-1.5">
            <Badge {...orderStates.badge(order.status)} />
            {order.sales?.invoice_number && <span className="num text-xs">{order.sales.invoice_number}</span>}
            {sales > 1 && <span className="text-secondary text-xs">{`(${sales} فواتير)`}</span>}
          </span>
        )
      },
    },
    {
      key: 'total',
      header: 'الإجمالي',
      align: 'figure',
      // The sum that was paid takes precedence, so later price changes don't alter it. Where that
      // is 0, as for an order cancelled before anything was paid, the total is worked out from its
      // dishes and delivery fee instead.
      cell: (order) =>
        money.format(paidForOrder(order) || bill(order, dishesOf(order), deliveryFeeOf(order)).due),
    },
    {
      key: 'date',
      header: 'التاريخ',
      hideOnMobile: true,
      ltr: true,
      cell: (order) => formatDateTime(order.created_at),
    },
  ]
  return (
    <Card className="mt-2 flex flex-col gap-2 p-4">
      <SectionTitle>سجل الطلبات</SectionTitle>
      <QueryBody query={query}>
        {(orders) => (
          <DataTable
            dense
            rows={orders}
            columns={columns}
            rowKey={(order) => order.id}
            onRowClick={onShow}
            emptyTitle="لا توجد طلبات في هذه الفترة"
          />
        )}
      </QueryBody>
    </Card>
  )
}
