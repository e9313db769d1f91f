/*
 * Rings up 250 random restaurant sales as a cashier, each after one to three random swaps in its
 * request, and checks that the store either refuses or books a sale that is neither too cheap nor
 * unpaid. `goods` supplies the honest lines, `tamper` spoils the request in place, and an accepted
 * sale is read back from the database by its id. The last checks look at the whole run: the dish
 * on the open order, and the books.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newCustomer, newOption, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Fields = Record<string, unknown>

it('whatever a cashier changes in a request, nothing is sold below its price and no dish paid by another', async () => {
  const random = seeded(5)
  const pick = <Item>(all: readonly Item[]) => all[Math.floor(random() * all.length)] as Item
  const shop = await newStore({ type: 'restaurant' })
  const cashier = await shop.as('cashier')
  const stock = { stock_qty: 1e6 }
  const part = await newProduct(shop, stock)
  const [lamb, tea, coffee] = [
    await newProduct(shop, { ...stock, sell_price: 250 }),
    await newProduct(shop, { ...stock, sell_price: 3.35 }),
    await newProduct(shop, { ...stock, sell_price: 10 }),
  ]
  const option = await newOption(shop, coffee, { price_delta: 4, component_product_id: part.id })
  const bundle_components = [{ product_id: part.id, qty: 3 }]
  const kit = await newProduct(shop, {
    sell_price: 40,
    is_service: true,
    stock_qty: 0,
    attrs: { bundle_components },
  })
  const goods: { product: TestProduct; meta: object }[] = [
    { product: lamb, meta: {} },
    { product: tea, meta: {} },
    { product: { ...coffee, sell_price: 14 }, meta: { modifiers: [option] } },
    { product: kit, meta: { bundle_components } },
  ]
  const buyer = await newCustomer(shop)
  const insurer = await newCustomer(shop, { customer_type: 'insurer' })
  const { order_id: order } = (await shop.owner.rpc('order_open', {
    p_order: { order_type: 'takeaway' },
  })) as {
    order_id: string
  }
  const dish = { id: randomUUID(), product_id: lamb.id, product_name: 'خروف', unit_price: 250, quantity: 500 }
  await shop.owner.rpc('order_change', { p_order_id: order, p_changes: { add: [dish], send: 'all' } })
  // Ids that exist in this store, so a swapped id can name a real row of the wrong kind and not
  // merely one that can't be found.
  const known = [...goods.map(({ product }) => product.id), buyer.id, insurer.id, part.id, order, dish.id]

  function tamper(root: Fields): string {
    let place = root
    // The id at the top stays, because the sale is looked up by it afterwards. Ids further down,
    // such as that of the source document, may be changed.
    let key = pick(Object.keys(place).filter((name) => !['id', 'offline_synced'].includes(name)))
    // Goes deeper nine times in ten, so now and then a whole object is replaced. An empty object
    // or array ends the descent, as it has no key to pick.
    while (typeof place[key] === 'object' && Object.keys(place[key] ?? {}).length > 0 && random() < 0.9) {
      place = place[key] as Fields
      key = pick(Object.keys(place))
    }
    const old = place[key]
    // A price of 250 may become 125, 249.75 or 1e12. For 0, five of the eleven choices are zero
    // again, so a change may change nothing.
    const amounts = (n: number) => [0, -n, n / 2, n * 2, n - 1, n + 1, n * 0.999, -0.009, 0.0049, 1e12, null]
    const others = [null, 0, 1, '', 'split', 'card', 'credit', 'wallet', [], {}, ...known]
    place[key] = pick<unknown>(typeof old === 'number' ? amounts(old) : others)
    return `${key}: ${JSON.stringify(old)} → ${JSON.stringify(place[key])}`
  }

  let accepted = 0
  for (let turn = 0; turn < 250; turn++) {
    const lines = Array.from({ length: 1 + Math.floor(random() * 3) }, () => {
      const { product, meta } = pick(goods)
      const dishes = product === lamb ? [{ id: dish.id, pieces: 1 }] : []
      return { product, quantity: Math.ceil(random() * 4), extra: { meta: { ...meta, dishes } } }
    })
    // `tamper` only finds keys that are present, so fields that are empty in a plain sale are
    // written out too.
    const nobody = { customer_id: null, credit_party_id: null, credit_party_amount: 0, coupon_code: null }
    const source_document = pick([null, { kind: 'order', id: order }])
    const paid = { payment_details: { cash: 5, card: 3 }, extra_fee: 0, loyalty_redeem: 0 }
    const sale = saleOf(lines, { ...nobody, ...paid, source_document, meta: { service_charge: 0 } })
    const changes = Array.from({ length: 1 + Math.floor(random() * 3) }, () =>
      tamper((random() < 0.5 ? sale.p_sale : pick(sale.p_items)) as Fields),
    )
    const answer = await sell(cashier, sale).catch((error) => error)
    // A refusal is a right answer. An ApiError without a status is taken as 500 and, like other
    // errors, fails the next line.
    if (answer instanceof ApiError && (answer.status ?? 500) < 500) continue
    expect(answer, changes.join(', ')).not.toBeInstanceOf(Error)
    accepted += 1
    // Two teas at 3.35 must bring at least 1.15 × 6.70 − 0.03 = 7.675, and free pieces count as if
    // sold. Without a customer, the tenders must come to within 1 of what the credit party does
    // not carry.
    const [sold] = await database().platform(
      (db) => db.rows<{ is_cheap: boolean; is_unpaid: boolean }>`
        select total < 1.15 * (select sum((quantity + free_qty) * sell_price) from store.sale_items i
                 join store.products p on p.tenant_id = i.tenant_id and p.id = i.product_id where i.sale_id = s.id) - 0.03 as is_cheap,
               customer_id is null and total - credit_party_amount - 1 >= (
                 select coalesce(sum(amount), 0) from store.tenders where source_id = s.id) as is_unpaid
          from store.sales s where id = ${sale.p_sale.id}`,
    )
    expect(sold, changes.join(', ')).toEqual({ is_cheap: false, is_unpaid: false })
  }
  // If every request were refused, the checks in the loop would never run and the test would prove
  // nothing.
  expect(accepted).toBeGreaterThan(50)
  const [paid] = await database().platform(
    (db) => db.rows<{ is_more: boolean }>`
      select paid_qty > (select sum(quantity + free_qty) from store.sale_items where product_id = ${lamb.id}) as is_more
        from store.order_items where id = ${dish.id}`,
  )
  expect(paid).toEqual({ is_more: false })
  expect((await faultsInBooks(shop.id)).filter(({ fault }) => fault !== feeTax)).toEqual([])
})

/** A fee may have any tax up to its own sum. */
const feeTax = 'a tax is not its rate of what it was taken on'
