/*
 * Follows shifts from opening to closing, with a connection and without, and the list of past
 * shifts with its sums. The browser does what a cashier would do, while the API clients run in the
 * test's own process: they add sales and read what the server holds even while the browser is
 * offline. The amounts are chosen so that cash, card, shortage and period sums each give a figure
 * that can be told from the others.
 */
import { expect, test } from '@playwright/test'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { posShiftApi, shiftsApi } from '#src/domain/shifts/shifts.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('a cashier opens the drawer, sells, counts wrong, counts short, and closes with a reason', async ({
  page,
}) => {
  const store = await newStore()
  const cashier = await store.as('cashier', { shifts: true, pos: true })
  await page.goto(`${store.address}/${store.slug}pos/shifts`)
  await signIn(page, store, cashier)
  await expect(page.getByText('لا توجد ورديات')).toBeVisible()

  await page.getByRole('button', { name: 'فتح وردية' }).click()
  // 200 in Arabic digits; the closing sheet below shows it as 200.00.
  await page.getByLabel('الرصيد الافتتاحي').fill('٢٠٠')
  await page.keyboard.press('Enter')
  await expect(page.getByText('تم فتح الوردية بنجاح')).toBeVisible()
  // The shift was opened in the page. Its id is fetched here so that the sales made through the
  // API are booked on it.
  const shift = await posShiftApi.current(cashier)
  const product = await newProduct(store)
  await sell(cashier, saleOf([{ product, quantity: 2 }], { shift_id: shift?.id }))
  await sell(cashier, saleOf([{ product, quantity: 4 }], { shift_id: shift?.id, payment_method: 'card' }))

  await page.getByRole('button', { name: 'إغلاق', exact: true }).click()
  const dialog = page.getByRole('dialog')
  // The opening 200 and the cash sale of 23.00. The card sale of 46.00 brings nothing into the
  // drawer and is left out.
  await expect(dialog.getByText('223.00')).toBeVisible()
  const counted = dialog.getByLabel('الرصيد الفعلي بالصندوق')
  // The last character is the letter o, not a zero. It has to be refused as a whole, not read as
  // 22.
  await counted.fill('22o')
  await counted.press('Enter')
  await expect(dialog.getByText('أدخل مبلغ صحيح')).toBeVisible()
  await counted.fill('220')
  await counted.press('Enter')
  await expect(page.getByText('يوجد عجز — يجب كتابة ملاحظة توضح سبب العجز')).toBeVisible()
  await dialog.getByLabel(/^ملاحظات/).fill('باقٍ زائد')
  // With the note written, Enter shows the shortage, 220 - 223 = -3.00, but does not close yet.
  // The shift is still open on the server until the button naming the shortage is pressed.
  await counted.press('Enter')
  await expect(dialog.getByText('-3.00')).toBeVisible()
  expect(await posShiftApi.current(cashier)).not.toBeNull()
  await dialog.getByRole('button', { name: 'إغلاق بالعجز' }).click()
  await expect(dialog.getByRole('heading', { name: 'تم إغلاق الوردية' })).toBeVisible()
  // The sheet adds up, and so do the details later, also without a line.
  const figure = (label: string) => dialog.getByText(label, { exact: true }).locator('..')
  const addsUp = async () => {
    await expect(figure('الافتتاحي')).toContainText('200.00')
    await expect(figure('مبيعات نقدية')).toContainText('23.00')
    await expect(figure('المتوقع')).toContainText('223.00')
    // Cash and card together, 23.00 + 46.00, unlike the expected balance, which counts cash only.
    await expect(figure('إجمالي المبيعات')).toContainText('69.00')
  }
  await addsUp()
  await dialog.getByRole('button', { name: 'حسناً' }).click()
  const row = page.getByRole('row', { name: /عجز 3/ })
  await expect(row).toBeVisible()
  // Offline before the row is opened, so the details must come from what the device already has.
  await page.context().setOffline(true)
  await row.click()
  await addsUp()
  await page.context().setOffline(false)
  expect((await shiftsApi.list(cashier))[0]).toMatchObject({ difference: -3, notes: 'باقٍ زائد' })
})

