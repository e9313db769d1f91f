/*
 * Posts sales, refunds, voids, payments and exchanges through the API client and compares stock,
 * balances, drawer cash and warnings with sums worked out by hand. Most tests share one grocery
 * store, one product and one customer, whose stock and debt carry over from test to test, so the
 * order of the tests matters in places. Tests that look at a whole store, lock a day or need
 * another country make a store of their own. The last test plays random postings from fixed seeds
 * and then has the books examined, those of the shared store included.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { round2 } from '#src/core/rounding.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import {
  newCustomer,
  newOption,
  newPatient,
  newProduct,
  saleOf,
  sell,
  type TestProduct,
} from '#tests/harness/till.ts'

/**
 * Reads the stock on the product's own row, so the answer is one number and not one for each
 * branch.
 */
const stockOf = async (till: ApiClient, product: TestProduct) => {
  const [row] = await till.select('products', { filters: { id: `eq.${product.id}` } })
  return (row as { stock_qty: number }).stock_qty
}

/**
 * Makes a new id on each call. To test a repeated payment, keep the object and send it twice;
 * calling this again makes a second payment.
 */
const payment = (customerId: string, amount: number, type: 'payment' | 'deposit' = 'payment') => ({
  p_payment: { id: randomUUID(), customer_id: customerId, amount, payment_method: 'cash', type },
})

let shop: TestStore
/**
 * Sold by most tests here, so its stock keeps changing: compare with a value read beforehand and
 * not with a fixed number. One piece costs 10, or 11.5 with its tax.
 */
let milk: TestProduct
let saad: { id: string; balance: number }
/**
 * Above zero the customer owes the store, below zero the store holds money of theirs.
 */
const balance = async () =>
  ((await shop.owner.select('customers', { filters: { id: `eq.${saad.id}` } }))[0] as { balance: number })
    .balance

beforeAll(async () => {
  shop = await newStore({ type: 'grocery' })
  milk = await newProduct(shop)
  saad = (
    await shop.owner.insert('customers', { name: 'سعد', credit_limit: 1000 })
  )[0] as unknown as typeof saad
})

