/*
 * Lists the preorders by filter and lets the staff move each one on. `PreordersPage` joins two
 * queries, the page of orders and the figures per due day, with the ids of orders whose sale still
 * waits on this device. `PreorderCard` decides from these and from the present time how an order
 * is marked, and `Sums` works out its money with the same bill that the new order dialog uses.
 * `Actions` is offered only for an open order that wasn't sold here, and after a change of status,
 * a production or a cancellation it has `preorderQueries` read again.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useFeatures, useMoney } from '#src/core/app-store.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { useNow } from '#src/core/use-now.ts'
import { useSoldHere } from '#src/domain/orders/paid-here.ts'
import { SoldHere } from '#src/domain/orders/sold-here.tsx'
import { useOrderBill } from '#src/domain/orders/use-order-bill.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { sendPreorderToTill } from './delivery.ts'
import { NewPreorderDialog } from './new-preorder-dialog.tsx'
import {
  isPreorderNear,
  isPreorderOpen,
  isPreorderOverdue,
  type Preorder,
  type PreorderFilter,
  preorderCancelMessage,
  preorderCancelPrompt,
  preorderQueries,
  preorderStatusLabels,
  preordersService,
  remainingDue,
  usePreorderSettings,
  usePreorders,
  usePreordersDue,
} from './preorders.ts'

/** Cakes and feasts that were ordered for a day to come, until they are fetched and paid. */
export default function PreordersPage() {
  const [isNew, setNew] = useState(false)
  const list = useListState<{ filter: PreorderFilter }>({ filter: 'upcoming' })
  const { filter } = list.filters
  // The page and its size come from the same list state as the filter, and all three are part of
  // what is asked for.
  const query = usePreorders({ filter, page: list.page, pageSize: list.pageSize })
  // Asked without bounds, so the subtitle's counts don't depend on the chosen filter or on the
  // page in view.
  const due = usePreordersDue({ p_from: null, p_to: null })
  const sold = useSoldHere()
  // Adds one figure over the due days: days with 2, 0 and 3 orders give 5. Before the first answer
  // there is nothing to add, and the subtitle is left out, so it doesn't show zeros.
  const sum = (key: 'orders' | 'overdue') => (due.data ?? []).reduce((total, day) => total + day[key], 0)
  const both = {
    isRefetching: query.isRefetching,
    // List and subtitle come from separate queries. Refreshing one alone could leave the counts
    // disagreeing with the cards.
    refetch: () => [query.refetch(), due.refetch()],
  }
  return (
    <Page>
      <PageHeader
        title="الطلبات المسبقة"
        subtitle={due.data && `${sum('orders')} طلب مفتوح · ${sum('overdue')} متأخّر`}
        actions={
          <>
            <RefreshButton query={both} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setNew(true)}>
              طلب مسبق جديد
            </Button>
          </>
        }
      />
      <FilterChips<PreorderFilter>
        label="الموعد"
        value={filter}
        onChange={(next) => list.setFilter('filter', next)}
        options={[
          { value: 'upcoming', label: 'القادمة', icon: 'event' },
          { value: 'today', label: 'اليوم', icon: 'calendar_today' },
          { value: 'overdue', label: 'المتأخّرة', icon: 'warning' },
          { value: 'finished', label: 'المنتهية', icon: 'history' },
        ]}
      />
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(order) => <PreorderCard order={order} isSoldHere={sold.includes(order.id)} />}
        pager={{ ...list, total: query.data?.total ?? null }}
        empty={{
          icon: 'cake',
          title: filter === 'finished' ? 'لا طلبات منتهية' : 'لا طلبات مسبقة هنا',
          hint: 'سجّل طلب كيك أو مناسبة بموعد استلام وعربون',
        }}
      />
      {isNew && <NewPreorderDialog onClose={() => setNew(false)} />}
    </Page>
  )
}

/**
 * The two come apart because the order is as the server last told it, while the sale may so far be
 * known to this device alone.
 */
interface PreorderCardProps {
  order: Preorder
  /** Its sale waits on this device: the server doesn't know yet that it was handed over. */
  isSoldHere: boolean
}

