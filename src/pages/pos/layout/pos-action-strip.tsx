/*
 * Lays out the sale functions, the fast payments and the main pay button in one of two forms. The
 * compact form puts the functions and fast payments in a row that scrolls, with the pay button
 * below; the full form is a single row with key names. Both draw the same list of functions, and
 * presses go to `actions`. The slot for extension buttons is exported too, so that other parts of
 * the till can place it where the strip leaves it out.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { useViewport } from '#src/core/use-viewport.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import { useHasSlot } from '#src/extensions/use-extensions.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon, type IconProps } from '#src/ui/icon.tsx'
import { AmountDue } from './amount-due.tsx'
import { FastPayButtons } from './fast-pay-buttons.tsx'
import { useSlotCart } from './slot-lines.ts'
import type { TillActions } from './use-till-actions.ts'

interface PosActionStripProps {
  actions: TillActions
  /** Two rows without the names of the keys. */
  compact: boolean
  /** Lower buttons. */
  small?: boolean
}

type Action = {
  /**
   * Printed on the button and used as its React key, so it must be unique in the list. Nothing in
   * the strip listens for the key itself; changing the text here changes only what is shown.
   */
  key: string
  label: string
  icon: IconProps['name']
  run: () => void
  tone?: string
}

/** In px. Below it the buttons of extensions stand in the invoice's head, where each can be seen whole. */
export const wideStrip = 1280

/** What else a cashier does with a sale, and the button that everything leads to. */
export function PosActionStrip({ actions, compact, small = false }: PosActionStripProps) {
  // Matters in the full form alone. At 1280 px the test `w >= wideStrip` holds and the extensions'
  // buttons stand in this strip; at 1279 it fails, and the invoice head shows them by the opposite
  // test. Both sides must use the same constant, or the buttons would appear twice or nowhere.
  const { w } = useViewport()
  const held = useStore(heldSalesStore, (state) => state.held.length)
  const buttons: Action[] = [
    { key: 'F9', label: 'فاتورة جديدة', icon: 'receipt', run: actions.newInvoice },
    { key: 'F6', label: 'تعليق', icon: 'pause', run: actions.hold },
    {
      key: 'F7',
      label: held > 0 ? `استرجاع (${held})` : 'استرجاع',
      icon: 'play',
      run: () => actions.openDialog('recall'),
    },
    { key: 'F4', label: 'مرتجع', icon: 'undo', run: () => actions.openDialog('refund'), tone: 'text-danger' },
    { key: 'F3', label: 'تفريغ', icon: 'trash', run: actions.clear },
    {
      key: 'F8',
      label: 'استعلام سعر',
      icon: 'search',
      run: () => actions.openDialog('enquiry'),
      tone: 'text-accent-ink',
    },
  ]
  const height = compact || small ? 'min-h-10' : 'min-h-13'
  const functions = (
    <>
      {buttons.map(({ key, label, icon, run, tone }) => (
        <Button
          key={key}
          onClick={run}
          className={classNames(
            compact || small ? 'px-2.5' : 'flex-col gap-0.5 px-1.5',
            'text-xs',
            height,
            tone,
          )}
        >
          <span className="flex items-center gap-1.5">
            <Icon name={icon} size={16} />
            {!compact && <kbd className="kbd">{key}</kbd>}
          </span>
          <span className="whitespace-nowrap">{label}</span>
        </Button>
      ))}
      {(compact || w >= wideStrip) && <ActionsSlot compact={compact} actions={actions} />}
    </>
  )
  // The scrolling box clips at its edges, so `p-1` keeps a rim around the buttons, and `-m-1`
  // takes the same space back from the layout.
  const row = 'scroll-hidden -m-1 flex min-w-0 items-center gap-1.5 overflow-x-auto p-1'
  if (compact) {
    return (
      <div className="flex min-w-0 flex-col gap-1.5 [grid-area:strip]">
        <div className={row}>
          <FastPayButtons onPay={actions.payAtOnce} className={height} />
          {functions}
        </div>
        <PayButton onPay={() => actions.openDialog('checkout')} className="min-h-12 w-full" />
      </div>
    )
  }
  // Only the functions scroll here. The payment buttons stand outside the scrolling part, so they
  // stay in view however many buttons extensions add.
  return (
    <div className="flex min-w-0 items-center gap-1.5 [grid-area:strip]">
      <div className={classNames(row, 'flex-1')}>{functions}</div>
      <FastPayButtons onPay={actions.payAtOnce} className={classNames(height, 'px-2.5')} />
      <PayButton
        kbd="F2"
        onPay={() => actions.openDialog('checkout')}
        className={classNames(height, 'min-w-52')}
      />
    </div>
  )
}

interface PayButtonProps {
  onPay: () => void
  kbd?: string
  className: string
}

function PayButton({ onPay, kbd, className }: PayButtonProps) {
  // An empty cart disables the button, and `AmountDue` draws nothing then, which leaves the word
  // without a sum.
  const isEmpty = useCart((cart) => cart.items.length === 0)
  return (
    <Button
      variant="primary"
      icon="payments"
      kbd={kbd}
      disabled={isEmpty}
      onClick={onPay}
      className={classNames('text-xl', className)}
    >
      <span>الدفع</span>
      <AmountDue className="ms-1" />
    </Button>
  )
}

export function ActionsSlot({ compact, actions }: { compact: boolean; actions: TillActions }) {
  // The check stands apart from the filled slot so that the cart for extensions is only prepared
  // when one of them uses the slot. Otherwise this gives false, which React draws as nothing.
  return useHasSlot('pos.actions') && <FilledActionsSlot compact={compact} openDialog={actions.openDialog} />
}

function FilledActionsSlot({
  compact,
  openDialog,
}: {
  compact: boolean
  openDialog: TillActions['openDialog']
}) {
  const cart = useSlotCart()
  // Keeps the same object until one of its parts changes, so a render of the strip alone does not
  // hand extensions a new context.
  const ctx = useMemo(() => ({ compact, cart, openDialog }), [compact, cart, openDialog])
  return <ExtensionSlot name="pos.actions" ctx={ctx} />
}
