/*
 * Types two products into the quick entry table, has a taken barcode refused and corrected, then
 * raises the prices of all three products by a quarter. The stored rows at the end prove both
 * steps at once.
 */
import { expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('goods are typed into a table with the keyboard alone, and repriced together', async ({ page }) => {
  const store = await newStore({ type: 'grocery' })
  await newProduct(store, { name: 'شاي', barcode: '000001', sell_price: 10 })
  await page.goto(`${store.address}/${store.slug}pos/products`)
  await signIn(page, store)
  await page.getByRole('button', { name: 'إدخال سريع' }).click()
  const dialog = page.getByRole('dialog')

  await expect(dialog.getByLabel('اسم الصنف 1')).toBeFocused()
  for (const [name, price, cost, stock, barcode] of [
    ['سكر', '4.5', '3', '20', '000001'],
    ['ملح', '٢', '', '7', ''],
  ]) {
    for (const text of [name, price, cost, stock, barcode]) {
      // An empty cell gets Enter alone, which moves on and leaves the cell blank. The salt thus
      // has neither cost nor barcode, and its price is typed as an Arabic digit.
      if (text) await page.keyboard.type(text, { delay: 60 })
      await page.keyboard.press('Enter')
    }
  }
  await dialog.getByRole('button', { name: 'حفظ 2 صنف' }).click()
  await expect(page.getByText('الباركود "000001" مستخدم مسبقاً أو مكرر في الجدول')).toBeVisible()
  // The table keeps its rows after the refusal, so one corrected cell is enough.
  await dialog.getByLabel('الباركود 1').fill('62811')
  await dialog.getByRole('button', { name: 'حفظ 2 صنف' }).click()
  await expect(page.getByText('تمت إضافة 2 صنف دفعة واحدة بنجاح')).toBeVisible()

  await page.getByRole('button', { name: 'أدوات المنتجات' }).click()
  await page.getByRole('menuitem', { name: 'تحديث بسعر الصرف' }).click()
  await dialog.getByRole('button', { name: '+25%' }).click()
  await expect(dialog.getByText('معاينة فورية على عيّنة من أصنافك:')).toBeVisible()
  await dialog.getByRole('button', { name: 'تطبيق التحديث على الأصناف' }).click()
  await expect(page.getByText('تم تحديث أسعار 3 صنف بنجاح')).toBeVisible()

  const products = await store.owner.select('products', {
    select: 'name,barcode,sell_price,cost_price,stock_qty',
    order: 'sell_price.asc',
  })
  // Sorted by the new price: 2 becomes 2.5, 4.5 becomes 5.625 and is stored as 5.63, and 10
  // becomes 12.5. Costs stay as typed. The list must have exactly three entries, so the refused
  // save may have left nothing behind.
  expect(products).toMatchObject([
    // The first code of the store's own numbering is taken.
    { name: 'ملح', barcode: '000002', sell_price: 2.5, cost_price: 0, stock_qty: 7 },
    { name: 'سكر', barcode: '62811', sell_price: 5.63, cost_price: 3, stock_qty: 20 },
    { name: 'شاي', sell_price: 12.5 },
  ])
})
