/*
 * Runs the preorder procedures against a bakery's test store, from taking an order with its
 * deposit to producing, cancelling and delivering it. The helpers take, cancel and deliver act as
 * the cashier, while the owner reads rows and does what needs more rights. The first four tests
 * share one store, cashier and cake and keep apart by making their own customer; the last one
 * opens a fresh store because it counts all open orders.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let cashier: ApiClient
let cake: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'bakery' })
  cashier = await shop.as('cashier')
  cake = await newProduct(shop, { name: 'تورتة', sell_price: 100 })
})

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
/**
 * Gives undefined when no such order exists, in spite of the cast; the first test relies on that
 * to show that a refused order left nothing behind.
 */
const order = async (id: string) =>
  (
    await shop.owner.select('orders', {
      select: 'status,deposit,total,sale_id,meta,order_items(quantity)',
      filters: { id: `eq.${id}` },
    })
  )[0] as { meta: Record<string, unknown> }

/**
 * Returns the very order it sent, so that a test can send it again with the same id. The given
 * fields come last and replace the defaults, as with another deposit or a fixed id.
 */
async function take(customerId: string, fields: object = {}) {
  const p_order = {
    id: randomUUID(),
    customer_id: customerId,
    due_at: inDays(2),
    items: [{ product_id: cake.id, product_name: cake.name, quantity: 1, unit_price: 100 }],
    deposit: 50,
    ...fields,
  }
  await cashier.rpc('preorder_create', { p_order })
  return p_order
}
const cancel = (p_order_id: string) => cashier.rpc('preorder_cancel', { p_order_id })
/** With so much of its deposit taken off. */
const deliver = (id: string, customerId: string, off: number, more: object = {}) => {
  // The part taken off stands as credit of the customer and the rest is paid: a total of 115 with
  // 50 off leaves 65. With nothing off, both credit fields are left out altogether.
  const sale = saleOf([{ product: cake, quantity: 1 }], {
    source_document: { kind: 'preorder', id },
    customer_id: customerId,
    ...(off > 0 && { credit_party_id: customerId, credit_party_amount: off }),
    ...more,
  })
  // The sale's id is put beside the answer because a later void_sale needs it.
  return sell(cashier, { ...sale, p_sale: { ...sale.p_sale, paid: sale.p_sale.total - off } }).then(
    (answer) => ({ ...answer, id: sale.p_sale.id }),
  )
}

it('an order has its deposit or isn’t there; sent again it is one', async () => {
  const customer = await newCustomer(shop)
  const known = await take(customer.id)
  // The same order with the same id must not take a second deposit: the balance stays at -50,
  // which is the shop owing the customer 50.
  await cashier.rpc('preorder_create', { p_order: known })
  expect(await customer.balance()).toBe(-50)
  expect(await order(known.id)).toMatchObject({ status: 'new', deposit: 50, total: 100 })
  const id = randomUUID()
  // The customer doesn't exist, so the order must be missing afterwards too, not stored without
  // its deposit.
  await expect(take(randomUUID(), { id })).rejects.toThrow(/العميل/)
  expect(await order(id)).toBeUndefined()
  // The limit is the total with tax. A cake of 100 comes to 115, as the 230 for two orders in the
  // last test shows, so 115.01 is one hundredth too much.
  await expect(take(customer.id, { id, deposit: 115.01 })).rejects.toMatchObject({
    code: 'deposit_above_total',
  })
  // These states come about by cancelling and delivering; writing them straight into the row is
  // forbidden even to the cashier who took the order.
  for (const status of ['cancelled', 'delivered']) {
    const patch = cashier.update('orders', { status }, { id: `eq.${known.id}` })
    await expect(patch).rejects.toMatchObject({ status: 403 })
  }
})

it('its deposit is paid back once, with the batches that were only planned', async () => {
  const customer = await newCustomer(shop)
  const { id } = await take(customer.id)
  expect(await cashier.rpc('preorder_produce', { p_order_id: id })).toMatchObject({ batches: 1 })
  await expect(cashier.rpc('preorder_produce', { p_order_id: id })).rejects.toMatchObject({
    code: 'preorder_moved',
  })
  // Both calls run at once and get the same answer, yet the single voucher and the balance of 0
  // below prove that the money went out once.
  const answers = await Promise.all([cancel(id), cancel(id)])
  const refunded = { deposit_refunded: 50, refund_method: 'cash', planned_batches_removed: 1 }
  expect(answers).toMatchObject([refunded, refunded])
  expect(await customer.balance()).toBe(0)
  const ofCustomer = { filters: { party_id: `eq.${customer.id}` } }
  expect(await shop.owner.select('vouchers', ofCustomer)).toMatchObject([{ type: 'payment', amount: 50 }])
  const batches = { filters: { notes: 'like.*PRE*' } }
  expect(await shop.owner.select('production_batches', batches)).toEqual([])

  // A till that is online can still be stopped, since the deposit was already paid back.
  await expect(deliver(id, customer.id, 50)).rejects.toMatchObject({ code: 'document_paid' })
  // From a queue the cake is gone already: the customer owes what they were paid back.
  const { warnings } = await deliver(id, customer.id, 50, { offline_synced: true })
  expect(warnings.join()).toContain('سبق إلغاء')
  expect(await customer.balance()).toBe(50)
})

