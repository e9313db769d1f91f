/*
 * Watches the cart for dishes that lack a required choice, and deals with them in two ways. A bar
 * names the first such line for as long as it lacks one, with a button to ask again. Besides that,
 * an effect opens the question by itself, once per line, through the same `askDish` queue that
 * `DishDialog` shows.
 */
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { missingGroup, priceWithoutOptions, withChoices } from '#src/domain/catalogue/modifier-choices.ts'
import type { DishModifierMap } from '#src/domain/catalogue/modifiers.ts'
import { useDishModifiers } from '#src/domain/catalogue/use-dish-modifiers.ts'
import { dishesOfMeta } from '#src/domain/orders/sold-dishes.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { useTill } from '../layout/till-store.ts'
import { askDish, dishQuestions } from './dish-questions.ts'

/**
 * Names the dish that still lacks a choice which it can't be made without: a document has brought it, or nobody knew yet what
 * is asked. Each is asked about once by itself; what the kitchen has of an order was settled there.
 */
export function OpenChoices() {
  const dishes = useDishModifiers()
  return dishes.size > 0 ? <FirstOpenChoice dishes={dishes} /> : null
}

function FirstOpenChoice({ dishes }: { dishes: DishModifierMap }) {
  // A ref, as marking a line needs no redraw. It lasts as long as this component is mounted.
  const asked = useRef(new Set<string>())
  const lacksChoice = (line: CartLine) => missingGroup(line, dishes) !== undefined
  const open = useCart((cart) => cart.items.find(lacksChoice))
  // Narrower than `open`: it passes over lines already asked about and those with sold dishes in
  // their meta, which the bar still names.
  const next = useCart((cart) =>
    cart.items.find(
      (line) => !asked.current.has(line.lineId) && lacksChoice(line) && dishesOfMeta(line.meta).length === 0,
    ),
  )
  const isFree = useTill((till) => till.dialog === null)
  const isAsking = useStore(dishQuestions, ({ waiting }) => waiting.length > 0)
  useEffect(() => {
    // Waits until no till dialog is open and no question is queued. Say lines A and B both lack a
    // choice: A is asked about first, and when that question ends `isAsking` turns false and B
    // follows. If A was dismissed, the bar goes on naming it.
    if (!next || !isFree || isAsking) return
    // Marked before the answer is known, so that a dismissed question doesn't open again at once.
    asked.current.add(next.lineId)
    askAbout(next, dishes)
  }, [next, dishes, isFree, isAsking])

  const missing = open && missingGroup(open, dishes)
  return (
    open &&
    missing && (
      <div
        role="status"
        className="flex shrink-0 items-center gap-2 border-border border-t bg-warning-light px-2 py-1 text-sm"
      >
        <Icon name="tune" size={16} className="shrink-0 text-warning-ink" />
        <span className="flex min-w-0 flex-1 gap-1">
          <Name className="font-bold">{open.productName}</Name>
          <span className="shrink-0">— ينقصه:</span>
          <Name className="max-w-1/2 shrink-0">{missing.name}</Name>
        </span>
        <Button size="sm" onClick={() => askAbout(open, dishes)}>
          اختيار
        </Button>
      </div>
    )
  )
}

/**
 * Asks about a line already in the cart. The price goes in without its present options, since the
 * dialog is given the groups to choose from anew.
 */
const askAbout = (line: CartLine, dishes: DishModifierMap) =>
  void askDish({
    name: line.productName,
    groups: dishes.get(line.productId) ?? [],
    basePrice: priceWithoutOptions(line),
    line,
    // Changes the existing line rather than adding one. `note` stands after the spread, so the
    // note just entered wins.
    take: async (choices, note) =>
      cartStore.getState().patchLine(line.lineId, { ...withChoices(line, choices), note }),
  })
