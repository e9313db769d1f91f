/*
 * Drives a real Chromium through whole sales and measures how long the payment dialog holds up the
 * cashier after Enter. The page is built and the catalogue filled before the browser opens;
 * sign-in and the copy to the device come before the processor is slowed. The same nine sales are
 * then timed online and again offline. Each sale must leave the till without a dialog, or the next
 * one could not begin.
 */
import { chromium, type Page } from '@playwright/test'
import { findChromium } from '#tests/harness/chromium.ts'
import { fillCatalogue } from '#tests/harness/full-catalogue.ts'
import { openGateway } from '#tests/harness/gateway.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { buildPage } from '../../scripts/page.ts'

const products = 20_000
/**
 * Odd, so that the median is one sale, the fifth of nine.
 */
const sales = 9

/** On a cheap till with a full catalogue: from the Enter that pays to the moment in which a scan is taken again. */
export async function bench(): Promise<Array<{ name: string; value: string; aim?: string }>> {
  buildPage('tests/journeys/till')
  const store = await newStore({ type: 'grocery' })
  await fillCatalogue(store, products)
  const gateway = await openGateway()
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-gpu'] })
  try {
    const address = `http://${store.slug}.localhost:${gateway.port}`
    const context = await browser.newContext({ locale: 'ar-SA', viewport: { width: 1024, height: 768 } })
    const page = await context.newPage()
    await page.goto(`${address}/${store.slug}pos/pos`)
    await signIn(page, { ...store, address })
    // Its 20,000 products are on the device by then.
    await page.waitForFunction(() => window.till, undefined, { timeout: 120_000 })
    // Awaited here, so that the copying falls neither into a measured sale nor into the time
    // without a connection.
    await page.evaluate(() => window.till?.copyCatalogue())
    const devTools = await context.newCDPSession(page)
    // Slowed only now, to spare the preparation; it stays in force for both medians.
    await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    const online = await medianWait(page)
    await context.setOffline(true)
    // The page learns of the lost connection a little later than the browser, so the chip is
    // waited for.
    await page.locator('[data-testid="connection-chip"][data-status="offline"]').waitFor()
    const offline = await medianWait(page)
    const name = 'from Enter in the payment to the next scan taken, four times slowed down'
    return [
      { name: `${name}, beyond the server’s answer`, value: `${online} ms`, aim: 'under 100 ms' },
      { name: `${name}, and the line is down`, value: `${offline} ms`, aim: 'under 100 ms' },
    ]
  } finally {
    await browser.close()
    await gateway.close()
  }
}

async function medianWait(page: Page): Promise<number> {
  const times: number[] = []
  for (let sale = 0; sale < sales; sale++) times.push(await timeSale(page, String(6_280_000_000_001 + sale)))
  return Math.round(times.sort((a, b) => a - b)[Math.floor(sales / 2)] ?? 0)
}

/** Waits for the work behind the scenes, which a till does while its cashier scans. */
const rest = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // `since` is the start of the present quiet spell. Looks are 10 ms apart, so a gap above
        // 60 ms means that the page was busy, and the spell begins again. A block that ends at 0.8
        // s puts the end at about 1.8 s; after 5 s the wait is given up, quiet or not.
        const begin = performance.now()
        let [since, last] = [begin, begin]
        const look = () => {
          const now = performance.now()
          if (now - last > 60) since = now
          last = now
          if (now - since > 1_000 || now - begin > 5_000) resolve()
          else setTimeout(look, 10)
        }
        look()
      }),
  )

async function timeSale(page: Page, barcode: string): Promise<number> {
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill(barcode)
  await page.keyboard.press('Enter')
  await page.locator('[data-line]').waitFor()
  await page.keyboard.press('F2')
  await page.locator('[role="dialog"] button[type="submit"]:enabled').waitFor()
  await rest(page)
  // Set up before Enter is pressed. The object returned keeps its promise inside the page;
  // returning the promise itself would make this call wait for a key that has not been pressed
  // yet.
  const time = await page.evaluateHandle(() => {
    let pressed = 0
    // The event's own time is on the clock of `performance.now()` and includes any delay before
    // handlers run. `once` keeps a later Enter from replacing it.
    window.addEventListener('keydown', (event) => (pressed = event.timeStamp), { once: true, capture: true })
    // Otherwise the search below would find the `post_sale` of an earlier sale first.
    performance.clearResourceTimings()
    const taken = new Promise<number>((resolve) => {
      const look = new MutationObserver(() => {
        if (document.querySelector('[role="dialog"] form')) return
        look.disconnect()
        resolve(performance.now())
      })
      look.observe(document.body, { childList: true, subtree: true })
    })
    return {
      async waited() {
        const end = await taken
        const requests = performance.getEntriesByType('resource')
        const answer = requests.find(({ name }) => name.endsWith('/post_sale'))
        // The server's share is taken off: pressed at 1,000, form gone at 1,400 and an answer of
        // 330 ms leave 70 ms. Without a recorded request nothing is deducted.
        return end - pressed - (answer?.duration ?? 0)
      },
    }
  })
  await page.keyboard.press('Enter')
  const waited = await time.evaluate((measured) => measured.waited())
  const done = page.getByRole('button', { name: 'تم (Enter)' })
  // A dialog may still stand there without its form; it is closed outside the measured time.
  if (await done.isVisible()) await done.click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  return waited
}
