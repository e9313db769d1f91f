/*
 * Drives the sales pages of a store in a real browser: looking up, printing, refunding and voiding
 * invoices, matching bank transfers, and a sale made without a connection. The first two tests
 * make their sales through the owner's API client and open the pages afterwards, so the lists
 * already hold known amounts. The third rings its sale up in the page itself, because it needs one
 * that starts on the device. The first two end by asking for faults in the store's books, so a
 * page that looks right over wrong bookings still fails.
 */
import { expect, type Page } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { asOnOlderTablets } from '#tests/harness/older-browser.ts'
import { printedText } from '#tests/harness/printed-text.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { sell as sellAtTill, test } from './till/shop.ts'

async function openPage(page: Page, store: TestStore, path: string): Promise<void> {
  // Comes before the goto, so that it is in place when the application first loads.
  await asOnOlderTablets(page)
  await page.goto(`${store.address}/${store.slug}pos${path}`)
  await signIn(page, store)
}

test('an invoice is found, printed again and refunded; another one is voided', async ({ page }) => {
  const store = await newStore()
  const tea = await newProduct(store, { name: 'شاي أخضر', sell_price: 20 })
  const sold = await sell(store.owner, saleOf([{ product: tea, quantity: 2 }]))
  const wrong = await sell(store.owner, saleOf([{ product: tea, quantity: 5 }]))
  // This is a function, not a text: it is handed to expect.poll below, which calls it again until
  // the invoice number has been printed.
  const paper = await printedText(page)
  await openPage(page, store, '/sales')
  const total = page.getByRole('region', { name: 'الأرقام' })
  // With 15 % tax the two sales come to 2 × 20 × 1.15 = 46.00 and 5 × 20 × 1.15 = 115.00, together
  // 161.00.
  await expect(total).toContainText('161.00')

  // The end of the number is enough to find an invoice: INV-000001 would be looked up as 00001.
  // The figures follow the search, so only the 46.00 of the first sale is left.
  await page.getByRole('searchbox', { name: 'بحث' }).fill(sold.invoice_number.slice(-5))
  await expect(total).toContainText('46.00')
  await page.getByRole('row', { name: sold.invoice_number }).click()
  // A locator is looked up anew at each use, so this one serves for the invoice, the question
  // before voiding and the refund's details alike.
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('شاي أخضر')
  await dialog.getByRole('button', { name: 'طباعة', exact: true }).click()
  await expect.poll(paper).toContain(sold.invoice_number)

  await dialog.getByRole('button', { name: 'مرتجع من الفاتورة' }).click()
  // The refund starts with nothing chosen. One press takes back one of the two pieces, 20 × 1.15 =
  // 23.00.
  await dialog.getByRole('button', { name: 'زيادة' }).click()
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  await expect(page.getByText(/تم إنشاء المرتجع بنجاح.*23\.00/)).toBeVisible()

  // The search still holds the other invoice's number and would keep this row out of the list.
  await page.getByRole('searchbox', { name: 'بحث' }).fill('')
  await page.getByRole('row', { name: wrong.invoice_number }).getByTitle('إلغاء الفاتورة').click()
  await dialog.getByRole('button', { name: 'إلغاء الفاتورة' }).click()
  await expect(page.getByRole('row', { name: wrong.invoice_number })).toContainText('ملغاة')
  // 161.00 less the voided 115.00. The refund of 23.00 does not lower this figure.
  await expect(total).toContainText('46.00')

  await page.goto(`${store.address}/${store.slug}pos/refunds`)
  await page.getByRole('row', { name: sold.invoice_number }).click()
  await expect(dialog).toContainText('مرتجع نقدي')
  await expect(dialog).toContainText('شاي أخضر')
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('a bank transfer that arrived counts; one that did not gives goods and cash back', async ({ page }) => {
  const store = await newStore({ country: 'SD' })
  const tea = await newProduct(store, { stock_qty: 10 })
  // Both sales are alike in goods and amount, so the last four digits are what tells their rows
  // apart on the matching page.
  const paid = (digits: string, more: object) =>
    sell(store.owner, saleOf([{ product: tea, quantity: 2 }], { ...more, meta: { trx_last4: digits } }))
  const found = await paid('1234', { payment_method: 'bankak' })
  // Two pieces cost 23.00 here, paid as 10 in cash and 13 by transfer. Only the cash part ever
  // reached the drawer, so only 10.00 is to be handed back when the transfer is refused.
  const missing = await paid('9876', {
    payment_method: 'split',
    payment_details: { cash: 10, bankak: 13 },
  })
  await openPage(page, store, '/sales')
  await expect(page.getByText(/لديك 2 عملية تحويل/)).toBeVisible()
  await page.getByRole('link', { name: 'صفحة مطابقة التحويلات' }).click()

  const dialog = page.getByRole('dialog')
  await page.getByRole('row', { name: '#1234' }).getByRole('button', { name: 'تأكيد المطابقة' }).click()
  await dialog.getByRole('button', { name: 'تأكيد وصول المبلغ واعتماد العملية' }).click()
  await expect(page.getByText(`تم تأكيد المطابقة واعتماد الفاتورة ${found.invoice_number}`)).toBeVisible()

  await page.getByRole('row', { name: '#9876' }).getByRole('button', { name: 'رفض' }).click()
  await expect(dialog).toContainText(/أعد إلى العميل 10\.00 .* نقداً/)
  await dialog.getByLabel('سبب الرفض (اختياري)').fill('ليس في الكشف')
  await dialog.getByRole('button', { name: 'تأكيد رفض التحويل وإلغاء الفاتورة' }).click()
  await expect(page.getByText('لا توجد تحويلات بنكك بانتظار المطابقة حالياً')).toBeVisible()

  await page.getByRole('tab', { name: /مرفوضة/ }).click()
  await page.getByRole('link', { name: missing.invoice_number }).click()
  await expect(dialog).toContainText('رُفضت المطابقة وأُلغيت الفاتورة')
  await expect(dialog).toContainText('ليس في الكشف')
  await expect(page).toHaveURL(/\/sales$/)
  // Each sale took 2 of the 10 pieces. The confirmed one keeps its goods and the refused one
  // returns them: 10 - 2 - 2 + 2 = 8.
  expect(await store.owner.select('products', { select: 'stock_qty' })).toEqual([{ stock_qty: 8 }])
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('a sale made offline stands in the list until its invoice takes its place', async ({ shop, page }) => {
  await shop.openOn(page)
  await page.getByRole('link', { name: 'فواتير المبيعات' }).first().click()
  // The empty list has to be loaded before the connection goes, or the page would have nothing to
  // show the offline sale in.
  await expect(page.getByText('لا توجد مبيعات')).toBeVisible()
  await page.context().setOffline(true)
  const { invoiceNumber: number } = await sellAtTill(page, shop.product)
  const row = page.getByRole('row', { name: number })
  await row.click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('فاتورة محفوظة على هذا الجهاز')
  await page.context().setOffline(false)
  // The dialog stays open while the sale is sent, and changes to the server's invoice without
  // being opened again.
  await expect(dialog).toContainText('INV-000001')
  await dialog.getByRole('button', { name: 'إغلاق', exact: true }).last().click()
  // The row is found by the number the device gave. It has to go once the invoice is there, or the
  // sale would stand in the list twice.
  await expect(row).toBeHidden()
})
