/*
 * Follows payment at the till from the first scan to the stored sale: by keyboard and scanner,
 * without a connection, with an insurance extension that answers, fails or stays silent, with
 * serial numbers, and with a dialog that must not shift. Most tests scan into the search box, pay
 * with F2 or the instant card button, and compare what the server holds afterwards. Prices are
 * before tax, so 10 is paid as 11.50 and 20 as 23.00. Settings that the page reads while loading
 * are put in place before it is loaded.
 */
import { expect, type Page } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newCustomer, newPatient, newProduct } from '#tests/harness/till.ts'
import { postedSales, test } from './till/shop.ts'

/** At the pace of fingers, which the payment tells from a scanner's. */
const type = (page: Page, text: string) => page.keyboard.type(text, { delay: 90 })

test('a queue is served by keyboard and scanner alone, through a cut line', async ({ shop, page }) => {
  const { store, product } = shop
  const milk = await newProduct(store, { name: 'حليب طازج', barcode: '6281000000024', sell_price: 20 })
  await shop.openOn(page)
  await page.evaluate(() => window.till?.openShift(100))
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  const dialog = page.getByRole('dialog')
  const inCart = (name: string) => page.locator('[data-line]', { hasText: name })
  const paid = dialog.getByLabel('المبلغ المدفوع')

  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  await scan(page, product.barcode)
  await expect(inCart(product.name)).toBeVisible()
  await page.keyboard.press('F2')
  await expect(dialog).toContainText('إتمام البيع')
  await expect(paid).toHaveValue('11.50')

  // One more product over the scanner pays nothing and changes no amount.
  await scan(page, '6281000000024')
  await expect(page.getByRole('status')).toContainText('لم يُضف الصنف الممسوح')
  await expect(paid).toHaveValue('11.50')

  // Typed digits replace the suggested 11.50: 50 - 11.50 = 38.50.
  await type(page, '50')
  await expect(dialog).toContainText('38.50')
  await page.keyboard.press('Enter')
  await expect(dialog).toContainText('الباقي للعميل')
  await expect(dialog).toContainText('38.50')

  // The next customer's first product ends the change screen and loses no digit.
  await scan(page, '6281000000024')
  await expect(inCart(milk.name)).toBeVisible()
  await expect(dialog).toBeHidden()
  await page.keyboard.press('F2')
  await expect(paid).toHaveValue('23.00')
  // The exact amount leaves no change, so the dialog closes by itself and the cart is emptied.
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()
  await expect(inCart(milk.name)).toBeHidden()

  // The third sale is made wholly without a line: scanned, paid and kept on the device under an
  // OFF- number.
  await page.context().setOffline(true)
  await scan(page, product.barcode)
  await expect(inCart(product.name)).toBeVisible()
  await page.keyboard.press('F2')
  await expect(paid).toHaveValue('11.50')
  await page.keyboard.press('Enter')
  await expect(dialog).toContainText('حُفظت الفاتورة بلا اتصال — OFF-')
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()
  await page.context().setOffline(false)

  // The order counts too: the sale kept on the device arrives last, once the line is back.
  await expect
    .poll(async () => (await postedSales(shop)).map(({ total }) => total), { timeout: 30_000 })
    .toEqual([11.5, 23, 11.5])
  const [shift] = (await shop.cashier.rpc('shifts_list', { p_limit: 1, p_offset: 0 })) as { id: string }[]
  const figures = await shop.cashier.rpc('shift_live_stats', { p_shift_id: String(shift?.id) })
  // 100 at the opening + 11.50 + 23 + 11.50 = 146. The sale made offline belongs to the same
  // shift.
  expect([figures].flat()[0]).toMatchObject({ expected_cash: 146 })
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('goods keep a tax of their own when the line goes before the device has its copy of the catalogue', async ({
  shop,
  page,
}) => {
  const { store, cashier } = shop
  const zero = { name: 'صفرية', rate: 0, kind: 'zero', zatca_code: 'Z' }
  // A rate of zero tells the two cases apart: with it the product costs 20, with the usual 15
  // percent it would cost 23.
  const [rate] = (await store.owner.insert('tax_rates', zero)) as { id: string }[]
  const barcode = '6281000000024'
  await newProduct(store, { barcode, sell_price: 20, tax_rate_id: rate?.id })
  // The copy is read from one, or else from all tables.
  await page
    .context()
    .route(/\/(rpc\/pos_offline_snapshot|customers\?)/, (route) => route.fulfill({ status: 500, body: '{}' }))
  // Signing in comes after the routes are set, since a copy fetched earlier would hold the tax
  // rate and the test would prove nothing.
  await signIn(page, store, cashier)
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  await scan(page, barcode)
  await expect(page.locator('[data-line]')).toHaveCount(1)

  await page.context().setOffline(true)
  // Payment may open only once the page itself knows that it is offline; otherwise it could still
  // start the online way.
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
  await page.keyboard.press('F2')
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByRole('button', { name: 'تأكيد البيع' })).toBeEnabled()
  await page.keyboard.press('Enter')
  await expect(dialog).toContainText('حُفظت الفاتورة بلا اتصال — OFF-')
  await page.context().setOffline(false)
  // 20 and not 23: the rate came along with the product when it was scanned online.
  await expect.poll(() => postedSales(shop), { timeout: 30_000 }).toMatchObject([{ total: 20 }])
})

test('one press pays, once the extensions have had their say', async ({ shop, page }) => {
  const { store, product } = shop
  const insurer = await newCustomer(store, { customer_type: 'insurer' })
  await newPatient(store, insurer)
  // The function runs in the browser and cannot see the test's variables, so the id is handed over
  // as an argument. Storage belongs to the origin, which is why the shop is opened first.
  const insureBy = (who: string) => page.evaluate((id) => localStorage.setItem('insurer', id), who)
  await shop.openOn(page)
  await insureBy(insurer.id)
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  const cart = page.locator('[data-line]')
  const dialog = page.getByRole('dialog')
  const ring = async () => {
    await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
    await scan(page, product.barcode)
    await expect(cart).toBeVisible()
  }
  const pay = () => page.getByRole('button', { name: 'شبكة فوري' }).click()

  await ring()
  await page.keyboard.press('F2')
  await dialog.getByRole('combobox', { name: 'العميل' }).fill('سالم')
  await page.getByRole('option', { name: /سالم/ }).click()
  // The cart has his prices.
  await expect(dialog.getByRole('button', { name: 'تأكيد البيع' })).toBeEnabled()
  // Escape leaves the payment, but the chosen customer stays with the cart, so the instant button
  // sells to him.
  await page.keyboard.press('Escape')
  await pay()
  await expect(cart).toBeHidden()
  const sales = () =>
    store.owner.select('sales', { select: 'total,paid,extra_fee,credit_party_id,credit_party_amount,meta' })
  // 10 and a fee of 4, with 15 percent on top; the insurer takes 8 of it.
  const insured = {
    total: 16.1,
    paid: 8.1,
    extra_fee: 4,
    credit_party_id: insurer.id,
    credit_party_amount: 8,
    meta: expect.objectContaining({ insured: true, extra_fee_label: 'رسوم التأمين' }),
  }
  // (10 + 4) × 1.15 = 16.10, of which the insurer owes 8 and 8.10 is paid at the till.
  expect(await sales()).toEqual([insured])

  await insureBy('broken')
  await page.reload()
  await ring()
  await pay()
  // An extension that fails stops the quick way: the full payment opens instead, the cart stays
  // and no second sale is stored.
  await expect(dialog).toContainText('إتمام البيع')
  await page.keyboard.press('Escape')
  await expect(cart).toBeVisible()
  expect(await sales()).toEqual([insured])

  // One that never answers holds up neither this way to pay nor the other for long: the cashier decides.
  await insureBy('silent')
  await page.reload()
  await ring()
  await pay()
  await expect(dialog).toContainText('لم يكتمل بعد: تأمين')
  await page.keyboard.press('Escape')
  await page.keyboard.press('F2')
  // Confirming is barred while the extension may still answer. After the message about the
  // unfinished insurance, Enter sells without it.
  await expect(dialog.getByRole('button', { name: 'تأكيد البيع' })).toBeDisabled()
  await expect(dialog).toContainText('لم يكتمل بعد: تأمين')
  await page.keyboard.press('Enter')
  await expect(cart).toBeHidden()
  // The insured sale and the one the cashier decided on; the broken extension has added none.
  expect(await sales()).toHaveLength(2)
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('phones are sold with one press, and their serial numbers scanned', async ({ shop, page }) => {
  const { store } = shop
  const phone = await newProduct(store, { barcode: '6281000000024', track_serial: true, stock_qty: 3 })
  const serials = ['35700001', '35700002', '35700003']
  await store.owner.insert(
    'serial_numbers',
    serials.map((serial) => ({ product_id: phone.id, serial, status: 'in_stock' })),
  )
  await shop.openOn(page)
  // The clock must be replaced before the page loads, so that timers started by the page obey it.
  await page.clock.install()
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  const dialog = page.getByRole('dialog')
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  await scan(page, '6281000000024')
  await scan(page, '6281000000024')
  await expect(page.locator('[data-line]')).toContainText('20.00')
  await page.getByRole('button', { name: 'شبكة فوري' }).click()
  await expect(dialog).toContainText('المطلوب 2 · المختار 0')
  // However long the cashier looks for the boxes, nothing else comes up.
  await page.clock.fastForward(5_000)
  await scan(page, '35700003')
  await scan(page, '35700001')
  await expect(dialog).toContainText('المختار 2')
  await page.keyboard.press('Enter')
  await expect(page.locator('[data-line]')).toHaveCount(0)
  // Stored in the order of scanning, and only the two that were scanned: 35700002 was never
  // picked.
  expect(await store.owner.select('sale_items', { select: 'serials_json' })).toEqual([
    { serials_json: ['35700003', '35700001'] },
  ])
})

test('ways to pay, total and buttons stay where they are, whatever is chosen', async ({ shop, page }) => {
  await shop.store.owner.insert('customers', { name: 'سارة القحطاني', credit_limit: 1000 })
  await shop.openOn(page)
  await page.evaluate(() => window.till?.openShift(100))
  await page.goto(`${shop.store.address}/${shop.store.slug}pos/pos`)
  const dialog = page.getByRole('dialog')
  // Exact names keep the cancel button apart from the one that removes the customer, whose label
  // begins with the same word.
  const way = (name: string) => dialog.getByRole('button', { name, exact: true })
  // The confirming button is found by the start of its name, because its label grows longer for a
  // credit sale.
  const places = () =>
    Promise.all(
      [
        way('نقدي'),
        dialog.getByText('الإجمالي', { exact: true }),
        dialog.getByRole('button', { name: /^تأكيد البيع/ }),
        way('إلغاء'),
      ].map((each) => each.boundingBox()),
    )
  for (const width of [1366, 1024]) {
    await page.setViewportSize({ width, height: 768 })
    await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
    await scan(page, shop.product.barcode)
    await page.keyboard.press('F2')
    await expect(way('إلغاء')).toBeEnabled()
    // Until the dialog has come to rest.
    await page.waitForFunction(() =>
      document.getAnimations().every(({ playState }) => playState === 'finished'),
    )
    // Taken anew for each width, since the layout may differ between widths but not within one.
    const before = await places()
    for (const name of ['شبكة', 'مقسّم', 'آجل']) {
      await way(name).click()
      expect(await places(), `${name}, ${width}`).toEqual(before)
    }
    // Credit was the last way chosen in the loop, and its customer panel with the debt limit is
    // the largest addition to the dialog here.
    await dialog.getByRole('combobox', { name: 'العميل' }).fill('سارة')
    await page.getByRole('option', { name: 'سارة القحطاني' }).click()
    await expect(dialog.getByText('سقف الدين')).toBeVisible()
    expect(await places(), `a customer, ${width}`).toEqual(before)
    await way('نقدي').click()
    expect(await places(), `نقدي, ${width}`).toEqual(before)
    // The cart would remember her.
    await way('إلغاء اختيار العميل').click()
    await way('إلغاء').click()
  }
})