describe('a sale', () => {
  it('is posted once: the same one again answers the first number and only learns its provisional one', async () => {
    const sale = saleOf([{ product: milk, quantity: 2 }])
    const before = await stockOf(shop.owner, milk)
    // Either copy may arrive first, so the two flags are sorted before they are compared: one
    // false, one true.
    const [first, second] = await Promise.all([sell(shop.owner, sale), sell(shop.owner, sale)])
    expect([first.duplicate, second.duplicate].sort()).toEqual([false, true])
    expect(second.invoice_number).toBe(first.invoice_number)
    // Same sale id and lines, now with the number the till gave it while offline. The answer is
    // still a duplicate, but the number must be added to the stored row.
    const again = await sell(shop.owner, {
      ...sale,
      p_sale: {
        ...sale.p_sale,
        offline_ref: 'OFF-K7M-270101-001',
        offline_synced: true,
      } as typeof sale.p_sale,
    })
    expect(again).toMatchObject({ invoice_number: first.invoice_number, duplicate: true })
    // Three calls, two pieces gone: the repeats have moved no goods.
    expect(await stockOf(shop.owner, milk)).toBe(before - 2)
    const rows = await shop.owner.select('sales', { filters: { id: `eq.${sale.p_sale.id}` } })
    expect(rows).toMatchObject([{ offline_ref: 'OFF-K7M-270101-001' }])
  })

  // Each row has changes to the header, changes to the line, and the message expected. What a row
  // leaves out stays a valid sale, so only the named fault can be the reason.
  it.each([
    ['sums that do not add up', { total: 5, paid: 5 }, {}, /لا تتطابق/],
    ['a tax that is not that of its rate', {}, { extra: { tax_rate: 5 } }, /لا تتطابق/],
    ['credit without a customer', { payment_method: 'credit' }, {}, /اختيار العميل/],
    ['a coupon that nobody made', { coupon_code: 'SAVE' }, {}, /كوبون غير موجود/],
    [
      'a sale dated last month',
      { created_at: new Date(Date.now() - 30 * 86_400_000).toISOString() },
      {},
      /تاريخ/,
    ],
    ['more than there is', {}, { quantity: 100_000 }, /لا تكفي/],
  ])('made online is refused: %s', async (_case, header, line, reason) => {
    // The line's changes come after the defaults, which lets the last row replace the quantity of
    // 1.
    const sale = saleOf([{ product: milk, quantity: 1, ...line }], header)
    // The status must lie from 400 to 499: a refusal with a reason, not a failure of the server.
    await expect(sell(shop.owner, sale)).rejects.toMatchObject({
      message: expect.stringMatching(reason),
      status: expect.toSatisfy((status: number) => status >= 400 && status < 500),
    })
  })

  it('has the total that the till printed, also where a sum lies on the half', async () => {
    // 8.165 with its tax, which a computer stores a little lower.
    const sale = saleOf([{ product: await newProduct(shop, { sell_price: 7.1 }), quantity: 1 }])
    // The unrounded total of the cart goes through round2 here, so the server has to agree with
    // that helper about where a half goes.
    expect(await sell(shop.owner, sale)).toMatchObject({ total: round2(sale.p_sale.total) })
  })

  it('from the queue has happened: what speaks against it becomes a warning on record', async () => {
    const cashier = await shop.as('warehouse')
    // Keeps the fields of a real product but has an id that the store has never had, like goods
    // deleted while the till was offline.
    const gone = { ...milk, id: randomUUID(), name: 'صنف محذوف' }
    const sale = saleOf(
      [
        { product: milk, quantity: 5000 },
        { product: gone, quantity: 1 },
      ],
      {
        offline_synced: true,
        offline_ref: 'OFF-K7M-270101-002',
        coupon_code: 'NONE',
        customer_id: randomUUID(),
        shift_id: randomUUID(),
      },
    )
    const posted = await sell(cashier, sale)
    // The pattern fixes the order too: first the coupon, then the missing product, then the stock
    // below zero.
    expect(posted.warnings.join(' ')).toMatch(/كوبون غير موجود.*صنف محذوف.*سالب/)
    // Online the same shortage is refused; from the queue the goods have already left, so the
    // stock may go below zero.
    expect(await stockOf(shop.owner, milk)).toBeLessThan(0)
    // Puts the 5000 pieces back. Without this the online sales of milk in the tests that follow
    // would be refused for lack of stock.
    await shop.owner.rpc('post_stock_adjustment', {
      p_adj: { product_id: milk.id, type: 'add', quantity: 5000 },
    })
  })

  it('from the queue is booked whatever somebody has typed or cut in half', async () => {
    // Half of a surrogate pair, as is left when a text is cut in the middle of an emoji. It has no
    // valid UTF-8 form.
    const product = { ...milk, name: 'حليب \ud83d' }
    // PostgreSQL stores no zero character in text or jsonb, so it has to be dealt with before the
    // insert.
    const extra = { meta: { note: 'بارد\0' } }
    const sale = saleOf([{ product, quantity: 1, extra }], { offline_synced: true, notes: '\ud83e' })
    expect((await sell(shop.owner, sale)).warnings).toEqual([])
  })

  it('of a device whose clock is wrong is in no day that has not come, and old ones are told to managers', async () => {
    // A store of its own, because sales and notifications are read here without a filter.
    const store = await newStore()
    const product = await newProduct(store)
    // Sends a queued sale whose clock is off by that many days; a negative number lies in the
    // past.
    const ring = (days: number) => {
      const created_at = new Date(Date.now() + days * 86_400_000).toISOString()
      return sell(store.owner, saleOf([{ product, quantity: 1 }], { created_at, offline_synced: true }))
    }
    expect((await ring(400)).warnings).toEqual([expect.stringMatching(/متقدمة/)])
    const [sale] = (await store.owner.select('sales', {})) as { created_at: string }[]
    // A sale dated 400 days ahead is stored no later than ten minutes from now.
    expect(Date.parse(String(sale?.created_at))).toBeLessThan(Date.now() + 600_000)
    // The date in the future gives a warning to the till but no notification.
    expect(await store.owner.select('merchant_notifications', {})).toEqual([])
    for (const days of [-400, -399]) await ring(days)
    // Two old sales, one notification: the expected list has one entry, and a second would fail
    // the comparison. The two run one after the other, so the later one can find what the first
    // has left.
    expect(await store.owner.select('merchant_notifications', {})).toMatchObject([{ kind: 'device_clock' }])
  })

  it('gives a discount only to who may, or who has a supervisor’s word', async () => {
    // Each call makes another sale with a new id, which matters below because an approval belongs
    // to one id.
    const discounted = (discount = 3) => saleOf([{ product: milk, quantity: 1, discount }])
    const cashier = await shop.as('cashier')
    await expect(sell(cashier, discounted())).rejects.toMatchObject({
      message: expect.stringMatching(/موافقة مشرف/),
    })
    await expect(sell(await shop.as('manager'), discounted())).resolves.toMatchObject({ duplicate: false })
    // The PIN is set for the owner, whose user id has to be looked up first.
    const [me] = (await shop.owner.select('staff', { filters: { role: 'eq.owner' } })) as unknown as {
      user_id: string
    }[]
    await shop.owner.rpc('set_supervisor_pin', { p_user_id: me?.user_id as string, p_pin: '4711' })
    const sale = discounted()
    // The approval is bound to the action, the sale's id and the amount of 3.
    const approved = {
      p_pin: '4711',
      p_action: 'pos_line_discount',
      p_document_id: sale.p_sale.id,
      p_amount: 3,
    }
    await cashier.rpc('verify_supervisor_pin', approved)
    // Their word was for this cart and this sum.
    const more = discounted(5)
    // The first has the right discount under another id, the second the approved id with a
    // discount of 5 instead of 3. Both must be refused.
    for (const other of [discounted(), { ...more, p_sale: { ...more.p_sale, id: sale.p_sale.id } }]) {
      await expect(sell(cashier, other)).rejects.toMatchObject({
        message: expect.stringMatching(/موافقة مشرف/),
      })
    }
    // The approved cart still goes through, so the refused attempts have not used up the approval.
    await expect(sell(cashier, sale)).resolves.toMatchObject({ duplicate: false })

    // The line was cut after their word, until the next day.
    const late = discounted()
    await cashier.rpc('verify_supervisor_pin', { ...approved, p_document_id: late.p_sale.id })
    // Moves the approval 20 hours back directly in the database.
    await database().platform(
      (db) => db.rows`
        update approvals set created_at = now() - interval '20 hours'
         where tenant_id = ${shop.id} and document_id = ${late.p_sale.id}`,
    )
    // One hour after the approval, though the sale arrives only now. That it passes without a
    // warning shows that a long wait in the queue does not spoil an approval.
    const created_at = new Date(Date.now() - 19 * 3_600_000).toISOString()
    const waited = { ...late.p_sale, created_at, offline_synced: true }
    expect((await sell(cashier, { ...late, p_sale: waited })).warnings).toEqual([])
  })
})

