/*
 * Lets a phone show one part of the till at a time: products, order, or operations with the parked
 * sales. The part on view is `phonePanel` in the till store; `show` writes it, and the tabs, the
 * peek bar and a successful recall all go through `show`. Work on the sale goes out through
 * `actions`, while the cart and the parked sales are read from their own stores. The operations
 * panel stays mounted when hidden, so its loading follows `phonePanel` and not mounting alone.
 */
import { useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { useStore } from 'zustand'
import type { IconName } from '#src/core/icon-names.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useCart } from '#src/domain/cart/cart-store.ts'
import { cartQuantity, cartSubtotal } from '#src/domain/cart/totals.ts'
import { type HeldSale, heldSalesStore } from '#src/domain/sales/held-sales.ts'
import type { AddProduct } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import { toast } from '#src/ui/toast.tsx'
import { CartOwnerBar } from '../cart/empty-cart.tsx'
import { HeldCard } from '../held/held-row.tsx'
import { loadHeldSales } from '../held/hold-cart.ts'
import { LostOrder, useLostOrders } from '../held/lost-orders.tsx'
import { recallHeldSale, removeHeldSale } from '../held/recall-held.ts'
import { AmountDue } from './amount-due.tsx'
import { FastPayButtons } from './fast-pay-buttons.tsx'
import { OfflineBadge } from './offline-badge.tsx'
import { ActionsSlot } from './pos-action-strip.tsx'
import { SidePanel } from './side-panel.tsx'
import { isBusy, type TillState, tillStore, useTill } from './till-store.ts'
import type { TillActions } from './use-till-actions.ts'

/**
 * Taken from the till store's own type, so the names used here can't drift from those the store
 * accepts.
 */
type Panel = TillState['phonePanel']
/**
 * A plain function and not a hook, so it can run in event handlers and after an `await`. It hands
 * over this one field, and the store merges it with the rest of the till's state.
 */
const show = (phonePanel: Panel) => tillStore.setState({ phonePanel })

/** Leads from the products to the order, while there is one. */
export function CartPeekBar() {
  const items = useCart((cart) => cart.items)
  // `AmountDue` would draw nothing for an empty cart, which would leave a button without a sum, so
  // the owner bar takes the place before that.
  if (items.length === 0) return <CartOwnerBar />
  return (
    <Button variant="primary" onClick={() => show('cart')} className="min-h-12 w-full justify-between">
      <span className="num rounded-full bg-white/20 px-2">{formatQty(cartQuantity(items))}</span>
      <span className="flex-1">عرض الطلب والدفع</span>
      <AmountDue className="text-lg" />
    </Button>
  )
}

interface PhoneProps {
  actions: TillActions
}

/**
 * The button for adding items puts nothing in the cart itself: it turns the phone to the 'menu'
 * panel, where products are chosen. The dialogs and the extensions' buttons go through `actions`.
 */
export function PhoneOrderHead({ actions, cashierName }: PhoneProps & { cashierName: string }) {
  return (
    <header className="flex shrink-0 items-center gap-1.5 border-border border-b px-2.5 py-1 text-xs">
      {/* Wraps out of sight where the buttons leave no room for a name. */}
      <span className="flex h-5 min-w-0 flex-1 flex-wrap content-start overflow-hidden text-secondary">
        <span className="h-5 w-px" />
        <span className="min-w-24 flex-1 truncate">
          {withEnglish('الكاشير', 'Cashier')}: <bdi>{cashierName}</bdi>
        </span>
      </span>
      <OfflineBadge onOpen={() => actions.openDialog('connection')} />
      <ActionsSlot compact actions={actions} />
      <Button size="sm" icon="add" onClick={() => show('menu')}>
        إضافة أصناف
      </Button>
    </header>
  )
}

/**
 * The grid has six columns. Two fast buttons of 3 fill the first row, checkout takes all 6, and
 * the last three buttons take 2 each. Where fast payment is not wanted, `FastPayButtons` returns
 * null and the grid closes up without a gap, so a change of one span must keep each row at 6.
 */
export function PhonePayButtons({ actions }: PhoneProps) {
  const isEmpty = useCart((cart) => cart.items.length === 0)
  // Decides the last cell: with parked sales it opens the recall dialog, and with none it starts a
  // new invoice. Only one of the two is offered here at a time.
  const held = useStore(heldSalesStore, (state) => state.held.length)
  return (
    <div className="grid shrink-0 grid-cols-6 gap-1.5 px-2.5 pb-2">
      <FastPayButtons onPay={actions.payAtOnce} className="col-span-3" />
      <Button
        variant="primary"
        icon="payments"
        disabled={isEmpty}
        onClick={() => actions.openDialog('checkout')}
        className="col-span-6 min-h-12 text-lg"
      >
        الدفع والتنفيذ
      </Button>
      <Button icon="pause" disabled={isEmpty} onClick={actions.hold} className="col-span-2 px-2">
        تعليق الطلب
      </Button>
      <Button icon="close" disabled={isEmpty} onClick={actions.clear} className="col-span-2 px-2 text-danger">
        إلغاء
      </Button>
      {held > 0 ? (
        <Button icon="play" onClick={() => actions.openDialog('recall')} className="col-span-2 px-2">
          {`معلّق (${held})`}
        </Button>
      ) : (
        <Button icon="receipt" onClick={actions.newInvoice} className="col-span-2 px-2">
          جديد
        </Button>
      )}
    </div>
  )
}

interface MobilePosLayoutProps extends PhoneProps {
  /**
   * Null means that there is no side panel to offer; the operations part then fills the whole
   * panel, and the third tab takes its own label and icon.
   */
  sidePanelLabel: string | null
  addById: AddProduct
}

/** What only phones have: a third panel, and the tabs that lead to each. */
export function MobilePosLayout(props: MobilePosLayoutProps) {
  // Only the `hidden` attribute follows the panel. `PhoneOperations` stays mounted behind the
  // other panels, so the part chosen in it survives a change of tab.
  const panel = useTill((till) => till.phonePanel)
  return (
    <>
      <section
        aria-label="العمليات والطلبات المعلّقة"
        hidden={panel !== 'ops'}
        className="flex min-h-0 flex-col gap-2 p-2.5 [grid-area:1/1/3/2]"
      >
        <PhoneOperations {...props} />
      </section>
      <PhoneTabs sidePanelLabel={props.sidePanelLabel} />
    </>
  )
}

function PhoneOperations({ actions, sidePanelLabel, addById }: MobilePosLayoutProps) {
  const navigate = useNavigate()
  const held = useStore(heldSalesStore, (state) => state.held)
  const [chosen, setChosen] = useState<'ext' | 'held'>('ext')
  // Worked out at each render and not written to state. Without a label the part is 'held'
  // whatever was chosen; once a label is there, the cashier's choice counts again, 'ext' to begin
  // with.
  const part = sidePanelLabel === null ? 'held' : chosen
  // The icon also serves as the React key of each button below, so no two operations may share
  // one.
  const operations: { icon: IconName; label: string; run: () => void }[] = [
    { icon: 'undo', label: 'مرتجع مبيعات', run: () => actions.openDialog('refund') },
    { icon: 'search', label: 'استعلام سعر', run: () => actions.openDialog('enquiry') },
    { icon: 'wifi', label: 'حالة الاتصال والأوفلاين', run: () => actions.openDialog('connection') },
    { icon: 'receipt', label: 'سجل الفواتير', run: () => void navigate('/sales') },
  ]
  // Only the chosen part is mounted. Going to 'ext' unmounts the parked sales, and coming back
  // mounts them again, which also loads them afresh.
  return (
    <>
      {sidePanelLabel !== null && (
        <SegmentedControl
          value={part}
          onChange={setChosen}
          options={[
            { value: 'ext', label: sidePanelLabel },
            {
              value: 'held',
              label: held.length > 0 ? `المعلّقة والعمليات (${held.length})` : 'المعلّقة والعمليات',
            },
          ]}
        />
      )}
      {part === 'ext' ? (
        <SidePanel addById={addById} />
      ) : (
        <div className="flex min-h-0 flex-1 flex-col gap-2.5 overflow-y-auto">
          <HeldSalesCard held={held} onHold={actions.hold} />
          <div className="grid grid-cols-2 gap-2">
            {operations.map(({ icon, label, run }) => (
              <TillButton key={icon} stacked icon={icon} onClick={run} className="min-h-20">
                {label}
              </TillButton>
            ))}
          </div>
        </div>
      )}
    </>
  )
}

function HeldSalesCard({ held, onHold }: { held: readonly HeldSale[]; onHold: () => void }) {
  const api = useApi()
  const isEmpty = useCart((cart) => cart.items.length === 0)
  // Stands in for mounting, since this card can be mounted while its panel is hidden. Both the
  // parked and the lost orders take their cue from it.
  const isShown = useTill((till) => till.phonePanel === 'ops')
  // Other tills park and recall, too.
  useEffect(() => {
    // Runs each time the panel comes on view and does nothing while it is hidden. The returned
    // promise is not used: the cards are drawn from `held`, which comes from the store.
    if (isShown) void loadHeldSales(api)
  }, [api, isShown])
  const lost = useLostOrders(isShown)
  // Two parked and one lost order make 3 in the heading, while the badge on the tab counts the
  // parked ones only and shows 2. The empty state needs both lists to be empty.
  const count = held.length + lost.length
  // Works by position in `held` and not by id, as removal does. The cards must therefore be drawn
  // in the store's order, since sorting or filtering them first would recall a different sale.
  const recallHeldOnPhone = async (index: number) => {
    // `isBusy` is asked at the moment of the press, and a busy till never reaches the recall. The
    // order comes on view only after a truthy answer; otherwise the cashier stays on this panel. A
    // rejection reaches the toast through the `catch` at the call.
    if (!isBusy() && (await recallHeldSale(api, index))) show('cart')
  }
  return (
    <section className="card shrink-0 px-3 py-2">
      <div className="flex min-h-10 items-center justify-between gap-2">
        <h2 className="font-bold">{`الطلبات المعلّقة (${count})`}</h2>
        {!isEmpty && (
          <Button size="sm" icon="pause" onClick={onHold}>
            تعليق الطلب الحالي
          </Button>
        )}
      </div>
      {count === 0 && (
        <EmptyState title="لا توجد طلبات معلّقة" hint="علّق أي فاتورة جارية لتظهر هنا وتسترجعها بلمسة واحدة" />
      )}
      {held.map(({ id, label, items, heldAt }, index) => (
        <HeldCard
          key={id}
          label={label}
          items={items}
          sum={cartSubtotal(items)}
          heldAt={heldAt}
          busy={false}
          onRecall={() => void recallHeldOnPhone(index).catch(toast.error)}
          onRemove={() => void removeHeldSale(api, index).catch(toast.error)}
        />
      ))}
      {lost.map((order) => (
        <LostOrder key={order.id} order={order} onRecalled={() => show('cart')} />
      ))}
    </section>
  )
}

function PhoneTabs({ sidePanelLabel }: { sidePanelLabel: string | null }) {
  const current = useTill((till) => till.phonePanel)
  const items = useCart((cart) => cart.items)
  const held = useStore(heldSalesStore, (state) => state.held.length)
  // `count` is text or false, never the number 0, which React would print as a badge with "0".
  // With no parked sales `held > 0` gives false and no badge; with 3 it gives '3'.
  const tabs: { panel: Panel; label: string; icon: IconName; count?: string | false; tone: string }[] = [
    { panel: 'menu', label: 'القائمة', icon: 'grid', tone: '' },
    {
      panel: 'cart',
      label: 'الطلب',
      icon: 'cart',
      count: items.length > 0 && formatQty(cartQuantity(items)),
      tone: 'bg-danger text-white',
    },
    {
      panel: 'ops',
      label: sidePanelLabel ?? 'المعلّقة',
      icon: sidePanelLabel === null ? 'pause' : 'apps',
      count: held > 0 && String(held),
      tone: 'bg-warning-light text-warning-ink',
    },
  ]
  // The tabs only write the panel to the store and read it back to mark the current one.
  // `aria-current` is left off the others, so a screen reader announces one page.
  return (
    <nav
      aria-label="تنقل الكاشير للهاتف"
      className="grid grid-cols-3 border-border border-t bg-surface pb-[env(safe-area-inset-bottom)] [grid-area:strip]"
    >
      {tabs.map(({ panel, label, icon, count, tone }) => (
        <button
          key={panel}
          type="button"
          aria-current={panel === current ? 'page' : undefined}
          onClick={() => show(panel)}
          className={classNames(
            'relative flex h-13 flex-col items-center justify-center font-bold text-2xs outline-offset-[-2px]',
            panel === current ? 'text-accent-ink' : 'text-secondary',
          )}
        >
          <span className="relative">
            <Icon name={icon} size={22} />
            {count && (
              <span
                className={classNames(
                  'num absolute -end-3.5 -top-1.5 min-w-4.5 rounded-full px-1 text-center text-3xs',
                  tone,
                )}
              >
                {count}
              </span>
            )}
          </span>
          <span className="max-w-full truncate px-1">{label}</span>
        </button>
      ))}
    </nav>
  )
}
