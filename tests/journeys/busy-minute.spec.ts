/*
 * Plays a cashier's hurried work at the till with keys, scanner and mouse, and then asks the
 * server what was really stored. Each test gets a shop with a store, a product at 10 (11.50 with
 * tax), a cashier, and a gateway whose accidents disturb sales on their way. The till is opened
 * through one shared helper, which also starts a shift with 100 in cash. Waits between the steps
 * matter: a key pressed before the cart or dialog has caught up would act on the wrong state.
 */
import { expect, type Page } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { postedSales, type Shop, test } from './till/shop.ts'

const lines = (page: Page) => page.locator('[data-line]')
const dialog = (page: Page) => page.getByRole('dialog')
const paid = (page: Page) => dialog(page).getByLabel('المبلغ المدفوع')

/** At the pace of fingers. */
const type = (page: Page, text: string) => page.keyboard.type(text, { delay: 90 })

/**
 * Opens a shift through the page's own till object, then loads the selling page. Focus in the
 * search box is the sign that scans and keys can begin.
 */
async function openTill(page: Page, shop: Shop): Promise<void> {
  await shop.openOn(page)
  await page.evaluate(() => window.till?.openShift(100))
  await page.goto(`${shop.store.address}/${shop.store.slug}pos/pos`)
  await page.waitForFunction(() => window.till)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
}

async function chooseDebtor(page: Page): Promise<void> {
  await dialog(page).getByPlaceholder('ابحث بالاسم أو رقم الهاتف...').fill('أبو')
  await page.getByRole('option', { name: /أبو أحمد/ }).click()
  // Their prices and their balance come first.
  await expect(dialog(page).getByRole('button', { name: 'تأكيد البيع الآجل' })).toBeEnabled()
}

// The same minute runs with and without a connection, and both runs must end in the same sales and
// the same cash.
for (const isCut of [false, true]) {
  test(`a grocery’s busy minute${isCut ? ', with the plug pulled in the middle' : ''}`, async ({
    shop,
    page,
  }) => {
    const { store, product } = shop
    await newProduct(store, { name: 'طماطم', barcode: '2000123', sell_price: 4, unit: 'كجم' })
    await openTill(page, shop)

    await scan(page, product.barcode)
    // The scale's code starts with the tomatoes' barcode and carries the weight: 1.25 kg at 4
    // makes 5.00 before tax.
    await scan(page, '2000123012504')
    await expect(lines(page)).toHaveCount(2)
    await lines(page).first().click()
    await page.getByRole('toolbar').getByRole('button', { name: 'كمية', exact: true }).click()
    await type(page, '3')
    await page.keyboard.press('Enter')
    await expect(lines(page).first()).toContainText('30.00')

    // He has forgotten his purse; the woman behind him has a card and one thing.
    await page.keyboard.press('F6')
    await expect(lines(page)).toHaveCount(0)
    await scan(page, product.barcode)
    await expect(lines(page)).toHaveCount(1)
    await page.getByRole('button', { name: 'شبكة فوري' }).click()
    await expect(lines(page)).toHaveCount(0)

    // The cut comes after the card sale and before the parked cart is fetched, so the cart has to
    // come back without the server.
    if (isCut) await page.context().setOffline(true)
    await page.keyboard.press('F7')
    await dialog(page).getByRole('button', { name: 'استرجاع' }).click()
    await expect(lines(page)).toHaveCount(2)
    // A look at another page loses neither the cart nor where it came from.
    await page.locator('a[href$="/shifts"]').first().click()
    await expect(lines(page)).toHaveCount(0)
    await page.goBack()
    await expect(lines(page)).toHaveCount(2)
    await page.keyboard.press('F2')
    // (30 + 5) with 15 percent on top is 40.25. The typed 50 replaces the suggested amount, which
    // leaves 9.75 in change.
    await expect(paid(page)).toHaveValue('40.25')
    await type(page, '50')
    await page.keyboard.press('Enter')
    await expect(dialog(page)).toContainText('الباقي للعميل')
    await expect(dialog(page)).toContainText('9.75')
    await scan(page, product.barcode)
    await expect(lines(page)).toHaveCount(1)

    // Read from the test process, which setOffline does not touch: only the browser loses its
    // line.
    const totals = async () => (await postedSales(shop)).map(({ total }) => total)
    // On the server the cart is still parked.
    if (isCut) expect(await totals()).toEqual([11.5])
    await page.context().setOffline(false)
    // With the line cut, the second sale reaches the server some time after the connection
    // returns, hence the polling.
    await expect.poll(totals, { timeout: 30_000 }).toEqual([11.5, 40.25])
    const [shift] = (await shop.cashier.rpc('shifts_list', { p_limit: 1, p_offset: 0 })) as { id: string }[]
    const figures = await shop.cashier.rpc('shift_live_stats', { p_shift_id: String(shift?.id) })
    // 100 at the opening and 40.25 in cash; the 11.50 paid by card does not count. The wrapping
    // and flattening takes a single row as well as a list of rows.
    expect([figures].flat()[0]).toMatchObject({ expected_cash: 140.25 })
    // The parked copy must be gone once its cart is sold, or the same goods could be fetched and
    // sold again.
    expect(await store.owner.select('sales', { filters: { status: 'eq.held' } })).toEqual([])
    expect(await faultsInBooks(store.id)).toEqual([])
  })
}

