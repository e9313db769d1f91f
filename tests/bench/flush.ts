/*
 * Signs a real browser in through a gateway, cuts its connection, makes 1,000 sales and then times
 * how they go out. The page does the selling and the timing itself through window.till. The order
 * matters: the queue has to be filled offline before the flush, and the other two measurements
 * follow on the same signed-in page.
 */
import { chromium } from '@playwright/test'
import { findChromium } from '#tests/harness/chromium.ts'
import { openGateway } from '#tests/harness/gateway.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { buildPage } from '../../scripts/page.ts'

const queued = 1_000
const barcode = '6281000000017'

/** After a long day without a line: the queue of a real browser, beside its own postings sent without one. */
export async function bench(): Promise<Array<{ name: string; value: string; aim?: string }>> {
  buildPage('tests/journeys/till')
  const store = await newStore({ type: 'grocery' })
  // Stock for far more than the 1,000 queued sales and the postings that follow them, so that none
  // runs short.
  await newProduct(store, { barcode, stock_qty: 1_000_000 })
  const gateway = await openGateway()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const address = `http://${store.slug}.localhost:${gateway.port}`
    const context = await browser.newContext({ locale: 'ar-SA' })
    const page = await context.newPage()
    await page.goto(`${address}/${store.slug}pos/shifts`)
    await signIn(page, { ...store, address })
    // The functions measured below hang on window.till, which may appear only some time after the
    // sign-in.
    await page.waitForFunction(() => window.till, undefined, { timeout: 120_000 })
    await context.setOffline(true)
    // Sales are made one at a time, each awaited, and the total is divided by their count. The
    // clock is the page's own, so the single trip from Playwright into the page adds nothing.
    const sale = await page.evaluate(
      async ([code, count]) => {
        const start = performance.now()
        for (let made = 0; made < count; made++) await window.till?.sell(code)
        return (performance.now() - start) / count
      },
      [barcode, queued] as const,
    )
    await context.setOffline(false)
    const flush = await page.evaluate(() => window.till?.timeFlush() ?? 0)
    const copy = await page.evaluate(() => window.till?.timeCopy() ?? 0)
    const plain = await page.evaluate(() => window.till?.timePlainLoop() ?? 0)
    // Sales a second from the milliseconds for the whole queue: 4,000 ms for 1,000 sales are 250.
    const perSecond = (ms: number) => Math.round((queued * 1000) / ms)
    return [
      { name: 'a sale without a connection, until it is on the disk', value: `${sale.toFixed(1)} ms` },
      {
        name: 'a sale online pays for being on the disk first',
        value: `${copy.toFixed(1)} ms`,
        aim: 'a few ms',
      },
      {
        name: `a queue of ${queued.toLocaleString('en')} sales goes out, against a plain loop of the same postings`,
        value: `${perSecond(flush)} against ${perSecond(plain)} sales a second`,
        aim: 'the same pace',
      },
    ]
  } finally {
    await browser.close()
    await gateway.close()
  }
}
