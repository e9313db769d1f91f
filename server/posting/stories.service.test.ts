/*
 * Plays out random days in a test shop and checks the shop's books after each step. `story` sets
 * up a store through `furnish`, then draws one deed after another; the sales that deeds make are
 * added up by `ring` and sent by `post`. What the server accepted is kept in `told`, from which
 * later refunds, voids and transfer decisions choose their sale, so a deed can only act on what
 * earlier ones left behind. Choices come from a seeded generator, which lets a failing seed be
 * played again.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { todayIso } from '#src/core/dates.ts'
import { round4, roundMoney } from '#src/core/rounding.ts'
import { splitTaxByRate, totalDue } from '#src/domain/cart/totals.ts'
import { dineOrder, salesOfOrder } from '#src/domain/orders/records.ts'
import { splitBillQuantities } from '#src/domain/orders/split-bill.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { buy } from '#tests/harness/goods.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import {
  newCustomer,
  newPatient,
  newProduct,
  type saleOf,
  sell,
  type TestProduct,
} from '#tests/harness/till.ts'

/*
 * What a shop does in a day, in any order: sales of kits, dishes and goods at two tax rates, tickets with deposits, split
 * bills with a service charge, transfers and cheques that come or don't, and all of it taken back, in part or as a whole.
 */

type Sale = ReturnType<typeof saleOf>
/**
 * `rate` is the percentage that `ring` computes with. It is typed in by hand in `furnish` and has
 * to agree with the tax rate that the store holds for the product.
 */
type Goods = TestProduct & { rate: number; meta?: object }

async function furnish(shop: TestStore, decimals: number) {
  await database().platform((db) => db.rows`update stores set decimals = ${decimals} where id = ${shop.id}`)
  const settings = { loyalty_enabled: '1', loyalty_redeem_value: '0.37', tax_rate: '15' }
  const rows = Object.entries(settings).map(([key, value]) => ({ key, value }))
  await shop.owner.insert('settings', rows, { upsert: true })
  const [free] = (await shop.owner.insert('tax_rates', { name: 'صفرية', rate: 0, kind: 'zero' })) as {
    id: string
  }[]
  // Prices and costs are uneven on purpose of the sums: one water at 3.335 is no whole amount with
  // two decimals, so rounding matters in nearly any basket.
  const bread = await newProduct(shop, { sell_price: 7.35, cost_price: 3.333, stock_qty: 40 })
  const water = await newProduct(shop, { sell_price: 3.335, cost_price: 1.115, tax_rate_id: free?.id })
  const flour = await newProduct(shop, { sell_price: 1, cost_price: 0.0173, stock_qty: 5000 })
  const dish = await newProduct(shop, { sell_price: 21.1, cost_price: 5, stock_qty: 3 })
  // By its recipe one dish uses 130 × 0.0173 + 0.333 × 3.333, about 3.36 of goods, which differs
  // from its own cost price of 5.
  const recipe = { parent_product_id: dish.id, kind: 'recipe' }
  await shop.owner.insert('product_components', [
    { ...recipe, component_product_id: flour.id, qty: 130 },
    { ...recipe, component_product_id: bread.id, qty: 0.333 },
  ])
  // The kit nests: it holds a dish that has a recipe itself, and two waters at rate 0 although the
  // kit is sold at 15. The same object goes into the product's `attrs` and into `Goods`, from
  // where `ring` copies it onto the sale's line.
  const meta = {
    bundle_components: [
      { product_id: dish.id, qty: 1 },
      { product_id: water.id, qty: 2 },
    ],
  }
  const kit = await newProduct(shop, { sell_price: 25.55, stock_qty: 0, is_service: true, attrs: meta })
  const goods: Goods[] = [
    { ...bread, rate: 15 },
    { ...water, rate: 0 },
    { ...dish, rate: 15 },
    { ...kit, rate: 15, meta },
  ]
  // Only goods that aren't made of others are bought in later steps; the dish and the kit are left
  // out.
  return { goods, bought: [bread, water, flour] }
}

type Line = { product: Goods; quantity: number; discount?: number; meta?: object }

