/*
 * Lets an owner and a till work side by side, each in a browser context of its own, to check that
 * offers reach the till and are priced alike on screen, on paper and on the server. The owner
 * creates two offers; the till sells three pieces with the line up, then down, then after one
 * offer has been stopped. The sales build on each other, because the refund and the report at the
 * end count all of them. A helper records what the cart shows from frame to frame, to catch a
 * price that appears only briefly.
 */
import { expect, type Page } from '@playwright/test'
import { activityLogApi } from '#src/domain/activity/activity-log.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { textOnDevice } from '#tests/harness/device.ts'
import { withAgent } from '#tests/harness/print-agent.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { postedSales, test } from './till/shop.ts'

const lines = (page: Page) => page.locator('[data-line]')
const receipt = (page: Page) => page.frameLocator('#__vantu_receipt_print__').locator('body')

test('a week of offers: made by the owner, given by the till with and without a line, refunded as they were', async ({
  shop,
  page,
  browser,
}) => {
  // Two people and a reload: on a busy machine that takes longer than others.
  test.slow()
  const { store, product } = shop
  // A context of its own keeps the owner's session apart from the till's.
  const office = await (await browser.newContext({ locale: 'ar-SA' })).newPage()
  await office.goto(`${store.address}/${store.slug}pos/promotions`)
  await signIn(office, store)
  const editor = office.getByRole('dialog')
  const save = () => editor.getByRole('button', { name: 'حفظ', exact: true }).click()

  await office.getByRole('button', { name: 'إضافة عرض' }).click()
  await editor.getByLabel('اسم العرض').fill('الثالثة هدية')
  await editor.getByRole('button', { name: 'اشترِ X واحصل Y' }).click()
  await editor.getByLabel('يُطبَّق على').selectOption('product')
  // Saved without a product first, to see that the form asks for one.
  await save()
  await expect(office.getByText('اختر الصنف', { exact: true })).toBeVisible()
  await editor.getByLabel('اختر الصنف (أو أضف عدة أحجام/أصناف)').fill(product.name)
  await office.getByRole('option', { name: product.name }).click()
  await save()
  await expect(office.getByRole('listitem').filter({ hasText: 'الثالثة هدية' })).toContainText(
    `اشترِ 2 واحصل على 1 مجاناً`,
  )
  await office.getByRole('button', { name: 'إضافة عرض' }).click()
  await editor.getByLabel('اسم العرض').fill('أسبوع التوفير')
  // Typed in Arabic-Indic digits; it has to be read as 10.
  await editor.getByLabel('نسبة الخصم %').fill('١٠')
  await save()
  await expect(office.getByText('جارٍ', { exact: true })).toHaveCount(2)

  await withAgent(page, { url: '' }, { printTransport: 'browser', openCashDrawer: false })
  await shop.openOn(page)
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  // Until they have come for the first time, the till can't know of any.
  await expect.poll(() => textOnDevice(page)).toContain('الثالثة هدية')
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  await page.waitForFunction(() => window.till)

  // Three pieces at 10: one is free, and 10 percent of 30 come off the invoice.
  const pictures = await everyPicture(page)
  await scan(page, product.barcode, product.barcode, product.barcode)
  await expect(lines(page)).toContainText('عرض: الثالثة هدية')
  const withThree = (await pictures()).filter((text) => text.includes('30.00') || text.includes('20.00'))
  // Three pieces must never be shown at the full 30.00, not even for one frame before the offer is
  // applied.
  expect(withThree.filter((text) => text.includes('30.00'))).toEqual([])
  await page.keyboard.press('F2')
  const payment = page.getByRole('dialog')
  await expect(payment).toContainText('عرض: أسبوع التوفير')
  // 30 − 10 for the free piece − 3 for the week's offer = 17, and with 15 percent tax 19.55. The
  // receipt's saving of 13.00 is the same 10 + 3, without tax.
  await expect(payment.getByLabel('المبلغ المدفوع')).toHaveValue('19.55')
  await page.keyboard.press('Enter')
  // Read at once: it goes a second after it was printed. The mark holds the sign before its number.
  const paper = receipt(page).filter({ hasText: '★ وفّرت اليوم 13.00' })
  await expect(paper.filter({ hasText: 'عرض: الثالثة هدية \u200E−10.00' })).toBeVisible()
  await expect(lines(page)).toHaveCount(0)

  await page.context().setOffline(true)
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
  // Reloading with the line down makes the till start from what the device holds, offers included.
  await page.reload()
  await page.waitForFunction(() => window.till)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  await scan(page, product.barcode, product.barcode, product.barcode)
  await expect(lines(page)).toContainText('عرض: الثالثة هدية')
  await page.getByRole('button', { name: 'شبكة فوري' }).click()
  await expect(payment).toContainText('حُفظت الفاتورة بلا اتصال')
  await page.context().setOffline(false)
  const totals = async () => (await postedSales(shop)).map(({ total }) => total)
  // The sale made offline has to reach the server with the same total as the one made online.
  await expect.poll(totals, { timeout: 30_000 }).toEqual([19.55, 19.55])
  expect((await activityLogApi.search(store.owner, { search: 'العروض' })).rows).toEqual([])

  // The till has not heard of it yet: it takes over what the server says, and the next press goes through.
  await office
    .getByRole('listitem')
    .filter({ hasText: 'أسبوع التوفير' })
    .getByRole('switch', { name: 'إيقاف العرض' })
    .click()
  await expect(office.getByText('متوقف', { exact: true })).toBeVisible()
  await scan(page, product.barcode, product.barcode, product.barcode)
  await page.keyboard.press('F2')
  // Still the old price, since the till doesn't know that the offer was stopped. The server
  // refuses it, and the total becomes (30 − 10) × 1.15 = 23.00.
  await expect(payment.getByLabel('المبلغ المدفوع')).toHaveValue('19.55')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/تغيّرت العروض السارية/)).toBeVisible()
  await expect(payment.getByLabel('المبلغ المدفوع')).toHaveValue('23.00')
  await payment.getByRole('button', { name: 'تأكيد البيع' }).click()
  await expect.poll(totals).toEqual([19.55, 19.55, 23])
  await scan(page, product.barcode, product.barcode, product.barcode)
  await page.keyboard.press('F2')
  // The next cart starts at the new price at once, so the till has kept what it learned. This cart
  // is never paid and doesn't count in the report.
  await expect(payment.getByLabel('المبلغ المدفوع')).toHaveValue('23.00')

  const [first] = await postedSales(shop)
  const back = [{ product_id: product.id, quantity: 3 }]
  const refund = await store.owner.rpc('post_refund', {
    p_refund: { sale_id: first?.id as string },
    p_items: back,
  })
  // All three pieces go back for the 19.55 that was paid, not for their undiscounted price.
  expect(refund).toMatchObject({ total: 19.55 })
  // The refunded sale is taken out again. The free piece was given in three sales, which leaves 2
  // × 10 = 20; the week's offer was given in two, which leaves 1 × 3.
  expect(await store.owner.rpc('report_promotions', {})).toMatchObject({
    rules: [
      { name: 'الثالثة هدية', applications: 2, discount: 20 },
      { name: 'أسبوع التوفير', applications: 1, discount: 3, is_active: false },
    ],
    sales_with_promotions: 2,
  })
  expect(await faultsInBooks(store.id)).toEqual([])
  // This context was opened by hand, so the test closes it itself.
  await office.context().close()
})

/** What the cart says at each picture that the screen draws from now on. */
async function everyPicture(page: Page): Promise<() => Promise<string[]>> {
  await page.evaluate(() => {
    // A set keeps each text once, however many frames show it. An empty string stands for a frame
    // without a cart line.
    const seen = new Set<string>()
    Object.assign(window, { pictures: seen })
    const look = () => {
      seen.add(document.querySelector('[data-line]')?.textContent ?? '')
      // Each look asks for the next one, so recording continues until the page is reloaded or
      // left, and the set is lost with it.
      requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  // Reads the set at the moment of the call and copies it into an array, so the caller can wait
  // for the cart to settle first.
  return () => page.evaluate(() => [...(window as unknown as { pictures: Set<string> }).pictures])
}