it('a customer owes what was not paid, up to the limit, and pays the oldest first', async () => {
  const credit = (quantity: number) =>
    sell(
      shop.owner,
      saleOf([{ product: milk, quantity }], { payment_method: 'credit', customer_id: saad.id }),
    )
  // Starts from a balance of 0, so no earlier test may post anything to this customer. The deposit
  // brings it to -20.
  await shop.owner.rpc('post_customer_payment', payment(saad.id, 20, 'deposit'))
  expect(await balance()).toBe(-20)
  // Ten pieces at 11.5 are 115; less the 20 paid in advance, 95 is owed.
  await credit(10)
  expect(await balance()).toBe(95)
  // 90 pieces would add 1035 to the 95 and pass the limit of 1000. The sale is refused as a whole
  // and the balance stays at 95.
  await expect(credit(90)).rejects.toMatchObject({ message: expect.stringMatching(/تجاوز سقف الدين/) })
  const paid = payment(saad.id, 100)
  await shop.owner.rpc('post_customer_payment', paid)
  // The same object with the same id, so it counts once: 95 less 100 is -5, while a second booking
  // would give -105.
  await shop.owner.rpc('post_customer_payment', paid)
  expect(await balance()).toBe(-5)
  const lines = (await shop.owner.rpc('customer_statement', { p_customer_id: saad.id })) as {
    debit: number
    credit: number
  }[]
  // The statement must lead to the same balance: 115 charged, less 20 and 100 paid, is -5.
  expect(lines.reduce((sum, line) => sum + line.debit - line.credit, 0)).toBe(-5)
})

