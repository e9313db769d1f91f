/*
 * Lays out the till screen as one CSS grid and joins the hooks that drive it. The way to add a
 * product starts in useAddProduct and goes on to the look-up by id, the code entry, the side
 * column and the dialogs. The code entry and the focus function then feed useTillActions, and the
 * actions it returns serve the hotkeys, the header, the strip or phone bars and the dialogs. The
 * viewport picks the grid template, and on a phone the till store's phonePanel decides which
 * sections are hidden.
 */
import { type CSSProperties, useCallback, useEffect, useRef } from 'react'
import { useRouteAccess } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { sessionDisplayName } from '#src/core/session.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { classNames } from '#src/ui/class-names.ts'
import { CartPanel } from './cart/cart-panel.tsx'
import { useAddProduct } from './layout/add-product.ts'
import { InvoiceHeader } from './layout/invoice-header.tsx'
import { CartPeekBar, MobilePosLayout, PhoneOrderHead, PhonePayButtons } from './layout/mobile-pos-layout.tsx'
import { PosActionStrip } from './layout/pos-action-strip.tsx'
import { PricingSlot } from './layout/pricing-slot.tsx'
import { SearchRow } from './layout/search-row.tsx'
import { SideColumn } from './layout/side-column.tsx'
import { useSidePanelLabel } from './layout/side-panel.tsx'
import { TillDialogs } from './layout/till-dialogs.tsx'
import { useTill } from './layout/till-store.ts'
import { useAddById } from './layout/use-add-by-id.ts'
import { useAfterSale } from './layout/use-after-sale.ts'
import { useTillActions } from './layout/use-till-actions.ts'
import { useTillLife } from './layout/use-till-life.ts'
import { useCodeEntry } from './scan/use-code-entry.ts'
import { usePosHotkeys } from './scan/use-pos-hotkeys.ts'

/** The till. Each part keeps its place in the tree whatever the layout, and with it whatever was typed into it. */
export default function PosPage() {
  const inputRef = useRef<HTMLInputElement>(null)
  const focusSearch = useCallback(() => {
    // Where fingers do the work, the focus would push the keyboard over the cart; a scanner needs none.
    if (!matchMedia('(pointer: coarse)').matches) inputRef.current?.focus()
  }, [])
  // Runs on mount alone, because the empty dependency list of useCallback keeps focusSearch the
  // same function on every render.
  useEffect(focusSearch, [focusSearch])

  const canDefine = useRouteAccess()('/products').allowed
  const { addProduct, quietly } = useAddProduct()
  const addById = useAddById(addProduct)
  // The order of these hooks is fixed by what they consume: the actions need the entry, and the
  // after-sale handler and the hotkeys need the actions.
  const entry = useCodeEntry({ addProduct, addQuietly: quietly, canDefine, focusSearch })
  const actions = useTillActions(entry, focusSearch)
  const onSold = useAfterSale(actions)
  useTillLife()
  usePosHotkeys({ inputRef, entry, actions })

  const { w, phone, short, narrow } = useViewport()
  const phonePanel = useTill((till) => till.phonePanel)
  const sidePanelLabel = useSidePanelLabel()
  const session = useAppStore((state) => state.session)
  const cashierName = session ? sessionDisplayName(session) : '—'
  // The phone check comes first, so a window that is both phone and narrow gets the phone grid. A
  // short window changes only how densely the parts are drawn, not the template.
  const size = phone ? 'phone' : narrow ? 'tablet' : 'desktop'
  // True for each phone panel but the menu, the cart included. The cart section has its own test
  // for 'cart', so with a third value search, side and cart are all hidden.
  const isAside = phone && phonePanel !== 'menu'
  return (
    <div
      className={classNames('grid h-full min-h-0', !phone && 'gap-2 p-2')}
      style={{ ...areas[size], '--side': `${sideWidth(w)}px` } as CSSProperties}
    >
      {size === 'desktop' && <InvoiceHeader key="head" actions={actions} cashierName={cashierName} />}
      <div
        key="search"
        hidden={isAside}
        className={classNames('min-w-0 [grid-area:search]', phone && 'p-2.5 pb-1.5')}
      >
        <SearchRow {...{ entry, actions, inputRef, canDefine, sidePanelLabel }} />
      </div>
      <section
        key="side"
        aria-label="القائمة والأصناف"
        hidden={isAside}
        className={classNames('flex min-h-0 min-w-0 flex-col gap-2 [grid-area:side]', phone && 'px-2.5 pb-2')}
      >
        <SideColumn {...{ addProduct, addById, sidePanelLabel, canDefine }} />
        {phone && <CartPeekBar />}
      </section>
      <section
        key="cart"
        aria-label="الطلب والدفع"
        hidden={phone && phonePanel !== 'cart'}
        className={classNames(
          'flex min-h-0 min-w-0 flex-col overflow-hidden',
          phone ? 'bg-surface [grid-area:1/1/3/2]' : 'card [grid-area:cart]',
        )}
      >
        {phone && <PhoneOrderHead actions={actions} cashierName={cashierName} />}
        <CartPanel key="panel" showGrandTotal={short || narrow} dense={short || narrow} mobileCards={phone} />
        {phone && <PhonePayButtons actions={actions} />}
      </section>
      {phone ? (
        <MobilePosLayout actions={actions} sidePanelLabel={sidePanelLabel} addById={addById} />
      ) : (
        <PosActionStrip actions={actions} compact={narrow} small={short} />
      )}
      <TillDialogs key="dialogs" {...{ actions, entry, addProduct, canDefine, onSold }} />
      <PricingSlot key="pricing" />
    </div>
  )
}

/**
 * Takes 30% of the window, held between 320 and 460 pixels: 1280 gives 384, 1000 would give 300
 * and is raised to 320, 1600 would give 480 and is cut to 460. Only the desktop template reads the
 * result, through --side.
 */
const sideWidth = (windowWidth: number) => Math.min(460, Math.max(320, 0.3 * windowWidth))

/**
 * The area names must match the grid-area classes of the parts. The phone template has no cart
 * area: there the cart section spans rows 1 and 2 by line numbers, in the place of search and
 * side, and leaves the strip row free. minmax(0, 1fr) lets the middle row shrink below its
 * content, so a long list cannot push the strip off the screen.
 */
const areas: Record<'desktop' | 'tablet' | 'phone', CSSProperties> = {
  desktop: {
    gridTemplateAreas: '"head head" "search cart" "side cart" "strip strip"',
    gridTemplateColumns: 'var(--side) minmax(0, 1fr)',
    gridTemplateRows: 'auto auto minmax(0, 1fr) auto',
  },
  tablet: {
    gridTemplateAreas: '"search search" "side cart" "strip strip"',
    gridTemplateColumns: 'minmax(0, 1fr) minmax(0, 1fr)',
    gridTemplateRows: 'auto minmax(0, 1fr) auto',
  },
  phone: {
    gridTemplateAreas: '"search" "side" "strip"',
    gridTemplateColumns: 'minmax(0, 1fr)',
    gridTemplateRows: 'auto minmax(0, 1fr) auto',
  },
}
