/*
 * Runs the kitchen's wall screen: it polls the queue, narrows it to a station if one is chosen,
 * and draws a card for each order that remains. Preorders due today stand in a strip of their own,
 * with their own query and action. Both actions refresh by the same key, so marking a dish or
 * moving a preorder leads to a new reading of both lists. New orders are found by comparing
 * successive readings of the whole queue, before the station filter, so an order for another
 * station is heard as well.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { formatTime } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useNow } from '#src/core/use-now.ts'
import { useActiveCategories } from '#src/domain/catalogue/categories.ts'
import { usePrintTicket } from '#src/domain/orders/print-ticket.ts'
import type { DineOrderItem } from '#src/domain/orders/records.ts'
import { playBeep } from '#src/print/scan-feedback.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, Page, PageHeader } from '#src/ui/card.tsx'
import { FilterChip, ScrollRow } from '#src/ui/chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { InOrder, Name } from '#src/ui/name.tsx'
import { Badge, Notice } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  kitchenQueries,
  kitchenQueueService,
  type QueuedOrder,
  useKitchenPreordersDue,
  useKitchenQueue,
} from './kitchen-queue.ts'
import { KitchenOrderCard } from './order-card.tsx'
import { filterByStation, kitchenThresholds } from './thresholds.ts'

/** What there is to cook, on a wall above the stove. */
export default function KitchenScreen() {
  const api = useApi()
  const settings = useAppStore((state) => state.settings)
  // The thresholds come before the query because the interval of its polling is one of them.
  const thresholds = useMemo(() => kitchenThresholds(settings), [settings])
  const { warnMin, lateMin, refreshSec, sound } = thresholds
  const query = useKitchenQueue(refreshSec)
  const now = useNow()
  // Time since the last successful reading, growing as `now` ticks. Before the first one
  // `dataUpdatedAt` is 0 and the silence enormous, which is why the notice below also asks for
  // `query.data`.
  const silence = now - query.dataUpdatedAt
  // Three signs that the figures may be old: the reading failed, React Query has paused it for
  // want of a network, or a minute plus three intervals have gone by. At 10 seconds that limit is
  // 60 000 + 30 000 = 90 000 ms.
  const isStuck = query.isError || query.fetchStatus === 'paused' || silence > 60_000 + 3_000 * refreshSec
  // Gets the unfiltered queue. With the filtered one, a change of station would make orders look
  // new.
  const news = useNews(query.data, sound)
  const [station, setStation] = useState<string | null>(null)
  const { data: categories = [] } = useActiveCategories()
  const queue = query.data ?? []
  // Categories of all dishes in the queue, each once. A dish without a product adds `undefined`,
  // which has no effect on the stations.
  const cooked = new Set(
    queue.flatMap((order) => order.order_items.map((item) => item.products?.category_id)),
  )
  // Built from the whole queue, so choosing one station does not take the others away. The row of
  // chips also stays while a station is chosen, even if its last dish is gone; otherwise there
  // would be no way back to all stations.
  const stations = categories.filter((category) => cooked.has(category.id))
  const orders = filterByStation(queue, station)

  const print = usePrintTicket()
  // One action serves all cards, so its `busy` disables the marking buttons on every card while a
  // single mark is under way.
  const mark = useAction({
    call: ({ items, status }: { items: readonly DineOrderItem[]; status: 'preparing' | 'ready' }) =>
      kitchenQueueService.markItems(
        api,
        items.map(({ id }) => id),
        status,
      ),
    refresh: kitchenQueries,
  })

  return (
    <Page>
      <PageHeader
        title="شاشة المطبخ"
        subtitle={`تلوين بعد ${warnMin} د · متأخّر بعد ${lateMin} د · تحديث كل ${refreshSec} ث`}
        actions={
          <>
            <Badge>{`${orders.length} طلب`}</Badge>
            <RefreshButton query={query} />
          </>
        }
      />
      {query.data && isStuck && (
        <Notice kind="danger" className="font-extrabold text-xl" title="الشاشة لا تتجدّد">
          {`آخر تحديث ${formatTime(query.dataUpdatedAt)} — قد تكون هناك طلبات أحدث`}
        </Notice>
      )}
      {(stations.length > 1 || station !== null) && (
        <ScrollRow>
          <FilterChip
            icon="kitchen"
            label="كل المحطات"
            active={station === null}
            onClick={() => setStation(null)}
          />
          {stations.map((category) => (
            <FilterChip
              key={category.id}
              label={<Name>{category.name}</Name>}
              active={station === category.id}
              onClick={() => setStation(category.id)}
            />
          ))}
        </ScrollRow>
      )}
      <PreordersDue />
      <QueryBody
        query={query}
        empty={() =>
          orders.length === 0 && {
            icon: 'kitchen',
            title: station ? 'لا طلبات لهذه المحطة الآن' : 'لا توجد طلبات قيد التحضير حالياً',
          }
        }
      >
        {() => (
          <div className="grid items-start gap-3 md:grid-cols-2 xl:grid-cols-3">
            {orders.map((order) => (
              <KitchenOrderCard
                key={order.id}
                order={order}
                now={now}
                thresholds={thresholds}
                isNew={news.has(order.id)}
                busy={mark.busy}
                onMark={(items, status) => void mark.run({ items, status })}
                onPrint={() => print(order)}
              />
            ))}
          </div>
        )}
      </QueryBody>
    </Page>
  )
}

