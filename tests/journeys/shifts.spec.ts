import { expect, test } from '@playwright/test'
import { posShiftApi, shiftsApi } from '#src/domain/shifts/shifts.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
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
  await page.getByLabel('الرصيد الافتتاحي').fill('٢٠٠')
  await page.keyboard.press('Enter')
  await expect(page.getByText('تم فتح الوردية بنجاح')).toBeVisible()
  const shift = await posShiftApi.current(cashier)
  await sell(cashier, saleOf([{ product: await newProduct(store), quantity: 2 }], { shift_id: shift?.id }))

  await page.getByRole('button', { name: 'إغلاق', exact: true }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByText('223.00')).toBeVisible()
  const counted = dialog.getByLabel('الرصيد الفعلي بالصندوق')
  await counted.fill('22o')
  await counted.press('Enter')
  await expect(dialog.getByText('أدخل مبلغ صحيح')).toBeVisible()
  await counted.fill('220')
  await counted.press('Enter')
  await expect(page.getByText('يوجد عجز — يجب كتابة ملاحظة توضح سبب العجز')).toBeVisible()
  await dialog.getByLabel(/^ملاحظات/).fill('باقٍ زائد')
  await counted.press('Enter')
  await expect(dialog.getByText('-3.00')).toBeVisible()
  expect(await posShiftApi.current(cashier)).not.toBeNull()
  await dialog.getByRole('button', { name: 'إغلاق بالعجز' }).click()
  await expect(dialog.getByRole('heading', { name: 'تم إغلاق الوردية' })).toBeVisible()
  await dialog.getByRole('button', { name: 'حسناً' }).click()
  await expect(page.getByRole('row', { name: /عجز 3/ })).toBeVisible()
  expect((await shiftsApi.list(cashier))[0]).toMatchObject({ difference: -3, notes: 'باقٍ زائد' })
})

test('without a connection a shift is opened and closed on the device, and reaches the server later', async ({
  page,
}) => {
  const store = await newStore()
  await page.goto(`${store.address}/${store.slug}pos/shifts`)
  await signIn(page, store)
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
  expect(await shiftsApi.list(store.owner)).toEqual([])

  await page.context().setOffline(false)
  await expect
    .poll(async () => (await shiftsApi.list(store.owner)).map((shift) => [shift.status, shift.difference]), {
      timeout: 30_000,
    })
    .toEqual([['closed', 0]])
  await expect(page.getByRole('row', { name: /مغلقة/ })).toHaveCount(1)
})
