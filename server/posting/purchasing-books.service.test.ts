/*
 * Plays random purchases, payments, returns, transfers, counts, adjustments and sales against one
 * test store, four workers at a time, and then checks that the records agree. The steps share
 * their lists of orders and transfers, so one worker can receive or execute what another created.
 * A refusal with a 4xx status is an accepted outcome of a step; any other error fails the test.
 * The books, batch quantities and supplier balances are compared after all workers are done.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { round4 } from '#src/core/rounding.ts'
import { fetchSupplierStatement, suppliersApi } from '#src/domain/purchasing/suppliers.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/** A shop in which everything happens that moves goods or a supplier's money. */
async function busyShop(random: () => number) {
  const store = await newStore({ type: 'grocery' })
  const { owner } = store
  // An empty list gives undefined in spite of the cast, so callers have to make sure there is
  // something to pick.
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item
  // Yields eighths, which binary floats hold exactly: a draw of 0.4 with 3 as the limit gives
  // ceil(9.6) / 8 = 1.25.
  const amount = (most: number) => Math.ceil(random() * most * 8) / 8
  const insert = async (table: string, rows: object[]) =>
    (await owner.insert(table, rows)) as { id: string }[]

  // Positions matter: the batch check reads the second product, receiving sends serials for the
  // third, and transfers take the first two.
  const products = await Promise.all([
    newProduct(store, { stock_qty: 40 }),
    newProduct(store, { stock_qty: 0, cost_price: 1.115, track_batch: true }),
    newProduct(store, { stock_qty: 5, cost_price: 7, track_serial: true }),
  ])
  const suppliers = await insert('suppliers', [{ name: 'النخيل' }, { name: 'الوادي' }])
  await insert('branches', [{ name: 'المستودع' }])
  const branches = (await owner.select('branches')) as { id: string }[]
  const orders: { id: string; supplier: string | undefined }[] = []
  const transfers: string[] = []

  const steps = {
    async order() {
      const supplier = pick([...suppliers.map(({ id }) => id), undefined])
      // A price of 100 / 12 has no finite decimal form and a quantity may be 0, so both reach the
      // books here.
      const { id } = (await owner.rpc('create_purchase_order', {
        p_order: { supplier_id: supplier, tax_amount: amount(9), tax_inclusive: random() < 0.5 },
        p_items: products.map((product) => ({
          product_id: product.id,
          product_name: product.name,
          quantity: pick([0, 3, 10, 7.5]),
          unit_price: pick([2.5, 100 / 12, 9.99]),
          free_qty: pick([0, 0, 2]),
          batch_number: pick(['B1', 'B2']),
        })),
      })) as { id: string }
      orders.push({ id, supplier })
    },
    async receive() {
      const order = pick(orders)
      // What is left is worked out before the call: with 10 ordered and 7.5 received, a pick of
      // 100 becomes 2.5. Another worker may receive the same items in between, so the call can
      // still ask for too much.
      const items = (await owner.select('purchase_order_items', {
        filters: { purchase_order_id: `eq.${order.id}` },
      })) as { id: string; product_id: string; quantity: number; received_qty: number }[]
      await owner.rpc('receive_purchase_order', {
        p_order_id: order.id,
        p_branch_id: pick(branches).id,
        p_tax: random() < 0.3 ? { amount: amount(9), inclusive: random() < 0.5 } : undefined,
        p_items: items.map((item) => ({
          item_id: item.id,
          qty: Math.min(item.quantity - item.received_qty, pick([1, 2.5, 100])),
          serials: item.product_id === products[2].id ? [randomUUID()] : undefined,
        })),
      })
    },
    async pay() {
      await owner.rpc('post_supplier_payment', {
        p_payment: {
          supplier_id: pick(suppliers).id,
          amount: amount(60),
          payment_method: pick(['cash', 'check']),
        },
      })
    },
    async sendBack() {
      const product = pick(products)
      const item = {
        product_id: product.id,
        product_name: product.name,
        quantity: amount(3),
        unit_price: amount(9),
      }
      await owner.rpc('post_supplier_return', {
        p_return: { supplier_id: pick(suppliers).id, tax_amount: item.unit_price / 9 },
        p_items: [item],
      })
    },
    async transfer() {
      // toReversed makes a copy; reversing in place would turn the list around for the other steps
      // as well.
      const [from, to] = random() < 0.5 ? branches : branches.toReversed()
      const items = products.map(({ id }) => ({ product_id: id, qty: amount(2) }))
      const { id } = (await owner.rpc('create_stock_transfer', {
        p_transfer: { from_branch_id: String(from?.id), to_branch_id: String(to?.id) },
        p_items: items.slice(0, 2),
      })) as { id: string }
      transfers.push(id)
    },
    async execute() {
      // Before the first transfer this does nothing, yet it still counts as a step that went
      // through.
      if (transfers.length > 0) await owner.rpc('execute_stock_transfer', { p_transfer_id: pick(transfers) })
    },
    async count() {
      const { id } = (await owner.rpc('create_inventory_count', {
        p_count: { branch_id: pick(branches).id },
      })) as { id: string }
      const filters = { count_id: `eq.${id}`, product_id: `eq.${pick(products).id}` }
      await owner.update('inventory_count_items', { actual_qty: amount(20) }, filters)
      await owner.rpc('complete_inventory_count', { p_count_id: id })
    },
    async adjust() {
      const type = pick(['add', 'remove', 'damage'] as const)
      await owner.rpc('post_stock_adjustment', {
        p_adj: { product_id: pick(products).id, type, quantity: amount(5), branch_id: pick(branches).id },
      })
    },
    async sell() {
      const late = { offline_synced: true, offline_ref: randomUUID() }
      // Spreading false adds nothing, so about four sales in ten carry the offline marks; all are
      // dated up to a minute back.
      await sell(
        owner,
        saleOf([{ product: pick(products), quantity: amount(4) }], {
          ...(random() < 0.4 && late),
          created_at: new Date(Date.now() - random() * 60_000).toISOString(),
        }),
      )
    },
  }
  return { store, products, steps, pick }
}

