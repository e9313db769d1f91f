/*
 * Draws the panel of the running sale from the shown cart: the food bar, then an empty state,
 * cards or a table, then one of three totals. The list changes lines through the actions of
 * useLineActions, which is handed openPrompt; calling that with a kind and a line id opens
 * LinePrompt over the same line. The panel measures its own width, so the table follows the room
 * it gets and not the size of the screen.
 */
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { useViewport } from '#src/core/use-viewport.ts'
import { useCart } from '#src/domain/cart/cart-store.ts'
import { cartGross, cartQuantity } from '#src/domain/cart/totals.ts'
import { OpenChoices } from '../catalogue/open-choices.tsx'
import { FoodOrderBar } from '../food/food-order-bar.tsx'
import { useTill } from '../layout/till-store.ts'
import { usePosLook } from '../layout/use-pos-look.ts'
import { CartCards } from './cart-cards.tsx'
import { CartTable } from './cart-table.tsx'
import { CartStrip, GrandTotalBar, PhoneTotals } from './cart-totals.tsx'
import { EmptyCart } from './empty-cart.tsx'
import { LinePrompt } from './line-prompt.tsx'
import { useShownCart } from './shown-cart.ts'
import { type PromptKind, useLineActions } from './use-line-actions.ts'

export interface CartPanelProps {
  showGrandTotal: boolean
  dense: boolean
  /**
   * Wins over showGrandTotal: with cards, PhoneTotals stands below whatever the other flag says.
   */
  mobileCards?: boolean
}

/** Below this width in px the columns and what extensions draw are smaller. */
const narrowPanel = 400

/** The lines of the sale, what can be done with them, and their sum. */
export function CartPanel({ showGrandTotal, dense, mobileCards = false }: CartPanelProps) {
  const { items, lastId } = useShownCart()
  const selectedRow = useCart((cart) => cart.selectedRow)
  const { density } = usePosLook()
  const { narrow: touch } = useViewport()
  // What is taken out now would be sold all the same; what is scanned is the next customer's.
  const isOnItsWay = useTill((till) => till.payingAtOnce !== null)
  const panelRef = useRef<HTMLElement>(null)
  const narrow = useIsNarrow(panelRef)
  // Holds the line's id and not the line, so an open dialog is given the line as it is at each
  // drawing.
  const [prompt, setPrompt] = useState<{ kind: PromptKind; lineId: string } | null>(null)
  const openPrompt = useCallback((kind: PromptKind, lineId: string) => setPrompt({ kind, lineId }), [])
  const { actions, gateModal } = useLineActions(openPrompt)

  // Without a selected row the index becomes -1, which finds nothing, so selectedId is undefined.
  const list = { items, lastId, actions, selectedId: items[selectedRow ?? -1]?.lineId }
  // A line that has left the cart is no longer found, and its dialog disappears with it.
  const prompted = prompt && items.find((line) => line.lineId === prompt.lineId)
  return (
    <section ref={panelRef} inert={isOnItsWay} className="flex min-h-0 flex-1 flex-col inert:opacity-60">
      <FoodOrderBar dense={dense || mobileCards} />
      {items.length === 0 ? (
        <EmptyCart />
      ) : mobileCards ? (
        <CartCards {...list} />
      ) : (
        <CartTable {...list} density={density} dense={dense} narrow={narrow} touch={touch} />
      )}
      <OpenChoices />
      {mobileCards ? (
        <PhoneTotals items={items} />
      ) : showGrandTotal ? (
        <GrandTotalBar before={cartGross(items)} count={items.length} qty={cartQuantity(items)} />
      ) : (
        <CartStrip items={items} />
      )}
      {prompt && prompted && (
        <LinePrompt
          kind={prompt.kind}
          line={prompted}
          onTakeOff={actions.takeOff}
          onClose={() => setPrompt(null)}
        />
      )}
      {gateModal}
    </section>
  )
}

/**
 * True below narrowPanel: 399 px is narrow, 400 px is not. It starts as false; the observer
 * reports once after observe() even if nothing is resized, and that gives the first real answer.
 */
function useIsNarrow(panelRef: RefObject<HTMLElement | null>): boolean {
  const [narrow, setNarrow] = useState(false)
  useEffect(() => {
    const panel = panelRef.current
    if (!panel) return
    const sizes = new ResizeObserver(() => {
      const { offsetWidth } = panel
      // A panel that isn't displayed measures 0. The last answer then stays, or the table would
      // turn narrow while out of sight.
      if (offsetWidth > 0) setNarrow(offsetWidth < narrowPanel)
    })
    sizes.observe(panel)
    return () => sizes.disconnect()
  }, [panelRef])
  return narrow
}