describe('a refund', () => {
  it('gives back what was paid for the goods, tax and discount included, and no more than was sold', async () => {
    // Four pieces are 40, less 4 is 36, and with 15 percent tax 41.4. A quarter of that is the
    // 10.35 expected for one piece.
    const sale = saleOf([{ product: milk, quantity: 4 }], { discount: 4 })
    await sell(shop.owner, sale)
    const refund = (quantity: number) =>
      shop.owner.rpc('post_refund', {
        p_refund: { sale_id: sale.p_sale.id, reason: null },
        p_items: [{ product_id: milk.id, quantity, unit_price: 10 }],
      }) as Promise<{ total: number }>
    const before = await stockOf(shop.owner, milk)
    expect((await refund(1)).total).toBe(10.35)
    expect(await stockOf(shop.owner, milk)).toBe(before + 1)
    // One piece is back already, so 3 of the 4 are left and a refund of 4 is one too many.
    await expect(refund(4)).rejects.toMatchObject({ status: 409 })
    // Two refunds of 2 pieces want 4 of the remaining 3. Either fits alone, so exactly one must be
    // refused.
    const both = await Promise.allSettled([refund(2), refund(2)])
    expect(both.map((one) => one.status).sort()).toEqual(['fulfilled', 'rejected'])
  })

  it('takes what is still owed for the sale off the debt and pays out the rest, whatever it was paid with', async () => {
    const debtor = await newCustomer(shop)
    const cashier = await shop.as('manager', {})
    const shift = (await cashier.rpc('open_shift', { p_opening: 0 })) as { id: string }
    // Two pieces are 23; 8 are paid at once and 15 stay as debt.
    const sale = saleOf([{ product: milk, quantity: 2 }], {
      payment_method: 'credit',
      customer_id: debtor.id,
      paid: 8,
    })
    await sell(cashier, sale)
    expect(await debtor.balance()).toBe(15)
    const refund = { p_refund: { sale_id: sale.p_sale.id }, p_items: [{ product_id: milk.id, quantity: 2 }] }
    // Of the 23 given back, 15 cancel the debt and only the 8 that were paid leave the drawer.
    expect(await cashier.rpc('post_refund', refund)).toMatchObject({ total: 23, cash: 8 })
    expect(await debtor.balance()).toBe(0)
    // Opened with 0, then 8 in and 8 out: the drawer must be expected empty.
    expect(await cashier.rpc('shift_live_stats', { p_shift_id: shift.id })).toMatchObject({
      expected_cash: 0,
      cash_refunds: 8,
    })
  })

  it('gives an insurer its share back, also when it has paid, and the customer only the own part', async () => {
    const insurer = await newCustomer(shop, { customer_type: 'insurer' })
    const patient = await newPatient(shop, insurer)
    // The insurer bears 18.4 of the 23 and the patient pays the other 4.6, which is a share of 80
    // to 20.
    const share = { customer_id: patient.id, credit_party_id: insurer.id, credit_party_amount: 18.4 }
    const sale = saleOf([{ product: milk, quantity: 2 }], { paid: 4.6, ...share })
    await sell(shop.owner, sale)
    expect(await insurer.balance()).toBe(18.4)
    // Brings the insurer to 0 before the refund, so what comes back cannot simply be taken off an
    // open debt.
    await shop.owner.rpc('post_customer_payment', payment(insurer.id, 18.4))
    const refund = { p_refund: { sale_id: sale.p_sale.id }, p_items: [{ product_id: milk.id, quantity: 1 }] }
    expect(await shop.owner.rpc('post_refund', refund)).toMatchObject({ total: 11.5 })
    // Half of 18.4 is 9.2, now to the insurer's credit. The other 2.3 of the refunded 11.5 are the
    // customer's part.
    expect(await insurer.balance()).toBe(-9.2)
  })

  it('and a void of the same sale at the same moment: only one of them happens', async () => {
    // No row is locked here to make the two meet, so which comes first is left to chance. Five
    // turns give both orders an opportunity to occur.
    for (let turn = 0; turn < 5; turn++) {
      const { p_sale, p_items } = saleOf([{ product: milk, quantity: 1 }])
      await sell(shop.owner, { p_sale, p_items })
      const both = await Promise.allSettled([
        shop.owner.rpc('post_refund', {
          p_refund: { sale_id: p_sale.id },
          p_items: [{ product_id: milk.id, quantity: 1 }],
        }),
        shop.owner.rpc('void_sale', { p_sale_id: p_sale.id }),
      ])
      expect(both.map((one) => one.status).sort()).toEqual(['fulfilled', 'rejected'])
    }
  })
})