test('without a connection a shift is opened and closed on the device, and reaches the server later', async ({
  page,
}) => {
  const store = await newStore()
  await page.goto(`${store.address}/${store.slug}pos/shifts`)
  await signIn(page, store)
  // Waits until the page has loaded its list; only then can it go on without a connection.
  await expect(page.getByText('لا توجد ورديات')).toBeVisible()

  await page.context().setOffline(true)
  await page.getByRole('button', { name: 'فتح وردية' }).click()
  await page.getByLabel('الرصيد الافتتاحي').fill('50')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/تم فتح الوردية محلياً بلا إنترنت \(OFF-SHF-/)).toBeVisible()
  await page.getByRole('button', { name: 'إغلاق', exact: true }).click()
  await expect(page.getByRole('dialog').getByText(/وضع العمل بلا إنترنت/)).toBeVisible()
  await page.getByLabel('الرصيد الفعلي بالصندوق').fill('50')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'حسناً' }).click()
  await expect(page.getByRole('row', { name: /مغلقة/ })).toHaveCount(1)
  // Asked from the test's process, which is still connected. The shift is closed on the device
  // while the server knows nothing of it.
  expect(await shiftsApi.list(store.owner)).toEqual([])

  await page.context().setOffline(false)
  // Nobody presses anything here: the device sends the shift by itself once it is back online.
  // That may take a while, hence the longer timeout. Counted 50 against an opening 50 leaves a
  // difference of 0.
  await expect
    .poll(async () => (await shiftsApi.list(store.owner)).map((shift) => [shift.status, shift.difference]), {
      timeout: 30_000,
    })
    .toEqual([['closed', 0]])
  // Still one row: the server's shift takes the place of the device's and does not stand beside
  // it.
  await expect(page.getByRole('row', { name: /مغلقة/ })).toHaveCount(1)
})

test('a period has all its shifts, however many came since, in its sums and its export too', async ({
  page,
}) => {
  const store = await newStore()
  // Three tills a day for more than a year, each with other sales: of those a month ago only the server knows.
  await database().platform(
    (db) => db.rows`
      insert into store.shifts (tenant_id, user_id, user_name, status, opened_at, closed_at, total_sales, expected_balance)
      select ${store.id}, gen_random_uuid(), 'صندوق ' || till, 'closed', opened, opened + interval '8 hours', till, 0
        from generate_series(1, 400) day cross join generate_series(1, 3) till
       cross join lateral (select date_trunc('day', now()) - day * interval '1 day' + interval '9 hours' as opened) o`,
  )
  await page.goto(`${store.address}/${store.slug}pos/shifts`)
  await signIn(page, store)
  const sales = page.getByLabel('الأرقام').getByText('إجمالي المبيعات').locator('..')
  await expect(sales).toContainText('2,400')

  const dayOf = (days: number) => todayIso(addDays(new Date(), -days))
  await page.getByTestId('date-range').click()
  const period = page.getByRole('dialog', { name: 'الفترة' })
  // Both ends belong to the period: 109 to 100 days ago are 10 days, so 30 shifts with sales of 10
  // × 6 = 60.
  await period.getByLabel('من', { exact: true }).fill(dayOf(109))
  await period.getByLabel('إلى', { exact: true }).fill(dayOf(100))
  await period.getByRole('button', { name: 'تطبيق' }).click()
  await expect(sales).toContainText('60')
  await expect(page.getByRole('row', { name: /صندوق/ })).toHaveCount(30)
  await page.getByRole('button', { name: 'تصدير' }).click()
  // The export offers the whole period too, the same 30 shifts as the list.
  await expect(page.getByRole('dialog')).toContainText('30 سجل')
})
