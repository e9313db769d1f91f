/*
 * Counts three products on a phone, by scanner and touch, while two of them are being sold. One
 * sale comes before its item is counted and one after, so the result shows whether completing the
 * count respects both. The stock and the books are read from the server at the end.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('shelves are counted with a scanner while the shop sells', async ({ page }) => {
  const store = await newStore()
  const [rice, sugar] = [
    await newProduct(store, { name: 'أرز', barcode: '6281000000012', stock_qty: 10 }),
    await newProduct(store, { name: 'سكر', barcode: '6281000000029', stock_qty: 10 }),
  ]
  await newProduct(store, { name: 'شاي', stock_qty: 10 })
  await page.goto(`${store.address}/${store.slug}pos/inventory-count`)
  await signIn(page, store)
  await page.getByRole('button', { name: 'جرد جديد' }).tap()
  await page.getByRole('button', { name: 'إنشاء' }).tap()
  await expect(page.getByText('تم إنشاء الجرد (3 صنف)')).toBeVisible()
  await expect(page.getByText('شاي')).toBeVisible()

  // Sold before rice is counted: the stock falls from 10 to 8, so a count of 8 is a match.
  await sell(store.owner, saleOf([{ product: rice, quantity: 2 }]))
  await page.getByLabel('بحث بالاسم أو مسح الباركود').tap()
  await scan(page, '6281000000012')
  await expect(page.getByRole('dialog', { name: 'أرز' })).toBeVisible()
  // Scanned again with its dialog open. The stock of 8 at the end shows that no digit of the
  // barcode got into the quantity.
  await scan(page, '6281000000012')
  await page.keyboard.type('8')
  // The next scan also confirms what was typed.
  await scan(page, '6281000000029')
  await expect(page.getByRole('dialog', { name: 'سكر' })).toBeVisible()
  await page.keyboard.type('9')
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('بحث بالاسم أو مسح الباركود')).toBeFocused()
  await scan(page, '6281000000999')
  await expect(page.getByText('لا يوجد صنف بهذا الاسم أو الباركود')).toBeVisible()
  // Sold after sugar was counted as 9 of 10. The missing piece and the sold one both come off: 10
  // - 1 - 1 = 8, not the 9 that was counted.
  await sell(store.owner, saleOf([{ product: sugar, quantity: 1 }]))

  await page.getByRole('button', { name: 'إتمام الجرد' }).tap()
  await page.getByRole('button', { name: 'إتمام', exact: true }).tap()
  await expect(page.getByText('تم إتمام الجرد (مطابق: 1، زيادة: 0، نقص: 1)')).toBeVisible()
  // By name the order is rice, sugar, tea. Tea was never counted and keeps its 10.
  const products = await store.owner.select('products', { select: 'stock_qty', order: 'name.asc' })
  expect(products).toEqual([{ stock_qty: 8 }, { stock_qty: 8 }, { stock_qty: 10 }])
  expect(await faultsInBooks(store.id)).toEqual([])
})
