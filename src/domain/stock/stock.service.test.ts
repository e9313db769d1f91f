/*
 * Exercises stock adjustments, the ledger, transfers, counts, serial numbers and branches against
 * stores that the harness creates. One shop and its warehouse are made before the tests and
 * shared, so most tests create their own product and look only at that. Tests that depend on sums
 * over a store, on its main branch or on thousands of movements create a store of their own.
 * Several tests send the same call twice, at once or out of order, to pin down what is booked once
 * and what is refused.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import { allDatesRange, dateRangePreset } from '#src/core/date-presets.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'
import { activityLogApi } from '../activity/activity-log.ts'
import { productsApi } from '../catalogue/products.ts'
import { type StockAdjustmentInput, stockAdjustmentsApi } from './adjustments.ts'
import { productBatchesApi } from './batches.ts'
import { branchesApi } from './branches.ts'
import { inventoryCountsApi } from './counts.ts'
import { serialNumbersApi } from './serials.ts'
import { stockLedgerApi } from './stock-ledger.ts'
import { stockTransfersApi } from './transfers.ts'

let shop: TestStore
let warehouse: string

// The warehouse is a second branch beside the main one, so goods can lie where a sale or a removal
// from the main branch does not reach them.
beforeAll(async () => {
  shop = await newStore({ type: 'grocery' })
  const place = {
    name: 'المستودع',
    code: 'W1',
    kind: 'warehouse',
    address: null,
    phone: null,
    is_active: true,
  }
  warehouse = (await branchesApi.create(shop.owner, place)).id
})

const mainBranch = async () => (await branchesApi.main(shop.owner))?.id ?? ''
/**
 * The quantity of the whole store, over all its branches: a transfer between two of them leaves it
 * as it was.
 */
const stockOf = async ({ id }: TestProduct) =>
  ((await shop.owner.select('products', { filters: { id: `eq.${id}` } }))[0] as { stock_qty: number })
    .stock_qty
const inWarehouse = ({ id }: TestProduct) => branchesApi.qtyOf(shop.owner, id, warehouse)

/**
 * Unless a test says otherwise, one piece is added. A null branch stands for the main one.
 */
const change = (product: TestProduct, more: Partial<StockAdjustmentInput>): StockAdjustmentInput => ({
  productId: product.id,
  type: 'add',
  quantity: 1,
  reason: null,
  branchId: null,
  ...more,
})