describe('an exchange', () => {
  /** Gives back two pieces and takes one; answers what that has done to the drawer. */
  async function exchange(header: object, replacement: (refundId: string) => object) {
    const cashier = await shop.as('manager', {})
    // Opened with 0, so the expected cash at the end is exactly what the exchange has done to the
    // drawer.
    const shift = (await cashier.rpc('open_shift', { p_opening: 0 })) as { id: string }
    const sale = saleOf([{ product: milk, quantity: 2 }], { ...header })
    await sell(cashier, sale)
    const refund = (await cashier.rpc('post_refund', {
      p_refund: { sale_id: sale.p_sale.id, reason: 'استبدال' },
      p_items: [{ product_id: milk.id, quantity: 2 }],
    })) as { id: string }
    // These are only words that speak of an exchange. What ties the new sale to the refund is the
    // id that the replacement may add.
    const notes = `استبدال - مرتجع ${sale.p_sale.id}`
    const posted = await sell(
      cashier,
      saleOf([{ product: milk, quantity: 1 }], { notes, ...replacement(refund.id) }),
    )
    const stats = (await cashier.rpc('shift_live_stats', { p_shift_id: shift.id })) as {
      expected_cash: number
    }
    return { cash: stats.expected_cash, warnings: posted.warnings }
  }

  // Two pieces for 23 go back and one for 11.5 is taken. Cash: 23 in, 23 out, 11.5 in leaves 11.5.
  // Card: the 23 never reached the drawer, so 11.5 is paid out. On account: the debt falls from 23
  // to 11.5 and no cash moves.
  it.each([
    ['cash leaves the price of the new ones in the drawer', {}, 11.5, 0],
    ['card pays the difference out', { payment_method: 'card' }, -11.5, 0],
    ['nothing moves no cash: the customer owes the difference less', { payment_method: 'credit' }, 0, 11.5],
  ])('of goods paid with %s', async (_rule, header, cash, owed) => {
    const debtor = await newCustomer(shop)
    const replacement = (refundId: string) => ({ exchange_refund_id: refundId })
    const made = await exchange({ customer_id: debtor.id, ...header }, replacement)
    expect(made.cash).toBe(cash)
    expect(await debtor.balance()).toBe(owed)
  })

  it('is no way to hide the cash of a sale: words count for nothing, and one refund has one sale', async () => {
    const debtor = await newCustomer(shop)
    const onAccount = { payment_method: 'credit', customer_id: debtor.id }
    // The refund id is missing, so the note changes nothing and the new sale counts as an ordinary
    // cash sale with 11.5 expected in the drawer.
    expect((await exchange(onAccount, () => ({}))).cash).toBe(11.5)
    // Looks for a refund that already belongs to a sale. The exchanges tested just above provide
    // it, so they have to run before this one.
    const [used] = (await shop.owner.select('refunds', {
      filters: { exchange_sale_id: 'not.is.null' },
      limit: 1,
    })) as { id: string }[]
    const again = { exchange_refund_id: used?.id }
    await expect(exchange(onAccount, () => again)).rejects.toMatchObject({ code: 'exchange_refused' })
    // Online a used refund is refused. From the queue the sale is booked all the same, but as an
    // ordinary one: its 11.5 is expected in the drawer and a warning says so.
    const queued = await exchange(onAccount, () => ({ ...again, offline_synced: true }))
    expect(queued).toEqual({ cash: 11.5, warnings: [expect.stringMatching(/استبدال/)] })
  })
})

