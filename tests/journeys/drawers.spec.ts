/*
 * Takes real browser windows through the life of a cash drawer and compares what the till shows
 * with what the server has stored. Shifts are opened and closed through `window.till`, sales go
 * through the page, and the server is read through the API of the owner or the cashier. Two of the
 * scenarios share `countWithoutLine`, which leaves the page offline with a count that the server
 * has not heard of; the caller must bring the line back. The last scenario follows a supervisor's
 * approval through one cart.
 */
import { expect, type Page } from '@playwright/test'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import { textOnDevice } from '#tests/harness/device.ts'
import { scan } from '#tests/harness/scanner.ts'
import { atAnotherTill } from '#tests/harness/store.ts'
import { sell as post, saleOf } from '#tests/harness/till.ts'
import { postedSales, type Shop, sell, test } from './till/shop.ts'

const lines = (page: Page) => page.locator('[data-line]')
/**
 * The last dialog in the page, so a request for approval is found even while the dialog that
 * caused it is still there.
 */
const dialog = (page: Page) => page.getByRole('dialog').last()

/**
 * Waits for `window.till` because the tests call it with `?.`: before it exists, such a call would
 * do nothing and raise no error. The focused search box then shows that the till takes input.
 */
async function openTill(page: Page, shop: Shop): Promise<void> {
  await page.goto(`${shop.store.address}/${shop.store.slug}pos/pos`)
  await page.waitForFunction(() => window.till)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
}

/** One sale with a line and one without, and the right count of both. */
async function countWithoutLine(page: Page, shop: Shop): Promise<void> {
  await shop.openOn(page)
  await page.evaluate(() => window.till?.openShift(100))
  await sell(page, shop.product)
  // The drawer has it within a second; nobody counts sooner.
  await expect.poll(() => textOnDevice(page)).toContain('"cash_sales":11.5')
  await page.context().setOffline(true)
  // The second sale must happen after the page has noticed the loss, or it could still go out over
  // the line.
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
  await sell(page, shop.product)
  // 100 in the drawer at opening and two sales of 11.50 make 123, so the device finds no
  // difference without asking the server.
  expect(await page.evaluate(() => window.till?.closeShift(123))).toMatchObject({ difference: 0 })
}

/**
 * What the server must arrive at by itself: 2 × 11.50 = 23 sold, and 100 + 23 = 123 expected.
 */
const counted = { status: 'closed', total_sales: 23, expected_balance: 123, difference: 0 }

test('a drawer that is counted in one window takes no sale from another', async ({ shop, page }) => {
  await shop.openOn(page)
  await openTill(page, shop)
  const other = await page.context().newPage()
  await openTill(other, shop)
  await expect(other.getByText('لا وردية')).toBeVisible()
  await page.evaluate(() => window.till?.openShift(100))
  await expect(other.getByTestId('shift-chip')).toContainText('وردية')
  // Nothing was sold, so the count equals the opening 100. The first window has to learn of it
  // without a reload.
  await other.evaluate(() => window.till?.closeShift(100))
  await expect(page.getByText('لا وردية')).toBeVisible()
})

test('who comes after a count without a line changes nothing of it, and those who manage hear of the cash', async ({
  shop,
  page,
}) => {
  const { owner } = shop.store
  await countWithoutLine(page, shop)
  await sell(page, shop.product)
  await page.context().setOffline(false)
  // The list must hold exactly one shift. The third sale, made after the count, may neither raise
  // its total above 23 nor open another shift.
  await expect.poll(() => shiftsApi.list(owner), { timeout: 30_000 }).toMatchObject([counted])
  expect(await postedSales(shop)).toHaveLength(3)
  const notices = (await owner.select('merchant_notifications', { select: 'kind,body' })) as object[]
  // The third sale is posted, but its 11.50 belongs to no counted drawer, so it is reported to the
  // owner instead.
  expect(notices).toEqual([{ kind: 'loose_cash', body: 'cashier: 11.50' }])
})

