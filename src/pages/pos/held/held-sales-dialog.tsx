/*
 * Shows the parked sales and, numbered on after them, the lost orders. Opening asks for a fresh
 * list, which arrives through the held-sales store, and the dialog redraws as that store changes.
 * It closes itself when a cart has come back or when neither list has anything left.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useApi } from '#src/core/runtime.tsx'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { Modal } from '#src/ui/modal.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { HeldRow } from './held-row.tsx'
import { loadHeldSales } from './hold-cart.ts'
import { LostOrder, useLostOrders } from './lost-orders.tsx'
import { recallHeldSale, removeHeldSale } from './recall-held.ts'

interface HeldSalesDialogProps {
  open: boolean
  onClose: () => void
}

/**
 * The content is mounted only while open, so each opening runs its effect and reads the list anew.
 */
export const HeldSalesDialog = ({ open, onClose }: HeldSalesDialogProps) =>
  open ? <OpenDialog onClose={onClose} /> : null

function OpenDialog({ onClose }: Pick<HeldSalesDialogProps, 'onClose'>) {
  const api = useApi()
  const held = useStore(heldSalesStore, (state) => state.held)
  const lost = useLostOrders()
  const count = held.length + lost.length
  // Other tills park and recall, too.
  useEffect(() => void loadHeldSales(api), [api])

  const recall = useAction({
    // The index is the place in the held list, which the rendered rows share. A result of false
    // means that no cart came back.
    call: (index: number) => recallHeldSale(api, index),
    // Another till may have been quicker, and had the last one.
    onDone: (isBack) => (isBack || (isNoneLeft() && lost.length === 0)) && onClose(),
  })
  // The removal is not awaited: the dialog closes at once if the entry has left the store by then,
  // and a later failure is told by a toast.
  function remove(index: number): void {
    void removeHeldSale(api, index).catch(toast.error)
    if (isNoneLeft() && lost.length === 0) onClose()
  }

  return (
    <Modal open onClose={onClose} busy={recall.busy} title={`الطلبات المعلقة (${count})`}>
      {count === 0 ? (
        <EmptyState icon="pause" title="لا توجد طلبات معلقة" />
      ) : (
        <ol className="-my-2 divide-y divide-border">
          {held.map((sale, index) => (
            <HeldRow
              key={sale.saleId}
              label={sale.label}
              items={sale.items}
              sum={cartSubtotal(sale.items)}
              heldAt={sale.heldAt}
              position={index + 1}
              busy={recall.busy}
              onRecall={() => void recall.run(index)}
              onRemove={() => remove(index)}
            />
          ))}
          {lost.map((order, index) => (
            <LostOrder key={order.id} order={order} position={held.length + index + 1} onRecalled={onClose} />
          ))}
        </ol>
      )}
    </Modal>
  )
}

/**
 * Reads the store itself, because the list that a callback captured at render would still count
 * the sale that has just gone.
 */
const isNoneLeft = () => heldSalesStore.getState().held.length === 0