it('a void puts everything back and happens once', async () => {
  // Read before the sale because earlier tests have left both values at something other than their
  // start.
  const before = [await stockOf(shop.owner, milk), await balance()]
  const sale = saleOf([{ product: milk, quantity: 3 }], { payment_method: 'credit', customer_id: saad.id })
  await sell(shop.owner, sale)
  await shop.owner.rpc('void_sale', { p_sale_id: sale.p_sale.id, p_reason: null })
  expect([await stockOf(shop.owner, milk), await balance()]).toEqual(before)
  // The second void must fail and not answer quietly, since putting the goods back twice would
  // create stock.
  await expect(shop.owner.rpc('void_sale', { p_sale_id: sale.p_sale.id })).rejects.toMatchObject({
    status: 409,
  })
})

describe('goods', () => {
  it('leave by parts: a recipe’s ingredients, a bundle’s members, a modifier’s addition', async () => {
    const [flour, cheese, cup] = await Promise.all([newProduct(shop), newProduct(shop), newProduct(shop)])
    const pizza = await newProduct(shop, { stock_qty: 0 })
    const bundle_components = [{ product_id: cup.id, qty: 3 }]
    // The bundle has no stock of its own. Its members stand in the product's attributes and are
    // repeated on the line that sells it.
    const set = await newProduct(shop, { stock_qty: 0, is_service: true, attrs: { bundle_components } })
    await shop.owner.insert('product_components', {
      parent_product_id: pizza.id,
      component_product_id: flour.id,
      qty: 0.5,
      kind: 'recipe',
    })
    // Chosen for a pizza, this option takes 2 pieces of cheese for each one sold.
    const modifiers = [await newOption(shop, pizza, { component_product_id: cheese.id, component_qty: 2 })]
    const sale = saleOf([
      { product: pizza, quantity: 2, extra: { meta: { modifiers } } },
      { product: set, quantity: 1, extra: { meta: { bundle_components } } },
    ])
    await sell(shop.owner, sale)
    // From 100 each: two pizzas take 2 times 0.5 flour and 2 times 2 cheese, the bundle takes 3
    // cups. The pizza itself stays at 0, neither blocking the sale nor going below zero.
    expect(await Promise.all([flour, cheese, cup, pizza].map((p) => stockOf(shop.owner, p)))).toEqual([
      99, 96, 97, 0,
    ])
    await shop.owner.rpc('post_refund', {
      p_refund: { sale_id: sale.p_sale.id },
      p_items: [{ product_id: pizza.id, quantity: 1 }],
    })
    // It was eaten, or is thrown away.
    expect(await Promise.all([flour, cheese, cup].map((p) => stockOf(shop.owner, p)))).toEqual([99, 96, 97])
  })

  it('leave the batch that expires first, never an expired one, and come back into it', async () => {
    // The stock of 9 is the sum of the three batches below, 3 and 2 and 4.
    const yoghurt = await newProduct(shop, { track_batch: true, stock_qty: 9 })
    // The dates are counted from today, so the batches stay fresh or expired whenever the test
    // runs.
    const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString().slice(0, 10)
    await shop.owner.insert('product_batches', [
      { product_id: yoghurt.id, batch_number: 'later', expiry_date: day(60), qty: 3 },
      { product_id: yoghurt.id, batch_number: 'sooner', expiry_date: day(5), qty: 2 },
      { product_id: yoghurt.id, batch_number: 'gone off', expiry_date: day(-5), qty: 4 },
    ])
    // Sorted by batch number, so the list reads: gone off, later, sooner.
    const batches = async () => {
      const rows = await shop.owner.select('product_batches', {
        filters: { product_id: `eq.${yoghurt.id}` },
        order: 'batch_number.asc',
      })
      return (rows as { qty: number }[]).map((row) => row.qty)
    }
    const sale = saleOf([{ product: yoghurt, quantity: 3 }])
    await sell(shop.owner, sale)
    // Three pieces take both of the batch that expires in 5 days and one of the batch after it.
    // The expired 4 are untouched.
    expect(await batches()).toEqual([4, 2, 0])
    // There are still 6 pieces in stock, but 4 of them have expired and only 2 may be sold, so a
    // sale of 3 is refused.
    await expect(sell(shop.owner, saleOf([{ product: yoghurt, quantity: 3 }]))).rejects.toMatchObject({
      message: expect.stringMatching(/الدفعات/),
    })
    await shop.owner.rpc('post_refund', {
      p_refund: { sale_id: sale.p_sale.id },
      p_items: [{ product_id: yoghurt.id, quantity: 3 }],
    })
    // The three pieces return to the batches they came from, 1 and 2, and not all to one of them.
    expect(await batches()).toEqual([4, 3, 2])
  })

  it('a serial number is sold once and is back with its line', async () => {
    const phone = await newProduct(shop, { track_serial: true, warranty_months: 12 })
    await shop.owner.insert('serial_numbers', { product_id: phone.id, serial: 'A1' })
    // Each call is a new sale with the same serial number, so the second is not taken for a repeat
    // of the first.
    const one = () => saleOf([{ product: phone, quantity: 1, extra: { serials_json: ['A1'] } }])
    const status = async () => {
      const [row] = await shop.owner.select('serial_numbers', { filters: { product_id: `eq.${phone.id}` } })
      return (row as { status: string }).status
    }
    const sale = one()
    await sell(shop.owner, sale)
    expect(await status()).toBe('sold')
    await expect(sell(shop.owner, one())).rejects.toMatchObject({ message: expect.stringMatching(/A1/) })
    await shop.owner.rpc('post_refund', {
      p_refund: { sale_id: sale.p_sale.id },
      p_items: [{ product_id: phone.id, quantity: 1 }],
    })
    // The number gets a status of its own after the refund, so a returned device can be told from
    // one never sold.
    expect(await status()).toBe('returned')
  })

  it('50 tills that sell the same last 20 pieces sell each once', async () => {
    const last = await newProduct(shop, { stock_qty: 20 })
    // Waits for all 50 whatever their outcome, because 30 of them are meant to fail. Milk is in
    // every cart as well, so the sales compete for two products at once.
    const answers = await Promise.allSettled(
      Array.from({ length: 50 }, () =>
        sell(
          shop.owner,
          saleOf([
            { product: last, quantity: 1 },
            { product: milk, quantity: 1 },
          ]),
        ),
      ),
    )
    expect(answers.filter((answer) => answer.status === 'fulfilled')).toHaveLength(20)
    // The losers must be told that the goods are gone. A timeout or a deadlock would come with
    // another status and fail here.
    for (const answer of answers) if (answer.status === 'rejected') expect(answer.reason.status).toBe(409)
    expect(await stockOf(shop.owner, last)).toBe(0)
  })
})