describe('an adjustment', () => {
  it('changes the stock once, is listed, and has its value booked', async () => {
    const rice = await newProduct(shop, { stock_qty: 10 })
    const key = randomUUID()
    const input = change(rice, { quantity: 2.123456, reason: 'وُجد في المخزن' })
    // Both posts carry the same key, so the second is a repeat and gets the first one's answer. 10
    // + 2.123456 is kept to four decimals as 12.1235; booked twice it would be above 14.
    expect(await stockAdjustmentsApi.post(shop.owner, input, key)).toEqual({ stock_after: 12.1235 })
    expect(await stockAdjustmentsApi.post(shop.owner, input, key)).toEqual({ stock_after: 12.1235 })
    await stockAdjustmentsApi.post(shop.owner, change(rice, { type: 'damage', quantity: 2 }))
    const [newest] = await stockAdjustmentsApi.recent(shop.owner, dateRangePreset('today'))
    expect(newest).toMatchObject({ type: 'damage', quantity: 2, product_name: rice.name })
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('counts in the sums of its period, however few of them a page shows', async () => {
    // The totals cover a whole store, so adjustments of other tests would spoil them in the shared
    // shop.
    const store = await newStore()
    const rice = await newProduct(store, { stock_qty: 10 })
    for (const [type, quantity] of [
      ['add', 5],
      ['remove', 2],
      ['damage', 1.5],
    ] as const) {
      await stockAdjustmentsApi.post(store.owner, change(rice, { type, quantity }))
    }
    const range = dateRangePreset('today')
    // Pages count from 0. Newest first, damage and remove fill page 0, which leaves the first
    // adjustment, add, for page 1, while the total is still 3.
    const second = await stockAdjustmentsApi.page(store.owner, { range, page: 1, pageSize: 2 })
    expect([second.total, second.rows.map((row) => row.type)]).toEqual([3, ['add']])
    // Damage counts as removed: 2 + 1.5 = 3.5.
    expect(await stockAdjustmentsApi.totals(store.owner, range)).toEqual({ added: 5, removed: 3.5 })
    const yesterday = dateRangePreset('yesterday')
    expect(await stockAdjustmentsApi.totals(store.owner, yesterday)).toEqual({ added: 0, removed: 0 })
  })

  it.each([
    ['more than the store has', 11, false, /الفرع الرئيسي \(7\)/],
    ['what lies in another branch', 8, false, /في الفروع الأخرى 3، حوّلها/],
    ['more than another branch has', 4, true, /رصيد هذا الفرع \(3\)/],
    ['nothing', 0, false, /أكبر من صفر/],
  ])('does not take away %s', async (_case, quantity, fromWarehouse, reason) => {
    const rice = await newProduct(shop, { stock_qty: 7 })
    // Leaves 7 in the main branch and 3 in the warehouse. Taking 11 exceeds both together, 8
    // exceeds only the main branch, and 4 exceeds the warehouse; each case expects its own
    // message.
    await stockAdjustmentsApi.post(shop.owner, change(rice, { quantity: 3, branchId: warehouse }))
    const wrong = change(rice, { type: 'remove', quantity, branchId: fromWarehouse ? warehouse : null })
    await expect(stockAdjustmentsApi.post(shop.owner, wrong)).rejects.toMatchObject({
      message: expect.stringMatching(reason),
    })
    // The refused removal has changed nothing: 7 + 3 is still there.
    expect(await stockOf(rice)).toBe(10)
  })

  it('takes damaged goods out of the batch that expires first', async () => {
    const milk = await newProduct(shop, { stock_qty: 7, track_batch: true })
    const batch = { productId: milk.id, costPrice: 5 }
    await productBatchesApi.add(shop.owner, { ...batch, batchNumber: 'B', expiryDate: '2040-01-01', qty: 4 })
    await productBatchesApi.add(shop.owner, { ...batch, batchNumber: 'A', expiryDate: '2020-01-01', qty: 1 })
    // The same batch number without a date joins batch A, which then holds 3 and keeps its date.
    await productBatchesApi.add(shop.owner, { ...batch, batchNumber: 'A', expiryDate: null, qty: 2 })
    // The 5 damaged pieces take all 3 of A, which expires first, and 2 of the 4 in B. A stays
    // listed with 0.
    await stockAdjustmentsApi.post(shop.owner, change(milk, { type: 'damage', quantity: 5 }))
    const batches = await productBatchesApi.list(shop.owner, milk.id)
    expect(batches.map((row) => [row.batch_number, row.qty, row.expiry_date])).toEqual([
      ['A', 0, '2020-01-01'],
      ['B', 2, '2040-01-01'],
    ])
    const [, shown] = batches as [unknown, { id: string }]
    await productBatchesApi.setQty(shop.owner, { id: shown.id, shown: 2, qty: 3 })
    // The first correction has made it 3, so a second one that still claims to have seen 2 is
    // refused instead of overwriting it.
    await expect(productBatchesApi.setQty(shop.owner, { id: shown.id, shown: 2, qty: 9 })).rejects.toThrow(
      /تغيّر/,
    )
  })
})

it('a product’s movements carry its true balances, whatever period and type are asked for', async () => {
  const tea = await newProduct(shop, { stock_qty: 10 })
  // Dated a day before the product was created, so in the ledger the sale comes before the opening
  // stock.
  const yesterday = new Date(Date.now() - 86_400_000).toISOString()
  await sell(
    shop.owner,
    saleOf([{ product: tea, quantity: 2 }], {
      created_at: yesterday,
      offline_synced: true,
      offline_ref: 'OFF-1',
    }),
  )
  await stockAdjustmentsApi.post(shop.owner, change(tea, { quantity: 5 }))
  const balances = async (...[range, type]: [typeof allDatesRange, string | null]) =>
    (await stockLedgerApi.runningBalance(shop.owner, tea.id, range, type)).map((row) => [
      row.delta,
      row.balance,
    ])
  // From the oldest up: the sale leaves -2, the opening 10 makes it 8 and the adjustment 13.
  expect(await balances(allDatesRange, null)).toEqual([
    [5, 13],
    [10, 8],
    [-2, -2],
  ])
  // The period leaves out the sale and the type hides the opening, yet the balance is still 13.
  // Starting from 0 would give 15, and leaving the opening out of the sum would give 3.
  expect(await balances(dateRangePreset('today'), 'adjustment')).toEqual([[5, 13]])
  const filter = { productId: tea.id, date: dateRangePreset('today'), search: '' }
  expect(await stockLedgerApi.summary(shop.owner, filter)).toEqual([
    { type: 'adjustment', cnt: 1, in_qty: 5, out_qty: 0 },
    { type: 'opening', cnt: 1, in_qty: 10, out_qty: 0 },
  ])
  // Searching by name in place of the product's identifier finds the same two types.
  const named = await stockLedgerApi.summary(shop.owner, { ...filter, productId: null, search: tea.name })
  expect(named).toHaveLength(2)
  expect(await stockLedgerApi.types(shop.owner)).toEqual(
    expect.arrayContaining(['opening', 'sale', 'adjustment']),
  )
})

it('of a product that moves all day the newest movements are shown, still with true balances', async () => {
  const bakery = await newStore()
  const bread = await newProduct(bakery, { stock_qty: 10_000 })
  // Three at each moment, so that the list is cut between movements of one moment.
  await database().platform(async (db) => {
    // These rows are inserted directly, not through the API client, so the store is set by hand.
    // The last argument limits the setting to this transaction.
    await db.value`select set_config('vantu.store', ${bakery.id}, true)`
    await db.rows`
      insert into stock_movements (product_id, branch_id, type, quantity, created_at)
      select ${bread.id}, app.main_branch(), 'sale', -1, now() + n / 3 * interval '1 second' from generate_series(1, 5500) n`
  })
  const rows = await stockLedgerApi.runningBalance(bakery.owner, bread.id, allDatesRange, null)
  // Of the 5000 movements read, those of the oldest moment are dropped, three at most, so at least
  // 4997 remain.
  expect(rows.length).toBeGreaterThan(4990)
  // 10,000 less 5500 sales of one leaves 4500 at the top. Each older row held one more, so the
  // last row's balance follows from the number of rows. A wrong starting balance would shift both
  // figures.
  expect([rows[0]?.balance, rows.at(-1)?.balance]).toEqual([4500, 4500 + rows.length - 1])
})

it('a product whose stock has moved can’t be deleted', async () => {
  const [still, moved] = [await newProduct(shop), await newProduct(shop)]
  // This one removal is the difference between the two products.
  await stockAdjustmentsApi.post(shop.owner, change(moved, { type: 'remove' }))
  expect(await shop.owner.delete('products', { id: `eq.${still.id}` })).toBe(1)
  await expect(shop.owner.delete('products', { id: `eq.${moved.id}` })).rejects.toThrow(/مرتبط/)
})

describe('a transfer', () => {
  // A draft from the main branch to the warehouse. It books nothing yet; the goods move when it is
  // executed.
  const draft = async (product: TestProduct, qty: number) =>
    stockTransfersApi.create(shop.owner, {
      fromBranchId: await mainBranch(),
      toBranchId: warehouse,
      notes: null,
      items: [{ product_id: product.id, qty }],
    })

  it('moves its goods when it is executed, once, and can’t be cancelled after that', async () => {
    const rice = await newProduct(shop, { stock_qty: 10 })
    const { id, transfer_number } = await draft(rice, 4)
    expect(await inWarehouse(rice)).toBe(0)
    // Two executions at once, either of which may win, hence the sorting of the outcomes below.
    const both = await Promise.allSettled([1, 2].map(() => stockTransfersApi.execute(shop.owner, id)))
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    // Four pieces have changed place and the store still holds 10. Had both executions gone
    // through, the warehouse would have 8.
    expect([await inWarehouse(rice), await stockOf(rice)]).toEqual([4, 10])
    await expect(stockTransfersApi.cancel(shop.owner, id)).rejects.toThrow('لا يمكن إلغاء تحويل مكتمل')
    expect(await stockTransfersApi.list(shop.owner, 'completed')).toContainEqual(
      expect.objectContaining({ transfer_number, total_qty: 4, to_branch_name: 'المستودع' }),
    )
  })

  it('takes no more than its source has, neither as a draft nor later', async () => {
    const rice = await newProduct(shop, { stock_qty: 10 })
    const held = await branchesApi.balances(shop.owner, warehouse, [rice.id])
    // A branch that has none of the product answers 0 for it; the entry is not left out.
    expect(held).toEqual(new Map([[rice.id, 0]]))
    await expect(draft(rice, 11)).rejects.toThrow(`كمية «${rice.name}» أكبر من رصيد الفرع المصدر (10)`)
    const { id } = await draft(rice, 8)
    // The draft of 8 was within the 10 at hand, but the sale leaves 7. The quantity is therefore
    // checked again on execution.
    await sell(shop.owner, saleOf([{ product: rice, quantity: 3 }]))
    await expect(stockTransfersApi.execute(shop.owner, id)).rejects.toMatchObject({ code: 'out_of_stock' })
    await stockTransfersApi.cancel(shop.owner, id)
    // Cancelling is final: the draft can't be executed afterwards.
    await expect(stockTransfersApi.execute(shop.owner, id)).rejects.toThrow(/ملغى/)
  })

  it('says what has become of its target or its goods since the draft', async () => {
    const rice = await newProduct(shop, { stock_qty: 10 })
    const { id } = await draft(rice, 4)
    await shop.owner.update('branches', { is_active: false }, { id: `eq.${warehouse}` })
    await expect(stockTransfersApi.execute(shop.owner, id)).rejects.toThrow('«المستودع» موقوف')
    // The warehouse is shared with the other tests, so it has to be active again.
    await shop.owner.update('branches', { is_active: true }, { id: `eq.${warehouse}` })
    // With the stock gone and the product turned into a service, the refusal names the service and
    // not a shortage.
    await shop.owner.rpc('post_stock_adjustment', {
      p_adj: { product_id: rice.id, type: 'remove', quantity: 10 },
    })
    await productsApi.update(shop.owner, rice.id, { is_service: true })
    await expect(stockTransfersApi.execute(shop.owner, id)).rejects.toThrow('خدمة بلا مخزون')
  })
})

describe('a count', () => {
  // Both are replaced by start, so each test has a fresh product with 10 in stock and a count that
  // was opened after it.
  let rice: TestProduct
  let count: { id: string; itemId: string }
  const begin = async () => {
    const { id } = await inventoryCountsApi.create(shop.owner, { notes: null, branchId: null })
    const items = await inventoryCountsApi.items(shop.owner, id)
    return { id, itemId: items.find((item) => item.product_id === rice.id)?.id ?? '' }
  }
  // The default is evaluated at each call, so it means the count that start has set last.
  const itemOf = async ({ id, itemId } = count) =>
    (await inventoryCountsApi.items(shop.owner, id)).find((item) => item.id === itemId)
  /** By somebody who sees what the count holds. */
  const enter = async (actual: number, of = count, at?: string) => {
    // Names the entry that the item holds right now as known, which lets the new one replace it.
    // An entry that does not know its predecessor is turned away, as the tests on two devices
    // show.
    const known = [(await itemOf(of))?.entry_id ?? null]
    return inventoryCountsApi.setActual(shop.owner, {
      id: randomUUID(),
      itemId: of.itemId,
      actual,
      known,
      at,
    })
  }
  const complete = ({ id } = count) => inventoryCountsApi.complete(shop.owner, id)
  const sellTwo = (header = {}) => sell(shop.owner, saleOf([{ product: rice, quantity: 2 }], header))
  /** A sale of so many minutes ago that only now comes from its till. */
  const lateSale = (minutes: number) => ({
    created_at: new Date(Date.now() - minutes * 60_000).toISOString(),
    offline_synced: true,
    offline_ref: `OFF-${randomUUID()}`,
  })

  // The count also lists products that nobody enters a quantity for. They must not appear in the
  // sums of a completed count, which is why the tests can expect exactly one match.
  beforeAll(async () => {
    await Promise.all([newProduct(shop), newProduct(shop, { is_service: true, stock_qty: 0 })])
  })
  const start = async () => {
    rice = await newProduct(shop, { stock_qty: 10 })
    count = await begin()
  }

  // The stock begins at 10 and two are sold in each case, so 8 must remain. What decides is
  // whether the sale or the look at the shelf came first, by their own moments and not by arrival.
  // In the last case the 10 was seen a minute ago, before the sale, so it matches although it is
  // sent afterwards.
  it.each([
    ['sold before its shelf was counted', [() => sellTwo(), () => enter(8)], 8],
    ['sold after its shelf was counted', [() => enter(10), () => sellTwo()], 8],
    ['sold before, at a till that was offline until after', [() => enter(8), () => sellTwo(lateSale(5))], 8],
    [
      'sold while the quantity waited for a connection',
      [() => sellTwo(), () => enter(10, count, new Date(Date.now() - 60_000).toISOString())],
      8,
    ],
  ])('misses nothing that was %s', async (_case, steps, left) => {
    await start()
    // One after the other, because the order of the steps is what each case is about.
    for (const step of steps) await step()
    expect(await complete()).toEqual({ matched: 1, over: 0, short: 0 })
    expect(await stockOf(rice)).toBe(left)
  })

  it('gives back what it booked as missing when the sale of it arrives after all', async () => {
    await start()
    await enter(0)
    // The sums count items, not pieces: ten missing pieces of one product are one shortage.
    expect(await complete()).toEqual({ matched: 0, over: 0, short: 1 })
    expect(await stockOf(rice)).toBe(0)
    const { warnings } = await sellTwo(lateSale(5))
    // Two of the ten booked as missing turn out to be sold. The stock stays at 0 and does not fall
    // to -2, and the sale brings no warning.
    expect([await stockOf(rice), warnings]).toEqual([0, []])
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('takes that sale neither from a batch that it has emptied nor from a shelf that was looked at since', async () => {
    await start()
    const batch = { productId: rice.id, batchNumber: 'B', expiryDate: null, costPrice: 6 }
    // Two of the ten pieces belong to this batch. The count then finds 8, and the shortage of two
    // empties the batch.
    await productBatchesApi.add(shop.owner, { ...batch, qty: 2 })
    await enter(8)
    await complete()
    const other = await begin()
    // Taken before the late sale arrives but after the moment at which it was made, so the second
    // look at the shelf already reflects that sale.
    const noted = new Date().toISOString()
    await sellTwo(lateSale(5))
    await enter(8, other, noted)
    await complete(other)
    const batches = await productBatchesApi.list(shop.owner, rice.id)
    // The shortage had already taken those two pieces. Taking them again would leave 6 in stock or
    // -2 in the batch.
    expect([await stockOf(rice), batches[0]?.qty]).toEqual([8, 0])
  })

  it('misses nothing whose sale arrives at the very moment', async () => {
    const shelves = await Promise.all(Array.from({ length: 12 }, () => newProduct(shop, { stock_qty: 10 })))
    const { id } = await inventoryCountsApi.create(shop.owner, { notes: null, branchId: null })
    const items = await inventoryCountsApi.items(shop.owner, id)
    // The shelves take turns, but each one's sale and entry are sent together, so either may be
    // handled first. The sale dates from five minutes ago, so 8 is right in both orders.
    for (const product of shelves) {
      const itemId = items.find((item) => item.product_id === product.id)?.id ?? ''
      await Promise.all([
        sell(shop.owner, saleOf([{ product, quantity: 2 }], lateSale(5))),
        enter(8, { id, itemId }),
      ])
    }
    // Completing needs only the count's identifier, so the item is left blank.
    expect(await complete({ id, itemId: '' })).toEqual({ matched: 12, over: 0, short: 0 })
  })

  it('and another one of the same shelf book a shortage once, and the later look holds', async () => {
    await start()
    const other = await begin()
    await enter(7)
    await enter(8, other)
    await complete(other)
    // The 7 was seen before the 8. Completing its count last must neither bring the stock down to
    // 7 nor take off the shortage a second time.
    await complete()
    expect(await stockOf(rice)).toBe(8)
  })

  describe('on two devices', () => {
    /** A device that has read the count when it began, and what it sends one after the other. */
    const device = (api = shop.owner) => {
      // Null stands for the empty item that the device saw at first. The identifiers of its own
      // entries are added as they are typed.
      const known: (string | null)[] = [null]
      return (actual: number) => {
        // The list is copied before the entry's own identifier joins it, so an entry knows only
        // what came before it, whatever is typed later.
        const entry = { id: randomUUID(), itemId: count.itemId, actual, known: [...known] }
        known.push(entry.id)
        return {
          entry,
          // Sending is separate from typing, so a test can send an entry late or twice.
          send: async () => {
            const { entry_id, actual_qty } = await inventoryCountsApi.setActual(api, entry)
            // The answer names the entry that the item holds now. If that is another one, this
            // device's quantity was not taken.
            return { isMine: entry_id === entry.id, actual_qty }
          },
        }
      }
    }

    it.each([
      ['another quantity', 5],
      ['the same one, of another shelf', 10],
    ])('takes back nothing that the other has counted: %s', async (_case, second) => {
      await start()
      const [fridge, storeroom] = [device(), device()]
      expect(await fridge(10).send()).toEqual({ isMine: true, actual_qty: 10 })
      // The storeroom knows only the empty item, not the fridge's entry, so its quantity is
      // refused. This holds for an equal 10 as well: identifiers are compared, not quantities.
      expect(await storeroom(second).send()).toEqual({ isMine: false, actual_qty: 10 })
      expect(await itemOf()).toMatchObject({ actual_qty: 10 })
      // Who has read it enters what both hold; the first device then finds that in its place.
      await enter(10 + second)
      // The fridge knows its own 10 but not the sum that replaced it, so its correction to 9 is
      // refused and it learns the sum, 15 or 20.
      expect(await fridge(9).send()).toEqual({ isMine: false, actual_qty: 10 + second })
      await complete()
      expect(await stockOf(rice)).toBe(10 + second)
    })

    it.each([
      ['over none', []],
      ['over the very quantity that it was corrected to', [9]],
    ])('leaves the last one, when the network brings an earlier one behind it: %s', async (_case, before) => {
      await start()
      const type = device()
      for (const quantity of before) await type(quantity).send()
      // Typed before the 9 but sent after it. The 9 therefore knows the 90, while the 90 does not
      // know the 9.
      const heldUp = type(90)
      expect(await type(9).send()).toEqual({ isMine: true, actual_qty: 9 })
      // In the second case the 90 does know an earlier entry of 9. Comparing quantities would take
      // the present 9 for that one and let the 90 replace it; the identifiers differ.
      expect(await heldUp.send()).toEqual({ isMine: false, actual_qty: 9 })
      expect(await itemOf()).toMatchObject({ actual_qty: 9 })
    })

    it('knows its own entry again after a lost answer, and the moment at which it arrived', async () => {
      await start()
      const entry = device()(10)
      await entry.send()
      await sellTwo()
      // The same entry again, now after a sale of two. It keeps the moment of its first arrival,
      // when 10 was right. With the later moment 8 would be expected and the count would be two
      // over.
      expect(await entry.send()).toEqual({ isMine: true, actual_qty: 10 })
      expect(await complete()).toEqual({ matched: 1, over: 0, short: 0 })
    })

    it('goes on counting with pages that name no entry, and hears of theirs', async () => {
      await start()
      const type = device()
      await type(10).send()
      // Writes the quantity straight to the item, without naming an entry.
      const old = await shop.owner.update(
        'inventory_count_items',
        { actual_qty: 4 },
        { id: `eq.${count.itemId}` },
      )
      // The difference follows the new quantity: 4 - 10 = -6.
      expect(old).toMatchObject([{ actual_qty: 4, difference: -6 }])
      // The device knows its own 10, but that is no longer what the item holds, so the 9 is
      // refused and the 4 is reported.
      expect(await type(9).send()).toEqual({ isMine: false, actual_qty: 4 })
    })

    it('logs whose quantity a colleague has replaced, and no correction of one’s own', async () => {
      await start()
      await enter(3)
      // The owner replaces their own 3 with 5, which must leave no line in the log.
      await enter(5)
      const colleague = await shop.as('warehouse')
      const [shown] = await colleague.select('inventory_count_items', {
        filters: { id: `eq.${count.itemId}` },
      })
      const { entry_id } = shown as { entry_id: string }
      // The colleague has read the 5 and names its entry, so the 10 is accepted as a replacement.
      const entry = { id: randomUUID(), itemId: count.itemId, known: [entry_id] }
      await inventoryCountsApi.setActual(colleague, { ...entry, actual: 10 })
      const log = await activityLogApi.search(shop.owner, { action: 'count_replaced', search: rice.name })
      // Exactly one line, for the 5 that became 10.
      expect(log.rows.map(({ details }) => details)).toEqual([`${rice.name} — الكمية الفعلية: 5 ← 10`])
    })
  })

  it('is completed once and stays as it is then', async () => {
    await start()
    await enter(12)
    // Completed twice at once, one call must fail. The two extra pieces are booked a single time:
    // 12, not 14.
    const both = await Promise.allSettled([complete(), complete()])
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
    expect(await stockOf(rice)).toBe(12)
    // A completed count takes no more entries, and it can't be removed either.
    await expect(enter(1)).rejects.toMatchObject({ status: 409 })
    await expect(inventoryCountsApi.remove(shop.owner, count.id)).rejects.toThrow('لا يمكن حذف جرد مُتمَّم')
    expect(await faultsInBooks(shop.id)).toEqual([])
  })
})

it('serial numbers are registered once for a product and counted by their state', async () => {
  const phone = await newProduct(shop, { track_serial: true, stock_qty: 0 })
  // The quote and the comma in the first number have meaning in a filter, so they test the quoting
  // when known numbers are looked up. After trimming, dropping the empty one and removing the
  // duplicate, two numbers are left.
  const input = { productId: phone.id, warrantyMonths: 12, serials: [' A"1,', 'A2', 'A2', ''] }
  expect(await serialNumbersApi.receive(shop.owner, input)).toBe(2)
  // A single known number is enough to refuse the whole list.
  await expect(serialNumbersApi.receive(shop.owner, input)).rejects.toThrow(/أرقام مسجَّلة مسبقاً: .*A"1,/)
  const filter = { productId: phone.id, status: null, search: 'A2' }
  const [found] = await serialNumbersApi.list(shop.owner, filter)
  if (!found) throw new Error('The number is not listed')
  await serialNumbersApi.markDefective(shop.owner, found, 'شاشة')
  expect(await serialNumbersApi.statusCounts(shop.owner, phone.id)).toEqual(
    new Map([
      ['in_stock', 1],
      ['defective', 1],
    ]),
  )
  // The product began with a stock of 0, so one piece is added for the sale below.
  await stockAdjustmentsApi.post(shop.owner, change(phone, {}))
  const { id, invoice_number } = await sell(
    shop.owner,
    saleOf([{ product: phone, quantity: 1, extra: { serials_json: ['A"1,'] } }]),
  )
  const sold = await serialNumbersApi.list(shop.owner, { ...filter, search: '', status: 'sold' })
  // The map leads from the sale's identifier to its invoice number.
  expect(await serialNumbersApi.documents(shop.owner, sold)).toEqual(new Map([[id, invoice_number]]))
})

it('a serial number is changed only in the state that was shown', async () => {
  const phone = await newProduct(shop, { track_serial: true, stock_qty: 3 })
  await serialNumbersApi.receive(shop.owner, { productId: phone.id, warrantyMonths: 0, serials: ['P1'] })
  // Reads the number afresh each time. The tests below keep earlier results on purpose, as the
  // outdated view of another screen.
  const shown = async () => {
    const [serial] = await serialNumbersApi.list(shop.owner, {
      productId: phone.id,
      status: null,
      search: 'P1',
    })
    if (!serial) throw new Error('The number is not listed')
    return serial
  }
  const sellIt = () =>
    sell(shop.owner, saleOf([{ product: phone, quantity: 1, extra: { serials_json: ['P1'] } }]))
  const refusal = /عدّل شخص آخر هذا السجل/

  const inStock = await shown()
  // The same change is sent twice from the same view. The second finds the item already as it asks
  // and passes, while the different note after it is refused.
  await serialNumbersApi.markDefective(shop.owner, inStock, 'شاشة')
  // Sent again after a lost answer.
  await serialNumbersApi.markDefective(shop.owner, inStock, 'شاشة')
  await expect(serialNumbersApi.markDefective(shop.owner, inStock, 'بطارية')).rejects.toThrow(refusal)
  const defective = await shown()
  await serialNumbersApi.restore(shop.owner, defective)
  const first = await sellIt()
  const sold = await shown()
  // Both kept views are outdated, because the number has been sold in the meantime. Accepting
  // either would take a sold phone out of its sale.
  await expect(serialNumbersApi.restore(shop.owner, defective)).rejects.toThrow(refusal)
  await expect(serialNumbersApi.markDefective(shop.owner, inStock, null)).rejects.toThrow(refusal)
  expect(await shown()).toMatchObject({ status: 'sold', sale_id: first.id })

  // Sold again meanwhile: the same word, another invoice.
  await serialNumbersApi.restore(shop.owner, sold)
  // Restoring cleared the first sale, so the number could be sold once more.
  const second = await sellIt()
  // The kept view says sold and so does the record; only the sale's identifier tells them apart.
  // Without comparing it, this call would undo the second sale.
  await expect(serialNumbersApi.restore(shop.owner, sold)).rejects.toThrow(refusal)
  expect(await shown()).toMatchObject({ status: 'sold', sale_id: second.id })
})

it('the main branch is moved by the owner alone, and never to one that is stopped', async () => {
  // A store of its own, since moving the main branch of the shared shop would change where the
  // other tests find their goods.
  const store = await newStore()
  const place = { code: null, kind: 'branch', address: null, phone: null }
  const open = await branchesApi.create(store.owner, { ...place, name: 'الشمال', is_active: true })
  const stopped = await branchesApi.create(store.owner, { ...place, name: 'الجنوب', is_active: false })
  // A manager is refused for lack of rights with 403, and the stopped branch with 409 even when
  // the owner asks.
  await expect(branchesApi.setMain(await store.as('manager'), open.id)).rejects.toMatchObject({ status: 403 })
  await expect(branchesApi.setMain(store.owner, stopped.id)).rejects.toMatchObject({ status: 409 })
  await branchesApi.setMain(store.owner, open.id)
  expect(await branchesApi.main(store.owner)).toMatchObject({ id: open.id })
  // Created after the move, so its opening stock lies in the new main branch.
  const rice = await newProduct(store, { stock_qty: 3 })
  // Branches without goods have no entry in the map: neither the former main branch nor the
  // stopped one appears.
  expect(await branchesApi.summary(store.owner)).toEqual(
    new Map([[open.id, { branch_id: open.id, products: 1, qty: 3 }]]),
  )
  expect(await branchesApi.stock(store.owner, open.id, rice.name)).toMatchObject([{ qty: 3, unit: 'قطعة' }])
})
