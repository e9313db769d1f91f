/*
 * Measures two things in one browser: the script bytes of a first visit, and how soon the shell of
 * a signed-in till shows, with a normal network and with one that does not answer. The visit and
 * the starts use separate contexts, so the first visit has neither session nor cache. The
 * signed-in starts share one page, because the service worker and the session must outlast each of
 * them.
 */
import { type Browser, chromium, type Page } from '@playwright/test'
import { findChromium } from '#tests/harness/chromium.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'

/** What a person waits for: the first visit, and each start of a till that is signed in. */
export async function bench() {
  const store = await newStore()
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const starts = await signedInStarts(browser, store)
    return [
      {
        name: 'first visit to the login screen, compressed script',
        value: `${Math.round((await firstVisit(browser, store)) / 1000)} KB`,
        aim: 'at most 180 KB',
      },
      { name: 'usable shell, signed in', value: `${starts.online} ms`, aim: 'under 1,000 ms' },
      { name: 'usable shell, and the server says nothing', value: `${starts.silent} ms`, aim: 'the same' },
    ]
  } finally {
    await browser.close()
  }
}

const till = (store: TestStore) => `${store.address}/${store.slug}pos/pos`

async function firstVisit(browser: Browser, store: TestStore): Promise<number> {
  // Without a service worker, the scripts counted are those that the page itself loads.
  const context = await browser.newContext({ locale: 'ar-SA', serviceWorkers: 'block' })
  const page = await context.newPage()
  await page.goto(till(store))
  await page.locator('input[type=password]').waitFor()
  // Scripts that are loaded after the form is shown count too.
  await page.waitForLoadState('networkidle')
  // encodedBodySize is the size before decompression, without headers.
  const bytes = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => name.endsWith('.js'))
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0),
  )
  await context.close()
  return bytes
}

async function signedInStarts(browser: Browser, store: TestStore) {
  const context = await browser.newContext({ locale: 'ar-SA' })
  const page = await context.newPage()
  await signIn(page, store)
  // Until the worker controls the page, a start would still depend on the network, and the silent
  // starts below would hang.
  await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
  const online = await medianStart(page, store)
  const devTools = await context.newCDPSession(page)
  // Not offline, but a minute late: requests stay open instead of failing at once. -1 leaves the
  // throughput unlimited.
  await devTools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 60_000,
    downloadThroughput: -1,
    uploadThroughput: -1,
  })
  const silent = await medianStart(page, store)
  await context.close()
  return { online, silent }
}

async function medianStart(page: Page, store: TestStore): Promise<number> {
  const times: number[] = []
  for (let start = 0; start < 5; start++) {
    // Waiting for the load event could include requests that the shell does not need.
    await page.goto(till(store), { waitUntil: 'commit' })
    // Polls until the element exists, then answers the milliseconds since this navigation began.
    const shown = await page.waitForFunction(
      () => document.querySelector('[data-nav-layout]') && performance.now(),
    )
    times.push((await shown.jsonValue()) as number)
  }
  return Math.round(times.sort((a, b) => a - b)[2] ?? 0)
}
