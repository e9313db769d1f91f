/*
 * Breaks off sales, refunds, shifts and changes of person by reloads, a lost line, held requests
 * or a killed browser, and compares what the till says afterwards with what the server holds. The
 * usual path is openTill, ringUp and payCash, then the interruption. A route in the browser can
 * keep a request from the server altogether, whereas a refund under the gateway's accident is
 * still recorded and just the page does not hear of it. One piece costs 10 and is paid with 11.50,
 * the sum by which the notices are found.
 */
import { expect, type Page } from '@playwright/test'
import type { ApiClient } from '#src/core/api-client.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { installedBrowser } from '#tests/harness/browser.ts'
import { keptOnDevice } from '#tests/harness/device.ts'
import { routeFromNow } from '#tests/harness/route.ts'
import { scan } from '#tests/harness/scanner.ts'
import { emailOf, fillIn, signIn } from '#tests/harness/sign-in.ts'
import { testPassword } from '#tests/harness/store.ts'
import { saleOf, sell } from '#tests/harness/till.ts'
import { postedSales, type Shop, test } from './till/shop.ts'

const lines = (page: Page) => page.locator('[data-line]')
const dialog = (page: Page) => page.getByRole('dialog')
/**
 * Just presses and does not wait for the sale to finish, which lets a test reload in the middle of
 * it.
 */
const payCash = (page: Page) => page.getByRole('button', { name: 'نقدي فوري' }).click()

async function openTill(page: Page, shop: Shop): Promise<void> {
  await shop.openOn(page)
  await goTo(page, shop, 'pos')
}

/**
 * The page counts as ready once the app has put its till on window; keys and scans sent before
 * that could be lost.
 */
async function goTo(page: Page, { store }: Shop, path: string): Promise<void> {
  await page.goto(`${store.address}/${store.slug}pos/${path}`)
  await page.waitForFunction(() => window.till)
}

/**
 * Needs an empty cart: the pieces gather in one line whose sum is checked before tax, so 3 pieces
 * must show 30.00.
 */
async function ringUp(page: Page, { product }: Shop, pieces = 1): Promise<void> {
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  for (let piece = 0; piece < pieces; piece += 1) await scan(page, product.barcode)
  await expect(lines(page)).toContainText(`${pieces * 10}.00`)
}

/** The next person at the same till. */
async function changeTo(page: Page, person: ApiClient): Promise<void> {
  await page.getByRole('button', { name: 'تسجيل الخروج' }).first().click()
  const sure = dialog(page).getByRole('button', { name: /خروج/ })
  // Signing out leads either straight to the login form or to a question first. Waiting for
  // whichever comes keeps the check below from looking too early.
  await page.getByLabel('البريد الإلكتروني').or(sure).first().waitFor()
  if (await sure.isVisible()) await sure.click()
  await fillIn(page, await emailOf(person), testPassword)
  await page.locator('div[data-nav-layout]').waitFor()
}