for (const isRestarted of [false, true]) {
  test(`a count without a line leaves the sign-in page by itself${isRestarted ? ', also after a restart' : ''}`, async ({
    shop,
    page,
  }) => {
    const { store, cashier } = shop
    await countWithoutLine(page, shop)
    await page.getByTitle('تسجيل الخروج').click()
    await page.waitForURL('**/login')
    if (isRestarted) {
      // The reload takes away whatever the page held in memory, so the count can only come from
      // what the device has stored.
      await page.reload()
      await expect(page.getByLabel('البريد الإلكتروني')).toBeVisible()
    }
    // At another till her shift is still open.
    const [shift] = await shiftsApi.list(cashier)
    const elsewhere = await atAnotherTill(store, cashier)
    // 20 × 11.50 = 230.00, posted to the shift while the server does not yet know that it was
    // counted.
    const late = saleOf([{ product: shop.product, quantity: 20 }], { shift_id: shift?.id })
    await post(elsewhere, late)

    await page.context().setOffline(false)
    // Nobody signs in again. The count must still reach the server, and the 230.00 that came in
    // between must not change its figures.
    await expect.poll(() => shiftsApi.list(store.owner), { timeout: 60_000 }).toMatchObject([counted])
    await expect(page.getByLabel('البريد الإلكتروني')).toBeVisible()
    const notices = await store.owner.select('merchant_notifications', { select: 'kind,body' })
    expect(notices).toEqual([{ kind: 'loose_cash', body: 'cashier: 230.00' }])
  })
}

test('a supervisor allows the discounts of one cart, up to the sum that was shown', async ({
  shop,
  page,
}) => {
  const { store, product } = shop
  const { id } = (await store.owner.auth('/user', undefined, { method: 'GET' })) as { id: string }
  await store.owner.rpc('set_supervisor_pin', { p_user_id: id, p_pin: '4711' })
  await store.owner.insert('settings', { key: 'require_supervisor_pin', value: '1' }, { upsert: true })
  await shop.openOn(page)
  await page.evaluate(() => window.till?.openShift(100))
  await openTill(page, shop)
  // Works on the selected line, so a line has to be clicked first.
  const takeOff = async (amount: string) => {
    await page.getByRole('toolbar').getByRole('button', { name: 'خصم', exact: true }).click()
    await dialog(page).getByLabel('مبلغ الخصم').fill(amount)
    await page.keyboard.press('Enter')
  }
  const approve = async (sum: string) => {
    await expect(dialog(page)).toContainText('موافقة المشرف مطلوبة')
    await expect(dialog(page)).toContainText(sum)
    await dialog(page).getByLabel('رمز المشرف / المدير (PIN)').fill('4711')
    await page.keyboard.press('Enter')
  }

  for (let piece = 0; piece < 3; piece += 1) await scan(page, product.barcode)
  await expect(lines(page)).toContainText('30.00')
  // Selects the line of three pieces at 10.00 that the discounts below are taken from.
  await lines(page).first().click()
  await takeOff('5')
  await approve('مجموع خصومات السلة: 5.00')
  await expect(lines(page)).toContainText('25.00')
  // Less than was allowed asks nobody.
  await takeOff('3')
  await expect(lines(page)).toContainText('27.00')

  await page.keyboard.press('F2')
  await dialog(page).getByLabel('خصم على الفاتورة (اختياري)').fill('4')
  await page.keyboard.press('Enter')
  // The 3.00 on the line and the 4.00 on the invoice make 7.00, which is above the 5.00 allowed so
  // far, so the question comes again.
  await approve('7.00')
  await expect(lines(page)).toHaveCount(0)
  // 30 less 3 less 4 leaves 23, and with 15% tax 26.45. The column `discount` holds the invoice's
  // 4 alone, not the line's 3.
  expect(await store.owner.select('sales', { select: 'discount,total' })).toEqual([
    { discount: 4, total: 26.45 },
  ])
})