it('a document of a locked day is posted on the first open one', async () => {
  const yesterday = new Date(Date.now() - 86_400_000).toISOString()
  // Riyadh is three hours ahead of UTC all year, so adding them and cutting off the time gives the
  // local date. 22:30 UTC becomes 01:30 of the next day.
  const dayInRiyadh = (at: string | number) =>
    new Date(new Date(at).getTime() + 3 * 3_600_000).toISOString().slice(0, 10)
  const locked = await newStore()
  const product = await newProduct(locked)
  const today = dayInRiyadh(Date.now())
  // The lock reaches up to and including yesterday, which makes today the first open day.
  await locked.owner.rpc('acct_settings_save', { p_settings: { 'acct.lock_date': dayInRiyadh(yesterday) } })
  const sale = saleOf([{ product, quantity: 1 }], { created_at: yesterday, offline_synced: true })
  expect((await sell(locked.owner, sale)).warnings).toEqual([expect.stringMatching(/مقفلة/)])
  const entries = await locked.owner.select('journal_entries', {
    filters: { source_id: `eq.${sale.p_sale.id}` },
  })
  // The sale may have several journal entries. As a set their dates must shrink to one, which is
  // today.
  expect(new Set((entries as { posting_date: string }[]).map((entry) => entry.posting_date))).toEqual(
    new Set([today]),
  )
})

