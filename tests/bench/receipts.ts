import { chromium } from '@playwright/test'
import { createServer } from 'vite'
import { findChromium } from '#tests/harness/chromium.ts'

const prints = 40

/**
 * From a receipt of 40 lines to what the printer takes, on a till four times slower than this computer. Only the page's
 * own time counts, so that whatever else the computer does changes little.
 */
export async function bench() {
  const server = await createServer({ configFile: 'tests/kit/vite.config.ts', server: { port: 0 } })
  await server.listen()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage({ locale: 'ar-SA' })
    await page.goto(`${server.resolvedUrls?.local[0]}tests/kit/receipts.html`)
    await page.locator('canvas').waitFor()
    const devTools = await page.context().newCDPSession(page)
    await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })
    const timeOfThread = async () => {
      const { metrics } = await devTools.send('Performance.getMetrics')
      return 1000 * (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? Number.NaN)
    }
    const print = (times: number) => page.evaluate((prints) => window.printReceipts(40, prints), times)
    await print(10)
    const before = await timeOfThread()
    const wait = await print(prints)
    const total = (await timeOfThread()) - before
    return [
      { name: '40 lines to ESC/POS, page 4× slower', value: slowed(total / prints), aim: 'under 100 ms' },
      { name: 'the longest that a key waits meanwhile', value: slowed(wait), aim: 'under 50 ms' },
    ]
  } finally {
    await browser.close()
    await server.close()
  }
}

const slowed = (ms: number) => `${(4 * ms).toFixed()} ms`
