/*
 * Walks a store through random sales, refunds, exchanges, voids, payments and purchases, and keeps
 * its own count of each beside it. Every step calls the store first and then changes the drawer,
 * the stock map and the two notebooks, so `compare` can hold both sides against each other after
 * each step. `handIn` is shared by refunds and exchanges, which differ in how the customer's part
 * is settled. At the end all goods still out are brought back, and stock, points and books are
 * checked.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { buy } from '#tests/harness/goods.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newPatient, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/*
 * What a careful person with a notebook would write down beside the till, in whole coins: the drawer, who owes what for
 * which sale, and the goods. It shares no code with the postings.
 */

/** What one person owes, by sale and oldest first, and what is held for them. */
class Notebook {
  /**
   * A Map keeps the order in which keys were first set, which is what makes the oldest sale come
   * first. Settled sales stay in it at zero.
   */
  readonly open = new Map<string, number>()
  held = 0

  /**
   * Money held is used up before a debt arises: with 300 held, a charge of 1000 leaves 700 open
   * and nothing held.
   */
  charge(sale: string, coins: number) {
    const fromHeld = Math.min(this.held, coins)
    this.held -= fromHeld
    this.open.set(sale, coins - fromHeld)
  }

  /**
   * Pays `first` before the others, then the oldest. With 500 open on A and 300 on B, a credit of
   * 600 for B clears B and leaves 200 on A. B comes up again in the list, but has nothing left to
   * take. What no sale can absorb is held.
   */
  credit(coins: number, first?: string) {
    const order = [...(first ? [first] : []), ...this.open.keys()]
    for (const sale of order) {
      const part = Math.min(coins, this.open.get(sale) ?? 0)
      this.open.set(sale, (this.open.get(sale) ?? 0) - part)
      coins -= part
    }
    this.held += coins
  }

  get balance() {
    return [...this.open.values()].reduce((sum, coins) => sum + coins, 0) - this.held
  }
}

/**
 * Amounts are in coins, except `total` within `items`, which stays as the request had it. That one
 * is only used in ratios, where the unit cancels out.
 */
interface Sold {
  id: string
  total: number
  cash: number
  /** Goes on the insurer's account. */
  insured: number
  /** Went on the customer's account. */
  charged: number
  onAccount: boolean
  back: { total: number; insured: number }
  items: { id: string; product: string; quantity: number; total: number; left: number }[]
}

/**
 * Rounds because a product such as 0.29 * 100 comes out just below 29, and the comparisons are
 * exact.
 */
const coins = (amount: number) => Math.round(amount * 100)

