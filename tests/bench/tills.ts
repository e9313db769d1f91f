/*
 * Measures how much speed is lost when tills share a shop. `openShop` gives each till a cashier
 * with an open shift, `sellAtOnce` lets a group of tills sell in parallel, and the best of three
 * rates per group goes into the percentage.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

const tills = 8
const salesEach = 150

interface Till {
  cashier: ApiClient
  products: TestProduct[]
}

/** Eight tills sell at once: in one shop they share its numbers and its day totals, in eight shops nothing. */
export async function bench() {
  const shops = await Promise.all(Array.from({ length: tills }, () => openShop(1)))
  const apart = shops.flat()
  const together = await openShop(tills)
  // A short round first, whose rate is dropped.
  await sellAtOnce(apart, 10)
  await sellAtOnce(together, 10)
  // In turns, so that what else the machine does weighs on both.
  const rates = { apart: 0, together: 0 }
  for (let turn = 0; turn < 3; turn++) {
    rates.apart = Math.max(rates.apart, await sellAtOnce(apart, salesEach))
    rates.together = Math.max(rates.together, await sellAtOnce(together, salesEach))
  }
  const share = (rates.together / rates.apart) * 100
  return [
    {
      name: `${tills} tills of one shop, against ${tills} shops with one till each`,
      value: `${rates.together.toFixed(0)} against ${rates.apart.toFixed(0)} sales a second (${share.toFixed(0)} %)`,
      aim: 'over 50 %',
    },
  ]
}

async function openShop(count: number): Promise<Till[]> {
  const shop: TestStore = await newStore({ type: 'grocery' })
  // Eight tills sell 11,040 pieces in all from this stock, so it does not run out.
  const products = await Promise.all(
    Array.from({ length: 100 }, () => newProduct(shop, { stock_qty: 1_000_000 })),
  )
  return Promise.all(
    Array.from({ length: count }, async () => {
      const cashier = await shop.as('cashier', {})
      await cashier.rpc('open_shift', { p_opening: 0 })
      return { cashier, products }
    }),
  )
}

/** Sales a second. */
async function sellAtOnce(all: readonly Till[], sales: number): Promise<number> {
  const start = performance.now()
  await Promise.all(
    all.map(async ({ cashier, products }, place) => {
      for (let count = 0; count < sales; count++) {
        // With a hundred products, till 0 begins with places 13, 26 and 39, till 1 with 44, 57 and
        // 70. At the same count no two tills take the same product.
        const lines = [1, 2, 3].map((line) => ({
          product: products[(count * 7 + place * 31 + line * 13) % products.length] as TestProduct,
          quantity: 1,
        }))
        await sell(cashier, saleOf(lines))
      }
    }),
  )
  // The clock gives milliseconds: 8 tills with 150 sales each in 6,000 ms make 200 a second.
  return (all.length * sales * 1000) / (performance.now() - start)
}