it('the books agree after any sequence of postings', async () => {
  // A seed that failed once stays in this list.
  for (const [seed, country] of [
    [1, 'SA'],
    // Its currency has three decimals.
    [2, 'KW'],
    [3, 'SA'],
  ] as const) {
    // The same seed leads to the same choices as long as the numbers are drawn in the same order.
    // A new step or one more draw changes what the listed seeds play.
    const random = seeded(seed)
    const store = await newStore({ type: 'grocery', country })
    await store.owner.insert('settings', { key: 'tax_rate', value: '15' }, { upsert: true })
    // Prices and costs that do not divide evenly, so rounding differences between the entries have
    // a chance to show.
    const [a, b] = [await newProduct(store), await newProduct(store, { sell_price: 3.35, cost_price: 1.115 })]
    const people = [{ name: 'زبون' }, { name: 'شركة' }]
    const [customer, insurer] = (await store.owner.insert('customers', people)) as { id: string }[]
    await store.owner.rpc('open_shift', { p_opening: 100 })
    // Sales stay in the list after a refund or a void, so a later step may try them again and be
    // refused.
    const sales: { id: string; product: TestProduct }[] = []
    // An empty list gives undefined, whatever the type says. The steps that pick a sale check for
    // that, since none may have been made yet.
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
    const steps = [
      async () => {
        const product = pick([a as TestProduct, b as TestProduct])
        // Eighths of a piece, up to 5: a draw of 0.3 gives 12 eighths, which is 1.5.
        const quantity = Math.ceil(random() * 40) / 8
        const header = pick([
          {},
          { payment_method: 'card' },
          { payment_method: 'credit', customer_id: customer?.id },
          { customer_id: customer?.id, discount: 0.37 },
          { extra_fee: 2.5 },
          { credit_party_id: insurer?.id, credit_party_amount: 1 },
        ])
        const sale = saleOf([{ product, quantity }], header)
        await sell(store.owner, sale)
        // Reached only when the sale was accepted, so refunds and voids never name one that does
        // not exist.
        sales.push({ id: sale.p_sale.id, product })
      },
      async () => {
        const sold = pick(sales)
        if (sold) {
          const quantity = Math.ceil(random() * 8) / 8
          await store.owner.rpc('post_refund', {
            p_refund: { sale_id: sold.id },
            p_items: [{ product_id: sold.product.id, quantity }],
          })
        }
      },
      async () => {
        const sold = pick(sales)
        if (sold) await store.owner.rpc('void_sale', { p_sale_id: sold.id })
      },
      () =>
        store.owner.rpc(
          'post_customer_payment',
          payment(customer?.id as string, Math.ceil(random() * 2000) / 100),
        ),
      () => store.owner.rpc('post_expense', { p_expense: { id: randomUUID(), title: 'ماء', amount: 4.25 } }),
      () =>
        store.owner.rpc('post_voucher', {
          p_voucher: {
            id: randomUUID(),
            type: pick(['receipt', 'payment'] as const),
            amount: 7.5,
            account_code: '1103',
            party_type: 'customer',
            party_id: customer?.id,
          },
        }),
    ]
    for (let step = 0; step < 60; step++) {
      // The sale is listed three times among eight entries, so that refunds and voids find
      // something to work on.
      await pick([steps[0], steps[0], ...steps] as (() => Promise<unknown>)[])().catch((error) => {
        // A refund of more than was sold, a second void: refused, and nothing may have changed.
        if (!(error.status >= 400 && error.status < 500)) throw error
      })
    }
    // The store has had one shift, so the first in the list is the one opened above.
    const [shift] = (await store.owner.rpc('shifts_list', {})) as { id: string }[]
    await store.owner.rpc('close_shift', { p_shift_id: shift?.id as string, p_closing: 123.45 })
    // The seed is named in the message, so a failing sequence can be played again.
    expect(await faultsInBooks(store.id), `seed ${seed}`).toEqual([])
  }
  // This store holds what the tests above have posted, so a fault here may come from any of them.
  expect(await faultsInBooks(shop.id)).toEqual([])
})