async function walk(store: TestStore, seed: number, steps: number) {
  const random = seeded(seed)
  // Gives undefined for an empty list despite its type, so steps that pick a sale check for it.
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  const products = [
    await newProduct(store, { stock_qty: 5 }),
    await newProduct(store, { sell_price: 3.35, cost_price: 1.115, stock_qty: 5 }),
  ]
  const stock = new Map(products.map(({ id }) => [id, 5]))
  const [buyer, insurer] = [await newCustomer(store), await newCustomer(store, { customer_type: 'insurer' })]
  const patient = await newPatient(store, insurer)
  const [owing, insuring] = [new Notebook(), new Notebook()]
  const shift = (await store.owner.rpc('open_shift', { p_opening: 100 })) as { id: string }
  let drawer = 10_000
  const sales: Sold[] = []
  const move = (product: string, quantity: number) => stock.set(product, (stock.get(product) ?? 0) + quantity)

  async function ring(lines: { product: TestProduct; quantity: number }[], header: object) {
    // `header` is spread last, so an exchange can overrule the point earned here.
    const sale = saleOf(lines, { offline_synced: true, loyalty_earn: 1, ...header })
    const total = coins((await sell(store.owner, sale)).total)
    for (const { product, quantity } of lines) move(product.id, -quantity)
    const items = sale.p_items.map(({ id, product_id, quantity, total }) => ({
      id,
      product: product_id,
      quantity,
      total,
      left: quantity,
    }))
    // Written down as if paid in full in cash. The drawer is left alone here, since the caller
    // first corrects the split and then counts the cash.
    const sold: Sold = {
      id: sale.p_sale.id,
      total,
      cash: total,
      insured: 0,
      charged: 0,
      onAccount: false,
      back: { total: 0, insured: 0 },
      items,
    }
    sales.push(sold)
    return sold
  }

  // Quantities are eighths from 1/8 to 3, which floating point holds exactly, so the stock can be
  // compared without a tolerance.
  const someGoods = () =>
    Array.from({ length: 1 + Math.floor(random() * 3) }, () => ({
      product: pick(products),
      quantity: Math.ceil(random() * 24) / 8,
    }))

  async function saleStep() {
    const kind = pick(['cash', 'card', 'credit', 'insured', 'discounted'])
    const lines = someGoods()
    const worth = lines.reduce((sum, line) => sum + line.product.sell_price * line.quantity, 0)
    // Whole units, so they turn into coins without rounding: goods worth 6.70 give 4 paid or 3
    // insured.
    const [paid, insured] = [Math.floor(worth * 0.7), Math.floor(worth / 2)]
    const header = {
      cash: {},
      card: { payment_method: 'card' },
      credit: { payment_method: 'credit', customer_id: buyer.id, paid },
      insured: { customer_id: patient.id, credit_party_id: insurer.id, credit_party_amount: insured },
      discounted: { customer_id: buyer.id, discount: 0.37 },
    }[kind]
    const sold = await ring(lines, header as object)
    if (kind === 'card') sold.cash = 0
    if (kind === 'credit') {
      sold.cash = paid * 100
      sold.charged = sold.total - sold.cash
      owing.charge(sold.id, sold.charged)
    }
    if (kind === 'insured') {
      sold.insured = insured * 100
      sold.cash = sold.total - sold.insured
      insuring.charge(sold.id, sold.insured)
    }
    sold.onAccount = kind === 'credit' || kind === 'discounted'
    drawer += sold.cash
  }

  /** Hands goods in and writes down all but the cash; answers what is the customer's, and what was still owed. */
  async function handIn(sold: Sold, part: () => number, reason: string | null) {
    // Rounds up to the next eighth, but not beyond what is left: 0.31 of 2.5 is 0.775 and becomes
    // 0.875. Lines already back in full drop out.
    const goods = sold.items.flatMap((item) => {
      const quantity = Math.min(item.left, Math.ceil(item.left * part() * 8) / 8)
      return quantity > 0 ? [{ item, quantity }] : []
    })
    if (goods.length === 0) return null
    const refund = (await store.owner.rpc('post_refund', {
      p_refund: { sale_id: sold.id, reason },
      p_items: goods.map(({ item, quantity }) => ({ sale_item_id: item.id, quantity })),
    })) as { id: string; total: number; cash: number }
    for (const { item, quantity } of goods) {
      item.left -= quantity
      move(item.product, quantity)
    }
    // Counts everything returned so far, not just this time: a line of 10 with 1 of 4 pieces left
    // adds 7.5.
    const returned = sold.items.reduce(
      (sum, { total, quantity, left }) => sum + total * (1 - left / quantity),
      0,
    )
    const worth = (sold.total * returned) / sold.items.reduce((sum, { total }) => sum + total, 0)
    // A running sum, so the check below bounds all refunds of the sale together and their
    // roundings can't pile up.
    sold.back.total += coins(refund.total)
    // Cut off at the last coin or rounded, never more; and to the coin when everything is back.
    const isWhole = sold.items.every((item) => item.left === 0)
    expect(Math.abs(sold.back.total - worth)).toBeLessThanOrEqual(isWhole ? 1e-6 : 1.01)
    // Rounds the insurer's share of the running sum and takes off what was credited before, so the
    // parts add up exactly. With 500 of 1001 insured, refunds of 333 and 668 credit 166 and 334.
    const insured = Math.round((sold.back.total * sold.insured) / sold.total) - sold.back.insured
    sold.back.insured += insured
    insuring.credit(insured, sold.id)
    // Read before the caller credits anything, as both callers split the money by the debt that
    // stood before the return.
    const owed = sold.onAccount ? (owing.open.get(sold.id) ?? 0) : 0
    return { ...refund, theirs: coins(refund.total) - insured, owed }
  }

  // The debt on this sale goes first and the rest is cash: 500 back with 300 owed hands out 200. A
  // card sale is paid back from the drawer too.
  async function takeBack(sold: Sold, part: () => number) {
    const refund = await handIn(sold, part, null)
    if (!refund) return
    const offDebt = Math.min(refund.owed, refund.theirs)
    owing.credit(offDebt, sold.id)
    drawer -= refund.theirs - offDebt
    expect(coins(refund.cash)).toBe(refund.theirs - offDebt)
  }

  async function refundStep() {
    const sold = pick(sales)
    if (sold) await takeBack(sold, random)
  }

  /** Only the difference changes hands: it settles the debt first when the customer gets it, else it is paid in cash. */
  async function exchangeStep() {
    const sold = pick(sales.slice(-3))
    const refund = sold && (await handIn(sold, pick([random, () => 1]), 'استبدال'))
    if (!refund) return
    const fresh = await ring(someGoods().slice(0, 1), { exchange_refund_id: refund.id, loyalty_earn: 0 })
    // Say 1000 comes back and 300 is owed. New goods for 600 leave 400: 300 clears the debt and
    // 100 is paid out. New goods for 1200 bring 200 into the drawer, and the debt of 300 moves to
    // the new sale.
    const difference = refund.theirs - fresh.total
    const lessDebt = Math.min(refund.owed, Math.max(0, difference))
    drawer -= difference - lessDebt
    const offDebt = Math.min(refund.owed, refund.theirs)
    owing.credit(offDebt, sold.id)
    fresh.charged = offDebt - lessDebt
    fresh.cash = fresh.total - fresh.charged
    fresh.onAccount = fresh.charged > 0
    if (fresh.onAccount) owing.charge(fresh.id, fresh.charged)
  }

  async function voidStep() {
    // Only sales of which nothing came back. Quantities are checked as well, since a refund could
    // round to zero coins.
    const sold = pick(
      sales.filter((sale) => sale.back.total === 0 && sale.items.every((i) => i.left === i.quantity)),
    )
    if (!sold) return
    await store.owner.rpc('void_sale', { p_sale_id: sold.id })
    sales.splice(sales.indexOf(sold), 1)
    for (const item of sold.items) move(item.product, item.quantity)
    drawer -= sold.cash
    // Credits the full charge, not what is still open. If 200 of 500 was paid since, 300 clears
    // this sale and 200 goes to other debts or is held.
    owing.credit(sold.charged, sold.id)
    insuring.credit(sold.insured, sold.id)
  }

  async function paymentStep() {
    const amount = Math.ceil(random() * 500)
    await store.owner.rpc('post_customer_payment', {
      p_payment: { id: randomUUID(), customer_id: buyer.id, amount: amount / 100, payment_method: 'cash' },
    })
    drawer += amount
    owing.credit(amount)
  }

  /** Also after more was sold than there was. */
  async function buyStep() {
    const [product, quantity] = [pick(products).id, Math.ceil(random() * 12)]
    await buy(store, product, quantity, Math.ceil(random() * 900) / 100)
    move(product, quantity)
  }

  async function compare(step: string) {
    const { expected_cash } = (await store.owner.rpc('shift_live_stats', { p_shift_id: shift.id })) as {
      expected_cash: number
    }
    const balances = [await buyer.balance(), await insurer.balance()]
    // Stock is not compared here but once after the walk. The label tells which seed and step to
    // replay.
    expect([expected_cash, ...balances].map(coins), step).toEqual([drawer, owing.balance, insuring.balance])
  }

  const ways = { saleStep, refundStep, exchangeStep, voidStep, paymentStep, buyStep }
  const names = Object.keys(ways) as (keyof typeof ways)[]
  for (let step = 0; step < steps; step++) {
    // Of nine entries three are sales and two exchanges, so there is usually something to bring
    // back.
    const name = pick(['saleStep', 'saleStep', 'exchangeStep', ...names] as const)
    await ways[name]()
    await compare(`seed ${seed}, step ${step}: ${name}`)
  }
  // In the end everybody brings everything back.
  for (const sold of sales) await takeBack(sold, () => 1)
  await compare(`seed ${seed}, the end`)
  return { stock, points: await buyer.points() }
}

it('drawer, debts and goods are what a notebook beside the till says, and what all came back for leaves nothing', async () => {
  // A seed that failed once stays in this list.
  await Promise.all(
    [1, 2, 3, 4].map(async (seed) => {
      // Each seed has a store of its own, so the walks can run side by side.
      const store = await newStore()
      await store.owner.insert('settings', [{ key: 'loyalty_enabled', value: '1' }])
      const { stock, points } = await walk(store, seed, 40)
      const products = (await store.owner.select('products', {})) as { id: string; stock_qty: number }[]
      expect(new Map(products.map(({ id, stock_qty }) => [id, stock_qty]))).toEqual(stock)
      expect(points).toBe(0)
      const left = await database().platform(
        (db) => db.rows<{ name: string; open: number }>`
          select account_code as name, sum(debit - credit) as open from store.journal_entry_lines
           where tenant_id = ${store.id} and account_code in ('2103', '1104', '5101') group by account_code`,
      )
      // The account must have lines and they must cancel out: without any there would be no row,
      // and this would fail.
      expect(Object.fromEntries(left.map(({ name, open }) => [name, open]))).toMatchObject({ 2103: 0 })
      expect(await faultsInBooks(store.id)).toEqual([])
    }),
  )
})