/** The sale as the till adds it up, in any currency. */
function ring(lines: readonly Line[], decimals: number, { fee = 0, discount = 0, header = {} } = {}) {
  // The unit price is taken from the product, so a caller who wants another price passes a changed
  // copy of it, as `ticketStep` does.
  const cart = lines.map(({ discount: off = 0, ...line }) => ({
    ...line,
    unitPrice: line.product.sell_price,
    discount: off,
    ruleDiscounts: [],
    taxRate: line.product.rate,
  }))
  const { items, totalTax: tax } = splitTaxByRate(cart, discount, fee, 15, decimals)
  const netOf = (line: (typeof items)[number]) => line.unitPrice * line.quantity - line.discount
  // The subtotal already lacks the lines' own discounts, while the discount on the whole sale is
  // still in it and comes off in `totalDue`.
  const subtotal = items.reduce((sum, line) => sum + netOf(line), 0)
  const total = totalDue(subtotal, { discount, tax, fee }, decimals)
  const created_at = new Date().toISOString()
  const sums = { subtotal: round4(subtotal), discount, tax, total, paid: total, extra_fee: fee }
  // `header` is spread last, so it overrides the defaults: a sale counts as cash paid in full
  // unless the header brings another `payment_method` or `paid`. Each call makes new ids, and the
  // cast means that the compiler doesn't check the fields.
  return {
    p_sale: { id: randomUUID(), ...sums, payment_method: 'cash', created_at, ...header },
    p_items: items.map((line) => ({
      id: randomUUID(),
      product_id: line.product.id,
      product_name: line.product.name,
      quantity: line.quantity,
      unit_price: line.unitPrice,
      discount: line.discount,
      total: round4(netOf(line)),
      free_qty: 0,
      tax_rate: line.taxRate,
      tax_amount: line.taxAmount,
      meta: { ...line.meta, ...line.product.meta },
    })),
  } as unknown as Sale
}

interface Told {
  id: string
  total: number
  /** Of a fee that doesn't come back with the goods. */
  fee: number
  /**
   * Pieces not yet handed back, by the id of the sale's line.
   */
  left: Map<string, number>
  refunded: number
  /**
   * `pending` waits for a decision on its transfer; `gone` was voided or had its transfer
   * rejected, and no later step picks it.
   */
  state: 'completed' | 'pending' | 'gone'
}

/**
 * Swallows refusals with a status below 500. An error without a status counts as 500 and is thrown
 * on, like anything that isn't an `ApiError`.
 */
const onlyConflicts = (error: unknown) => {
  if (!(error instanceof ApiError) || (error.status ?? 500) >= 500) throw error
}