test('a payment that a reload cut off is told to the next cashier, and is the last one’s', async ({
  shop,
  page,
}) => {
  await openTill(page, shop)
  await ringUp(page, shop)
  // It never reaches the server.
  const pressed = Promise.withResolvers<void>()
  // The handler gives no answer, so this request hangs. With times at 1, the repeat after the
  // reload gets through.
  await routeFromNow(page, '**/rpc/post_sale', () => pressed.resolve(), { times: 1 })
  await payCash(page)
  await pressed.promise
  // Without these two entries the reload ends at the login form that fillIn needs. Everything else
  // the browser has stored stays.
  await page.evaluate(() => {
    for (const key of ['korvan_pos_session', 'vantu_pos_person']) localStorage.removeItem(key)
  })
  await page.reload()
  const other = await shop.store.as('cashier', { pos: true, shifts: true })
  await fillIn(page, await emailOf(other), testPassword)
  await page.locator('div[data-nav-layout]').waitFor()
  await expect(page.getByText('البيع بمبلغ 11.50')).toContainText('لا تُعِد إدخاله')
  await expect.poll(() => postedSales(shop)).toHaveLength(1)
  const { id } = (await shop.cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  // The sale went through while the other cashier was signed in, yet it belongs to the one who
  // took the money.
  expect(await shop.store.owner.select('sales', { select: 'user_id' })).toEqual([{ user_id: id }])
})

test('without a line, a sale is told after a reload, and its cart does not come back', async ({
  shop,
  page,
}) => {
  await openTill(page, shop)
  await page.context().setOffline(true)
  await ringUp(page, shop)
  await payCash(page)
  await expect(dialog(page)).toContainText('حُفظت الفاتورة بلا اتصال')
  // Still offline, so the page itself has to come from what the browser keeps.
  await page.reload()
  await expect(page.getByText('البيع بمبلغ 11.50')).toContainText(/OFF-.*لا تُعِد إدخاله/)
  // A cart that came back would invite the cashier to sell the same goods twice.
  await expect(lines(page)).toHaveCount(0)
  await page.context().setOffline(false)
  await expect.poll(() => postedSales(shop), { timeout: 30_000 }).toHaveLength(1)
})

test('a reload right behind a sale speaks of no interruption', async ({ shop, page }) => {
  await openTill(page, shop)
  await ringUp(page, shop)
  await payCash(page)
  await page.getByText('تم البيع بنجاح').waitFor()
  // From here on another post_sale would hang, so the invoice number in the notice cannot come
  // from sending the sale again.
  await page.route('**/rpc/post_sale', () => undefined)
  await page.reload()
  await expect(page.getByText('البيع بمبلغ 11.50')).toContainText('INV-000001')
  await expect(page.getByText('انقطع بيع')).toHaveCount(0)
})

test('several reloads are told in one line, and a sale that was voided since is no part of it', async ({
  shop,
  page,
}) => {
  await openTill(page, shop)
  for (const pieces of [1, 2, 3]) {
    await ringUp(page, shop, pieces)
    await payCash(page)
    await page.getByText('تم البيع بنجاح').waitFor()
    await page.reload()
  }
  const told = page.getByText('لا تُعِد إدخالها')
  await expect(told).toHaveCount(1)
  // 1, 2 and 3 pieces come to 11.50, 23.00 and 34.50, so each sale can be told from the others.
  await expect(told).toContainText(/INV-000001 \(11\.50.*INV-000002 \(23\.00.*INV-000003 \(34\.50/)
  const [first] = await postedSales(shop)
  // Voided behind the page's back; the notice has to learn of it at the next reload instead of
  // repeating what it said.
  await shop.store.owner.rpc('void_sale', { p_sale_id: String(first?.id) })
  await page.reload()
  await expect(told).toContainText('INV-000003')
  await expect(told).not.toContainText('INV-000001')
})

test('on a silent line the till says at once that a payment was cut off', async ({ shop, page }) => {
  await openTill(page, shop)
  await ringUp(page, shop)
  // Several in a row, so that what the page sends after the reload can be cut off too, until the
  // list is emptied below.
  shop.gateway.accidents = ['stopped', 'stopped', 'stopped']
  await payCash(page)
  // The reload must wait until the sale has reached the gateway, or there would be nothing under
  // way to cut off.
  await expect.poll(() => shop.gateway.sales.length).toBe(1)
  await page.reload()
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeVisible()
  // At this point the outcome is unknown, and the notice says just that a sale was interrupted.
  // Its invoice number follows once the line answers.
  await expect(page.getByText('انقطع بيع بمبلغ 11.50')).toBeVisible()
  await expect(lines(page)).toHaveCount(0)
  shop.gateway.accidents = []
  await expect(page.getByText('البيع بمبلغ 11.50')).toContainText('INV-000001', {
    timeout: 50_000,
  })
  expect(await postedSales(shop)).toHaveLength(1)
})

test('a refund that a reload cut off is told, and what was not there never comes', async ({ shop, page }) => {
  const { store, product, gateway } = shop
  // Four pieces, so that there is still something to give back after the first refund.
  await sell(store.owner, saleOf([{ product, quantity: 4 }]))
  await signIn(page, store)
  await keptOnDevice(page)
  // One press on the plus returns one piece, which makes 11.50 a time.
  const giveBack = async () => {
    await page.getByRole('textbox', { name: 'بحث', exact: true }).waitFor()
    await page.keyboard.press('F4')
    await dialog(page).getByRole('button', { name: /^INV-/ }).click()
    await dialog(page).getByRole('button', { name: 'زيادة' }).click()
    await dialog(page).getByRole('button', { name: 'تأكيد المرتجع' }).click()
  }
  const refunds = () => store.owner.select('refunds', { select: 'total' })

  await goTo(page, shop, 'pos')
  gateway.accidents = ['stopped']
  await giveBack()
  // The refund is on the server although the page got no answer. Reloading sooner might break it
  // off before it was recorded.
  await expect.poll(refunds).toHaveLength(1)
  await page.reload()
  const notice = page.getByRole('status').filter({ hasText: 'المرتجع الذي انقطع' })
  await expect(notice).toContainText(/RF-.*11\.50.*لا تُعِد إدخاله/)
  // Closed, so that the next notice cannot be mistaken for this one.
  await notice.getByRole('button', { name: 'إغلاق' }).click()

  // This one never reached the server, and is on its way still.
  const late = Promise.withResolvers<string | null>()
  // Held back for good, but its body is kept so that the test can deliver it late by itself.
  await routeFromNow(page, '**/rpc/post_refund', (route) => late.resolve(route.request().postData()), {
    times: 1,
  })
  await giveBack()
  const request = JSON.parse((await late.promise) ?? '')
  await page.reload()
  await expect(notice).toContainText(/لم يُسجَّل المرتجع|أعد إدخاله/)
  // Known once, it stays known when nobody can be asked.
  await page.route('**/rpc/refund_outcome', (route) => route.abort())
  await page.reload()
  await expect(notice).toContainText(/لم يُسجَّل المرتجع|أعد إدخاله/)
  // The cashier was told to enter the refund again. If the late request were still accepted, the
  // customer could be paid twice.
  await expect(store.owner.rpc('post_refund', request)).rejects.toMatchObject({ code: 'posting_refused' })
  expect(await refunds()).toEqual([{ total: 11.5 }])
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('a reload keeps the cart and what was parked without a line', async ({ shop, page }) => {
  await openTill(page, shop)
  await page.context().setOffline(true)
  // 3 pieces are parked and 2 stay in the cart, so 30.00 and 20.00 tell them apart after the
  // reload.
  await ringUp(page, shop, 3)
  await page.keyboard.press('F6')
  await expect(lines(page)).toHaveCount(0)
  await ringUp(page, shop, 2)
  await page.reload()
  await expect(lines(page)).toContainText('20.00')
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  await page.keyboard.press('F7')
  await dialog(page).getByRole('button', { name: 'استرجاع' }).click()
  await expect(lines(page)).toContainText('30.00')

  // A window that the browser copies from this one has a cart of its own.
  const copied = page.context().waitForEvent('page')
  // A window opened this way starts with a copy of this one's sessionStorage, so a cart kept there
  // would come along. The void keeps evaluate from trying to hand back the window.
  await page.evaluate(() => void window.open(location.href))
  const copy = await copied
  await copy.getByRole('textbox', { name: 'بحث', exact: true }).waitFor()
  await expect(lines(copy)).toHaveCount(0)
})

test('a shift without a line: one at a time, counted with all that was sold before', async ({
  shop,
  page,
}) => {
  await shop.openOn(page)
  await page.evaluate(() => window.till?.openShift(100))
  await goTo(page, shop, 'pos')
  for (const _ of [1, 2]) {
    await ringUp(page, shop)
    await payCash(page)
    await expect(lines(page)).toHaveCount(0)
  }
  // Both sales have to be on the server before the line goes, so that the count at closing joins
  // them with one that the device alone knows.
  await expect.poll(() => postedSales(shop)).toHaveLength(2)
  await page.context().setOffline(true)
  await ringUp(page, shop)
  await payCash(page)
  await expect(dialog(page)).toContainText('حُفظت الفاتورة بلا اتصال')
  await page.keyboard.press('Enter')

  await page.goto(shop.page)
  await page.getByRole('button', { name: 'فتح وردية' }).click()
  await page.keyboard.press('Enter')
  await expect(page.getByText('لديك وردية مفتوحة بالفعل')).toBeVisible()
  await dialog(page).getByRole('button', { name: 'إلغاء' }).click()
  await page.getByRole('button', { name: 'إغلاق', exact: true }).last().click()
  // 100 at the opening and three sales of 11.50.
  await expect(dialog(page)).toContainText('134.50')
  await dialog(page).getByLabel('الرصيد الفعلي بالصندوق').fill('134.5')
  await page.keyboard.press('Enter')
  await expect(dialog(page)).toContainText('تم إغلاق الوردية')
  await page.reload()
  await expect(page.getByRole('row', { name: /مغلقة/ })).toHaveCount(1)
  await page.context().setOffline(false)
  // The closing travels to the server after the line is back. One shift with a difference of 0
  // shows that the refused second opening left nothing behind.
  await expect
    .poll(
      async () => (await shiftsApi.list(shop.cashier)).map(({ status, difference }) => [status, difference]),
      {
        timeout: 30_000,
      },
    )
    .toEqual([['closed', 0]])
})

test('a computer that loses its power after a change of person comes back as nobody', async ({ shop }) => {
  const browser = installedBrowser()
  try {
    const page = (await browser.start()).pages()[0] as Page
    await shop.openOn(page)
    // Long enough for all that is written behind.
    await browser.start().then(async (context) => {
      const again = context.pages()[0] as Page
      await again.goto(shop.page)
      await again.waitForFunction(() => window.till)
      // Starts by signing out, so the cashier has to be signed in still after the browser was
      // started again.
      await changeTo(again, shop.store.owner)
      await again.waitForFunction(() => window.till)
    })
    // Killed right after the change of person, when the latest writes may not have reached the
    // disk.
    await browser.kill()
    const after = (await browser.start()).pages()[0] as Page
    await after.goto(shop.page)
    const login = after.getByLabel('البريد الإلكتروني')
    const frame = after.locator('div[data-nav-layout]')
    await login.or(frame).first().waitFor()
    // Two endings are accepted: the login form, or the owner signed in. The cashier coming back
    // would fail.
    if (await frame.isVisible()) {
      const { id } = (await shop.store.owner.auth('/user', undefined, { method: 'GET' })) as { id: string }
      const saved = await after.evaluate(() => localStorage.getItem('korvan_pos_session'))
      expect(JSON.parse(saved ?? '{}').user?.id).toBe(id)
    }
  } finally {
    await browser.remove()
  }
})