function PreorderCard({ order, isSoldHere }: PreorderCardProps) {
  // What `useNow` returns isn't used. The time for the comparisons comes from `presentTime`, in
  // milliseconds, as `isPreorderOverdue` and `isPreorderNear` expect it.
  useNow()
  const now = presentTime().getTime()
  const { alertDays } = usePreorderSettings()
  // A sale made here silences both warnings, even though the order's status still counts as open.
  const isLate = !isSoldHere && isPreorderOverdue(order, now)
  // Late has to be ruled out first. An order due an hour ago has a negative time left, which is
  // also below the limit of `isPreorderNear`, so it would otherwise count as near too.
  const isNear = !isLate && !isSoldHere && isPreorderNear(order, now, alertDays)
  // Missing when `meta` is null or holds no usable refund. For a cancelled order that still has
  // deposit left, the card then warns that the deposit wasn't returned.
  const refund = order.meta?.deposit_refund
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
      <div className="flex min-w-0 flex-1 basis-72 flex-col gap-1.5">
        <div className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1 text-sm">
          <b className="num">{order.order_number}</b>
          <Badge {...preorderStatusLabels.badge(order.status)} />
          {isLate && <Badge tone="danger">متأخّر</Badge>}
          {isSoldHere && <SoldHere />}
          {refund && <RefundBadge refund={refund} />}
          {!refund && order.status === 'cancelled' && order.held > 0 && (
            <Badge tone="danger">عربون لم يُردّ</Badge>
          )}
          {order.due_at && (
            <span
              className={classNames(
                'num',
                isLate ? 'font-bold text-danger' : isNear ? 'font-bold text-warning-ink' : 'text-secondary',
              )}
            >
              {formatDateTime(order.due_at)}
            </span>
          )}
        </div>
        <div className="flex min-w-0 items-baseline gap-2 text-sm">
          {order.customer_name ? (
            <Name className="font-semibold">{order.customer_name}</Name>
          ) : (
            <span>—</span>
          )}
          {order.phone && <span className="num shrink-0 text-secondary text-xs">{order.phone}</span>}
        </div>
        <ul className="flex flex-wrap gap-x-3 text-secondary text-sm">
          {order.order_items.map((item) => (
            <li key={item.id} className="flex min-w-0 gap-1">
              <b className="num">{formatQty(item.quantity)}×</b>
              <Name>{item.product_name}</Name>
            </li>
          ))}
        </ul>
        <Sums order={order} />
        {order.notes && (
          <p className="whitespace-pre-line text-secondary text-xs" translate="no">
            {order.notes}
          </p>
        )}
      </div>
      {isPreorderOpen(order) && !isSoldHere && <Actions order={order} />}
    </div>
  )
}

/**
 * The voucher number is optional: without one the badge shows the amount alone, with no separator
 * hanging after it.
 */
function RefundBadge({ refund }: { refund: { amount: number; voucher_number: string | null } }) {
  const money = useMoney()
  return (
    <Badge tone="success">
      <span>{`رُدّ العربون ${money.format(refund.amount)}`}</span>
      {refund.voucher_number && (
        <span>
          {' · '}
          <span className="num">{refund.voucher_number}</span>
        </span>
      )}
    </Badge>
  )
}

