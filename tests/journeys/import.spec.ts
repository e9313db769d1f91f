/*
 * Uploads semicolon-separated price lists to the product import and compares the preview and the
 * resulting database rows with what the file said. The first journey corrects a faulty file and
 * loses the connection between two batches; the second deals with what spreadsheets do to
 * barcodes, dates and total rows. Each makes its own store and builds its file in memory, so the
 * expected counts follow directly from the rows written here.
 */
import { expect, test } from '@playwright/test'
import { keptOnDevice } from '#tests/harness/device.ts'
import { asOnOlderTablets } from '#tests/harness/older-browser.ts'
import { routeFromNow } from '#tests/harness/route.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

const head = 'الاسم*;الباركود;القسم;سعر البيع;الكمية'

test('bad rows are mended in the file, and the import goes on where the line broke', async ({
  page,
  context,
}) => {
  const store = await newStore()
  const tea = await newProduct(store, { name: 'شاي', barcode: '111', cost_price: 3, stock_qty: 10 })
  // Enough rows to need more than one batch. Their barcodes run from 5000 to 5599 and so never
  // meet 111 or 112, which the hand-written rows use.
  const many = Array.from({ length: 600 }, (_, index) => `منتج ${index};${5000 + index};أغذية;2.5;1`)
  // The rows under test go before the 600 fillers, behind a byte order mark that marks the text as
  // UTF-8.
  const choose = async (...rows: string[]) =>
    page.locator('input[type=file]').setInputFiles({
      name: 'products.csv',
      mimeType: 'text/csv',
      buffer: Buffer.from(`\uFEFF${[head, ...rows, ...many].join('\r\n')}`),
    })

  await asOnOlderTablets(page)
  await page.goto(`${store.address}/${store.slug}pos/products`)
  await signIn(page, store)
  await keptOnDevice(page)
  await page.getByRole('button', { name: 'استيراد', exact: true }).click()
  await choose('شاي أخضر;111;أغذية;خمسة;4', ';112;أغذية;5;')
  await page.getByRole('button', { name: /أخطاء/ }).click()
  const rows = page.getByRole('row')
  // Two faulty rows and the heading make three, so the faults start at index 1.
  await expect(rows).toHaveCount(3)
  await expect(rows.nth(1)).toContainText('سعر البيع غير صالح')
  await expect(rows.nth(2)).toContainText('الاسم مطلوب')

  await page.getByRole('button', { name: 'ملف آخر' }).click()
  // The first row carries the barcode of the existing tea and must update it. The second spells
  // the category differently, which must not create another category.
  await choose('شاي أخضر;111;أغذية;5;4', 'سكر;112;اغذيه;5;')
  await expect(page.getByRole('button', { name: /أخطاء/ })).toContainText('0')
  await page.getByRole('button', { name: 'إضافة للرصيد' }).click()

  let batches = 0
  await routeFromNow(page, '**/rpc/import_products', async (route) => {
    // Only the second request is cut off, after the first has carried 500 rows. Later requests
    // pass, so the import can finish once the line is back, without another click.
    if (++batches === 2) await context.setOffline(true)
    await route.continue()
  })
  await page.getByRole('button', { name: 'استيراد 602 منتج' }).click()
  await expect(page.getByText('توقّف الاستيراد بعد 500 من 602 صف')).toBeVisible()
  await context.setOffline(false)
  await expect(page.getByText('تم الاستيراد بنجاح')).toBeVisible()
  await expect(page.getByText('أُضيف: 601')).toBeVisible()

  // The file has 602 rows: one updates the tea and 601 are new, which with the tea makes 602
  // products. Rows sent twice after the break would show up here or in the stock below.
  expect(await store.owner.count('products')).toBe(602)
  expect(await store.owner.count('categories', { name: 'in.(أغذية,اغذيه)' })).toBe(1)
  const [updated] = await store.owner.select('products', { filters: { id: `eq.${tea.id}` } })
  // The stock is added to, 10 + 4 = 14, while the cost price, which the file has no column for,
  // stays at 3.
  expect(updated).toMatchObject({ name: 'شاي أخضر', cost_price: 3, sell_price: 5, stock_qty: 14 })
})

test('a price list from a spreadsheet changes prices, and neither stock nor the order of its days', async ({
  page,
}) => {
  const store = await newStore({ type: 'pharmacy' })
  const tea = await newProduct(store, { name: 'شاي', barcode: '000005', sell_price: 11, stock_qty: 453 })
  await page.goto(`${store.address}/${store.slug}pos/products/import`)
  await signIn(page, store)
  // The barcode has lost its leading zeros and must still find 000005. The date can be read as 5
  // January or 1 May, and the last row is a sum without a barcode.
  const lines = ['الاسم;الباركود;سعر البيع;الكمية;تاريخ الانتهاء', 'شاي;5;6;460;1/5/2027', 'الإجمالي;;;460;']
  await page.locator('input[type=file]').setInputFiles({
    name: 'products.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(`\uFEFF${lines.join('\r\n')}`),
  })
  await expect(page.getByRole('row', { name: 'شاي' })).toContainText('السعر الآن 11')
  await expect(page.getByRole('row', { name: 'شاي' })).toContainText('الرصيد الآن 453')
  await expect(page.getByText('صف إجمالي، لا يُستورد')).toBeVisible()
  await expect(page.getByText('صفوف تغيّر الرصيد: 1')).toBeVisible()
  await page.getByRole('button', { name: 'بلا تغيير' }).click()
  await expect(page.getByText('صفوف تغيّر الرصيد: 0')).toBeVisible()
  // The ambiguous date is settled by hand: month first, which is stored as 2027-01-05.
  await page.getByRole('button', { name: '5 يناير 2027' }).click()
  await page.getByRole('button', { name: 'استيراد 1 منتج' }).click()
  await expect(page.getByText('تم الاستيراد بنجاح')).toBeVisible()
  const products = await store.owner.select('products', {
    select: 'id,barcode,sell_price,stock_qty,expiry_date',
  })
  const expected = { barcode: '000005', sell_price: 6, stock_qty: 453, expiry_date: '2027-01-05' }
  // Comparing the whole list also proves that the barcode 5 did not add a second product.
  expect(products).toEqual([{ id: tea.id, ...expected }])
})
