/*
 * Checks how the till tells a scanner from fingers, and where the keyboard leads during a search.
 * The first test scans while a number field, a dialog or the opening of a shift has the focus, and
 * looks at both the cart and the field afterwards. The second walks through the matches of a name,
 * where a scan or a new name must not act on the match that still has the focus.
 */
import { expect, test } from '@playwright/test'
import { pause } from '#src/ui/scan-watch.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('a product scanned in front of a figure is sold, and never becomes one', async ({ page }) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'شاي', barcode: '6281000000024', sell_price: 5 })
  await newProduct(store, { name: 'قهوة', barcode: '12345670', sell_price: 9 })
  await signIn(page, store)
  /** At the pace of fingers, which then reach for the scanner. */
  const type = async (text: string) => {
    await page.keyboard.type(text, { delay: 90 })
    // Waits a little longer than the `pause` of the scan watch, so that the typed characters are
    // not taken for the start of the scan that follows.
    await page.waitForTimeout(pause + 50)
  }
  const told = page.getByRole('status')
  const line = (name: string) => page.locator('[data-line]', { hasText: name })
  const search = page.getByRole('textbox', { name: 'بحث', exact: true })

  await page.getByRole('radio', { name: 'توصيل' }).click()
  const fee = page.getByLabel('رسوم التوصيل')
  await fee.click()
  await type('7,5')
  await scan(page, '6281000000024')
  await expect(line('شاي')).toBeVisible()
  // The comma counts as a decimal point, and none of the scanned digits have stayed in the field.
  await expect(fee).toHaveValue('7.50')
  await expect(search).toHaveValue('')
  const phone = page.getByLabel('جوال العميل للتوصيل')
  await phone.click()
  await type('0551')
  await scan(page, '6281000000024')
  // The second scan raises the same line to 2 × 5 = 10.00, while the phone number keeps its four
  // digits.
  await expect(line('شاي')).toContainText('10.00')
  await expect(phone).toHaveValue('0551')

  // Over a dialog it goes nowhere, and the cashier is told.
  await line('شاي').click()
  await page.getByRole('button', { name: 'خصم', exact: true }).click()
  const discount = page.getByLabel('مبلغ الخصم')
  await type('2')
  await scan(page, '12345670')
  await expect(told).toContainText('لم يُضف الصنف الممسوح')
  await expect(discount).toHaveValue('2')
  await page.keyboard.press('Escape')
  // Looked at once the dialog is closed, to show that the refused scan was not merely put off
  // until then.
  await expect(line('قهوة')).toBeHidden()

  // A percentage is no amount, and nothing is sold at the full price in its place.
  await page.keyboard.press('F2')
  await page.getByLabel('خصم على الفاتورة (اختياري)').fill('10%')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toContainText('أدخل رقماً صحيحاً')
  await expect(page.getByRole('dialog')).toContainText('إتمام البيع')
  // The payment dialog is still open and the server has no sale, so the wrong entry stopped the
  // payment and was not read as zero.
  expect(await store.owner.select('sales')).toEqual([])
  await page.keyboard.press('Escape')

  await page.goto(`${store.address}/${store.slug}pos/shifts`)
  await page.getByRole('button', { name: 'فتح وردية' }).first().click()
  // This page has no cart, so the scan can only be refused. The field must stay empty, or a
  // barcode would become the opening cash.
  await page.getByRole('dialog').locator('[data-figure]').first().click()
  await scan(page, '6281000000024')
  await expect(told).toContainText('هذا الحقل للأرقام')
  await expect(page.getByRole('dialog').locator('[data-figure]').first()).toHaveValue('')
})

test('the arrows lead from a name into its matches, and Enter adds the one that they came to', async ({
  page,
}) => {
  const store = await newStore({ type: 'grocery' })
  // Two names share the word that is searched for. The third does not, and is scanned later.
  for (const [name, barcode] of [
    ['حليب طازج', '6281000000024'],
    ['حليب مجفف', '6281000000031'],
    ['شاي', '6281000000048'],
  ])
    await newProduct(store, { name, barcode, sell_price: 5 })
  await signIn(page, store)
  const line = (name: string) => page.locator('[data-line]', { hasText: name })
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  // Before the search has begun by itself.
  await page.keyboard.type('حليب')
  await page.keyboard.press('ArrowDown')
  await expect(page.locator('[data-entry]:focus')).toContainText('حليب')
  await page.keyboard.press('ArrowDown')
  // The order of the two matches is not laid down, so the test reads which one the second arrow
  // reached and expects that one in the cart.
  const second = (await page.locator('[data-entry]:focus').innerText()).includes('مجفف')
    ? 'حليب مجفف'
    : 'حليب طازج'
  await page.keyboard.press('Enter')
  await expect(line(second)).toBeVisible()
  // What is scanned from there counts, and not the match once more.
  await scan(page, '6281000000048')
  await expect(line('شاي')).toBeVisible()
  // Still 5.00, the price of one piece. Had the scanner's Enter added the focused match again, it
  // would be 10.00.
  await expect(line(second)).toContainText('5.00')

  const search = page.getByRole('textbox', { name: 'بحث', exact: true })
  await search.fill('حليب')
  await page.keyboard.press('ArrowDown')
  await expect(page.locator('[data-entry]:focus')).toContainText('حليب')
  await page.keyboard.press('Enter')
  // The next name begins anew, in Arabic too: `keyboard.type` would send those letters without their keys.
  const keys = await page.context().newCDPSession(page)
  // Sends one key press per letter, each with its `key` and its text, as an Arabic keyboard would.
  for (const key of 'شاي') await keys.send('Input.dispatchKeyEvent', { type: 'keyDown', key, text: key })
  // The exact value shows that the letters replaced the old name and were not added to it.
  await expect(search).toHaveValue('شاي')
})
