import { expect, type Page } from '@playwright/test'
import type { ApiClient } from '#src/core/api-client.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import type { Accident } from '#tests/harness/gateway.ts'
import { scan } from '#tests/harness/scanner.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { emailOf, fillIn } from '#tests/harness/sign-in.ts'
import { testPassword } from '#tests/harness/store.ts'
import { newDrawerDay } from './till/drawer-day.ts'
import { postAll, postedSales, type Shop, test } from './till/shop.ts'

/**
 * Cashiers who believe what the till shows them: goods in the cart are not paid yet, a notice with the customer's sum says
 * that they are, and where there is neither, nothing was pressed. However the day went, each customer has paid once.
 */
test.describe('at the real screen each customer pays once', () => {
  test.slow()
  for (let seed = 1; seed <= 5; seed += 1) {
    test(`day ${seed}`, async ({ shop, page }) => {
      const random = seeded(seed)
      const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T
      const people = [shop.cashier, await shop.store.as('cashier', { pos: true, shifts: true })]
      const day = new Day(page, shop)
      await day.open()
      const sums: number[] = []
      for (let customer = 1; customer <= 10; customer += 1) {
        // Different for each, so that a notice can be told from the others.
        const sum = customer * 11.5
        sums.push(sum)
        await test.step(`customer ${customer}`, async () => {
          if (random() < 0.25) await day.setLine(random() < 0.5)
          if (random() < 0.4) shop.gateway.accidents = [pick<Accident>(['lost', 'cut', 'stopped', 502])]
          await day.ringUp(customer)
          if (random() < 0.2) await page.reload()
          await day.untilPaid(customer, sum, async () => {
            if (random() < 0.5) return false
            await page.waitForTimeout(random() * 300)
            if (day.hasLine && random() < 0.4) await day.leaveTo(await emailOf(pick(people)))
            else await page.reload()
            return true
          })
        })
      }
      shop.gateway.accidents = []
      await day.setLine(true)
      await postAll(page)
      // What was cut off before any answer is looked into behind the rest, and after a failure 20 seconds later.
      const totals = async () => (await postedSales(shop)).map(({ total }) => total).sort(byAmount)
      await expect.poll(totals, { timeout: 60_000 }).toEqual(sums)
      expect(await faultsInBooks(shop.store.id)).toEqual([])
    })
  }
})

/**
 * Three tills at once, with answers lost, browsers killed and clocks that are wrong. However each shift was opened and closed,
 * it has the cash that lay in its drawer, and a right count finds nothing missing.
 */
test.describe('each sale counts in the drawer that has its money', () => {
  test.slow()
  // Half a day. So many whole ones, of a minute each, run with: DRAWER_DAYS=20 npm test -- journeys random-days
  const wholeDays = Number(process.env.DRAWER_DAYS ?? 0)
  const shifts = wholeDays > 0 ? 4 : 2
  for (let seed = 1; seed <= Math.max(wholeDays, 1); seed += 1) {
    test(`day ${seed}`, async ({ shop }) => {
      const { store, gateway } = shop
      const people = [1, 2, 3].map(() => store.as('cashier', { pos: true, shifts: true }))
      const days = (await Promise.all(people)).map((person, till) =>
        newDrawerDay(shop, person, seed * 10 + till, shifts),
      )
      try {
        await Promise.all(days.map((day) => day.work()))
        gateway.accidents = []
        await Promise.all(days.map((day) => day.settle()))
        const counted = await Promise.all(people.map(async (person) => countedDrawers(await person, shop)))
        expect(counted).toEqual(
          days.map(({ drawers }) =>
            drawers.map(({ opening, sales }) => ({
              opening,
              sales: sales.toSorted(byAmount),
              difference: 0,
            })),
          ),
        )
        expect(days.flatMap(({ drawers }) => drawers.filter(({ missing }) => missing !== 0))).toEqual([])
        expect(await faultsInBooks(store.id)).toEqual([])
      } finally {
        await Promise.all(days.map((day) => day.end()))
      }
    })
  }
})

