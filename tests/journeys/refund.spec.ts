/*
 * Takes goods back at the till and checks that money, stock and books agree with what the dialog
 * said. The tests sell through the server first, then open the returns with F4, find the invoice
 * and confirm. Between opening and confirming, something often changes: goods are sold or returned
 * at another till, or an answer is lost, and pressing confirm again must finish the work without
 * doing any of it twice. The last test does the same with keys and scanner, where the focus
 * decides what each key means.
 */
import { expect } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { test } from './till/shop.ts'

test('what the dialog says to hand over and to collect is what the drawer then expects', async ({ page }) => {
  const store = await newStore({ type: 'electronics' })
  const phone = await newProduct(store, { name: 'هاتف', sell_price: 100, stock_qty: 0, track_serial: true })
  const cover = await newProduct(store, { name: 'غطاء', sell_price: 20 })
  const charger = await newProduct(store, { name: 'شاحن', sell_price: 40, stock_qty: 1 })
  const shift = (await store.owner.rpc('open_shift', { p_opening: 500 })) as { id: string }
  const serials_json = ['IMEI-1', 'IMEI-2']
  // Paid by card, so the drawer still expects its opening 500 and every later change comes from
  // the returns.
  const sold = saleOf(
    [
      { product: phone, quantity: 2, discount: 20, extra: { serials_json } },
      { product: cover, quantity: 3 },
    ],
    { payment_method: 'card', offline_synced: true },
  )
  const { invoice_number: number } = await sell(store.owner, sold)
  // The cash that the server expects in the drawer now. The answer may be one row or a list of
  // rows, and flat makes a list of either.
  const expected = async () => {
    const [figures] = [await store.owner.rpc('shift_live_stats', { p_shift_id: shift.id })].flat()
    return (figures as { expected_cash: number }).expected_cash
  }

  await signIn(page, store)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  const dialog = page.getByRole('dialog')
  const told = (words: string | RegExp) => expect(page.getByText(words)).toBeVisible()
  const row = (name: string) => dialog.getByRole('listitem').filter({ hasText: name }).first()
  await page.keyboard.press('F4')
  // The last three digits are enough to find the invoice.
  await dialog.getByLabel('رقم الفاتورة أو الباركود').fill(number.slice(-3))
  await page.keyboard.press('Enter')

  // One of two phones, sold at a discount: 90 and its tax, and the shop must know which one.
  await row('هاتف').getByRole('button', { name: 'زيادة' }).click()
  await expect(dialog).toContainText('103.50')
  // A search that finds nothing takes nothing away.
  const invoice = dialog.getByLabel('رقم الفاتورة أو الباركود')
  await invoice.fill('99999')
  await invoice.press('Enter')
  await expect(dialog).toContainText('لم يتم العثور على الفاتورة 99999')
  // The field goes back to the number of the invoice that is still open, so number and goods on
  // the screen belong together.
  await expect(invoice).toHaveValue(number)
  await expect(dialog).toContainText('103.50')
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  // Nothing is booked until the serial number is chosen.
  await told('يلزم اختيار 1 رقم تسلسلي')
  await dialog.getByRole('button', { name: 'IMEI-2' }).click()
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  await told(/تم المرتجع بنجاح.*103\.50/)
  // 500 less 103.50: the money is handed out in cash although the sale was paid by card.
  expect(await expected()).toBe(396.5)

  // An exchange whose second half fails, since the last charger has just been sold at another till.
  await page.keyboard.press('F4')
  await dialog.getByRole('button', { name: number }).click()
  await dialog.getByRole('radio', { name: 'استبدال' }).click()
  await row('غطاء').getByRole('button', { name: 'زيادة' }).click()
  const other = dialog.getByRole('combobox', { name: 'ابحث عن منتج بديل' })
  await other.fill('شاحن')
  await page.getByRole('option', { name: /شاحن/ }).click()
  // The charger is 46.00 with its tax and the cover that comes back 23.00, so the customer owes
  // the difference.
  await expect(dialog).toContainText(/يدفع العميل.*23\.00/)
  // Takes the last charger after the dialog has offered it. Paid by card, it leaves the expected
  // cash alone.
  await sell(store.owner, saleOf([{ product: charger, quantity: 1 }], { payment_method: 'card' }))
  await dialog.getByRole('button', { name: 'تأكيد الاستبدال' }).click()
  // The return is booked and stays so. From here the dialog has just the replacement to finish.
  await expect(dialog).toContainText(/المرتجع RF-\S+ مسجَّل، ولم يُسجَّل البديل بعد/)
  await dialog.getByRole('button', { name: 'حذف' }).click()
  // A cover for a cover: both are 23.00, so nothing is handed over or collected.
  await other.fill('غطاء')
  await page.getByRole('option', { name: /غطاء/ }).click()
  await dialog.getByRole('button', { name: 'تأكيد الاستبدال' }).click()
  await told('تم الاستبدال بنجاح')
  // Unchanged, since the exchange came out even. Had the return been paid out without its
  // replacement, 23 would be missing.
  expect(await expected()).toBe(396.5)
  // Two refunds, although the exchange was confirmed twice: the second press did not book the
  // return again.
  expect(await store.owner.select('refunds', { select: 'total', order: 'created_at' })).toEqual([
    { total: 103.5 },
    { total: 23 },
  ])
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('a refund whose answer was lost is paid out once', async ({ shop, page }) => {
  const { store, product, gateway } = shop
  await sell(store.owner, saleOf([{ product, quantity: 2 }]))
  await signIn(page, store)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  const dialog = page.getByRole('dialog')
  await page.keyboard.press('F4')
  await dialog.getByRole('button', { name: /^INV-/ }).click()
  await dialog.getByRole('button', { name: 'زيادة' }).click()
  // Cuts off the answer to the next request, so the till cannot know whether the refund was
  // booked.
  gateway.accidents = ['cut']
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  await expect(dialog).toContainText('لم يصل رد على المرتجع')
  // Another quantity would be another refund.
  await expect(dialog.getByRole('button', { name: 'زيادة' })).toBeDisabled()
  // The same refund is sent again, and the single row below shows that the server counted it once.
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  await expect(page.getByText(/تم المرتجع بنجاح.*11\.50/)).toBeVisible()
  expect(await store.owner.select('refunds', { select: 'total' })).toEqual([{ total: 11.5 }])
})

test('goods that came back at another till meanwhile do not come back again', async ({ shop, page }) => {
  const { store, product } = shop
  const sold = await sell(store.owner, saleOf([{ product, quantity: 3 }]))
  await signIn(page, store)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  const dialog = page.getByRole('dialog')
  await page.keyboard.press('F4')
  await dialog.getByRole('button', { name: sold.invoice_number }).click()
  await dialog.getByRole('button', { name: 'إرجاع الكل' }).click()
  // Three pieces at 11.50, as far as this dialog knows.
  await expect(dialog).toContainText('34.50')
  const [line] = (await store.owner.select('sale_items', { select: 'id' })) as { id: string }[]
  const elsewhere = { sale_item_id: String(line?.id), quantity: 2 }
  // Two of the three come back behind the dialog's back, as if at another till.
  await store.owner.rpc('post_refund', { p_refund: { sale_id: sold.id }, p_items: [elsewhere] })
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  // The first press books nothing. It corrects the quantity to the one piece that is left and
  // shows the new state, so that the cashier agrees to 11.50 and not to 34.50.
  await expect(dialog).toContainText('متاح: 1 من 3')
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  await expect(page.getByText(/تم المرتجع بنجاح.*11\.50/)).toBeVisible()
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('a return takes five keys, and in an exchange every scan is one of the new goods', async ({ page }) => {
  const store = await newStore({ type: 'grocery' })
  const milk = await newProduct(store, { name: 'حليب', sell_price: 10, barcode: '6281000000017' })
  await newProduct(store, { name: 'عصير', sell_price: 20, barcode: '6281000000024' })
  await store.owner.rpc('open_shift', { p_opening: 500 })
  const { invoice_number: number } = await sell(store.owner, saleOf([{ product: milk, quantity: 3 }]))
  await signIn(page, store)
  // Drawn first, the till hears its keys a moment later.
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  const dialog = page.getByRole('dialog')
  const quantity = dialog.getByLabel('الكمية المرتجعة')

  await page.keyboard.press('F4')
  // The last digit finds the invoice. With F4, Enter, the quantity and Enter again that makes the
  // five keys.
  await page.keyboard.press(number.slice(-1))
  await page.keyboard.press('Enter')
  await expect(quantity).toBeFocused()
  // More than was sold is corrected first.
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
  // This Enter corrects the 5 to the 3 that were sold and sends nothing, so the cashier sees the
  // change before money is paid out.
  await expect(quantity).toHaveValue('3')
  await quantity.fill('1')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/تم المرتجع بنجاح.*11\.50/)).toBeVisible()

  await page.keyboard.press('F4')
  await expect(dialog.getByLabel('رقم الفاتورة أو الباركود')).toBeFocused()
  // The number on a receipt can be scanned too, and leads to the quantity just as typing it does.
  await scan(page, number, '')
  await expect(quantity).toBeFocused()
  await dialog.getByRole('radio', { name: 'استبدال' }).click()
  await quantity.fill('1')
  await scan(page, '6281000000024', '')
  // The juice is 23.00 with tax, the milk that comes back 11.50.
  await expect(dialog).toContainText(/يدفع العميل.*11\.50/)
  // The scan came while the cursor stood in the quantity, and its digits must not end up there.
  await expect(quantity).toHaveValue('1')
  const words = dialog.getByLabel('ملاحظات')
  await words.fill('تالف')
  // Milk is also what is being returned, but a scan counts as new goods: 23.00 and 11.50, less
  // 11.50, leaves 23.00 to pay.
  await scan(page, '6281000000017')
  await expect(dialog).toContainText(/يدفع العميل.*23\.00/)
  // Free text would take in any key, so the note shows that the scanner's digits were kept out of
  // it.
  await expect(words).toHaveValue('تالف')
  // Enter in the quantity confirms an exchange as it does a return.
  await quantity.press('Enter')
  await expect(page.getByText('تم الاستبدال بنجاح')).toBeVisible()
  expect(await faultsInBooks(store.id)).toEqual([])
})
