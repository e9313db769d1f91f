/*
 * Drives the point of sale through two journeys in which a parked cart is recalled and paid while
 * the network is off. Both load their pages online, park with F6, recall with F7, go offline for
 * the payment and then wait for the sale to turn up on the server. The first hands a repair ticket
 * over through session storage and restarts the browser straight after payment; the second has two
 * windows of one browser context compete for a single parked cart.
 */
import { expect, type Page } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { installedBrowser } from '#tests/harness/browser.ts'
import { scan } from '#tests/harness/scanner.ts'
import { newProduct } from '#tests/harness/till.ts'
import { postedSales, test } from './till/shop.ts'

test('a ticket is parked, recalled and paid without a line by a browser that is closed at once', async ({
  shop,
}) => {
  const { store, product } = shop
  // The catalogue price differs from the ticket's 60 on purpose, so the final total shows which
  // one was charged. With the shop's product at 10 and 15% tax, (60 + 10) × 1.15 = 80.5; the
  // catalogue price would give 126.5.
  const screen = await newProduct(store, { name: 'شاشة هاتف', sell_price: 100 })
  const add = async (table: string, row: object) =>
    (await store.owner.insert(table, row))[0] as { id: string }
  const ticket = await add('repair_orders', { ticket_number: 'RPR-000007', device: 'هاتف سعد' })
  await add('repair_order_items', {
    repair_id: ticket.id,
    product_id: screen.id,
    product_name: screen.name,
    qty: 1,
    unit_price: 60,
  })
  const browser = installedBrowser()
  try {
    const context = await browser.start()
    const till = context.pages()[0] as Page
    await shop.openOn(till)
    // Session storage belongs to one tab and one origin, so the page has to be open on the store
    // before this is written, and the same tab must then go to the till.
    await till.evaluate(
      ([refId, productId]) =>
        sessionStorage.setItem(
          'vantu_pos_cart_handoff',
          JSON.stringify({
            source: 'repair',
            refId,
            refLabel: 'RPR-000007',
            items: [{ productId, productName: 'شاشة هاتف', unitPrice: 60, quantity: 1 }],
          }),
        ),
      [ticket.id, screen.id],
    )
    await till.goto(`${store.address}/${store.slug}pos/pos`)
    const lines = till.locator('[data-line]')
    await expect(lines).toHaveText([/شاشة هاتف/])
    await expect(till.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
    await till.keyboard.press('F6')
    await expect(lines).toHaveCount(0)
    await till.keyboard.press('F7')
    await till.getByRole('dialog').getByRole('button', { name: 'استرجاع' }).click()
    await expect(lines).toHaveText([/شاشة هاتف/])
    await scan(till, product.barcode)
    await expect(lines).toHaveCount(2)

    // Offline starts only after the till has loaded and both lines are in the cart, so what is
    // tested is the payment and not the loading.
    await context.setOffline(true)
    await till.keyboard.press('F2')
    const dialog = till.getByRole('dialog')
    await expect(dialog).toContainText('RPR-000007')
    await dialog.getByRole('button', { name: 'تأكيد البيع' }).click()
    await expect(dialog).toContainText('حُفظت الفاتورة بلا اتصال')

    // The browser is started again as soon as the saved message shows, with no wait for an upload.
    // The offline setting belonged to the earlier context, so this one can reach the server and
    // deliver the stored sale.
    const next = (await browser.start()).pages()[0] as Page
    await next.goto(shop.page)
    const paid = async () => (await store.owner.select('repair_orders', { select: 'status,sales(total)' }))[0]
    await expect
      .poll(paid, { timeout: 30_000 })
      .toMatchObject({ status: 'delivered', sales: { total: 80.5 } })
    expect(await faultsInBooks(store.id)).toEqual([])
  } finally {
    await browser.remove()
  }
})

test('two windows without a line take the same parked cart back, and it is sold once', async ({
  shop,
  page,
}) => {
  const till = `${shop.store.address}/${shop.store.slug}pos/pos`
  const lines = (window: Page) => window.locator('[data-line]')
  const dialog = (window: Page) => window.getByRole('dialog')
  await shop.openOn(page)
  await page.goto(till)
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  await scan(page, shop.product.barcode)
  await expect(lines(page)).toHaveCount(1)
  await page.keyboard.press('F6')
  await expect(lines(page)).toHaveCount(0)
  const other = await page.context().newPage()
  await other.goto(till)
  await expect(other.getByRole('button', { name: /استرجاع \(1\)/ })).toBeVisible()

  // Both windows share this context, so one call cuts them both off. The second window had to be
  // loaded before it.
  await page.context().setOffline(true)
  for (const window of [page, other]) {
    await window.keyboard.press('F7')
    await dialog(window).getByRole('button', { name: 'استرجاع' }).click()
    await expect(lines(window)).toHaveCount(1)
  }
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(dialog(page)).toContainText('حُفظت الفاتورة بلا اتصال')
  // One more piece, which would be in no book.
  await scan(other, shop.product.barcode)
  await expect(lines(other)).toContainText('20.00')
  await other.getByRole('button', { name: 'نقدي فوري' }).click()
  // The refusal may be announced in either role, so both are accepted and the text decides.
  await expect(
    other
      .getByRole('alert')
      .or(other.getByRole('status'))
      .filter({ hasText: /بيعت من قبل بالرقم OFF-/ }),
  ).toBeVisible()
  // The refused cart stays in its window instead of being cleared like a sold one.
  await expect(lines(other)).toHaveCount(1)
  await page.context().setOffline(false)
  // One piece at 10 plus 15% is 11.5. A second entry here would mean that the cart was sold twice,
  // and 23 that the extra piece was sold with it.
  await expect
    .poll(async () => (await postedSales(shop)).map(({ total }) => total), { timeout: 30_000 })
    .toEqual([11.5])
  expect(await shop.store.owner.select('sales', { filters: { status: 'eq.held' } })).toEqual([])
})