test('a credit sale over the limit, with a discount that a supervisor approves', async ({ shop, page }) => {
  const { store, product } = shop
  const customer = await newCustomer(store, { name: 'أبو أحمد', credit_limit: 20 })
  const { id } = (await store.owner.auth('/user', undefined, { method: 'GET' })) as { id: string }
  // The owner acts as supervisor here, so the PIN is set for the owner's own user id.
  await store.owner.rpc('set_supervisor_pin', { p_user_id: id, p_pin: '4711' })
  // With 'warn' the credit limit can be overridden by a button in the dialog, and the second
  // setting makes the discount ask for a PIN.
  const settings = { credit_limit_mode: 'warn', require_supervisor_pin: '1' }
  const rows = Object.entries(settings).map(([key, value]) => ({ key, value }))
  await store.owner.insert('settings', rows, { upsert: true })
  await openTill(page, shop)

  for (let piece = 0; piece < 3; piece += 1) await scan(page, product.barcode)
  await expect(lines(page)).toContainText('30.00')
  await page.keyboard.press('F2')
  await expect(paid(page)).toHaveValue('34.50')
  await page.keyboard.press('Alt+4')
  await chooseDebtor(page)
  await expect(dialog(page)).toContainText('سقف الدين')
  await dialog(page).getByLabel('خصم على الفاتورة (اختياري)').fill('٥')
  await page.keyboard.press('Enter')
  await dialog(page).getByRole('button', { name: 'متابعة رغم التجاوز' }).click()
  await expect(dialog(page).last()).toContainText('اعتماد خصم على الفاتورة')
  // Set just before the PIN is sent, so that the first try at the sale is the one that fails.
  shop.gateway.accidents = [500]
  await type(page, '4711')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('status')).toContainText('خطأ في الخادم')

  // The supervisor has gone, and need not come back for the second try.
  await page.keyboard.press('Enter')
  // The warning about the limit is confirmed anew on each try, while the approval of the discount
  // still holds.
  await dialog(page).getByRole('button', { name: 'متابعة رغم التجاوز' }).click()
  await expect(lines(page)).toHaveCount(0)
  // 30 less 5 is 25, and 28.75 with tax. A failed try that had been booked as well would show up
  // here as a larger debt.
  expect(await customer.balance()).toBe(28.75)
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('what a customer has just bought on credit at another till counts at this one', async ({
  shop,
  page,
}) => {
  const { store, product } = shop
  const customer = await newCustomer(store, { name: 'أبو أحمد', credit_limit: 20 })
  await openTill(page, shop)
  await scan(page, product.barcode)
  await expect(lines(page)).toHaveCount(1)
  await page.keyboard.press('F2')
  await page.keyboard.press('Alt+4')
  await chooseDebtor(page)
  // The customer is dropped and chosen again around the other sale, so the second choice must
  // fetch the balance afresh instead of showing the one already seen.
  await dialog(page).getByRole('button', { name: 'إلغاء اختيار العميل' }).click()
  await sell(
    store.owner,
    saleOf([{ product, quantity: 1 }], { payment_method: 'credit', customer_id: customer.id }),
  )
  await chooseDebtor(page)
  // The old debt, this sale, and both together.
  await expect(dialog(page)).toContainText('23.00')
})

test('after a way of payment was chosen by key the next Enter pays', async ({ shop, page }) => {
  await openTill(page, shop)
  await scan(page, shop.product.barcode)
  await expect(lines(page)).toHaveCount(1)
  await page.keyboard.press('F2')
  await expect(paid(page)).toBeFocused()
  // Pressing Enter on the button chooses the card, and focus must then move to the confirming
  // button. If it stayed, the next Enter would only choose the card again.
  await dialog(page).getByRole('button', { name: 'شبكة', exact: true }).press('Enter')
  await expect(dialog(page).getByRole('button', { name: 'تأكيد البيع' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect.poll(() => postedSales(shop)).toHaveLength(1)
  expect(await shop.store.owner.select('sales', { select: 'payment_method' })).toEqual([
    { payment_method: 'card' },
  ])
})

test('the till says what became of a sale that a reload cut off', async ({ shop, page }) => {
  await openTill(page, shop)
  await scan(page, shop.product.barcode)
  await expect(lines(page)).toHaveCount(1)
  shop.gateway.accidents = ['stopped']
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  // Reloading before the gateway has seen the sale could cut it off unsent, and there would be
  // nothing to report.
  await expect.poll(() => shop.gateway.sales.length).toBe(1)
  await page.reload()
  // A server that is too busy to say so at once is asked again after a while.
  await expect(page.getByText('البيع بمبلغ 11.50')).toContainText('INV-000001 — لا تُعِد إدخاله', {
    timeout: 30_000,
  })
  await page.getByRole('button', { name: 'إغلاق', exact: true }).click()
  await expect(page.getByText('البيع بمبلغ')).toHaveCount(0)
  // The message tells the cashier not to enter the sale again, which is right only if exactly one
  // was posted.
  expect(await postedSales(shop)).toHaveLength(1)
})
