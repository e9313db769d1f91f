/*
 * Checks who may use a till when the connection comes and goes, and under whose name the queued
 * work arrives. People sign in and out through the real form, and the context is switched offline
 * and online around those steps. An offline sign-in lets a cashier sell, but once the line is back
 * the session must be renewed with the password on the lock screen. Windows of one context share
 * the signed-in person, so a change in one has to show in the other.
 */
import { expect, type Page } from '@playwright/test'
import type { ApiClient } from '#src/core/api-client.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { fillIn } from '#tests/harness/sign-in.ts'
import { testPassword } from '#tests/harness/store.ts'
import { postedSales, type Shop, sell, test } from './till/shop.ts'

const lockScreen = (page: Page) => page.getByTestId('lock-screen')
const person = (page: Page) => page.getByTestId('toolbar-user')
const signOut = (page: Page) => page.getByTestId('toolbar-sign-out').click()

const accountOf = async (member: ApiClient) =>
  (await member.auth('/user', undefined, { method: 'GET' })) as { id: string; email: string }

async function unlock(page: Page): Promise<void> {
  await lockScreen(page).locator('input').fill(testPassword)
  await page.getByTestId('lock-unlock').click()
}

/**
 * The order matters: the cashier is first at this till with a line, signs out, and the line is cut
 * before the form is filled. The password is therefore checked without the server.
 */
async function signInWithoutLine(shop: Shop, page: Page): Promise<void> {
  const { email } = await accountOf(shop.cashier)
  await shop.openOn(page)
  await signOut(page)
  await page.context().setOffline(true)
  await fillIn(page, email, testPassword)
  await page.waitForFunction(() => window.till)
}

test('signed out in the evening, in without a line in the morning, and the line returns while a customer waits', async ({
  shop,
  page,
  context,
}) => {
  await signInWithoutLine(shop, page)
  const sold = [await sell(page, shop.product)]
  // Leaves an open cart, so the line returns in the middle of a customer and the lock has a reason
  // to wait.
  await page.evaluate((code) => window.till?.scan(code), shop.product.barcode)

  // The listener is set up before the line returns, so the probe's answer cannot slip by. Once it
  // has come, the page has had its chance to lock, and the toolbar must still show the person.
  const probed = page.waitForResponse(/config\.json\?probe/)
  await context.setOffline(false)
  await probed
  await expect(person(page)).toBeVisible()
  sold.push(await sell(page, shop.product))
  // The second sale was made with the line back but is pending too, since the session has not been
  // renewed yet.
  expect(sold.map(({ pending }) => pending)).toEqual([true, true])

  await expect(lockScreen(page)).toHaveAttribute('data-reason', 'renewal')
  // Their maker has signed them: they wait for no password.
  const posted = async () => (await postedSales(shop)).map(({ id }) => id)
  // Polled while the lock screen is still up: the two queued sales must arrive before anybody
  // types the password.
  await expect.poll(posted, { timeout: 30_000 }).toEqual(sold.map(({ saleId }) => saleId))
  await unlock(page)
  await expect(lockScreen(page)).toBeHidden()
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'online')
  await expect.poll(() => page.evaluate(() => window.till?.waiting())).toBe(0)
  sold.push(await sell(page, shop.product))
  expect(await posted()).toEqual(sold.map(({ saleId }) => saleId))
  expect(sold.at(-1)?.pending).toBe(false)
})

test('a page of the office asks for the password as soon as the line is back, and the cart at the till stays', async ({
  shop,
  page,
  context,
}) => {
  await signInWithoutLine(shop, page)
  await page.evaluate((code) => window.till?.scan(code), shop.product.barcode)
  const probed = page.waitForResponse(/config\.json\?probe/)
  await context.setOffline(false)
  await probed
  await page.getByRole('link', { name: 'العملاء', exact: true }).click()
  await expect(lockScreen(page)).toHaveAttribute('data-reason', 'renewal')
  await unlock(page)
  await expect(lockScreen(page)).toBeHidden()
  await page.getByRole('link', { name: 'نقطة البيع', exact: true }).click()
  // The scanned product costs 10.00 and VAT of 15% makes it 11.50, so this amount shows that the
  // cart outlived the visit to another page and the lock.
  await expect(page.getByRole('button', { name: /الدفع/ })).toContainText('11.50')
})

test('a sign-out and a change of person hold for every window', async ({ shop, page, context }) => {
  const manager = await accountOf(await shop.store.as('manager'))
  await shop.openOn(page)
  const second = await context.newPage()
  await second.goto(shop.page)
  await expect(person(second)).toHaveAttribute('title', /كاشير/)
  await signOut(second)
  await expect(page.getByLabel('البريد الإلكتروني')).toBeVisible()

  await fillIn(second, manager.email, testPassword)
  await expect(person(page)).toHaveAttribute('title', /مدير/)
  // The reload shows that the change of person is stored for both windows, and was not just a
  // message to an open page.
  await page.reload()
  await expect(person(page)).toHaveAttribute('title', /مدير/)
  await second.getByTestId('toolbar-sign-out').click()
  await page.reload()
  await expect(page.getByLabel('البريد الإلكتروني')).toBeVisible()
})

test('whom the store has let go does not get in by pulling the plug', async ({ shop, page, context }) => {
  const { id, email } = await accountOf(shop.cashier)
  await shop.openOn(page)
  await signOut(page)
  // Done while the cashier is signed out, so the till learns of it at the next sign-in with a
  // line.
  await shop.store.owner.rpc('set_staff_active', { p_user_id: id, p_active: false })
  await fillIn(page, email, testPassword)
  await expect(page.getByTestId('login-error-banned')).toBeVisible()

  await context.setOffline(true)
  // The same password would open the till offline, as signInWithoutLine shows. After the refusal
  // above it must not.
  await fillIn(page, email, testPassword)
  await expect(page.getByTestId('login-error-offline')).toBeVisible()
  await page.reload()
  await expect(page.getByLabel('البريد الإلكتروني')).toBeVisible()
})

test('the next cashier posts what the last one left, under the last one’s name', async ({
  shop,
  page,
  context,
}) => {
  const first = await accountOf(shop.cashier)
  const next = await accountOf(await shop.store.as('cashier', { pos: true }))
  await shop.openOn(page)
  await context.setOffline(true)
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
  await page.getByRole('button', { name: 'فتح وردية' }).click()
  await page.getByLabel('الرصيد الافتتاحي').fill('50')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/تم فتح الوردية محلياً/)).toBeVisible()
  const sold = await sell(page, shop.product)
  await page.getByRole('button', { name: 'إغلاق', exact: true }).click()
  // Opening balance 50 plus one sale of 11.50 is 61.5, so the shift closes without a difference.
  await page.getByLabel('الرصيد الفعلي بالصندوق').fill('61.5')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'حسناً' }).click()
  await signOut(page)
  await expect(page.getByLabel('البريد الإلكتروني')).toBeVisible()

  await context.setOffline(false)
  await fillIn(page, next.email, testPassword)
  const shifts = () => shop.store.owner.rpc('shifts_list') as Promise<object[]>
  // The queue goes out under the next cashier's session, yet the shift must carry the first one's
  // id. toMatchObject also compares the length of an array, so a second shift would fail here.
  await expect
    .poll(shifts)
    .toMatchObject([{ user_id: first.id, status: 'closed', expected_balance: 61.5, difference: 0 }])
  expect(await postedSales(shop)).toMatchObject([{ id: sold.saleId }])
  expect(await faultsInBooks(shop.store.id)).toEqual([])
})
