/*
 * Plays one purchase through the browser in the order a shop meets it: an order for three
 * products, two receipts, a return, a payment, and the statement that adds them up. Each step
 * builds on what the one before it left on the server, so a changed quantity or price moves the
 * sums further down. The scanner's keys go to whatever has the focus, which is why the focus is
 * set or checked before a scan. At the end the supplier's balance and the store's books are read
 * behind the screen.
 */
import { expect, test } from '@playwright/test'
import { suppliersApi } from '#src/domain/purchasing/suppliers.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

const tea = '6281000000012'
const teaCarton = '16281000000019'
const milk = '6281000000029'
const phone = '6281000000036'

test('a purchase from its order to a receipt in parts, a return and a payment, as the supplier states it', async ({
  page,
}) => {
  const store = await newStore({ type: 'grocery' })
  const carton = { name: 'كرتون', factor: 12, price: null, barcode: teaCarton }
  const goods = { stock_qty: 0, cost_price: 0 }
  await newProduct(store, { ...goods, name: 'شاي', barcode: tea, cost_price: 5, units_json: [carton] })
  await newProduct(store, { ...goods, name: 'حليب', barcode: milk, track_batch: true })
  await newProduct(store, { ...goods, name: 'هاتف', barcode: phone, track_serial: true })
  const open = (path: string) => page.goto(`${store.address}/${store.slug}pos/${path}`)
  await open('purchase-orders')
  await signIn(page, store)
  await expect(page.getByText('لا توجد أوامر شراء')).toBeVisible()

  await page.getByRole('button', { name: 'أمر شراء جديد' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: 'مورد جديد' }).click()
  await page.keyboard.type('مؤسسة النخيل')
  await page.keyboard.press('Enter')
  // Any value but the empty one will do: it shows that the supplier just made has been chosen in
  // the list.
  await expect(dialog.getByLabel('المورد (اختياري)')).toHaveValue(/.+/)

  const search = dialog.getByRole('combobox', { name: /أضف صنفاً/ })
  await expect(search).toBeFocused()
  await scan(page, teaCarton)
  await expect(dialog.getByLabel('الكمية 1')).toHaveValue('1')
  await page.keyboard.press('Enter')
  await expect(dialog.getByLabel('الكمية 1')).toBeFocused()
  // The next product is scanned while the cursor still stands in the quantity.
  await page.keyboard.type('2')
  await scan(page, milk)
  await expect(search).toBeFocused()
  // The digits of the milk's barcode have not joined the 2. Two cartons of 12 are the 24 tea in
  // the total.
  await expect(dialog.getByLabel('الكمية 1')).toHaveValue('2')
  await page.keyboard.press('Enter')
  await page.keyboard.type('10')
  await page.keyboard.press('Enter')
  await page.keyboard.type('4')
  await page.keyboard.press('Enter')
  await page.keyboard.type('2')
  await search.focus()
  await scan(page, phone)
  await expect(dialog.getByLabel('السعر 3')).toBeVisible()
  // The first Enter leads to the quantity, which stays 1, and the second to the price.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await page.keyboard.type('100')
  // 24 tea at 5, 10 milk at 4, a phone at 100, and 15 percent.
  await expect(dialog.getByText('299.00')).toBeVisible()
  // With the tax in these prices the same 260 are 226.09 and 33.91.
  const inclusive = dialog.getByText('الأسعار شاملة الضريبة')
  await inclusive.click()
  await expect(dialog.getByText('226.09')).toBeVisible()
  await expect(dialog.getByText('260.00')).toBeVisible()
  // Switched back, so that the order is saved with the tax on top. The 299.00 in the statement
  // depends on it.
  await inclusive.click()
  await dialog.getByLabel('السعر 3').focus()
  await page.keyboard.press('Control+Enter')
  await expect(page.getByText('تم إنشاء أمر الشراء بنجاح (PO-000001)')).toBeVisible()

  await page.getByRole('button', { name: 'استلام', exact: true }).click()
  // The dialog opens with what is still due already filled in. Emptied, it leaves this receipt to
  // the milk alone.
  await dialog.getByRole('button', { name: 'إفراغ الكميات' }).click()
  await dialog.getByRole('combobox').focus()
  await scan(page, milk)
  await expect(dialog.getByLabel('استلام 2')).toBeFocused()
  await page.keyboard.type('5')
  await page.keyboard.press('Control+Enter')
  // Without a batch number nothing is received, and the cursor goes to the field that lacks it.
  await expect(dialog.getByText('رقم الدفعة مطلوب للصنف «حليب»')).toBeVisible()
  await expect(dialog.getByLabel('رقم الدفعة 2')).toBeFocused()
  await page.keyboard.type('M1')
  await page.keyboard.press('Enter')
  await page.keyboard.type('31/1/2030')
  await page.keyboard.press('Control+Enter')
  await expect(page.getByText('تم استلام الكميات وتحديث المخزون')).toBeVisible()
  await expect(page.getByRole('row', { name: /مستلمة جزئياً/ })).toBeVisible()

  await page.getByRole('button', { name: 'استلام', exact: true }).click()
  // Of the 10 ordered, 5 have come, so 5 are offered now, along with the tea and the phone.
  await expect(dialog.getByLabel('استلام 2')).toHaveValue('5')
  await dialog.getByLabel('رقم الدفعة 2').fill('M2')
  await dialog.getByLabel('أرقام تسلسلية 3').focus()
  await scan(page, 'SN-1')
  await dialog.getByRole('button', { name: 'استلام', exact: true }).click()
  await expect(page.getByRole('row', { name: /PO-000001/ })).toContainText('مستلمة')
  // The word for received is also part of the one for partly received, so it is the missing button
  // that shows nothing is left to receive.
  await expect(page.getByRole('button', { name: 'استلام', exact: true })).toHaveCount(0)

  await open('supplier-returns')
  await page.getByRole('button', { name: 'مرتجع جديد' }).click()
  await dialog.getByLabel('المورد', { exact: true }).selectOption('مؤسسة النخيل')
  await dialog.getByRole('combobox', { name: 'إضافة منتج' }).focus()
  await scan(page, tea)
  // The cost of 5 and the tax that was paid with it.
  await expect(dialog.getByLabel('السعر 1')).toHaveValue('5.75')
  await dialog.getByLabel('الكمية 1').fill('4')
  await dialog.getByRole('button', { name: 'حفظ', exact: true }).click()
  await expect(page.getByText('تم إنشاء المرتجع بنجاح')).toBeVisible()

  await open('suppliers')
  await page.getByRole('button', { name: 'تسجيل دفعة' }).click()
  // 299.00 less the 23.00 returned leaves 276.00 owed, so this is the smallest sum that is too
  // much.
  await dialog.getByLabel('المبلغ *').fill('276.01')
  await page.keyboard.press('Enter')
  await expect(dialog.getByText('المبلغ يزيد عن الرصيد المستحق')).toBeVisible()
  await dialog.getByLabel('المبلغ *').fill('200')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/تم تسجيل دفعة 200.00/)).toBeVisible()

  await page.getByRole('row', { name: /مؤسسة النخيل/ }).click()
  await dialog.getByRole('button', { name: 'كشف الحساب' }).click()
  const balances = dialog.locator('tbody tr td:last-child')
  // The first receipt was 5 milk at 4, with tax 23.00. The second was 24 tea, 5 milk and the
  // phone, 240 and with tax 276.00, which makes 299.00. The return of 4 at 5.75 takes off 23.00,
  // and the payment 200.
  await expect(balances).toHaveText([/^23.00/, /^299.00/, /^276.00/, /^76.00/])
  expect((await suppliersApi.all(store.owner))[0]?.balance).toBe(76)
  expect(await faultsInBooks(store.id)).toEqual([])
})
