import { useEffect } from 'react'
import { useStore } from 'zustand'
import { useMoney } from '#src/core/app-store.ts'
import { formatTime } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { type HeldSale, heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { IconButton } from '#src/ui/button.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { loadHeldSales } from './hold-cart.ts'
import { recallHeldSale, removeHeldSale } from './recall-held.ts'

interface HeldSalesDialogProps {
  open: boolean
  onClose: () => void
}

export const HeldSalesDialog = ({ open, onClose }: HeldSalesDialogProps) =>
  open ? <OpenDialog onClose={onClose} /> : null

function OpenDialog({ onClose }: Pick<HeldSalesDialogProps, 'onClose'>) {
  const api = useApi()
  const held = useStore(heldSalesStore, (state) => state.held)
  // Other tills park and recall, too.
  useEffect(() => void loadHeldSales(api), [api])

  const recall = useAction({
    call: (index: number) => recallHeldSale(api, index),
    // Another till may have been quicker, and had the last one.
    onDone: (isBack) => (isBack || isNoneLeft()) && onClose(),
  })
  function remove(index: number): void {
    void removeHeldSale(api, index).catch(toast.error)
    if (isNoneLeft()) onClose()
  }

  return (
    <Modal open onClose={onClose} busy={recall.busy} title={`الطلبات المعلقة (${held.length})`}>
      {held.length === 0 ? (
        <EmptyState icon="pause" title="لا توجد طلبات معلقة" />
      ) : (
        <ol className="-my-2 divide-y divide-border">
          {held.map((sale, index) => (
            <HeldRow
              key={sale.saleId}
              sale={sale}
              position={index + 1}
              busy={recall.busy}
              onRecall={() => void recall.run(index)}
              onRemove={() => remove(index)}
            />
          ))}
        </ol>
      )}
    </Modal>
  )
}

const isNoneLeft = () => heldSalesStore.getState().held.length === 0

interface HeldRowProps {
  sale: HeldSale
  position: number
  busy: boolean
  onRecall: () => void
  onRemove: () => void
}

function HeldRow({ sale: { label, items, heldAt }, position, busy, onRecall, onRemove }: HeldRowProps) {
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  return (
    <li className="flex items-center gap-3 py-2">
      <span className="num flex size-8 shrink-0 items-center justify-center rounded-full bg-accent-light font-bold text-primary-ink text-sm">
        {position}
      </span>
      <div className="min-w-0 flex-1">
        <Name written className="block font-bold">
          {label}
        </Name>
        <p className="text-secondary text-xs">
          <span className="num">{items.length}</span>
          {' عنصر — '}
          <span className="num">{money.format(cartSubtotal(items))}</span>
          {beforeTax && <> {beforeTax}</>}
          {' — '}
          <span className="num">{formatTime(heldAt)}</span>
        </p>
      </div>
      <IconButton
        icon="play"
        title="استرجاع"
        tone="primary"
        disabled={busy}
        onClick={onRecall}
        className="size-11 bg-accent-light"
      />
      <IconButton
        icon="close"
        title="حذف"
        tone="danger"
        disabled={busy}
        onClick={onRemove}
        className="size-11"
      />
    </li>
  )
}
