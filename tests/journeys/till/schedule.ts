import { type BrowserContext, expect, type Page } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import type { Accident } from '#tests/harness/gateway.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { postedSales, type Shop, test } from './shop.ts'

type Step = [name: string, weight: number, run: (page: Page) => Promise<unknown>]

const openingCash = 50

/** A day of a shop that is out of luck. The same seed gives the same day, so that a failure can be run again. */
export async function newSchedule(context: BrowserContext, shop: Shop, seed: number) {
  const { store, gateway, product } = shop
  const random = seeded(seed)
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T
  const upTo = (most: number) => 1 + Math.floor(random() * most)

  const windows: Page[] = []
  const made: { id: string; turn: number; quantity: number; customerId: string | null }[] = []
  const customers: string[] = []
  const payments: number[] = []
  let turn = 0
  let hasNetwork = true
  let backup: string | undefined
  /** The tab was killed before the cashier saw an outcome: these may have been made or not. */
  let unfinished = 0
  /** Those of them that the till found out to be made when it opened again. */
  const foundOut: string[] = []

  async function openWindow() {
    let page = await context.newPage()
    try {
      await page.goto(shop.page, { timeout: 60_000 })
    } catch {
      // Once in a thousand times the browser opens a window behind a killed one that never loads any page.
      await page.close()
      page = await context.newPage()
      await page.goto(shop.page)
    }
    await whenReady(page)
    windows.push(page)
  }

  async function whenReady(page: Page) {
    await page.waitForFunction(() => window.till)
    const interrupted = (await page.evaluate(() => window.till?.interrupted())) ?? []
    // What was told a moment before the reload is told once more.
    const isNew = (id: string) => !made.some((sale) => sale.id === id)
    foundOut.push(...interrupted.flatMap(({ id, state }) => (state === 'done' && isNew(id) ? id : [])))
  }

  async function closeWindow(page: Page) {
    windows.splice(windows.indexOf(page), 1)
    await page.close()
    if (windows.length === 0) await openWindow()
  }

  /** What the cashier does may fail only where the answer was made to be a refusal. */
  async function attempt<T>(work: Promise<T>): Promise<T | undefined> {
    const { refused } = gateway
    try {
      return await work
    } catch (error) {
      expect(gateway.refused, String(error)).toBeGreaterThan(refused)
      return undefined
    }
  }

  async function sell(page: Page, customerId: string | null = null) {
    const quantity = upTo(3)
    const sale = [product.barcode, quantity, customerId] as const
    const sold = await attempt(page.evaluate((scanned) => window.till?.sell(...scanned), sale))
    if (sold) made.push({ id: sold.saleId, turn, quantity, customerId })
  }

  const steps: Step[] = [
    ['sell', 30, (page) => sell(page)],
    ['sell on account', 10, (page) => sell(page, customers.length > 0 ? pick(customers) : null)],
    ['sell in all windows at once', 4, () => Promise.all(windows.map((page) => sell(page)))],
    [
      'make a customer',
      5,
      async (page) => {
        const customer = await attempt(page.evaluate(() => window.till?.newCustomer('نورة')))
        if (customer) customers.push(customer.id)
      },
    ],
    [
      'take a payment',
      4,
      async (page) => {
        if (customers.length === 0) return
        const payment = [pick(customers), upTo(9)] as const
        const paid = await attempt(page.evaluate((taken) => window.till?.takePayment(...taken), payment))
        if (paid) payments.push(payment[1])
      },
    ],
    [
      'cut or mend the line',
      10,
      () => {
        hasNetwork = !hasNetwork
        return context.setOffline(!hasNetwork)
      },
    ],
    [
      'stop or start the server',
      9,
      () => (gateway.isUp ? gateway.stop(pick(['SIGTERM', 'SIGKILL'])) : gateway.start()),
    ],
    [
      'have accidents on the way to the server',
      8,
      async () => {
        const kinds: Accident[] = ['lost', 'lost', 'cut', 'login page', 429, 500, 502]
        gateway.accidents = Array.from({ length: upTo(3) }, () => pick(kinds))
      },
    ],
    [
      'load the page anew',
      6,
      async (page) => {
        await page.reload()
        await whenReady(page)
      },
    ],
    [
      'kill a tab in the middle of a sale',
      5,
      async (page) => {
        unfinished += 1
        await page.evaluate((code) => void window.till?.sell(code), product.barcode)
        await kill(page)
        await closeWindow(page)
      },
    ],
    ['open or close a second window', 5, (page) => (windows.length > 1 ? closeWindow(page) : openWindow())],
    [
      'save a backup',
      3,
      async (page) => {
        backup = await page.evaluate(() => window.till?.backup())
      },
    ],
    [
      'restore the last backup',
      3,
      async (page) => {
        if (backup) await page.evaluate((text) => window.till?.restore(text), backup)
      },
    ],
  ]
  const byWeight = steps.flatMap((step) => Array<Step>(step[1]).fill(step))

  // A page that missed some of its files loads itself anew, once for each path. Here it would cut off a step.
  await context.addInitScript(() =>
    sessionStorage.setItem('vantu_pos_preload_reload', window.location.pathname),
  )
  const first = await context.newPage()
  await shop.openOn(first)
  windows.push(first)
  await context.setOffline(random() < 0.5)
  const shift = await first.evaluate((cash) => window.till?.openShift(cash), openingCash)
  await context.setOffline(false)

  return {
    async nextStep() {
      turn += 1
      const [name, , run] = pick(byWeight)
      await test.step(name, () => run(pick(windows)))
    },

    /** All is well again, and the cashier presses "post now". */
    async expectAllPosted() {
      gateway.accidents = []
      await gateway.start()
      await context.setOffline(false)
      const page = windows[0] as Page
      await page.evaluate(() => window.till?.postNow())
      await whenReady(page)

      const posted = await postedSales(shop)
      const others = new Set(posted.map(({ id }) => id))
      expect(made.filter(({ id }) => !others.delete(id))).toEqual([])
      expect(others.size).toBeLessThanOrEqual(unfinished)
      expect(foundOut.filter((id) => !others.has(id))).toEqual([])

      const seen = new Set<string>()
      const firstSent = gateway.sales.filter(({ id }) => !seen.has(id) && seen.add(id))
      // Of two sales that two windows make at once either may be the first.
      const turnOf = new Map(made.map((sale) => [sale.id, sale.turn]))
      const inTurn = firstSent.flatMap(({ id, queued }) => (queued ? (turnOf.get(id) ?? []) : []))
      expect(inTurn).toEqual(inTurn.toSorted((a, b) => a - b))

      const rowsOf = async <Row>(table: string, select: string) =>
        (await store.owner.select(table, { select })) as Row[]
      const pieces = sum(made.map(({ quantity }) => quantity)) + others.size
      expect(await rowsOf('products', 'stock_qty')).toEqual([{ stock_qty: 100_000 - pieces }])

      const onAccount = made.filter(({ customerId }) => customerId)
      const debts = sum(onAccount.map(({ quantity }) => quantity * 11.5)) - sum(payments)
      const balances = await rowsOf<{ balance: number }>('customers', 'balance')
      expect(sum(balances.map(({ balance }) => balance))).toBeCloseTo(debts, 2)

      const inDrawer = openingCash + sum(posted.map(({ total }) => total)) - debts
      const closed = await page.evaluate((cash) => window.till?.closeShift(cash), inDrawer)
      expect(closed).toMatchObject({ id: shift?.id, difference: 0 })
      expect(await faultsInBooks(store.id)).toEqual([])
    },
  }
}

const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)

/** As when the system ends the browser's process for want of memory: the page hears nothing of it. */
async function kill(page: Page): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const crashed = page.waitForEvent('crash')
  devtools.send('Page.crash').catch(() => undefined) // The answer dies with the page.
  await crashed
}