/** Milliseconds for which an order is marked as new. */
const newFor = 60_000

/** Orders that were not in the queue at its last reading; they are heard, too. */
function useNews(queue: readonly QueuedOrder[] | undefined, sound: boolean): ReadonlySet<string> {
  // Ids of the previous reading, or null before the first. A ref, since a change of it needs no
  // new render.
  const seen = useRef<ReadonlySet<string> | null>(null)
  // Order id to the time, in milliseconds, at which the order was noticed.
  const [news, setNews] = useState<ReadonlyMap<string, number>>(new Map())
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sound that is switched on says nothing of old orders
  useEffect(() => {
    if (!queue) return
    const present = new Set(queue.map((order) => order.id))
    const before = seen.current
    // Stored before the early return below, so that the first reading serves as the baseline:
    // orders already waiting when the screen opens are neither marked nor heard.
    seen.current = present
    if (!before) return
    // Compared with the last reading only, so an order that left the queue and returns counts as
    // new again.
    const come = [...present].filter((id) => !before.has(id))
    // One beep for a reading, however many orders came with it.
    if (come.length > 0 && sound) playBeep(180)
    const now = Date.now()
    // Drops old marks and adds new ones in one step: with marks aged 20 and 70 seconds and one
    // arrival, two remain. If nothing came and nothing expired, the same map is returned, which
    // spares a render.
    setNews((known) => {
      const fresh = [...known].filter(([, since]) => now - since < newFor)
      return come.length === 0 && fresh.length === known.size
        ? known
        : new Map([...fresh, ...come.map((id) => [id, now] as const)])
    })
  }, [queue])
  return useMemo(() => new Set(news.keys()), [news])
}

/**
 * Today's preorders, each with a button for its next step, from 'new' to 'in_production' to
 * 'ready', where only a badge is left. Takes no room when there are none or before they are read.
 */
function PreordersDue() {
  const api = useApi()
  const { data: orders = [] } = useKitchenPreordersDue()
  // The order is passed as it was shown, because its status both picks the next one and serves as
  // the condition of the update.
  const move = useAction({
    call: (order: QueuedOrder) =>
      kitchenQueueService.setPreorderStatus(api, order, order.status === 'new' ? 'in_production' : 'ready'),
    refresh: kitchenQueries,
  })
  if (orders.length === 0) return null
  return (
    <Card className="flex flex-col gap-2 p-3">
      <SectionTitle>
        <span className="flex items-center gap-2">
          <Icon name="cake" size={18} />
          <span>{`طلبات مسبقة مستحقة اليوم (${orders.length})`}</span>
        </span>
      </SectionTitle>
      <ul className="flex flex-col divide-y divide-border">
        {orders.map((order) => (
          <li key={order.id} className="flex min-h-12 flex-wrap items-center gap-x-3 gap-y-1 py-1">
            <b className="num">{order.order_number}</b>
            <Name>{order.customer_name || '—'}</Name>
            <b className="num text-lg">{formatTime(order.due_at)}</b>
            <span className="min-w-60 flex-1 font-semibold">
              <InOrder>
                {order.order_items
                  .map((item) => `${formatQty(item.quantity)}× ${item.product_name}`)
                  .join('، ')}
              </InOrder>
            </span>
            {order.status === 'ready' ? (
              <Badge tone="success">جاهز</Badge>
            ) : order.status === 'in_production' ? (
              <Badge tone="primary">قيد الإنتاج</Badge>
            ) : (
              <Badge>جديد</Badge>
            )}
            {order.status !== 'ready' && (
              <Button size="sm" disabled={move.busy} onClick={() => void move.run(order)}>
                {order.status === 'new' ? 'بدء الإنتاج' : 'جاهز'}
              </Button>
            )}
          </li>
        ))}
      </ul>
    </Card>
  )
}
