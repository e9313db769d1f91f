/*
 * Draws nothing: it works out the rule discounts for the open cart and hands them to
 * `applyDiscounts`. The promotions and the stacking come from the till's own query and settings,
 * unless the cart store holds `promotionTerms`, which then replace both. A layout effect prices
 * the cart, and two ordinary effects pass on the replaced list and report the slot's loading
 * state.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import { documentRule } from '#src/domain/cart/rule-discounts.ts'
import { usePosCustomers } from '#src/domain/customers/use-pos-customers.ts'
import { computeRuleDiscounts } from '#src/domain/promotions/engine.ts'
import { isPromotionActiveOn, normalizeStacking } from '#src/domain/promotions/promotion.ts'
import { useKeepRunning, useRunningPromotions } from '#src/domain/promotions/running-promotions.ts'
import { useSlotReport } from '#src/extensions/slot-report.ts'
import type { SlotProps } from '#src/extensions/slots.ts'

/** Gives the cart what the running promotions take off it, whenever something changes that this follows from. */
export default function PromotionPricingSlot({ ctx }: SlotProps<'pos.pricing'>) {
  const { cart, customerId, subtotal, applyDiscounts } = ctx
  const { data: own, isPending, isError } = useRunningPromotions({ renewed: true })
  const refused = useCart((state) => state.promotionTerms)
  const ownStacking = useAppStore((state) => normalizeStacking(state.settings.promotions_stacking))
  const decimals = useAppStore((state) => state.currency.decimals)
  const running = refused?.running ?? own
  const stacking = refused?.stacking ?? ownStacking

  // The customer's type matters only if some rule names `customer_types`; otherwise the customers
  // are not asked for.
  const isForSome = running?.some(({ rules }) => rules.customer_types?.length) ?? false
  // The type that came with the terms holds for the customer they were given for. Once another
  // customer is chosen, it is looked up again.
  const isToldType = refused !== null && refused.customer_id === customerId
  const customers = usePosCustomers(isForSome && customerId !== null && !isToldType)
  const customerType = isToldType
    ? refused.customer_type
    : (customers.data?.find(({ id }) => id === customerId)?.customer_type ?? null)

  /** Whose discounts the cart may hold: those of promotions that have ended go at once. */
  const given = useRef<ReadonlySet<string>>(undefined)
  // Before the screen is drawn: no line is ever seen without its discount.
  useLayoutEffect(() => {
    // Until the promotions are known the cart is left as it is and `given` stays untouched, so
    // discounts already in it are not cleared by mistake.
    if (!running) return
    // The server knows better which day the shop has.
    const today = refused ? running : running.filter((each) => isPromotionActiveOn(each, todayIso()))
    // The engine asks for categories by product, so they are collected from the lines once; a line
    // without one counts as null.
    const categories = new Map(cart.map((line) => [line.productId, line.categoryId ?? null]))
    const discounts = computeRuleDiscounts(today, {
      lines: cart,
      subtotal,
      categoryOf: (productId) => categories.get(productId) ?? null,
      customerType,
      stacking,
      decimals,
    })
    const ids = new Set(today.map(({ id }) => id))
    // On the first run `given` is still undefined, and the rules already in the cart take its
    // place. If `given` holds p1 and p2 and only p2 runs today, p1 is the one that ended.
    const ended = [...(given.current ?? rulesInCart())].filter((id) => !ids.has(id))
    given.current = ids
    // Ended rules are passed on with an amount of 0 next to the computed ones, so that the cart
    // hears of them too.
    applyDiscounts([...discounts, ...ended.map((ruleId) => ({ ruleId, amount: 0, label: '' }))])
  }, [running, refused, cart, subtotal, customerType, stacking, decimals, applyDiscounts])

  const keepRunning = useKeepRunning()
  useEffect(() => {
    if (refused) keepRunning(refused.running)
  }, [refused, keepRunning])

  const report = useSlotReport()
  const isWaiting = isPending || customers.isLoading
  // A failed query counts as 'failed' only while there is no list to work with; with earlier data
  // at hand the slot is 'settled'.
  useEffect(
    () => report(isWaiting ? 'loading' : isError && !own ? 'failed' : 'settled'),
    [report, isWaiting, isError, own],
  )
  return null
}

/** From before this page was opened. */
function rulesInCart(): string[] {
  // Reads the store once without subscribing, which is enough for the starting set. `documentRule`
  // is left out, so the effect above does not set it to 0 as an ended promotion.
  const { items, invoiceRuleDiscounts } = cartStore.getState()
  return [...invoiceRuleDiscounts, ...items.flatMap((line) => line.ruleDiscounts)]
    .map(({ ruleId }) => ruleId)
    .filter((ruleId) => ruleId !== documentRule)
}