/** With tax, as the till will ask. */
function Sums({ order }: { order: Preorder }) {
  const money = useMoney()
  const bill = useOrderBill()
  // The record brings no total of its own that could be shown, so it is worked out from the items,
  // each with the tax rate that was loaded along with its product.
  const total = bill(
    { order_type: 'preorder' },
    order.order_items.map((item) => ({ item, quantity: item.quantity })),
  ).due
  const isOpen = isPreorderOpen(order)
  // While an order is open, what is left of the deposit matters. With a total of 1000, a deposit
  // of 300 and 250 of it still held, it shows 250 left and 750 to pay. A finished order shows the
  // 300 that was paid, as its deposit may have been used up by the sale, and no remaining amount.
  const figures = [
    ['الإجمالي', money.format(total)],
    isOpen && order.held !== order.deposit
      ? ['باقي العربون', money.format(order.held)]
      : ['العربون', money.format(order.deposit)],
    ...(isOpen ? [['المتبقي', money.format(remainingDue(total, order.held, money.decimals))]] : []),
    ...(order.sales?.invoice_number ? [['الفاتورة', order.sales.invoice_number]] : []),
  ]
  // The label serves as the key, so no two figures of one order may share a label. Of the two
  // deposit labels only one is ever chosen.
  return (
    <dl className="flex flex-wrap gap-x-4 gap-y-1 text-sm">
      {figures.map(([label, figure]) => (
        <div key={label} className="flex items-baseline gap-1">
          <dt className="text-secondary text-xs">{label}</dt>
          <dd className="num font-bold">{figure}</dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * Which buttons appear follows from the status: a new order can go into production or straight to
 * ready, one in production only to ready, and a ready one can only be delivered or cancelled.
 * Delivery and cancellation are offered in each open state.
 */
function Actions({ order }: { order: Preorder }) {
  const api = useApi()
  const money = useMoney()
  const navigate = useNavigate()
  // With the production feature a new order gets real batches through `startProduction`; without
  // it the button merely sets the status.
  const { production = false } = useFeatures()
  const move = useAction({
    // Passes the whole order, because `setStatus` needs the status this card shows as well as the
    // id. If another device changed it meanwhile, the action fails and doesn't overwrite that
    // change.
    call: (next: 'in_production' | 'ready') => preordersService.setStatus(api, order, next),
    refresh: preorderQueries,
  })
  const produce = useAction({
    // The `key` goes along as idempotency key, so that sending the same request again needn't plan
    // the batches twice.
    call: (id: string, key) => preordersService.startProduction(api, id, key),
    success: ({ batches }) => `أُنشئت ${batches} دفعة إنتاج مخطَّطة`,
    refresh: preorderQueries,
  })
  const deliver = useAction({
    // Leaves a cart for the till and sets no status, which is why nothing is refreshed here. It
    // throws when none of the items is linked to a product; the move to the till therefore waits
    // for `onDone`.
    call: () => sendPreorderToTill(api, order),
    onDone: () => void navigate('/pos'),
  })
  const cancel = useAction({
    call: () => preordersService.cancel(api, order.id),
    // The question names the deposit as this card knows it, whereas the message afterwards uses
    // the amount that the server says it paid back.
    confirm: () => preorderCancelPrompt(order, money),
    success: (result) => preorderCancelMessage(result, money),
    refresh: preorderQueries,
  })
  // Shared by all the buttons, so that a second action can't be started from this card while one
  // is still running, such as a cancellation during a delivery.
  const busy = move.busy || produce.busy || deliver.busy || cancel.busy
  return (
    <div className="ms-auto flex flex-wrap justify-end gap-2 max-sm:w-full max-sm:*:grow">
      <Button
        size="sm"
        variant="ghost"
        loading={cancel.busy}
        disabled={busy}
        onClick={() => void cancel.run()}
      >
        {order.held > 0 ? 'إلغاء وردّ العربون' : 'إلغاء'}
      </Button>
      {order.status === 'new' && production && (
        <Button
          size="sm"
          icon="factory"
          loading={produce.busy}
          disabled={busy}
          onClick={() => void produce.run(order.id)}
        >
          {withEnglish('إنتاج', 'Produce')}
        </Button>
      )}
      {order.status === 'new' && !production && (
        <Button size="sm" disabled={busy} onClick={() => void move.run('in_production')}>
          قيد الإنتاج
        </Button>
      )}
      {order.status !== 'ready' && (
        <Button size="sm" icon="check" disabled={busy} onClick={() => void move.run('ready')}>
          جاهز
        </Button>
      )}
      <Button
        size="sm"
        variant="primary"
        icon="point_of_sale"
        loading={deliver.busy}
        disabled={busy}
        onClick={() => void deliver.run()}
      >
        تسليم وفوترة
      </Button>
    </div>
  )
}
