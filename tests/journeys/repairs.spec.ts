/*
 * Drives repair tickets through the till in a browser, from taking a device in to the sale that
 * closes the ticket. Each test makes its own store, fills it directly through the harness and then
 * works the page by roles and labels. The first two also read the customer's balance and the
 * books, since a page can look right over a wrong sum. The other two cover a ticket billed
 * elsewhere while it lies in the cart, and a connection that goes after the payment. Tax of 15%
 * comes on top of prices, so a part of 200 is billed at 230.
 */
import { expect, type Request, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { keptOnDevice, textOnDevice } from '#tests/harness/device.ts'
import { routeFromNow } from '#tests/harness/route.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('a phone is taken in with a deposit, repaired, paid with one press and given back', async ({ page }) => {
  const store = await newStore({ type: 'electronics' })
  const cashier = await store.as('cashier')
  const customer = await newCustomer(store, { name: 'سعد الحربي', phone: '0551234567' })
  await newProduct(store, { name: 'شاشة هاتف', sell_price: 200 })
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const dialog = page.getByRole('dialog')

  await page.goto(`${store.address}/${store.slug}pos/repairs?new=1`)
  await signIn(page, store, cashier)
  // Opened again so that the form for a new ticket is up wherever signing in has led.
  await page.goto(`${store.address}/${store.slug}pos/repairs?new=1`)
  await field('العميل — اكتب للبحث أو أدخل اسماً').fill('سعد')
  await page.getByRole('option', { name: /سعد الحربي/ }).click()
  await expect(field('هاتف العميل')).toHaveValue('0551234567')
  // The last digit is the check digit: with 8 the Luhn sum is 60, a multiple of ten, with 9 it is
  // 61 and the warning has to show.
  await field('السيريال / IMEI').fill('490154203237519')
  await expect(dialog).toContainText('لا يجتاز فحص Luhn')
  await button('استلام الجهاز').click()
  await expect(dialog).toContainText('هذا الحقل مطلوب')
  await field('الجهاز / المركبة *').fill('هاتف نوفا 12')
  await field('السيريال / IMEI').fill('490154203237518')
  // Typed in Arabic-Indic digits on purpose; it must come back as 250.00 when the labour is
  // entered below.
  await field('التقدير المبدئي').fill('٢٥٠')
  await button('استلام الجهاز').click()
  await expect(page.getByText(/تم استلام الجهاز — التذكرة RPR/)).toBeVisible()
  // The form opens from this parameter, so leaving it in the address would bring an empty form up
  // again on a reload.
  await expect(page).not.toHaveURL(/new=/)

  await button('تسجيل عربون').click()
  await field('المبلغ *').fill('50')
  await button('تأكيد').click()
  // Waits until the deposit's own dialog has gone and the ticket's is left; with two open, the
  // text check below would match both and fail.
  await expect(dialog).toHaveCount(1)
  await expect(dialog).toContainText(/العربون: 50\.00/)
  await button('قطعة من المخزون').click()
  await button(/شاشة هاتف/).click()
  await expect(dialog).toHaveCount(1)
  // 200 with tax is 230, less the deposit of 50 leaves 180.
  await expect(dialog).toContainText(/المتبقي بعد العربون.*180\.00/)
  await button('أجرة / خدمة').click()
  // The estimate is offered as the price of the labour, and the cashier may type over it.
  await expect(field('المبلغ')).toHaveValue('250.00')
  await field('المبلغ').fill('30')
  await button('إضافة').click()
  await expect(dialog).toHaveCount(1)
  await expect(dialog).toContainText(/الإجمالي.*230\.00/)
  await dialog.getByRole('button', { name: 'جاهزة للتسليم' }).click()
  await expect(dialog.getByRole('heading').first()).toContainText('جاهزة للتسليم')

  await button('تسليم وفوترة').click()
  await expect(page.getByText(/مجموعها 30\.00.*أجرة صيانة/s)).toBeVisible()
  await button('فوترة الباقي').click()
  // A list of one pattern also demands exactly one line, so the labour of 30 can't have come along
  // into the cart.
  await expect(page.locator('[data-line]')).toHaveText([/شاشة هاتف/])
  // 230 with tax, of which 50 have been paid: nobody may take them again.
  await expect(page.getByText('بعد عربون 50.00').first()).toBeVisible()
  await button(/^نقد/).first().click()
  await expect(dialog).toContainText(/المستحق من العميل\s*180\.00/)
  await button('تم (Enter)').click()
  await expect(page.getByText(/تم تسليم التذكرة RPR.*وربطها بالفاتورة INV/)).toBeVisible()
  // The deposit of 50 and the 180 paid now cover the 230; a deposit left out of the sale would
  // show here as a balance.
  expect(await customer.balance()).toBe(0)

  await page.goto(`${store.address}/${store.slug}pos/repairs`)
  await expect(page.getByText('لا توجد تذاكر')).toBeVisible()
  await button('مسلَّمة').click()
  await page.getByRole('listitem').filter({ hasText: 'هاتف نوفا 12' }).click()
  await expect(dialog).toContainText(/فاتورة الصيانة:\s*INV/)
  await expect(button('تعديل')).toHaveCount(0)
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('without a line a ticket is billed with its deposit, by whoever is new to the till too, and once', async ({
  page,
}) => {
  const store = await newStore({ type: 'electronics' })
  const cashier = await store.as('cashier')
  const screen = await newProduct(store, { name: 'شاشة هاتف', sell_price: 200 })
  const dialog = page.getByRole('dialog')
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  await signIn(page, store, cashier)
  await keptOnDevice(page)
  // The copy of the catalogue lies on the device.
  await expect.poll(() => textOnDevice(page)).toContain('snap:meta')

  // Newer than the till's copy of its customers.
  const customer = await newCustomer(store, { name: 'نورة السالم' })
  const [ticket] = (await store.owner.insert('repair_orders', {
    ticket_number: 'RPR-000001',
    device: 'هاتف نورة',
    customer_id: customer.id,
    customer_name: 'نورة السالم',
  })) as { id: string }[]
  const part = { product_id: screen.id, product_name: screen.name, qty: 1, unit_price: 200 }
  await store.owner.insert('repair_order_items', { repair_id: ticket?.id, ...part })
  // Goes by the link, as loading the page anew could renew the till's copy of its customers and
  // the new one would no longer be missing from it.
  await page
    .getByRole('link', { name: /تذاكر الصيانة|الصيانة/ })
    .first()
    .click()
  const card = page.getByRole('listitem').filter({ hasText: 'هاتف نورة' })
  await card.click()
  // The ticket's parts have to be on the page before the line goes, since they can't be fetched
  // afterwards.
  await expect(dialog).toContainText('شاشة هاتف')

  await page.context().setOffline(true)
  await button('تسجيل عربون').click()
  await page.getByLabel('المبلغ *', { exact: true }).fill('50')
  await button('تأكيد').click()
  await expect(dialog).toHaveCount(1)
  await button('تسليم وفوترة').click()
  await expect(page.getByText('بعد عربون 50.00').first()).toBeVisible()
  await button(/^نقد/).first().click()
  await expect(dialog).toContainText('حُفظت الفاتورة بلا اتصال')
  await page.keyboard.press('Enter')
  await page
    .getByRole('link', { name: /تذاكر الصيانة|الصيانة/ })
    .first()
    .click()
  await expect(card).toContainText('بانتظار المزامنة')
  await card.click()
  // The sale is still waiting on the device, and a second press here would bill the ticket twice.
  await expect(button('تسليم وفوترة')).toHaveCount(0)

  await page.context().setOffline(false)
  // Reads the ticket together with the sale it is linked to, so one poll shows that both the
  // deposit and the sale have arrived.
  const paid = async () =>
    (await store.owner.select('repair_orders', { select: 'status,deposit,sales(total)' }))[0]
  await expect
    .poll(paid, { timeout: 30_000 })
    .toMatchObject({ status: 'delivered', deposit: 50, sales: { total: 230 } })
  await expect.poll(() => customer.balance()).toBe(0)
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('a ticket that was paid elsewhere is asked about, and the till goes on', async ({ page }) => {
  const store = await newStore({ type: 'electronics' })
  const screen = await newProduct(store, { name: 'شاشة هاتف', sell_price: 200 })
  const [ticket] = (await store.owner.insert('repair_orders', {
    ticket_number: 'RPR-000001',
    device: 'هاتف سعد',
  })) as { id: string }[]
  const part = { product_id: screen.id, product_name: screen.name, qty: 1, unit_price: 200 }
  await store.owner.insert('repair_order_items', { repair_id: ticket?.id, ...part })
  const dialog = page.getByRole('dialog')
  // Has to come before the page loads, so that the timers the page sets can be moved forward
  // later.
  await page.clock.install()
  await signIn(page, store)
  await keptOnDevice(page)
  await page.goto(`${store.address}/${store.slug}pos/repairs`)
  await page.getByRole('listitem').filter({ hasText: 'هاتف سعد' }).click()
  await dialog.getByRole('button', { name: 'تسليم وفوترة' }).click()
  await expect(page.locator('[data-line]')).toHaveCount(1)
  const source_document = { kind: 'repair', id: String(ticket?.id) }
  // Bills the same ticket from outside the page, whose cart still holds it and knows nothing of
  // it.
  await sell(store.owner, saleOf([{ product: screen, quantity: 1 }], { source_document }))

  // However long the answer takes, and the cashier after it, the payment doesn't come up beside the question.
  const answer = Promise.withResolvers<void>()
  await routeFromNow(page, '**/rpc/post_sale', async (route) => {
    await answer.promise
    await route.continue()
  })
  const pay = page.getByRole('button', { name: 'نقدي فوري' })
  // Set up before the press, or a quick request could go out unnoticed and the test would wait for
  // it in vain.
  const isAsked = page.waitForRequest('**/rpc/post_sale')
  await pay.click()
  await isAsked
  // The sale is held back by the route, so these five seconds pass for the page while it has no
  // answer.
  await page.clock.fastForward(5_000)
  await expect(pay).toHaveAttribute('aria-busy', 'true')
  answer.resolve()
  await expect(dialog).toContainText('مستند أُغلق من مكان آخر')
  // Anything the page had put off by a timer would open now, and a second dialog would break the
  // count.
  await page.clock.fastForward(5_000)
  await expect(dialog).toHaveCount(1)
  await dialog.getByRole('button', { name: 'إخراجه وبيع الباقي' }).click()
  await expect(dialog).toHaveCount(0)
  // The ticket was all the cart held, so nothing remains to be sold.
  await expect(page.locator('[data-line]')).toHaveCount(0)
})

test('a ticket that was paid is offered to nobody when the line goes afterwards', async ({ page }) => {
  const store = await newStore({ type: 'electronics' })
  const screen = await newProduct(store, { name: 'شاشة هاتف', sell_price: 200 })
  const ticket = { ticket_number: 'RPR-000001', device: 'هاتف سعد' }
  const [{ id } = { id: '' }] = (await store.owner.insert('repair_orders', ticket)) as { id: string }[]
  const part = { product_id: screen.id, product_name: screen.name, qty: 1, unit_price: 200 }
  await store.owner.insert('repair_order_items', { repair_id: id, ...part })
  await signIn(page, store)
  const tickets = page.getByRole('link', { name: /الصيانة/ }).first()
  const card = page.getByRole('listitem').filter({ hasText: 'هاتف سعد' })
  await tickets.click()
  await card.click()
  await page.getByRole('dialog').getByRole('button', { name: 'تسليم وفوترة' }).click()
  const listed = Promise.withResolvers<void>()
  // Resolves when a list of tickets filtered by status has been fetched; further calls change
  // nothing, as a promise settles once.
  const noteList = (request: Request) => {
    if (/repair_tickets\?.*&status=/.test(request.url())) listed.resolve()
  }
  // The browser may call one failed whose answer the page has read to its end.
  page.on('requestfinished', noteList).on('requestfailed', noteList)
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(page.getByText(/تم تسليم التذكرة RPR/)).toBeVisible()
  // Cutting the line earlier could leave the page with the list from before the payment, in which
  // the ticket is still open.
  await listed.promise
  await page.context().setOffline(true)
  await tickets.click()
  // The empty list is awaited first, because a count of zero would also hold while the page has
  // yet to draw anything.
  await expect(page.getByText('لا توجد تذاكر')).toBeVisible()
  await expect(card).toHaveCount(0)
})
