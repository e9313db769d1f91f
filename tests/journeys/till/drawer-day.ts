import type { Page } from '@playwright/test'
import type { ApiClient } from '#src/core/api-client.ts'
import { installedBrowser } from '#tests/harness/browser.ts'
import type { Accident } from '#tests/harness/gateway.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { emailOf, fillIn } from '#tests/harness/sign-in.ts'
import { testPassword } from '#tests/harness/store.ts'
import { postAll, type Shop } from './shop.ts'
import type { Till } from './till.ts'

const minute = 60_000
/** How far the device's clock lies behind: a little, which nobody corrects, or more than a day. */
const lags = [0, -7 * minute, 7 * minute, 26 * 60 * minute, -26 * 60 * minute]

/**
 * What a cashier remembers of a drawer: each has another sum to begin with, and each customer pays another one. `missing` is
 * what the till said of a right count.
 */
export type Drawer = { opening: number; sales: number[]; missing: number }

/** Of a closing: what the count lacks. */
type Answer = { difference?: number | null }

/**
 * A day at one till that is out of luck. Its cashier believes what the till says, and puts money into the drawer of the
 * moment: when a sale went through, or when the till tells that it did.
 */
export function newDrawerDay(shop: Shop, person: ApiClient, seed: number, shifts: number) {
  const random = seeded(seed)
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T
  const browser = installedBrowser()
  const lag = pick(lags)
  const drawers: Drawer[] = []
  let page: Page
  let hasLine = true
  let told: readonly { state: string; message: string }[] = []

  async function start(): Promise<void> {
    const context = await browser.start()
    await context.addInitScript((behind) => {
      const RealDate = Date
      globalThis.Date = class extends RealDate {
        constructor(...parts: []) {
          if (parts.length > 0) super(...parts)
          else super(RealDate.now() - behind)
        }
        static override now = () => RealDate.now() - behind
      } as DateConstructor
    }, lag)
    await context.setOffline(!hasLine)
    page = context.pages()[0] as Page
    await page.goto(shop.page)
    await whenReady()
  }

  async function whenReady(): Promise<void> {
    const email = page.getByLabel('البريد الإلكتروني')
    await email.or(page.locator('div[data-nav-layout]')).first().waitFor()
    if (await email.isVisible()) await fillIn(page, await emailOf(person), testPassword)
    await page.waitForFunction(() => window.till)
    told = (await page.evaluate(() => window.till?.interrupted())) ?? []
  }

  async function setLine(isUp: boolean): Promise<void> {
    hasLine = isUp
    await page.context().setOffline(!isUp)
  }

  async function mishap(): Promise<void> {
    if (random() < 0.3) await setLine(random() < 0.5)
    if (random() < 0.35) shop.gateway.accidents.push(pick<Accident>(['lost', 'lost', 'cut', 500]))
  }

  /** What the till answers; nothing after a refusal, or when the page was gone before. */
  async function press<Name extends 'sell' | 'openShift' | 'closeShift'>(
    name: Name,
    ...given: Parameters<Till[Name]>
  ): Promise<Answer | null | undefined> {
    const answer = page.evaluate(
      async ([button, values]) => {
        const till = window.till as Record<string, (...values: unknown[]) => Promise<Answer>> | undefined
        try {
          return await till?.[button]?.(...values)
        } catch (error) {
          // A refusal is told to the cashier, who presses again; anything else is a fault.
          if ((error as Error).name === 'ApiError') return undefined
          throw error
        }
      },
      [name, given as unknown[]] as const,
    )
    if (random() > 0.2) return answer
    answer.catch(() => undefined) // It dies with the page.
    await page.waitForTimeout(random() * 400)
    if (random() < 0.5) {
      await browser.kill()
      await start()
    } else {
      await page.reload()
      await whenReady()
    }
    return undefined
  }

  async function openDrawer(opening: number): Promise<Drawer> {
    const isOpen = () => page.evaluate((sum) => window.till?.shift()?.openingCash === sum, opening)
    while (!(await press('openShift', opening)) && !(await isOpen()));
    const drawer: Drawer = { opening, sales: [], missing: 0 }
    drawers.push(drawer)
    return drawer
  }

  async function serve(pieces: number, drawer: Drawer): Promise<void> {
    const sum = pieces * 11.5
    const isPaid = () =>
      told.some(({ state, message }) => state !== 'refused' && message.includes(`بمبلغ ${sum.toFixed(2)} `))
    do told = []
    while (!(await press('sell', shop.product.barcode, pieces)) && !isPaid())
    drawer.sales.push(sum)
  }

  async function count(drawer: Drawer): Promise<void> {
    const cash = drawer.sales.reduce((total, sum) => total + sum, drawer.opening)
    const isClosed = () => page.evaluate(async () => (await window.till?.openDrawer()) === undefined)
    for (;;) {
      const closed = await press('closeShift', cash)
      drawer.missing = closed?.difference ?? 0
      if (closed || (await isClosed())) return
    }
  }

  return {
    drawers,
    async work() {
      await start()
      // A second start: by then the device has all that it needs without a line.
      await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
      await start()
      let customers = 0
      for (let shift = 1; shift <= shifts; shift += 1) {
        await mishap()
        const drawer = await openDrawer(100 + shift)
        for (let left = 1 + Math.floor(random() * 4); left > 0; left -= 1) {
          await mishap()
          customers += 1
          await serve(customers, drawer)
        }
        await mishap()
        await count(drawer)
      }
    },
    /** All is well again, and what waits goes out. */
    async settle() {
      await setLine(true)
      await postAll(page)
      await page.reload()
      await whenReady()
      await page.evaluate(() => window.till?.postNow())
    },
    end: () => browser.remove(),
  }
}