it('its deposit goes back as it came, unless somebody may give money back', async () => {
  const customer = await newCustomer(shop)
  const clerk = await shop.as('cashier', { pos: true })
  const paid = (id: string) => ({
    id: randomUUID(),
    customer_id: customer.id,
    amount: 10,
    type: 'deposit' as const,
    document: { kind: 'preorder', id },
  })
  const { id } = await take(customer.id, { deposit_method: 'card' })
  const inCash = { p_order_id: id, p_refund_method: 'cash' as const }
  // The deposit came by card, so handing it out in cash is a choice this clerk may not make.
  // Without a method the next cancel goes through.
  await expect(clerk.rpc('preorder_cancel', inCash)).rejects.toMatchObject({ status: 403 })
  // Some more of it, in cash.
  await clerk.rpc('post_customer_payment', { p_payment: paid(id) })
  // Each part returns the way it came: 50 through the bank and 10 in cash, 60 together. Sorting by
  // amount puts the cash voucher first.
  expect(await clerk.rpc('preorder_cancel', { p_order_id: id })).toMatchObject({ deposit_refunded: 60 })
  const ofCustomer = { filters: { party_id: `eq.${customer.id}` }, order: 'amount' }
  const vouchers = await shop.owner.select('vouchers', ofCustomer)
  expect(vouchers).toMatchObject([
    { method: 'cash', amount: 10 },
    { method: 'bank', amount: 50 },
  ])
  const other = await take(customer.id, { deposit_method: 'card' })
  const answer = await shop.owner.rpc('preorder_cancel', { ...inCash, p_order_id: other.id })
  expect(answer).toMatchObject({ deposit_refunded: 50, refund_method: 'cash' })
})

it('a sale takes off what the deposit still holds, and a void gives it back', async () => {
  const customer = await newCustomer(shop)
  const left = (p_document_id: string) => cashier.rpc('deposit_left', { p_document_id })
  // An old debt has nothing to do with the cake.
  await sell(
    cashier,
    saleOf([{ product: cake, quantity: 1 }], { customer_id: customer.id, payment_method: 'credit' }),
  )
  const [first, second] = [await take(customer.id), await take(customer.id, { deposit: 30 })]
  // The credit sale above left a debt, but neither deposit is used up by it, and each order keeps
  // its own amount.
  expect([await left(first.id), await left(second.id)]).toEqual([50, 30])
  const sale = await deliver(second.id, customer.id, 30)
  expect([await left(first.id), await left(second.id)]).toEqual([50, 0])
  await expect(cancel(second.id)).rejects.toMatchObject({ code: 'preorder_delivered' })
  // Voiding the sale returns the 30 to its order and opens the order again, so the cancel refused
  // just above now succeeds.
  await shop.owner.rpc('void_sale', { p_sale_id: sale.id, p_reason: 'خطأ' })
  expect([await left(first.id), await left(second.id)]).toEqual([50, 30])
  expect(await cancel(second.id)).toMatchObject({ deposit_refunded: 30 })
  expect(await left(first.id)).toBe(50)

  // Paid back by somebody who didn't know of the cake.
  const p_voucher = {
    id: randomUUID(),
    type: 'payment' as const,
    amount: 50,
    account_code: '1103',
    party_type: 'customer' as const,
    party_id: customer.id,
  }
  // The voucher names the customer but no order. It uses up the credit behind the first deposit,
  // so delivery with 50 off is refused and only the full price is accepted.
  await shop.owner.rpc('post_voucher', { p_voucher })
  await expect(deliver(first.id, customer.id, 50)).rejects.toMatchObject({ code: 'deposit_spent' })
  await deliver(first.id, customer.id, 0)
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('says what is fetched on which day, and what is late', async () => {
  const fresh = await newStore({ type: 'bakery' })
  const customer = await newCustomer(fresh)
  const product = await newProduct(fresh, { name: 'تورتة', sell_price: 100 })
  const items = [{ product_id: product.id, product_name: 'تورتة', quantity: 1, unit_price: 100 }]
  // One order is three days late and two fall on the same day, so the answer must have two groups,
  // with deposits of 20 + 20 = 40 in the second.
  for (const due_at of [inDays(-3), inDays(2), inDays(2)]) {
    const p_order = { id: randomUUID(), customer_id: customer.id, due_at, items, deposit: 20 }
    await fresh.owner.rpc('preorder_create', { p_order })
  }
  // Null on both sides sets no limit, which lets the overdue day in.
  const due = (await fresh.owner.rpc('preorders_due', { p_from: null, p_to: null })) as object[]
  expect(due).toMatchObject([
    { orders: 1, overdue: 1 },
    // With tax, as the till will ask.
    { orders: 2, total: 230, deposit: 40, overdue: 0, ready: 0 },
  ])
})
