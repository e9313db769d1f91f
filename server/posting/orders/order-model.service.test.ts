/*
 * Plays random steps of a restaurant's day against a store through the calls of a cashier and an
 * owner, and keeps a plain model of orders and sales beside it. A step sends its deed, works out
 * from the model whether it must be refused and with which code, and only then changes the model.
 * `compare` then reads all orders of the walk back and expects them to equal the model. The steps
 * share `orders`, `sales` and `menu`, so they run strictly one after another within a walk.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/*
 * What a careful waiter with a pad would know of the tables: who sits where, what they have ordered at which price, and what
 * of it is paid. It shares no code with the orders. All hands are a cashier's, who may give no price away.
 */

interface Dish {
  id: string
  product: string
  /**
   * The price at which it was ordered. `repriceStep` changes the product and leaves this alone.
   */
  price: number
  quantity: number
  /**
   * Pieces, not money. A void lowers it, a refund doesn't.
   */
  paid: number
  /** The kitchen has it. */
  isBegun: boolean
}

interface Order {
  id: string
  table: string
  state: 'open' | 'closed' | 'cancelled' | 'merged'
  dishes: Dish[]
}

/**
 * `pieces` holds the same `Dish` objects as the orders do, so a void still reaches a dish that a
 * merge has moved to another order.
 */
interface Sold {
  id: string
  pieces: [Dish, number][]
  isBack: boolean
}

const sumOf = (numbers: number[]) => numbers.reduce((sum, number) => sum + number, 0)
const owed = (dish: Dish) => dish.quantity - dish.paid

