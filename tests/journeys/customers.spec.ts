/*
 * Follows a wholesale customer from his first entry through a special price, a sale on credit, two
 * payments and his statement to a deletion that is refused. The sale is posted by the owner's
 * client, so the page is reloaded to see it. The amounts build on one another: 2 pieces at 100
 * with 15 percent on top make 230, paid as 100 and then 130.
 */
import { expect, type Page, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

test('a customer buys on credit for the first time, pays in two parts, one without a line, and ends with a settled statement', async ({
  page,
  context,
}) => {
  const store = await newStore({ type: 'wholesale' })
  const rice = await newProduct(store, { name: 'أرز', sell_price: 100, wholesale_price: 90 })
  await page.goto(`${store.address}/${store.slug}pos/customers`)
  await signIn(page, store)
  await button(page, 'إضافة عميل').click()
  await page.keyboard.press('Enter')
  await expect(page.getByText('هذا الحقل مطلوب')).toBeVisible()
  await page.keyboard.type('مطعم البيت')
  // Copied out of a chat; the digit that is missing is typed where it belongs.
  await field(page, 'رقم الهاتف').fill('\u202A٠٥٥١٢٣٤٦٧\u202C')
  // Two steps back put the caret before the 6, so the 5 turns 055123467 into 0551234567.
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('٥')
  await expect(field(page, 'رقم الهاتف')).toHaveValue('0551234567')
  // Arabic digits with the Arabic decimal sign; it is stored as 250.125, checked further down.
  await field(page, 'سقف الدين (0 = بدون حد)').fill('٢٥٠٫١٢٥')
  await field(page, 'شروط الائتمان — أيام الاستحقاق (فارغ = الافتراضي العام)').fill('15')
  await page.keyboard.press('Enter')
  const row = page.getByRole('row', { name: /مطعم البيت/ })
  await row.click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('15 يوماً')
  // He owes nothing yet, so there is nothing to pay off.
  await expect(button(page, 'تسجيل سداد')).toHaveCount(0)

  // A price of his own, as exact as it was typed.
  await button(page, 'أسعار خاصة').click()
  await button(page, 'إضافة منتج').click()
  await field(page, 'المنتج').fill('أر')
  await page.getByRole('option', { name: /أرز/ }).click()
  // What is proposed is the wholesale price, not the 100 of retail.
  await expect(field(page, 'السعر الخاص')).toHaveValue('90.00')
  await field(page, 'السعر الخاص').fill('88.125')
  await page.keyboard.press('Enter')
  await expect(dialog.getByText('لا توجد أسعار خاصة')).toHaveCount(0)
  await button(page, 'تعديل').click()
  // Opened again and saved untouched, the price must keep its third decimal.
  await expect(field(page, 'السعر الخاص')).toHaveValue('88.125')
  await button(page, 'حفظ').click()
  // The price dialog is closed, and the customer's own stays open beneath it.
  await expect(dialog).toHaveCount(1)
  expect(await store.owner.select('customer_prices', { select: 'price' })).toEqual([{ price: 88.125 }])

  const [customer] = (await store.owner.select('customers')) as { id: string; credit_limit: number }[]
  expect(customer?.credit_limit).toBe(250.125)
  const sale = { customer_id: customer?.id, payment_method: 'credit' }
  await sell(store.owner, saleOf([{ product: rice, quantity: 2 }], sale))

  await page.reload()
  await row.click()
  // 230 of 250.125 is 91.95 percent; it is cut off, not rounded up to 92.
  await expect(dialog).toContainText('91%')
  await button(page, 'تسجيل سداد').click()
  const amount = field(page, 'مبلغ السداد *')
  await expect(amount).toHaveValue('230.00')
  // One hundredth more than he owes is refused already.
  await amount.fill('230.01')
  await page.keyboard.press('Enter')
  await expect(dialog).toContainText('المبلغ أكبر من المديونية')
  await amount.fill('100')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/تم تسجيل سداد 100\.00/)).toBeVisible()
  await expect(dialog).toContainText('130.00')
  await context.setOffline(true)
  await button(page, 'تسجيل سداد').click()
  await page.getByRole('radio', { name: 'شبكة' }).click()
  await button(page, 'تأكيد السداد').click()
  // Nobody must take the money a second time because the server does not know of it yet.
  await expect(dialog).toContainText(/سداد بانتظار الإرسال:.*130\.00/)
  // The server still has him owing 130, but the payment waiting on the device takes the button
  // away.
  await expect(button(page, 'تسجيل سداد')).toHaveCount(0)
  await context.setOffline(false)
  await expect(dialog).not.toContainText('بانتظار الإرسال', { timeout: 30_000 })
  // Now it is gone for another reason: the debt itself is 0.
  await expect(button(page, 'تسجيل سداد')).toHaveCount(0)

  await button(page, 'كشف الحساب').click()
  const lines = dialog.getByRole('row')
  // The heading, the sale and two payments, with 230, 130 and 0 owed after each.
  await expect(lines).toHaveCount(4)
  await expect(lines.nth(1)).toContainText('230.00')
  await expect(lines.nth(2)).toContainText('130.00')
  await expect(lines.nth(3)).toContainText(/0\.00/)
  await button(page, 'إغلاق').last().click()

  // He is in the books by now.
  await button(page, 'حذف').click()
  // The first press asks, and the last button of that name in the page confirms.
  await button(page, 'حذف').last().click()
  await expect(page.getByText('لا يمكن الحذف — السجل مرتبط بسجلات أخرى')).toBeVisible()
  expect(await faultsInBooks(store.id)).toEqual([])
})
