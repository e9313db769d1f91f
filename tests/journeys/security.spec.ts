/*
 * Checks the security page from both sides: ending a device from another one, and switching on a
 * second factor. The first test runs two separate browser contexts, a cashier's till and a phone,
 * which share nothing but the store on the server, so whatever reaches the till came through it.
 */
import { devices, expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, testPassword } from '#tests/harness/store.ts'

test('a stolen till is ended from a phone, and is out at its next request', async ({
  page: till,
  browser,
}) => {
  const store = await newStore({ type: 'grocery' })
  const address = (path: string) => `${store.address}/${store.slug}pos/${path}`
  await till.goto(address('security'))
  await signIn(till, store, await store.as('cashier'))
  await till.getByRole('button', { name: 'تسمية الجهاز' }).click()
  await till.getByLabel('اسم الجهاز').fill('صندوق المدخل')
  await till.getByLabel('اسم الجهاز').press('Enter')
  await expect(till.getByText('سُمّي الجهاز «صندوق المدخل»')).toBeVisible()
  // Asked only after the message above has appeared. On a page still loading, a check for
  // something hidden would pass at once.
  await expect(till.getByText('أجهزة المتجر'), 'others are none of a cashier’s business').toBeHidden()

  // A context of its own has its own storage and session, which makes the phone a second device of
  // the store.
  const phone = await (await browser.newContext(devices['Pixel 7'])).newPage()
  await phone.goto(address('security'))
  await signIn(phone, store)
  const stolen = phone.getByRole('listitem').filter({ hasText: 'صندوق المدخل' })
  await stolen.getByRole('button', { name: 'إنهاء الجهاز' }).click()
  await phone.getByRole('dialog').getByRole('button', { name: 'إنهاء الجهاز' }).click()
  await expect(phone.getByText('أُنهي جهاز «صندوق المدخل»')).toBeVisible()
  // The ended device stays in the list, marked as ended, instead of vanishing.
  await expect(stolen.getByText('مُنهى')).toBeVisible()

  // The wait starts before the event that causes the request. Begun afterwards, it could miss a
  // quick answer and run into its timeout.
  const refused = till.waitForResponse((answer) => answer.status() === 401)
  await till.evaluate(() => dispatchEvent(new Event('focus')))
  await refused
  await expect(till.getByTestId('lock-screen')).toHaveAttribute('data-reason', 'renewal')

  await phone.goto(address('activity-log'))
  await phone.getByLabel('بحث في السجل').fill('إنهاء جهاز')
  await expect(phone.getByText('صندوق المدخل').first()).toBeVisible()
})

test('a second factor is switched on after the password was typed again', async ({ page }) => {
  const store = await newStore()
  await page.goto(`${store.address}/${store.slug}pos/security`)
  await signIn(page, store)
  await page.getByRole('button', { name: 'تفعيل التحقق الثنائي' }).click()
  const password = page.getByLabel('كلمة المرور الحالية')
  await password.fill('wrong')
  await password.press('Enter')
  // The dialog survives a wrong password, so the same field is simply filled again.
  await expect(page.getByText('كلمة المرور الحالية غير صحيحة')).toBeVisible()
  await password.fill(testPassword)
  await password.press('Enter')
  await expect(page.getByRole('img', { name: 'رمز QR للتحقق الثنائي' })).toBeVisible()
})
