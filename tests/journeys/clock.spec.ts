/*
 * Sells once with a line and once without on a page whose clock is 26 hours late, then checks the
 * times the server stored and that both cashier and owner are told.
 */
import { expect } from '@playwright/test'
import { postedSales, sell, test } from './till/shop.ts'

const hour = 3_600_000

test('a till whose clock is a day behind sells today, and its cashier and the owner hear of it', async ({
  shop,
  page,
}) => {
  // Has to come before openOn, because init scripts run ahead of the page's own at each load.
  // Dates built from arguments stay as they are; just the present is shifted.
  await page.addInitScript((lag) => {
    const RealDate = Date
    globalThis.Date = class extends RealDate {
      constructor(...parts: []) {
        if (parts.length > 0) super(...parts)
        else super(RealDate.now() - lag)
      }
      static override now = () => RealDate.now() - lag
    } as DateConstructor
  }, 26 * hour)
  await shop.openOn(page)
  await sell(page, shop.product)
  await page.context().setOffline(true)
  await sell(page, shop.product)
  await page.context().setOffline(false)
  await expect.poll(() => postedSales(shop), { timeout: 30_000 }).toHaveLength(2)
  for (const { created_at } of await postedSales(shop)) {
    // This side has the real clock, so a time taken over from the till would be 26 hours off.
    expect(Math.abs(Date.now() - Date.parse(created_at))).toBeLessThan(hour)
  }

  await page.goto(`${shop.store.address}/${shop.store.slug}pos/pos`)
  await page.getByRole('button', { name: 'ساعة خاطئة' }).click()
  await expect(page.getByTestId('offline-status-dialog')).toContainText('متأخرة 26 ساعة')
  const filters = { kind: 'eq.device_clock' }
  await expect.poll(() => shop.store.owner.select('merchant_notifications', { filters })).toHaveLength(1)
})