async function story(seed: number, country: string, decimals: number, steps: number) {
  // All choices draw from this one sequence. An added, removed or moved call shifts every later
  // choice, and the listed seeds then tell other stories.
  const random = seeded(seed)
  const chance = (part: number) => random() < part
  // An empty list gives undefined in spite of the cast, so callers whose list may be empty have to
  // check.
  const pick = <Item>(all: readonly Item[]) => all[Math.floor(random() * all.length)] as Item
  const coin = (amount: number) => roundMoney(amount, decimals)
  const shop = await newStore({ country })
  const { owner } = shop
  const cashier = await shop.as('cashier')
  const { goods, bought } = await furnish(shop, decimals)
  const buyer = await newCustomer(shop)
  const insurer = await newCustomer(shop, { customer_type: 'insurer' })
  const patient = await newPatient(shop, insurer)
  // Redeeming 7 points in every one of 50 steps would take 350, so 500 are enough.
  await owner.rpc('loyalty_adjust', { p_customer_id: buyer.id, p_points: 500, p_note: 'هدية' })
  await owner.rpc('open_shift', { p_opening: 100 })
  const told: Told[] = []
  const cheques: string[] = []

  // Notes the total that the server answered, against which refunds are measured later. If the
  // sale is refused, `sell` throws before anything is noted.
  async function post(till: typeof owner, sale: Sale, fee = 0) {
    const { id, total, status } = await sell(till, sale)
    const left = new Map(sale.p_items.map((item) => [item.id, item.quantity]))
    told.push({ id, total, fee, left, refunded: 0, state: status === 'pending' ? 'pending' : 'completed' })
  }

  async function saleStep(more: object = {}) {
    const lines = Array.from({ length: 1 + Math.floor(random() * 4) }, () => {
      const product = pick(goods)
      // Three in ten lines have a broken quantity between 0.01 and 3.01, the others whole pieces
      // up to 3.
      const quantity = chance(0.3) ? round4(random() * 3 + 0.01) : Math.ceil(random() * 3)
      return {
        product,
        quantity,
        discount: chance(0.2) ? coin(product.sell_price * quantity * random() * 0.9) : 0,
      }
    })
    const gross = lines.reduce((sum, { product, quantity }) => sum + product.sell_price * quantity, 0)
    const net = lines.reduce((sum, { discount }) => sum - discount, gross)
    const service = chance(0.3) ? coin(gross * 0.1) : 0
    const delivery = chance(0.15) ? 5 : 0
    // Both charges go into one fee, but only the service charge is named in `meta`, and only
    // delivery is passed to `post`. With a service charge of 2 and delivery of 5 the fee is 7, of
    // which 5 stays when the goods come back.
    const sums = { fee: coin(service + delivery), discount: chance(0.3) ? coin(net * 0.1) : 0 }
    // Rung up once just for the total, because the payment parts in the header must add up to it.
    // The second call has the same lines and sums, hence the same total.
    const { total } = ring(lines, decimals, sums).p_sale
    const part = coin(total * random())
    // Taken as the remainder instead of being drawn or rounded on its own: of 10.01 with a part of
    // 3.34, exactly 6.67 is left.
    const rest = coin(total - part)
    const meta = { service_charge: service, trx_last4: '1234' }
    const ways = [
      { loyalty_redeem: 7, customer_id: buyer.id },
      { payment_method: 'card', offline_synced: true },
      { payment_method: 'credit', customer_id: buyer.id, paid: part },
      { customer_id: patient.id, credit_party_id: insurer.id, credit_party_amount: part, paid: rest },
      { payment_method: 'split', payment_details: { cash: part, bankak: rest } },
      { payment_method: 'bankak' },
    ]
    // An exchange gets no payment way from the list and so stays a cash sale.
    const header = { meta, loyalty_earn: 1, ...('exchange_refund_id' in more ? more : pick(ways)) }
    await post(owner, ring(lines, decimals, { ...sums, header }), delivery)
  }

  async function ticketStep() {
    // The copy carries the ticket's price, 5.5 rounded to the currency, in place of the bread's
    // 7.35. This relies on bread being first in `goods`.
    const [product, quantity] = [{ ...(goods[0] as Goods), sell_price: coin(5.5) }, Math.ceil(random() * 3)]
    const [ticket] = await owner.insert('repair_orders', {
      ticket_number: randomUUID().slice(0, 8),
      device: 'هاتف',
      customer_id: buyer.id,
    })
    const id = String((ticket as { id: string }).id)
    const part = { product_id: product.id, product_name: product.name, unit_price: product.sell_price }
    await owner.insert('repair_order_items', { ...part, repair_id: id, qty: quantity })
    const document = { kind: 'repair', id }
    // Between 1 and 5, so it stays below even a ticket of one piece, and what is left to pay can't
    // turn negative.
    const deposit = coin(1 + random() * 4)
    const payment = { id: randomUUID(), customer_id: buyer.id, amount: deposit, type: 'deposit' as const }
    await owner.rpc('post_customer_payment', { p_payment: { ...payment, document } })
    const { total } = ring([{ product, quantity }], decimals).p_sale
    // The deposit is used up as a credit part in the customer's own name; only the rest is paid
    // now.
    const advance = { credit_party_id: buyer.id, credit_party_amount: deposit, paid: coin(total - deposit) }
    const header = { customer_id: buyer.id, source_document: document, ...advance }
    await post(cashier, ring([{ product, quantity }], decimals, { header }))
  }

  /** Three guests pay a third each, with its service charge. */
  async function tableStep() {
    const { order_id: id } = (await owner.rpc('order_open', { p_order: { order_type: 'takeaway' } })) as {
      order_id: string
    }
    const add = Array.from({ length: 1 + Math.floor(random() * 3) }, () => {
      const { id: product_id, name: product_name, sell_price: unit_price } = pick(goods)
      return { product_id, product_name, unit_price, quantity: Math.ceil(random() * 4) }
    })
    await owner.rpc('order_change', { p_order_id: id, p_changes: { add, send: 'all' } })
    const read = async () =>
      dineOrder.parse(
        (await owner.select('orders', { select: '*,order_items(*)', filters: { id: `eq.${id}` } }))[0],
      )
    // The order is read anew for each guest, since the split needs to know what the guests before
    // have paid. If stock runs out midway, the order stays partly paid and the books are checked
    // in that state.
    for (const part of [1, 2, 3]) {
      const order = await read()
      const paid = salesOfOrder(order).flatMap((sale) => sale.part ?? [])
      const lines = splitBillQuantities(order, { mode: 'equal', part, parts: 3 }, paid).map((line) => ({
        product: goods.find((product) => product.id === line.item.product_id) as Goods,
        quantity: line.quantity,
        meta: { dishes: [{ id: line.item.id, pieces: line.quantity, share: line.share }] },
      }))
      const worth = lines.reduce((sum, { product, quantity }) => sum + product.sell_price * quantity, 0)
      // Worked out on this guest's share alone. It isn't passed to `post` as a fee, so it must
      // come back with the goods.
      const fee = coin(worth * 0.12)
      const header = {
        source_document: { kind: 'order', id },
        payment_method: pick(['cash', 'card', 'bankak']),
        meta: { service_charge: fee, trx_last4: '1234' },
      }
      await post(cashier, ring(lines, decimals, { fee, header }))
    }
    // No call closes the order: the third payment has to do it, which also proves that the three
    // shares cover every dish.
    expect(await read()).toMatchObject({ status: 'closed' })
  }

  async function handIn(sale: Told, reason: string | null) {
    // Half the time everything left comes back, otherwise the same random share of each line.
    // Shares that round to zero are dropped, and with none remaining there is no refund.
    const part = chance(0.5) ? 1 : random()
    const items = [...sale.left].flatMap(([sale_item_id, left]) => {
      const quantity = round4(left * part)
      return quantity > 0 ? { sale_item_id, quantity } : []
    })
    if (items.length === 0) return null
    const refund = (await owner.rpc('post_refund', {
      p_refund: { sale_id: sale.id, reason },
      p_items: items,
    })) as { id: string; total: number }
    for (const { sale_item_id: id, quantity } of items) {
      sale.left.set(id, round4((sale.left.get(id) ?? 0) - quantity))
    }
    sale.refunded = round4(sale.refunded + refund.total)
    expect(sale.refunded).toBeLessThanOrEqual(sale.total)
    // Once all pieces are back, the refunds must equal the total exactly, so the last one has to
    // absorb the rounding: after 3.33 and 3.33 of 10.00 it must be 3.34. Sales with a delivery fee
    // are exempt, as that stays with the shop.
    const isAllBack = sale.fee === 0 && [...sale.left.values()].every((left) => left === 0)
    if (isAllBack) expect(sale.refunded).toBe(sale.total)
    return refund.id
  }

  const one = (state: Told['state']) => pick(told.filter((sale) => sale.state === state))
  const deeds: Record<string, () => Promise<unknown>> = {
    saleStep,
    ticketStep,
    tableStep,
    async refundStep() {
      const sale = one('completed')
      if (sale) await handIn(sale, null)
    },
    async exchangeStep() {
      const sale = one('completed')
      const refund = sale && (await handIn(sale, 'استبدال'))
      // The refund stands even if the new sale is then refused for lack of stock.
      if (refund) await saleStep({ exchange_refund_id: refund })
    },
    async voidStep() {
      const sale = one('completed')
      // Only a sale of which nothing was refunded is voided.
      if (!sale || sale.refunded > 0) return
      await owner.rpc('void_sale', { p_sale_id: sale.id })
      sale.state = 'gone'
    },
    async transferStep() {
      const sale = one('pending')
      if (!sale) return
      const { rows } = (await owner.rpc('list_transfer_reconciliations', { p_status: 'all' })) as {
        rows: { id: string; sale_id: string }[]
      }
      const p_id = String(rows.find((row) => row.sale_id === sale.id)?.id)
      const p_decision = chance(0.6) ? 'match' : 'reject'
      await owner.rpc('reconcile_transfer_payment', { p_id, p_decision })
      sale.state = p_decision === 'match' ? 'completed' : 'gone'
    },
    /** A cheque for what the customer owes, on its way to the bank or back. */
    async chequeStep() {
      const days = { cheque_date: todayIso() }
      if (cheques.length === 0 || chance(0.5)) {
        const amount = coin(1 + random() * 40)
        const id = randomUUID()
        const cheque = { id, cheque_number: id.slice(0, 8), customer_id: buyer.id, amount, ...days }
        await owner.rpc('cheque_receive', { p_cheque: cheque })
        cheques.push(id)
        return
      }
      const p_cheque_id = pick(cheques)
      // Wrapped in functions so that only the chosen one runs. The cheque's state isn't looked at,
      // hence some refusals are expected.
      const ways = [
        () => owner.rpc('cheque_deposit', { p_cheque_id, p_bank_account_code: '1102' }),
        () => owner.rpc('cheque_clear', { p_cheque_id }),
        () => owner.rpc('cheque_bounce', { p_cheque_id }),
        () => owner.rpc('cheque_cancel', { p_cheque_id }),
      ]
      // It may have gone another way already.
      await pick(ways)().catch(onlyConflicts)
    },
    /** Somebody puts the customer's payments onto other invoices. */
    async allocationStep() {
      const entries = await database().platform(
        (db) => db.rows<{ id: string; pays: boolean }>`
          select entry_id as id, credit > 0 as pays from store.journal_entry_lines
           where tenant_id = ${shop.id} and account_code = '1103' and party_id = ${buyer.id} order by sequence`,
      )
      // Picks one entry that credits the customer and one that doesn't; either is undefined while
      // the account has none.
      const [payment, invoice] = [true, false].map((pays) => pick(entries.filter((one) => one.pays === pays)))
      if (!payment || !invoice) return
      const party = { p_account_code: '1103', p_party_id: buyer.id, p_party_type: 'customer' } as const
      // The amount is 3 whatever the two entries are worth, so the server may refuse it.
      const pair = { p_payment_entry_id: payment.id, p_invoice_entry_id: invoice.id, p_amount: coin(3) }
      await (chance(0.3)
        ? owner.rpc('payment_deallocate', { p_payment_entry_id: payment.id })
        : owner.rpc('payment_allocate', { ...party, ...pair })
      ).catch(onlyConflicts)
    },
    buyStep: () => buy(shop, pick(bought).id, Math.ceil(random() * 30), round4(random() * 5)),
  }
  for (let step = 0; step < steps; step++) {
    // With ten deeds, a plain sale comes up in about 37 of 100 steps and each other deed in 7.
    const name = chance(0.3) ? 'saleStep' : pick(Object.keys(deeds))
    await deeds[name]?.().catch((error) => {
      // The shelf may be empty; every other refusal is a fault.
      if (!(error instanceof ApiError) || error.code !== 'out_of_stock') throw error
    })
    // Checked after refused steps too, so a refusal that left half its work behind would show. The
    // message names the step at which the books first went wrong.
    expect(await faultsInBooks(shop.id), `seed ${seed}, step ${step}: ${name}`).toEqual([])
  }
}

// A seed that failed once stays in this list.
it.each([
  ['two decimals', 'SD', 2, [1, 3]],
  ['three decimals', 'KW', 3, [4]],
  ['none', 'IQ', 0, [2]],
])('whatever a day brings, the books hold, with %s', async (_coins, country, decimals, seeds) => {
  // Stories can run side by side because each opens its own store.
  await Promise.all(seeds.map((seed) => story(seed, country, decimals, 50)))
})