/** What a batch holds is what its movements brought and took. */
const batchFaults = (store: TestStore, { id }: TestProduct) =>
  database().platform(
    (db) => db.rows`
      select batch_number, qty from store.product_batches b
       where tenant_id = ${store.id} and product_id = ${id} and qty <> (select coalesce(sum(quantity), 0)
         from store.stock_movements m where m.tenant_id = b.tenant_id and m.batch_id = b.id)`,
  )

// A seed that failed once stays in this list.
it.each([1, 2, 3])(
  'stock, ledger and suppliers agree whatever happens at the same time (%i)',
  async (seed) => {
    const { store, products, steps, pick } = await busyShop(seeded(seed))
    // Receiving picks from the orders, so one must exist before the workers start: without it,
    // reading order.id would throw a TypeError, which has no status and would fail the test.
    await steps.order()
    let done = 0
    const work = async () => {
      for (let step = 0; step < 30; step++) {
        // Nine steps plus two repeats: receive and sell each have two chances in eleven, the
        // others one.
        const names = [...(Object.keys(steps) as (keyof typeof steps)[]), 'receive', 'sell'] as const
        try {
          await steps[pick(names)]()
          done += 1
        } catch (error) {
          // More than there is, more than is owed, received already: refused, and nothing may have changed.
          const { status } = error as { status: number }
          // An error without a status fails both comparisons and is thrown on, just as a 500 is.
          if (!(status >= 400 && status < 500)) throw error
        }
      }
    }
    await Promise.all([work(), work(), work(), work()])
    // Or the refusals would have left nothing to prove.
    expect(done).toBeGreaterThan(30)
    expect(await faultsInBooks(store.id)).toEqual([])
    expect(await batchFaults(store, products[1])).toEqual([])
    for (const { id, balance } of await suppliersApi.all(store.owner)) {
      const statement = await fetchSupplierStatement(store.owner, id)
      // Rounding to four decimals clears the float residue of the sum, since toBe demands the
      // exact number.
      expect(round4(statement.reduce((sum, { debit, credit }) => sum + debit - credit, 0))).toBe(balance)
    }
  },
)
