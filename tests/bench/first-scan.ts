/*
 * Signs in at a new till five times, one after the other, and reports the middle time from the
 * click to the first cart line. The browser and the filled shop are shared, while each run has a
 * context of its own. The clock runs inside the page, so Playwright's own round trips at the end
 * are not counted.
 */
import { type Browser, chromium } from '@playwright/test'
import { findChromium } from '#tests/harness/chromium.ts'
import { fillCatalogue } from '#tests/harness/full-catalogue.ts'
import { emailOf } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore, testPassword } from '#tests/harness/store.ts'

const products = 20_000
const tills = 5

/** A cheap till on its first day, with a full catalogue: from the press that signs in to the first product in the cart. */
export async function bench() {
  const store = await newStore({ type: 'grocery' })
  await fillCatalogue(store, products)
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--disable-gpu'] })
  try {
    const times: number[] = []
    for (let till = 0; till < tills; till++) times.push(await firstScan(browser, store))
    // With five times the index is 2, the third fastest, so one odd run doesn't move the result.
    const middle = times.sort((a, b) => a - b)[Math.floor(tills / 2)] ?? 0
    return [
      {
        name: 'a new till, from the sign-in to the first scan, four times slowed down, 20,000 products',
        value: `${Math.round(middle)} ms`,
        aim: 'under 4,000 ms',
      },
    ]
  } finally {
    await browser.close()
  }
}

async function firstScan(browser: Browser, store: TestStore): Promise<number> {
  // A new context has no session, cache or stored catalogue, which makes each run a first day.
  const context = await browser.newContext({ locale: 'ar-SA', viewport: { width: 1024, height: 768 } })
  const page = await context.newPage()
  const devTools = await context.newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  await page.getByLabel('البريد الإلكتروني').fill(await emailOf(store.owner))
  // At a person's pace: the till uses this time.
  await page.locator('input[type=password]').pressSequentially(testPassword, { delay: 150 })
  // This must be in place before the click. The handle keeps the object and its pending promise in
  // the page, which a plain evaluate could not return. It lives only as long as the document: a
  // full reload during the sign-in would lose it.
  const time = await page.evaluateHandle(() => {
    let pressed = 0
    // Capturing on the window sees the click before the button's own handler does. The event's
    // time and performance.now() count from the same origin, so they can be subtracted.
    window.addEventListener('click', (event) => (pressed = event.timeStamp), { once: true, capture: true })
    const scanned = new Promise<number>((resolve) => {
      const look = new MutationObserver(() => {
        if (!document.querySelector('[data-line]')) return
        look.disconnect()
        resolve(performance.now())
      })
      look.observe(document.body, { childList: true, subtree: true })
    })
    return { waited: async () => (await scanned) - pressed }
  })
  await page.getByRole('button', { name: 'تسجيل الدخول', exact: true }).click()
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill(String(6_280_000_000_777))
  await page.keyboard.press('Enter')
  const waited = await time.evaluate((measured) => measured.waited())
  await context.close()
  return waited
}
