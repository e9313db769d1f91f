/*
 * Types and scans as if the keyboard were set to Arabic, and checks that codes come out in Latin
 * letters while names remain Arabic. It goes through the places where input may land: the till's
 * search with and without focus, the change screen, the return dialog, the product list and the
 * product form. Cart amounts show how often a scan was counted, so the order of scans matters.
 */
import { expect, test } from '@playwright/test'
import { scanInArabic, typeInArabic } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('while the computer writes Arabic, scanned codes are found all the same, and names stay Arabic', async ({
  page,
}) => {
  const store = await newStore({ type: 'grocery' })
  const lamp = await newProduct(store, { name: 'مصباح', barcode: 'K400127', sell_price: 120 })
  // This code is the tail of the two longer ones, so a scan that lost its first letters would put
  // this product in the cart instead.
  await newProduct(store, { name: 'علكة', barcode: '400127', sell_price: 5 })
  await newProduct(store, { name: 'فلتر', barcode: 'Bt-7.G400127', sell_price: 60 })
  await newProduct(store, { name: 'شاي500', sell_price: 9 })
  await store.owner.rpc('open_shift', { p_opening: 500 })
  const { invoice_number: number } = await sell(store.owner, saleOf([{ product: lamp, quantity: 1 }]))
  await signIn(page, store)
  const search = page.getByRole('textbox', { name: 'بحث', exact: true })
  const line = (name: string) => page.locator('[data-line]', { hasText: name })
  // With the focus taken away, the next keys reach the page rather than the search field.
  const besideSearch = () => page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await expect(search).toBeFocused()

  await scanInArabic(page, 'K400127', 'Bt-7.G400127')
  await expect(line('مصباح')).toContainText('120.00')
  await besideSearch()
  await scanInArabic(page, 'K400127')
  // Two lamps at 120: the scan without focus counted once more, and only once.
  await expect(line('مصباح')).toContainText('240.00')
  await besideSearch()
  await scanInArabic(page, 'Bt-7.G400127')
  // 2 × 60, one from the pair of scans above and one from this scan.
  await expect(line('فلتر')).toContainText('120.00')
  await expect(line('علكة')).toBeHidden()

  // The next customer's first product ends the change screen, and none of its letters is lost.
  await page.keyboard.press('F2')
  // The cart holds 240 + 120 before tax, so 1000 leaves change to give and the change screen
  // appears.
  await page.getByRole('dialog').getByLabel('المبلغ المدفوع').fill('1000')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog')).toContainText('الباقي للعميل')
  await scanInArabic(page, 'Bt-7.G400127')
  await expect(line('فلتر')).toContainText('60.00')
  await expect(line('علكة')).toBeHidden()

  // The keys a, h, d give ش, ا, ي on an Arabic layout, so this is a name typed by hand and must
  // not be turned back into Latin.
  await typeInArabic(page, 'ahd500')
  await expect(line('شاي500')).toContainText('9.00')
  await besideSearch()
  await typeInArabic(page, 'ahd500')
  await expect(line('شاي500')).toContainText('18.00')

  await page.keyboard.press('F4')
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByLabel('رقم الفاتورة أو الباركود')).toBeFocused()
  await scanInArabic(page, number)
  await expect(dialog.getByLabel('الكمية المرتجعة')).toBeFocused()
  await expect(dialog).toContainText('مصباح')
  await dialog.getByRole('radio', { name: 'استبدال' }).click()
  await dialog.getByLabel('ابحث عن منتج بديل').click()
  await scanInArabic(page, 'Bt-7.G400127')
  // The substitute costs 60, and 15 percent tax makes it 69.
  await expect(dialog).toContainText(/إجمالي البديل\s*69\.00/)

  await page.goto(`${store.address}/${store.slug}pos/products`)
  const list = page.getByRole('searchbox')
  await list.fill('قديم ')
  // The old text is selected, so the scan must replace it and not be added to it.
  await list.selectText()
  await scanInArabic(page, 'K400127')
  await expect(list).toHaveValue('K400127')
  // The heading and the one product found.
  await expect(page.getByRole('row')).toHaveCount(2)
  await page.getByRole('button', { name: 'إضافة منتج' }).first().click()
  await page.getByLabel('الباركود', { exact: true }).click()
  await scanInArabic(page, 'NGK5510')
  await expect(page.getByLabel('الباركود', { exact: true })).toHaveValue('NGK5510')
  await page.getByLabel('اسم المنتج', { exact: true }).click()
  // The same form keeps Arabic in the name field, though the barcode field just above turned it
  // into Latin.
  await typeInArabic(page, 'ahd500')
  await expect(page.getByLabel('اسم المنتج', { exact: true })).toHaveValue('شاي500')
})
