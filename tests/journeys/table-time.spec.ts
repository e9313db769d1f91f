/*
 * Takes one session at a table from its price to a paid bill, through the pages that a cashier
 * uses. The session's product sells at 0, so the whole amount comes from the rate typed into the
 * dialog. Stopping puts that amount on the table's order, which then becomes a sale paid in cash.
 */
import { expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('an hour at a table is agreed, stopped, and stands on the bill', async ({ page }) => {
  const store = await newStore({ type: 'cafe' })
  await store.owner.rpc('console_set_features', { p: { sessions: true, dine_in: true } })
  const time = await newProduct(store, { name: 'جلسة', sell_price: 0, is_service: true, stock_qty: 0 })
  await store.owner.insert('dining_tables', [{ name: '1' }, { name: '2', sort_order: 1 }])
  const dialog = page.getByRole('dialog')
  // Exact, since 'بدء' is also the beginning of 'بدء جلسة'.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })

  await page.goto(`${store.address}/${store.slug}pos/sessions`)
  await signIn(page, store)
  await expect(page.getByText('لم يُحدَّد «صنف بند الجلسة»')).toBeVisible()
  // Inserted behind the open page, so the reload must follow.
  await store.owner.insert('settings', { key: 'session_product_id', value: time.id })
  await page.reload()
  await button('بدء جلسة').first().click()
  await button('بدء').click()
  await expect(dialog).toContainText('أدخل سعر الساعة')
  await dialog.getByLabel('سعر الساعة').fill('٢٠')
  await dialog.getByLabel('الحد الأدنى (دقائق)').fill('60')
  await dialog.getByText('السعر لكل رأس').click()
  await dialog.getByRole('textbox', { name: 'عدد الضيوف' }).fill('3')
  // 20 an hour × 3 guests = 60, with the 20 typed in Arabic digits.
  await expect(dialog).toContainText(/كل ساعة ≈ 60\.00/)
  await button('بدء').click()
  await expect(page.getByText('بدأت الجلسة على 1')).toBeVisible()

  await button('إيقاف').click()
  // The session ran for moments only, yet the minimum bills a full hour.
  await expect(dialog).toContainText(/\(الحد الأدنى 60 د\) — المبلغ التقريبي 60\.00/)
  await button('إيقاف وإضافة للطلب').click()
  await expect(page.getByText(/أُوقفت الجلسة — 60 د بمبلغ 60\.00.* على طلب الطاولة/)).toBeVisible()
  await button('الطلبات').click()
  await page.getByRole('button', { name: /^1 .*مشغولة/ }).click()
  await expect(dialog).toContainText('جلسة')
  await button('تحويل لفاتورة').click()
  await button('نقدي فوري').click()
  // 60 × 1.15 = 69.
  const orders = () => store.owner.select('orders', { select: 'status,sales(total)' })
  // With tax.
  await expect.poll(orders).toEqual([{ status: 'closed', sales: { total: 69 } }])
})