const byAmount = (a: number, b: number) => a - b

/** What the server has of somebody's shifts. */
async function countedDrawers(person: ApiClient, { store }: Shop) {
  const sales = (await store.owner.select('sales', { select: 'total,shift_id' })) as {
    total: number
    shift_id: string | null
  }[]
  return (await shiftsApi.list(person))
    .map(({ id, opening_balance: opening, difference }) => ({
      opening,
      sales: sales
        .filter((sale) => sale.shift_id === id)
        .map(({ total }) => total)
        .sort(byAmount),
      difference,
    }))
    .sort((a, b) => a.opening - b.opening)
}

class Day {
  hasLine = true
  private readonly page: Page
  private readonly shop: Shop

  constructor(page: Page, shop: Shop) {
    this.page = page
    this.shop = shop
  }

  private get lines() {
    return this.page.locator('[data-line]')
  }

  async open(): Promise<void> {
    // A sign-in that a busy machine has kept waiting counts like one without a line: the password is asked for once more.
    await this.page.addLocatorHandler(this.page.getByTestId('lock-screen'), async (lock) => {
      await lock.getByLabel('كلمة المرور').fill(testPassword)
      await lock.getByTestId('lock-unlock').click()
    })
    await this.shop.openOn(this.page)
    await this.page.goto(`${this.shop.store.address}/${this.shop.store.slug}pos/pos`)
    await this.page.waitForFunction(() => window.till)
  }

  async setLine(isUp: boolean): Promise<void> {
    this.hasLine = isUp
    await this.page.context().setOffline(!isUp)
  }

  async ringUp(pieces: number): Promise<void> {
    const { page } = this
    // A change screen is still open, or a question about the last sale.
    await page.getByRole('textbox', { name: 'بحث', exact: true }).waitFor()
    if (await page.getByRole('dialog').isVisible()) await page.keyboard.press('Enter')
    await page.getByRole('textbox', { name: 'بحث', exact: true }).click()
    await scan(page, ...Array<string>(pieces).fill(this.shop.product.barcode))
    await expect(this.lines).toContainText(`${pieces * 10}.00`)
  }

  /** The browser is closed in the middle, and somebody signs in anew. */
  async leaveTo(email: string): Promise<void> {
    await this.page.evaluate(() => {
      for (const key of ['korvan_pos_session', 'vantu_pos_person']) localStorage.removeItem(key)
    })
    await this.page.reload()
    await fillIn(this.page, email, testPassword)
  }

  async untilPaid(pieces: number, sum: number, isCutOff: () => Promise<boolean>): Promise<void> {
    const { page } = this
    // Several sales share a line, which names each sum.
    const told = page
      .getByRole('status')
      .getByRole('paragraph')
      .filter({ hasText: 'لا تُعِد' })
      .filter({ hasText: new RegExp(`(?<![\\d.,])${sum.toFixed(2)}`) })
    for (;;) {
      await page.getByRole('textbox', { name: 'بحث', exact: true }).waitFor()
      await this.lines
        .or(told)
        .first()
        .waitFor({ timeout: 4_000 })
        .catch(() => undefined)
      if (await told.isVisible()) return
      if ((await this.lines.count()) === 0) await this.ringUp(pieces)
      const done = page.getByText(/تم البيع|حُفظت الفاتورة بلا اتصال/).first()
      // The last customer's notice says nothing of this one, whose own may be gone before a busy machine has clicked.
      await done.waitFor({ state: 'hidden' })
      const isDone = done.waitFor({ timeout: 25_000 }).then(
        () => true,
        () => false,
      )
      await page.getByRole('button', { name: 'نقدي فوري' }).click()
      if (await isCutOff()) continue
      if (await isDone) return expect(this.lines).toHaveCount(0)
      await page.keyboard.press('Escape')
    }
  }
}