async function walk(shop: TestStore, seed: number, steps: number) {
  // All choices draw from this one sequence, so one more or one fewer draw anywhere changes the
  // rest of the walk for that seed.
  const random = seeded(seed)
  // An empty list gives undefined in spite of the cast. Steps whose list may be empty check for
  // it.
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const upTo = (most: number) => 1 + Math.floor(random() * most)
  const cashier = await shop.as('cashier')
  // Every walk makes its own products and tables, so walks in the same store can't take each
  // other's tables or change each other's prices.
  const menu = await Promise.all(
    [10, 15, 4].map((sell_price) => newProduct(shop, { sell_price, stock_qty: 9999 })),
  )
  const names = ['1', '2', '3', '4'].map((name) => ({ name }))
  const tables = ((await shop.owner.insert('dining_tables', names)) as { id: string }[]).map(({ id }) => id)
  const orders: Order[] = []
  const sales: Sold[] = []
  const open = () => orders.filter(({ state }) => state === 'open')
  const at = (table: string) => open().filter((order) => order.table === table)
  const productOf = (dish: Dish) => menu.find(({ id }) => id === dish.product) as TestProduct
  // The promise has to be returned or awaited by the step, or the walk would go on before the
  // refusal is checked.
  const refused = (deed: Promise<unknown>, code: string) => expect(deed).rejects.toMatchObject({ code })
  const change = (order: Order, p_changes: object) =>
    cashier.rpc('order_change', { p_order_id: order.id, p_changes })

  // An order closes once something on it is paid and nothing is owed. The first condition keeps an
  // empty order open, since `every` is true of no dishes.
  const settle = (order: Order) => {
    const isPaid =
      order.dishes.some(({ paid }) => paid > 0) && order.dishes.every((dish) => owed(dish) < 1e-4)
    if (order.state === 'open' && isPaid) order.state = 'closed'
  }

  const newDish = (product: TestProduct, quantity: number): Dish => ({
    id: randomUUID(),
    product: product.id,
    price: product.sell_price,
    quantity,
    paid: 0,
    isBegun: false,
  })

  async function openStep() {
    const table = pick(tables)
    const answer = (await cashier.rpc('order_open', { p_order: { table_id: table } })) as { order_id: string }
    const [first] = at(table)
    if (first) expect(answer.order_id).toBe(first.id)
    else orders.push({ id: answer.order_id, table, state: 'open', dishes: [] })
  }

  // The page claims a price of 1 while the model expects the product's own, so `compare` fails if
  // the claimed price ever counts.
  async function addStep(order: Order) {
    const dish = newDish(pick(menu), upTo(3))
    const isSent = random() < 0.4
    const { id, product: product_id, quantity } = dish
    await change(order, {
      add: [{ id, product_id, product_name: 'طبق', quantity, unit_price: 1 }],
      ...(isSent && { send: 'all' }),
    })
    order.dishes.push(dish)
    // Sending all takes along the dishes that earlier steps left waiting.
    if (isSent) for (const one of order.dishes) one.isBegun = true
  }

  async function moreStep(order: Order) {
    const dish = pick(order.dishes)
    if (!dish) return
    const by = upTo(2)
    const before = new Set(order.dishes.map(({ id }) => id))
    await change(order, { change: [{ id: dish.id, by }] })
    const price = productOf(dish).sell_price
    // A waiting dish at an unchanged price grows in place. Otherwise the extra pieces get a line
    // of their own: 2 pieces ordered at 10, one more when the price is 12, gives 2 at 10 and 1 at
    // 12.
    if (!dish.isBegun && price === dish.price) dish.quantity += by
    else {
      // The server makes up the identifier of the extra line, so it is found as the one that the
      // model didn't know before.
      const added = (await read(order)).find(({ id }) => !before.has(id))
      order.dishes.push({ ...newDish(productOf(dish), by), id: String(added?.id) })
    }
  }

  async function fewerStep(order: Order) {
    const dish = pick(order.dishes)
    if (!dish) return
    const isWhole = random() < 0.5
    const deed = change(order, isWhole ? { remove: [dish.id] } : { change: [{ id: dish.id, by: -1 }] })
    const left = isWhole ? 0 : dish.quantity - 1
    // Payment is checked before the count, as `changeOrder` does it. One piece that is paid, less
    // one, gives `dish_paid` and not `no_pieces`.
    if (dish.paid > left + 1e-4) return refused(deed, 'dish_paid')
    if (!isWhole && left < 1e-4) return refused(deed, 'no_pieces')
    await deed
    dish.quantity = left
    if (isWhole) order.dishes.splice(order.dishes.indexOf(dish), 1)
    // Taking away the unpaid rest can close an order: 3 pieces with 2 paid, less one, leaves
    // nothing owed.
    settle(order)
  }

  async function moveStep(order: Order) {
    const table = pick(tables)
    const deed = cashier.rpc('order_move', { p_order_id: order.id, p_table_id: table })
    // The order's own table counts as free, so a move to where it already stands succeeds.
    if (at(table).some((other) => other !== order)) return refused(deed, 'table_taken')
    await deed
    order.table = table
  }

  async function mergeStep(order: Order) {
    const target = pick(open())
    const deed = cashier.rpc('order_merge', { p_order_id: order.id, p_into_id: target.id })
    if (target === order) return refused(deed, 'same_order')
    await deed
    // Moves the very objects and empties the source, so that bills and sales made earlier still
    // find their dishes.
    target.dishes.push(...order.dishes.splice(0))
    order.state = 'merged'
    settle(target)
  }

  async function cancelStep(order: Order) {
    await cashier.rpc('order_cancel', { p_order_id: order.id })
    const isPaid = order.dishes.some(({ paid }) => paid > 0)
    if (!isPaid) order.state = 'cancelled'
    else {
      order.dishes = order.dishes.filter(({ paid }) => paid > 0)
      // Of 3 pieces with 1 paid, 1 stays, and `settle` then closes the order.
      for (const dish of order.dishes) dish.quantity = dish.paid
      settle(order)
    }
  }

  /** A new price is for what is ordered from then on. */
  async function repriceStep() {
    const product = pick(menu)
    product.sell_price = 3 + upTo(20)
    await shop.owner.update('products', { sell_price: product.sell_price }, { id: `eq.${product.id}` })
  }

  type Bill = { order: Order; pieces: [Dish, number][]; share?: object }

  // Lines carry the price of the order, not today's. `off` lowers the first line alone, to try a
  // price that must be refused.
  const saleFor = ({ order, pieces, share }: Bill, off = 0) =>
    saleOf(
      pieces.map(([dish, quantity], line) => ({
        product: { ...productOf(dish), sell_price: dish.price - (line === 0 ? off : 0) },
        quantity,
        extra: {
          meta: {
            dishes: [
              { id: dish.id, pieces: quantity, ...(share && { share: { ...share, of: dish.quantity } }) },
            ],
          },
        },
      })),
      { source_document: { kind: 'order', id: order.id } },
    )

  async function pay(bill: Bill) {
    if (bill.pieces.length === 0) return
    // Looked up by dish and not taken from the bill, because a merge may have moved the dishes
    // since the bill was made.
    const holder = orders.find(({ dishes }) => dishes.includes(bill.pieces[0]?.[0] as Dish))
    const isThere = ([dish, quantity]: [Dish, number]) =>
      holder?.state === 'open' && holder.dishes.includes(dish) && owed(dish) > quantity - 1e-3
    if (!bill.pieces.every(isThere)) return refused(sell(cashier, saleFor(bill)), 'dishes_changed')
    const [first] = bill.pieces.map(([dish]) => dish)
    // Not below its own price, unless everybody pays less by now.
    if (first && first.price <= productOf(first).sell_price) {
      // A dish at 10 whose product costs 12 by now can't be sold at 9. Had the product fallen to
      // 5, 9 would be no giveaway, so the attempt is left out.
      await refused(sell(cashier, saleFor(bill, 1)), 'price_changed')
    }
    const { id } = await sell(cashier, saleFor(bill))
    for (const [dish, quantity] of bill.pieces) {
      dish.paid += quantity
      // Paying sends a dish to the kitchen, so later pieces of it get their own line.
      dish.isBegun = true
    }
    sales.push({ id, pieces: bill.pieces, isBack: false })
    if (holder) settle(holder)
  }

  const billOf = (order: Order, dishes = order.dishes): Bill => ({
    order,
    pieces: dishes.filter((dish) => owed(dish) > 1e-4).map((dish) => [dish, owed(dish)]),
  })

  const payStep = (order: Order) =>
    pay(billOf(order, random() < 0.5 ? order.dishes : order.dishes.slice(0, 1)))

  /** In equal parts, while the guests go on ordering. */
  async function splitStep(order: Order) {
    if (order.dishes.some(({ paid }) => paid > 0)) return
    const parts = 1 + upTo(2)
    // Shares are cut to thousandths and the last part pays what is owed: 2 pieces in 3 parts are
    // 0.666, 0.666 and 0.668.
    const shares = order.dishes.map((dish): [Dish, number] => [
      dish,
      Math.floor((dish.quantity / parts) * 1000) / 1000,
    ])
    for (let part = 1; part <= parts; part++) {
      const pieces = shares.map(([dish, share]): [Dish, number] => [dish, part < parts ? share : owed(dish)])
      await pay({ order, pieces, share: { part, parts } })
      // The new dish is in none of the shares, so the order stays open after the last part.
      if (part === 1) await addStep(order)
    }
  }

  /** The bill lies in the till, and others go on. */
  async function staleStep(order: Order) {
    // Taken before the other step, so it keeps the pieces owed at that moment. `pay` then decides
    // whether they still stand.
    const bill = billOf(order)
    await pick([cancelStep, fewerStep, mergeStep, repriceStep, addStep])(order)
    await pay(bill)
  }

  async function voidStep() {
    const sale = pick(sales.filter(({ isBack }) => !isBack))
    if (!sale) return
    await shop.owner.rpc('void_sale', { p_sale_id: sale.id })
    sales.splice(sales.indexOf(sale), 1)
    for (const [dish, quantity] of sale.pieces) {
      dish.paid = Math.max(0, dish.paid - quantity)
      const order = orders.find(({ dishes }) => dishes.includes(dish))
      // Pieces are owed again, so a closed order opens.
      if (order?.state === 'closed') order.state = 'open'
    }
  }

  /** The guests have their money back; what they ate is eaten. */
  async function refundStep() {
    const sale = pick(sales.filter(({ isBack }) => !isBack))
    if (!sale) return
    const items = (await shop.owner.select('sale_items', {
      filters: { sale_id: `eq.${sale.id}` },
    })) as { id: string; quantity: number }[]
    await shop.owner.rpc('post_refund', {
      p_refund: { sale_id: sale.id },
      p_items: items.map(({ id, quantity }) => ({ sale_item_id: id, quantity })),
    })
    sale.isBack = true
  }

  const read = async ({ id }: Order) =>
    (await shop.owner.select('order_items', { filters: { order_id: `eq.${id}` } })) as {
      id: string
      unit_price: number
      quantity: number
      paid_qty: number
      status: string
    }[]

  async function compare(step: string) {
    const ids = orders.map(({ id }) => id)
    const stored = (await shop.owner.select('orders', {
      select: 'id,status,table_id,total,order_items(id,unit_price,quantity,paid_qty,status)',
      filters: { id: `in.(${ids})` },
    })) as {
      id: string
      status: string
      table_id: string
      total: number
      order_items: Awaited<ReturnType<typeof read>>
    }[]
    // Sums of split shares drift in floating point, so both sides are compared in thousandths.
    const rounded = (number: number) => Math.round(number * 1000) / 1000
    const found = stored.map(({ order_items: items, status, ...order }) => ({
      ...order,
      total: rounded(order.total),
      state: ['closed', 'cancelled', 'merged'].includes(status) ? status : 'open',
      dishes: items
        .map((item) => [
          item.id,
          item.unit_price,
          ...[item.quantity, item.paid_qty].map(rounded),
          item.status !== 'pending',
        ])
        .sort(),
    }))
    // A cancelled order keeps its dishes and their total here, while a merged one has neither. The
    // dish tuples must keep the same positions as those in `found`.
    const known = orders.map(({ id, table, state, dishes }) => ({
      id,
      table_id: table,
      total: state === 'merged' ? 0 : rounded(sumOf(dishes.map(({ price, quantity }) => price * quantity))),
      state,
      dishes: dishes
        .map((dish) => [dish.id, dish.price, ...[dish.quantity, dish.paid].map(rounded), dish.isBegun])
        .sort(),
    }))
    const byId = (one: { id: string }, other: { id: string }) => one.id.localeCompare(other.id)
    expect(found.sort(byId), step).toEqual(known.sort(byId))
  }

  const ways = {
    openStep,
    addStep,
    moreStep,
    fewerStep,
    moveStep,
    mergeStep,
    cancelStep,
    repriceStep,
    payStep,
    splitStep,
    staleStep,
    voidStep,
    refundStep,
  }
  // Names listed here weigh more: with the 13 ways there are 19 entries, and `addStep` is 4 of
  // them.
  const often = ['openStep', 'addStep', 'addStep', 'addStep', 'moreStep', 'staleStep'] as const
  for (let step = 0; step < steps; step++) {
    const name = pick([...often, ...(Object.keys(ways) as (keyof typeof ways)[])])
    // Steps need an open order to work on, and `pick` would hand them undefined without one.
    if (open().length === 0) await openStep()
    await ways[name](pick(open()))
    await compare(`seed ${seed}, step ${step}: ${name}`)
  }
}

it('tables, dishes, prices and payments are what a waiter’s pad says', async () => {
  const shop = await newStore({ type: 'restaurant' })
  // A seed that failed once stays in this list.
  await Promise.all([1, 2, 3, 4].map((seed) => walk(shop, seed, 60)))
  // Runs after all walks have ended, over the books of the whole store.
  expect(await faultsInBooks(shop.id)).toEqual([])
}, 120_000)
