import { round4 } from '#src/core/rounding.ts'
import type { TillPrices } from '#src/domain/cart/measure.ts'
import { ownPrices } from '#src/domain/cart/unit-price.ts'
import {
  type ModifierChoice,
  priceWithModifiers,
  readModifierChoices,
} from '#src/domain/catalogue/modifiers.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import type { OrderState } from './order-state.ts'

type Meta = Readonly<Record<string, unknown>>
interface Ordered {
  product_id: string | null
  meta: Meta
}

const deltas = (choices: readonly ModifierChoice[]) =>
  choices.reduce((sum, choice) => sum + choice.price_delta, 0)

/** What the store asks for dishes and their options. Pages are believed neither. */
export function menuOf(prices: TillPrices) {
  /** Each once, and as the store has it; one that it has no more costs nothing. `before` stay as they were. */
  const optionsOf = ({ product_id, meta }: Ordered, before: readonly ModifierChoice[] = []) => {
    const chosen = new Map(
      readModifierChoices(meta).map((choice) => [choice.option_id || choice.name, choice]),
    )
    return [...chosen.values()].map((choice): ModifierChoice => {
      const own = before.find((other) => other.option_id === choice.option_id && other.name === choice.name)
      const known = prices.options.get(choice.option_id)
      if (own) return own
      if (!known?.products.includes(product_id ?? '')) {
        return { ...choice, price_delta: 0, component_product_id: null }
      }
      const { id: option_id, products: _, ...option } = known
      return { option_id, ...option }
    })
  }
  const metaWith = (dish: Ordered, options: readonly ModifierChoice[], base: number): Meta => {
    const { modifiers: _, modifiers_base: __, dishes: ___, ...meta } = dish.meta
    return options.length > 0 ? { ...meta, modifiers: options, modifiers_base: base } : meta
  }
  return {
    /** The kitchen cooks what will be on the invoice. `isSold`: its sale has objected already where the store has it no more. */
    named<Dish extends Pick<Ordered, 'product_id'> & { product_name: string }>(
      dish: Dish,
      isSold = false,
    ): Dish {
      const name = prices.products.get(dish.product_id ?? '')?.name
      if (!name && !isSold) {
        const reason = `المنتج «${dish.product_name}» لم يعد موجوداً`
        throw new Refusal(reason, { status: 409, code: 'no_product' })
      }
      return { ...dish, product_name: name ?? dish.product_name }
    },
    /** The `meta` of a dish whose price stands already. */
    metaOf(dish: Ordered & { unit_price: number }): Meta {
      const options = optionsOf(dish)
      return metaWith(dish, options, Math.max(0, round4(dish.unit_price - deltas(options))))
    },
    /** So many more of it, at what they cost now. One that the store has no more stays as it is. */
    more<Dish extends Ordered & { unit_price: number }>(
      dish: Dish,
      quantity: number,
    ): Dish & { quantity: number } {
      const product = prices.products.get(dish.product_id ?? '')
      if (!product) return { ...dish, quantity }
      const options = optionsOf(dish)
      const base = ownPrices(product, { quantity, meta: {} }, prices).byPiece
      const unit_price = priceWithModifiers(base, options)
      return { ...dish, quantity, unit_price, meta: metaWith(dish, options, base) }
    },
    /** The dish with other options, which change its price by what they cost. */
    withOther<Dish extends Ordered & { unit_price: number }>(dish: Dish, meta: Meta): Dish {
      const before = readModifierChoices(dish.meta)
      const known = dish.meta.modifiers_base
      const isKnown = typeof known === 'number' && priceWithModifiers(known, before) === dish.unit_price
      const base = isKnown ? known : round4(dish.unit_price - deltas(before))
      const options = optionsOf({ ...dish, meta }, before)
      const unit_price = priceWithModifiers(base, options)
      return { ...dish, unit_price, meta: metaWith({ ...dish, meta }, options, base) }
    },
  }
}

/** Sends to the kitchen what it hasn't had: all of it, one course, or these dishes. Answers which they were. */
export async function sendDishes(
  db: Db,
  orderId: string,
  { course = null, items = null }: { course?: number | null; items?: readonly string[] | null } = {},
): Promise<string[]> {
  const sent = await db.rows<{ id: string }>`
    update order_items set status = 'preparing', sent_at = app.now(), updated_at = app.now()
     where order_id = ${orderId} and status = 'pending' and course = coalesce(${course}::int, course)
       and (${items}::uuid[] is null or id = any(${items}::uuid[]))
    returning id`
  return sent.map(({ id }) => id)
}

/** So many pieces the kitchen may have begun: all that was sent, and before that what stood on a printed ticket. */
export const begunPieces = (dish: { status: string; quantity: number; ticket_qty: number }): number =>
  dish.status === 'pending' ? Math.min(dish.ticket_qty, dish.quantity) : dish.quantity

/** So many pieces less of a dish that the kitchen had begun. */
export interface DroppedDish {
  name: string
  pieces: number
}

/** What was cooked and is paid by nobody has to be explained. */
export async function logDropped(db: Db, order: OrderState, dropped: readonly DroppedDish[]): Promise<void> {
  const lost = dropped.filter(({ pieces }) => pieces > 0.0001)
  if (lost.length === 0) return
  const dishes = lost.map(({ name, pieces }) => `${name} × ${round4(pieces)}`).join('، ')
  const place = order.table_name ? ` — ${order.table_name}` : ''
  await recordActivity(db, {
    action: 'order_dishes_dropped',
    entityType: 'order',
    entityId: order.order_id,
    details: `${order.order_number}${place}: ${dishes}`,
  })
}
