/*
 * Tests the home page of a new shop and the reports page. The first test walks through the
 * starting steps, adds a product and a sale from outside the page, and checks that steps and
 * figures follow. The second feeds the reports page a malformed answer and then lets the real one
 * through.
 */
import { expect, test } from '@playwright/test'
import { keptOnDevice } from '#tests/harness/device.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('a new shop is led to its first sale, which its home page then shows', async ({ page }) => {
  const store = await newStore({ type: 'grocery' })
  const home = `${store.address}/${store.slug}pos/`
  await page.goto(home)
  await signIn(page, store)
  await page.goto(home)
  const steps = page.getByRole('region', { name: 'ابدأ من هنا' })
  await expect(steps.getByRole('link', { name: /إضافة الأصناف/ })).toBeVisible()
  const progress = steps.getByRole('progressbar')
  // One step counts as done in a fresh store already; the product below makes it two.
  await expect(progress).toHaveAttribute('aria-valuenow', '1')

  // Whoever comes back from a step sees it ticked.
  await steps.getByRole('link', { name: /سجّل عملاءك/ }).click()
  await expect(page).toHaveURL(/customers/)
  // Added while the page is elsewhere, so coming back has to read the steps again. Selling 2 of
  // the 5 leaves 3, below the minimum of 5.
  const milk = await newProduct(store, { sell_price: 10, cost_price: 4, stock_qty: 5, min_stock: 5 })
  await page.goBack()
  await expect(progress).toHaveAttribute('aria-valuenow', '2')
  await expect(steps.getByRole('link', { name: /إضافة الأصناف/ })).toHaveCount(0)
  // A finished step keeps its text but is no longer a link.
  await expect(steps.getByText('إضافة الأصناف')).toBeVisible()

  await sell(store.owner, saleOf([{ product: milk, quantity: 2 }]))
  await page.getByRole('button', { name: 'تحديث' }).click()
  const figure = (label: string) => page.locator('.figure-card', { hasText: label })
  await expect(figure('مبيعات اليوم')).toContainText('20.00')
  // Two pieces at 10 less their cost of 4 each; the tax is in neither figure.
  await expect(figure('صافي الربح')).toContainText('12.00')
  await page.getByRole('button', { name: /مخزون منخفض/ }).click()
  await expect(page.getByRole('region', { name: 'تنبيه: مخزون منخفض' })).toBeInViewport()

  // Hidden for good, and for every device of the store.
  await steps.getByRole('button', { name: 'إخفاء' }).click()
  await expect(steps).toHaveCount(0)
  await page.reload()
  // The figures come first: on a page not drawn yet, the missing steps would prove nothing.
  await expect(figure('مبيعات اليوم')).toContainText('20.00')
  await expect(steps).toHaveCount(0)

  await page.getByRole('link', { name: 'فتح الكاشير' }).click()
  await expect(page).toHaveURL(/\/pos$/)
})

test('a report that fails says so, and is there at the next try', async ({ page }) => {
  const store = await newStore()
  // On a page without reports: the device would keep the good ones.
  await signIn(page, store)
  await keptOnDevice(page)
  // The request succeeds, but a quantity of null is not what the page expects, so it must report
  // an error instead of showing the row.
  await page.route('**/rpc/report_top_products', (route) =>
    route.fulfill({ json: [{ pn: 'حليب', qty: null, amt: 4 }] }),
  )
  await page.goto(`${store.address}/${store.slug}pos/reports`)
  await expect(page.getByText('رد غير متوقع من الخادم')).toBeVisible({ timeout: 60_000 })
  // One bad report is enough to hold back the profit and loss account as well.
  await expect(page.getByText('حساب الأرباح والخسائر')).toHaveCount(0)
  // Lifted before the retry, so that the server itself answers this time.
  await page.unroute('**/rpc/report_top_products')
  await page.getByRole('button', { name: /إعادة المحاولة/ }).click()
  await expect(page.getByText('حساب الأرباح والخسائر')).toBeVisible()
})
