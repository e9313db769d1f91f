import { type BrowserContext, expect, type Page, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { type Accident, openGateway } from '#tests/harness/gateway.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

/**
 * A cashier sells while everything goes wrong: the line, the server, the browser. However it went, in the end the
 * server has each sale once, and those of the queue in the order in which they were made.
 */
test.describe('whatever happens, each sale arrives once and in order', () => {
  test.slow()
  for (let seed = 1; seed <= 12; seed++) {
    test(`schedule ${seed}`, async ({ context }) => {
      const shop = await test.step('open the shop', () => openShop(context, randomNumbers(seed)))
      for (let step = 0; step < 25; step++) await shop.nextStep()
      await test.step('post the rest', shop.expectAllPosted)
      await test.step('close', shop.close)
    })
  }
})

const stock = 100_000
const barcode = '6281000000017'
const price = 10
const withTax = 1.15

async function openShop(context: BrowserContext, random: () => number) {
  const store = await newStore({ type: 'grocery' })
  const cashier = await store.as('cashier')
  const product = await newProduct(store, { barcode, stock_qty: stock, sell_price: price })
  const gateway = await openGateway()
  const address = `http://${store.slug}.localhost:${gateway.port}`
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T

  const windows: Page[] = []
  const made: { id: string; quantity: number; customerId: string | null }[] = []
  const customers: string[] = []
  const payments: number[] = []
  let hasNetwork = true
  let backup: string | null = null
  /** The tab was killed before the cashier saw an outcome: these may have been made or not. */
  let unfinished = 0

  async function openWindow() {
    const page = await context.newPage()
    windows.push(page)
    await page.goto(`${address}/${store.slug}pos/shifts`)
    await page.waitForFunction(() => window.till)
  }

  async function closeWindow(page: Page) {
    windows.splice(windows.indexOf(page), 1)
    await page.close()
    if (windows.length === 0) await openWindow()
  }

  /** What the cashier does may be refused only where the server, or what answers for it, was made to refuse. */
  async function attempt<T>(work: () => Promise<T>): Promise<T | undefined> {
    const { refused } = gateway
    try {
      return await work()
    } catch (error) {
      expect(gateway.refused, String(error)).toBeGreaterThan(refused)
      return undefined
    }
  }

  async function sell(page: Page, customerId: string | null = null) {
    const quantity = 1 + Math.floor(random() * 3)
    const sold = await attempt(() =>
      page.evaluate((sale) => window.till?.sell(...sale), [barcode, quantity, customerId] as const),
    )
    if (sold) made.push({ id: sold.saleId, quantity, customerId })
  }

  const steps: Record<string, [weight: number, run: (page: Page) => Promise<unknown>]> = {
    sell: [30, (page) => sell(page)],
    'sell on account': [10, (page) => sell(page, customers.length ? pick(customers) : null)],
    'sell in two windows at once': [4, () => Promise.all(windows.map((page) => sell(page)))],
    'new customer': [
      5,
      async (page) => {
        const customer = await attempt(() => page.evaluate(() => window.till?.newCustomer('نورة')))
        if (customer) customers.push(customer.id)
      },
    ],
    'take a payment': [
      4,
      async (page) => {
        const customer = customers[0]
        const amount = 1 + Math.floor(random() * 9)
        if (!customer) return
        const paid = await attempt(() =>
          page.evaluate((payment) => window.till?.takePayment(...payment), [customer, amount] as const),
        )
        if (paid) payments.push(amount)
      },
    ],
    'cut or mend the line': [
      10,
      () => {
        hasNetwork = !hasNetwork
        return context.setOffline(!hasNetwork)
      },
    ],
    'stop or start the server': [
      9,
      () => (gateway.isUp ? gateway.stop(pick(['SIGTERM', 'SIGKILL'])) : gateway.start()),
    ],
    'have accidents': [
      8,
      async () => {
        const kinds: Accident[] = ['lost', 'lost', 429, 500, 502]
        gateway.accidents = Array.from({ length: 1 + random() * 3 }, () => pick(kinds))
      },
    ],
    reload: [
      6,
      async (page) => {
        await page.reload()
        await page.waitForFunction(() => window.till)
      },
    ],
    'kill the tab in the middle of a sale': [
      5,
      async (page) => {
        unfinished += 1
        const cut = page.evaluate((code) => void window.till?.sell(code), barcode)
        await cut
        await kill(page)
        await closeWindow(page)
      },
    ],
    'open or close a second window': [
      5,
      (page) => (windows.length > 1 ? closeWindow(page) : openWindow()),
    ],
    'save a backup': [
      3,
      async (page) => {
        backup = (await page.evaluate(() => window.till?.backup())) ?? null
      },
    ],
    'restore the backup': [
      3,
      async (page) => {
        if (backup) await page.evaluate((text) => window.till?.restore(text), backup)
      },
    ],
  }
  const names = Object.entries(steps).flatMap(([name, [weight]]) => Array<string>(weight).fill(name))

  const first = await context.newPage()
  await first.goto(`${address}/${store.slug}pos/shifts`)
  await signIn(first, { ...store, address }, cashier)
  await first.waitForFunction(() => window.till && navigator.serviceWorker.controller?.state === 'activated')
  windows.push(first)
  if (random() < 0.5) await context.setOffline(true)
  const shift = await first.evaluate(() => window.till?.openShift(50))
  await context.setOffline(false)

  return {
    async nextStep() {
      const name = pick(names)
      await test.step(name, () => steps[name]?.[1](pick(windows)))
    },

    async expectAllPosted() {
      gateway.accidents = []
      await gateway.start()
      await context.setOffline(false)
      const page = windows[0] as Page
      await page.evaluate(() => window.till?.postNow())

      const rows = (await store.owner.select('sales', { select: 'id,total,payment_method,shift_id' })) as {
        id: string
        total: number
        payment_method: string
        shift_id: string
      }[]
      const kept = new Map(rows.map((row) => [row.id, row]))
      expect(made.filter(({ id }) => !kept.has(id))).toEqual([])
      for (const { id } of made) kept.delete(id)
      expect(kept.size).toBeLessThanOrEqual(unfinished)

      const ids = made.map(({ id }) => id)
      const firstSent = gateway.sales.filter((sale, index) => {
        const isFirst = gateway.sales.findIndex(({ id }) => id === sale.id) === index
        return isFirst && sale.queued && ids.includes(sale.id)
      })
      const inTurn = firstSent.map(({ id }) => id)
      expect(inTurn).toEqual(ids.filter((id) => inTurn.includes(id)))

      const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)
      const sold = sum(made.map(({ quantity }) => quantity)) + kept.size
      const [shelf] = (await store.owner.select('products', { filters: { id: `eq.${product.id}` } })) as {
        stock_qty: number
      }[]
      expect(shelf?.stock_qty).toBe(stock - sold)

      const onAccount = made.filter(({ customerId }) => customerId)
      const owed = (await store.owner.select('customers', { select: 'balance' })) as { balance: number }[]
      const debts = sum(onAccount.map(({ quantity }) => quantity * price * withTax)) - sum(payments)
      expect(sum(owed.map(({ balance }) => balance))).toBeCloseTo(debts, 2)

      const expectedCash = 50 + sum(rows.map(({ total }) => total)) - debts
      const closed = await page.evaluate((cash) => window.till?.closeShift(cash), expectedCash)
      expect(closed).toMatchObject({ id: shift?.id, difference: 0 })
      expect(await faultsInBooks(store.id)).toEqual([])
    },

    close: gateway.close,
  }
}

/** As when the system ends the browser's process for want of memory: the page hears nothing of it. */
async function kill(page: Page): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const crashed = page.waitForEvent('crash')
  devtools.send('Page.crash').catch(() => undefined)
  await crashed
}

/** The same numbers for the same seed, so that a failure can be run again. */
function randomNumbers(seed: number): () => number {
  let state = seed * 2_654_435_761
  return () => {
    state = (Math.imul(state ^ (state >>> 15), 2_246_822_519) + 0x9e3779b9) >>> 0
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32
  }
}
