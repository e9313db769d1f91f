/*
 * Sells at a till whose line is cut, whose browser is killed or whose computer is replaced, then
 * compares the server with what was rung up. The tests keep the saleId values that sell returns
 * and poll postedIds until the server shows the same list, because queued sales are sent in the
 * background. Two tests start a browser twice through one installedBrowser object, and the others
 * use Playwright's own contexts. The last group runs random schedules from fixed seeds.
 */
import { expect, type Page } from '@playwright/test'
import { defaultCloudOrigin } from '#src/core/build-settings.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { installedBrowser } from '#tests/harness/browser.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newSchedule } from './till/schedule.ts'
import { postedSales, type Shop, sell, test } from './till/shop.ts'

/**
 * Keeps the order of postedSales, so toEqual on this list catches a missing sale, a doubled one
 * and a swapped pair alike.
 */
const postedIds = async (shop: Shop) => (await postedSales(shop)).map(({ id }) => id)

test('a shop sells through a cut line and a closed browser, and all is on the server when it comes back', async ({
  shop,
}) => {
  const browser = installedBrowser()
  try {
    const before = await browser.start()
    const first = before.pages()[0] as Page
    await shop.openOn(first)
    const sold = [await sell(first, shop.product)]
    await before.setOffline(true)
    // Without this wait the next sale could still go out as an online one and get no OFF number.
    await expect(first.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
    sold.push(await sell(first, shop.product), await sell(first, shop.product))

    const after = await browser.start()
    // Offline is a setting of one browser context, so the restarted browser must be cut off again
    // before its page loads.
    await after.setOffline(true)
    const second = after.pages()[0] as Page
    await second.goto(shop.page)
    await second.waitForFunction(() => window.till)
    sold.push(await sell(second, shop.product))
    // The first sale was made online, so the pattern fails and gives undefined. The fourth reads
    // 003, not 001, which shows that the count outlived the browser.
    const numbers = sold.map(({ invoiceNumber }) => /^OFF-\w{3}-\d{6}-(\d{3})$/.exec(invoiceNumber)?.[1])
    expect(numbers).toEqual([undefined, '001', '002', '003'])

    await after.setOffline(false)
    await expect.poll(() => postedIds(shop), { timeout: 30_000 }).toEqual(sold.map(({ saleId }) => saleId))
    expect(await faultsInBooks(shop.store.id)).toEqual([])
  } finally {
    await browser.remove()
  }
})

test('what a killed browser had on its way is found out by the next start, and not sold again', async ({
  shop,
}) => {
  const browser = installedBrowser()
  try {
    const first = (await browser.start()).pages()[0] as Page
    await shop.openOn(first)
    shop.gateway.accidents = ['stopped']
    // The void drops the promise of sell, so evaluate returns while the sale is still under way.
    await first.evaluate((code) => void window.till?.sell(code), shop.product.barcode)
    // The restart must wait until the gateway has seen the sale, or there would be nothing on its
    // way to find out about.
    await expect.poll(() => shop.gateway.sales.length).toBe(1)

    const second = (await browser.start()).pages()[0] as Page
    await second.goto(shop.page)
    await second.waitForFunction(() => window.till)
    const told = await second.evaluate(() => window.till?.interrupted())
    expect(told).toMatchObject([{ state: 'done', sold: { pending: false, invoiceNumber: 'INV-000001' } }])
    expect(await postedIds(shop)).toEqual([told?.[0]?.id])
  } finally {
    await browser.remove()
  }
})

test('a recovery file brings the sales of a dead computer to the server, once', async ({
  shop,
  page,
  browser,
}) => {
  await shop.openOn(page)
  await page.context().setOffline(true)
  const sold = [await sell(page, shop.product), await sell(page, shop.product)]
  const ids = sold.map(({ saleId }) => saleId)
  await page.getByTestId('connection-chip').click()
  // Waiting starts before the click, as a download that begins earlier would be missed.
  const saved = page.waitForEvent('download')
  await page.getByTestId('export-recovery-backup-btn').click()
  expect((await saved).suggestedFilename()).toBe(`VantuCloudPOS_Backup_${shop.store.slug}.json`)

  // The desktop application on the new computer. It brings its page along, and knows no store yet.
  const shell = await browser.newContext({ bypassCSP: true })
  await shell.addInitScript(() => {
    Object.assign(window, { vantuDesktop: { isDesktop: true } })
  })
  await shell.route(`${defaultCloudOrigin}/**`, (route) => route.abort())
  const fresh = await shell.newPage()
  const address = `http://localhost:${shop.gateway.port}`
  await fresh.goto(address)
  await fresh.getByLabel('لديك نسخة استرجاع محفوظة؟').setInputFiles(await (await saved).path())
  await signIn(fresh, { ...shop.store, address }, shop.cashier)
  await expect.poll(() => postedIds(shop), { timeout: 30_000 }).toEqual(ids)

  // The old one was not dead after all.
  await page.context().setOffline(false)
  // The old computer still holds the same two sales. Its queue has to be empty before the ids are
  // compared again, or the check would pass merely because nothing had been sent a second time
  // yet.
  await expect.poll(() => page.evaluate(() => window.till?.waiting()), { timeout: 30_000 }).toBe(0)
  expect(await postedIds(shop)).toEqual(ids)
  expect(await faultsInBooks(shop.store.id)).toEqual([])
  await shell.close()
})

/**
 * A cashier sells while everything goes wrong: the line, the server, the browser. However it went, in the end the
 * server has each sale once, and those of the queue in the order in which they were made.
 */
test.describe('whatever happens, each sale arrives once and in order', () => {
  test.slow()
  for (let seed = 1; seed <= 12; seed++) {
    test(`schedule ${seed}`, async ({ context, shop }) => {
      const schedule = await newSchedule(context, shop, seed)
      for (let step = 0; step < 25; step++) await schedule.nextStep()
      await schedule.expectAllPosted()
    })
  }
})
