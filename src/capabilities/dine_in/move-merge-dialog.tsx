/*
 * Lets a waiter pick another table for an order and then moves or merges it. Tables and open
 * orders come from two queries and are joined by table: a free table offers one button, a taken
 * one a button for each of its orders. The choice is kept as a target and nothing is sent until it
 * is confirmed. The target alone decides which of the two server calls runs, and the id in the
 * answer goes back to the opener.
 */
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import type { DineOrder } from '#src/domain/orders/records.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { diningService, orderQueries, useDiningTables, useOpenOrders } from './dining-service.ts'
import { ordersByTable } from './floor.ts'

/**
 * Without `order` the table was free and the order moves there; with it the dishes are merged into
 * that order.
 */
type Target = { tableId: string; order?: DineOrder }

interface MoveMergeDialogProps {
  order: DineOrder
  onClose: () => void
  /** Gets the order in which the dishes are now. */
  onMoved: (orderId: string) => void
}

/** To another table: a free one takes the order, a taken one takes its dishes. */
export function MoveMergeDialog({ order, onClose, onMoved }: MoveMergeDialogProps) {
  const api = useApi()
  const tables = useDiningTables()
  const { data: open = [] } = useOpenOrders()
  // The order itself is left out, so that it is not offered as a host for its own dishes.
  const byTable = ordersByTable(open.filter(({ id }) => id !== order.id))
  // Keeps the order as it was when the button was pressed. A later renewal of the open orders
  // changes the buttons but not this choice.
  const [target, setTarget] = useState<Target | null>(null)
  const into = target?.order
  const move = useAction({
    call: ({ tableId, order: host }: Target) =>
      host
        ? diningService.mergeInto(api, order.id, host.id)
        : diningService.moveToTable(api, order.id, tableId),
    // On a merge the number comes from the server's answer and not from the chosen host, so the
    // message names the order that the server reports.
    success: (state, { order: host }) => (host ? `تم دمج الطلب في ${state.order_number}` : 'تم نقل الطلب'),
    refresh: orderQueries,
    // Passes on the id from the answer, because after a merge the order that was open before no
    // longer holds the dishes.
    onDone: (state) => onMoved(state.order_id),
  })
  // The table alone is not enough, since two orders on one table give two buttons with the same
  // `tableId`. For a free table both order ids are undefined and therefore equal.
  const isChosen = (tableId: string, host?: DineOrder) =>
    target?.tableId === tableId && target.order?.id === host?.id
  return (
    <Modal
      open
      onClose={onClose}
      busy={move.busy}
      title="نقل / دمج الطلب"
      footer={
        <>
          <Button onClick={onClose}>إلغاء</Button>
          <Button
            variant="primary"
            icon="swap_horiz"
            disabled={!target}
            loading={move.busy}
            onClick={() => target && void move.run(target)}
          >
            {into ? `دمج في ${into.order_number}` : 'نقل'}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-3">
        <p className="text-secondary text-sm">
          اختر الطاولة: خالية ⇒ نقل الطلب إليها؛ مشغولة ⇒ دمج بنوده في طلبها (يُوسم هذا الطلب «مدمج»).
        </p>
        <QueryBody query={tables}>
          {(list) => (
            <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">
              {list
                .filter((table) => table.id !== order.table_id)
                .flatMap((table) => {
                  // A free table has no entry in the map, and `[undefined]` stands in so that it
                  // still gets one button. With an empty list it would vanish from the choice. A
                  // table with two orders gives two buttons.
                  const hosts: (DineOrder | undefined)[] = byTable.get(table.id) ?? [undefined]
                  return hosts.map((host) => (
                    <button
                      key={`${table.id} ${host?.id}`}
                      type="button"
                      aria-pressed={isChosen(table.id, host)}
                      onClick={() => setTarget({ tableId: table.id, ...(host && { order: host }) })}
                      className={classNames(
                        'flex min-h-16 flex-col items-start gap-1 rounded-lg border-2 px-3 py-2',
                        isChosen(table.id, host) ? 'border-accent-ink bg-accent-light' : 'border-border',
                      )}
                    >
                      <Name className="font-bold">{table.name}</Name>
                      <Badge tone={host ? 'primary' : 'neutral'}>
                        {host ? `مشغولة · ${host.order_number}` : 'خالية'}
                      </Badge>
                    </button>
                  ))
                })}
            </div>
          )}
        </QueryBody>
      </div>
    </Modal>
  )
}
