/*
 * Works the till as a cashier does, with a scanner, keys, prompts and changing screens, and reads
 * the cart from the page. Most tests prepare goods through the owner's client, open the till with
 * openTill and then check lines and toasts. What is changed on the server after that point tests
 * how an open till learns of it. Expected amounts come from the prices set in the test or from the
 * fixture's product at 10.00, so both must be changed together.
 */
import { randomUUID } from 'node:crypto'
import { expect, type Page } from '@playwright/test'
import { cartLineFromJson, cartLineToJson } from '#src/domain/sales/held-items.ts'
import { heldSalesApi } from '#src/domain/sales/held-sales.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { database } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { type Shop, test } from './till/shop.ts'

/**
 * Gives a distinct code of thirteen digits for each place, such as 6290000000003 for place 3.
 */
const codeOf = (place: number) => String(6_290_000_000_000 + place)

const lines = (page: Page) => page.locator('[data-line]')
const searchBox = (page: Page) => page.getByRole('textbox', { name: 'بحث', exact: true })
const toast = (page: Page) => page.locator('[aria-live="polite"] [role="status"]')

/** The till with its goods on the device. */
async function openTill(page: Page, shop: Shop): Promise<void> {
  await shop.openOn(page)
  await page.goto(`${shop.store.address}/${shop.store.slug}pos/pos`)
  await page.waitForFunction(() => window.till)
  await expect(searchBox(page)).toBeFocused()
}

test('a busy minute: thirty codes in a row, a label of the scale, a price that has changed, a code that nobody knows', async ({
  shop,
  page,
}) => {
  const { store } = shop
  const goods = Array.from({ length: 30 }, (_, place) => ({
    name: `صنف ${place}`,
    barcode: codeOf(place),
    sell_price: 5,
    stock_qty: 9,
  }))
  const made = (await store.owner.insert('products', goods)) as { id: string }[]
  await newProduct(store, { name: 'طماطم', barcode: '2000123', sell_price: 4, unit: 'كجم' })
  await openTill(page, shop)

  await scan(page, ...goods.map(({ barcode }) => barcode))
  await expect(lines(page)).toHaveCount(30)
  // The count alone would not notice two codes swapped by the fast scanning, so the names are
  // compared in order.
  expect(await lines(page).locator('td:nth-child(2)').allTextContents()).toEqual(
    goods.map(({ name }) => name),
  )

  // The focus lies on a line, and the scanner's Enter must not press it.
  await lines(page).first().click()
  await expect(page.getByRole('toolbar')).toBeVisible()
  // After the product's code 2000123 the label carries 01250, which the till reads as a quantity
  // of 1.250.
  await scan(page, '2000123012504')
  await expect(lines(page).last()).toContainText('طماطم')
  await expect(lines(page).last()).toContainText('1.250')
  // The toolbar belongs to the line clicked above. It would be gone if the scanner's Enter had
  // pressed that line again.
  await expect(page.getByRole('toolbar')).toBeVisible()

  // Both changes happen after the till has loaded its goods, so it still knows the old price and
  // the stopped product until they are scanned.
  await store.owner.update('products', { sell_price: 8 }, { id: `eq.${made[3]?.id}` })
  await store.owner.update('products', { is_active: false }, { id: `eq.${made[4]?.id}` })
  await scan(page, codeOf(3), codeOf(4))
  await expect(toast(page)).toContainText('صنف 3: تغيّر سعره إلى 8.00')
  await expect(toast(page)).toContainText('صنف 4: أُوقف بيعه')
  // The line scanned earlier at 5.00 takes the new price as well: 2 × 8.00, not 5.00 + 8.00.
  await expect(lines(page).nth(3)).toContainText('16.00')
  // With the tomatoes there were 31 lines, and the stopped product has lost its line.
  await expect(lines(page)).toHaveCount(30)

  // The smallest screen that tills have.
  await page.setViewportSize({ width: 1024, height: 768 })
  await lines(page).last().scrollIntoViewIfNeeded()
  for (const line of (await lines(page).all()).slice(-6)) await expect(line).toBeInViewport({ ratio: 1 })
  await expect(page.getByRole('button', { name: 'الدفع' })).toBeInViewport({ ratio: 1 })

  await scan(page, '4711471147')
  await expect(toast(page)).toContainText('لا يوجد منتج بهذا الباركود: 4711471147')
  await expect(searchBox(page)).toHaveValue('')
})

test('a price label is paid as it says, and the number of a phone that came back tells its state', async ({
  shop,
  page,
}) => {
  const { store } = shop
  await store.owner.rpc('console_set_features', { p: { serials: true } })
  // Read with this format, the label 2000123069009 splits into the prefix 2, the product digits
  // 000123 and the value 06900, which is 69.00 with two decimals. The last digit is left over.
  const format = { prefix: '2', pluDigits: 6, valueKind: 'price', decimals: 2, checkDigit: false }
  const setting = { key: 'weight_barcode_format', value: JSON.stringify(format) }
  await store.owner.insert('settings', [setting], { upsert: true })
  await newProduct(store, { name: 'جبن', barcode: '2000123', sell_price: 60, unit: 'كجم' })
  const phone = await newProduct(store, { name: 'هاتف', track_serial: true })
  const imei = '356938035643809'
  await store.owner.insert('serial_numbers', [{ product_id: phone.id, serial: imei, status: 'in_stock' }])
  // Sets the state directly in the database, so the number is known to the store but stands as
  // returned when the till meets it.
  await database().platform(
    (db) => db.rows`update serial_numbers set status = 'returned' where tenant_id = ${store.id}`,
  )
  await openTill(page, shop)

  await scan(page, '2000123069009')
  await expect(lines(page)).toContainText('60.00')
  // The label's 69.00 is what the customer pays. The line shows 60.00, the amount before 15% VAT.
  await expect(page.getByRole('button', { name: 'الدفع' })).toContainText('69.00')

  await scan(page, imei)
  await expect(toast(page)).toContainText(`الجهاز بالسيريال ${imei}: مرتجع — يُعاد للبيع`)
  await expect(page.getByText('تعريف المنتج')).toHaveCount(0)
  await expect(lines(page)).toHaveCount(1)
})

test('the lines of a long cart are found by the scanner, by scrolling and by the arrow keys', async ({
  shop,
  page,
}) => {
  const names = Array.from({ length: 70 }, (_, place) => `صنف ${place}`)
  const goods = names.map((name, place) => ({ name, barcode: codeOf(place), sell_price: 5, stock_qty: 9 }))
  await shop.store.owner.insert('products', goods)
  await openTill(page, shop)
  await scan(page, ...goods.map(({ barcode }) => barcode))
  await expect(lines(page).last()).toContainText(names[69] as string)

  // This product is far above the end of the cart. Its line must grow to 2 × 5.00 and come into
  // view, instead of a new line being added at the end.
  await scan(page, codeOf(20))
  const again = page.getByRole('row', { name: names[20] })
  await expect(again).toContainText('10.00')
  await expect(again).toBeInViewport({ ratio: 1 })

  // Whatever the list is turned to, lines fill it.
  const list = page.getByRole('table', { name: 'السلة' }).locator('..')
  // Scrolls by half a window at a time, so neighbouring views overlap and no line is jumped over.
  // A Set keeps the order in which names were first met, so the result can be compared with names
  // directly.
  const seen = await list.evaluate(async (scroller) => {
    const found = new Set<string>()
    const { left, top, width, height } = scroller.getBoundingClientRect()
    for (let place = 0; place < scroller.scrollHeight; place += height / 2) {
      scroller.scrollTop = place
      // Gives the page a frame and a further task to draw the lines of the new position before
      // they are probed.
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
      for (let y = top + 40; y < top + height; y += 20) {
        const line = document.elementFromPoint(left + width / 2, y)?.closest('[data-line]')
        // A spot without a line adds a word that is not among the names, so a blank stretch in the
        // list makes the comparison fail.
        found.add(line?.querySelector('td:nth-child(2)')?.textContent ?? 'nothing')
      }
    }
    return [...found]
  })
  expect(seen).toEqual(names)

  await searchBox(page).focus()
  await scan(page, codeOf(69))
  await page.keyboard.press('ArrowUp')
  // The first ArrowUp goes from the search box to the last line, place 69. Forty more lead to 69 -
  // 40 = 29.
  for (let step = 0; step < 40; step += 1) await page.keyboard.press('ArrowUp')
  await expect(page.getByRole('row', { name: names[29] })).toBeFocused()
  await expect(page.getByRole('row', { name: names[29] })).toBeInViewport({ ratio: 1 })
})

test('quantity, price and discount are typed; a code scanned into a prompt changes nothing; holding serves the next at once', async ({
  shop,
  page,
}) => {
  await openTill(page, shop)
  const tool = (name: string) => page.getByRole('toolbar').getByRole('button', { name, exact: true })
  await scan(page, shop.product.barcode)
  await expect(lines(page)).toHaveCount(1)
  // The keyboard alone reaches the line, opens its toolbar and presses a button there, which
  // raises the quantity to 2.
  for (const key of ['ArrowUp', 'Enter', 'Tab', 'Enter']) await page.keyboard.press(key)
  await expect(lines(page)).toContainText('20.00')
  await tool('كمية').click()
  // A scanner types digits and Enter like a keyboard. With the prompt open they must neither land
  // in the field nor confirm it, so the quantity stays 2.
  await scan(page, shop.product.barcode)
  await expect(toast(page)).toContainText('لم يُضف الصنف الممسوح')
  await expect(page.getByRole('dialog').getByLabel('الكمية')).toHaveValue('2')
  // Typing replaces the 2 that stood there. The Arabic digits and decimal sign mean 2.5, so the
  // line comes to 25.00.
  await page.keyboard.type('٢٫٥')
  await page.keyboard.press('Enter')
  await expect(lines(page)).toContainText('25.00')
  // A cashier may not change prices unless the owner says so.
  await tool('سعر').click()
  await expect(toast(page)).toContainText('ليس لديك صلاحية تعديل الأسعار والخصومات')
  await tool('إنقاص').click()
  await tool('إنقاص').click()
  await expect(lines(page)).toContainText('0.500')
  // From 2.5 two steps lead to 0.5. A third would go below zero, and the line is removed instead.
  await tool('إنقاص').click()
  await expect(lines(page)).toHaveCount(0)

  await scan(page, shop.product.barcode)
  await expect(lines(page)).toHaveCount(1)
  await page.keyboard.press('F6')
  await expect(lines(page)).toHaveCount(0)
  await expect(toast(page)).toContainText('تم تعليق "طلب 1" (1 عنصر)')
  // F2 opens the payment when there is something to pay. Holding has emptied the cart, so no
  // dialog may appear.
  await page.keyboard.press('F2')
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a cart that another till has parked since this one opened is found', async ({ shop, page }) => {
  await openTill(page, shop)
  // The way through cartLineFromJson and back turns a product id and a quantity into a line in the
  // form in which held carts are stored.
  const items = [cartLineToJson(cartLineFromJson({ product_id: shop.product.id, quantity: 3 }))]
  const ids = { id: randomUUID(), saleId: randomUUID() }
  // Parked after the till was opened, so F7 cannot rely on a list loaded at the start.
  await heldSalesApi.hold(shop.store.owner, { ...ids, label: 'أبو أحمد', subtotal: 30, items })
  await page.keyboard.press('F7')
  await expect(page.getByRole('dialog')).toContainText('أبو أحمد')
})

test('a till where nobody sells learns new prices all the same', async ({ shop, page }) => {
  // The clock must be replaced before the page loads, so that the timers which the till sets run
  // on it.
  await page.clock.install()
  await openTill(page, shop)
  const tile = page.locator('[data-entry]')
  await expect(tile).toContainText('10.00')
  await shop.store.owner.update('products', { sell_price: 12 }, { id: `eq.${shop.product.id}` })
  // One jump of fifteen minutes may come before the till is ready to ask again, so jump and check
  // are repeated together until the new price shows.
  await expect(async () => {
    await page.clock.fastForward(15 * 60_000)
    await expect(tile).toContainText('12.00', { timeout: 3_000 })
  }).toPass()
})

test('a turned tablet keeps the cart, the typed text and what stands in an open prompt', async ({
  shop,
  page,
}) => {
  await openTill(page, shop)
  await scan(page, shop.product.barcode)
  await searchBox(page).fill('حلي')
  await lines(page).first().click()
  await page.getByRole('toolbar').getByRole('button', { name: 'كمية', exact: true }).click()
  await page.keyboard.type('7')
  // From a tall tablet to a phone and on to a wide screen, with the prompt open throughout. A
  // layout that rebuilt the prompt would lose the typed 7.
  for (const [width, height] of [
    [800, 1100],
    [390, 844],
    [1024, 768],
  ] as const) {
    await page.setViewportSize({ width, height })
    await expect(page.getByRole('dialog').getByLabel('الكمية')).toHaveValue('7')
  }
  await page.keyboard.press('Enter')
  await expect(lines(page)).toContainText('70.00')
  await expect(searchBox(page)).toHaveValue('حلي')
})

test('whatever an extension puts into the till works there', async ({ shop, page }) => {
  // Set before the page's own scripts run, since the till has to find it when it starts. The id is
  // passed as an argument because the function runs in the browser and cannot see shop.
  await page.addInitScript((id) => localStorage.setItem('every-slot', id), shop.product.id)
  await signIn(page, shop.store)

  await page.getByRole('tab', { name: 'صناديق' }).click()
  await page.getByRole('button', { name: 'صندوق لسلة من 0' }).click()
  await expect(lines(page)).toContainText('20.00')
  // The label counts the lines in the cart. Its change from 0 to 1 shows that the extension's part
  // is drawn again when the cart changes.
  await expect(page.getByRole('button', { name: 'صندوق لسلة من 1' })).toBeVisible()

  await lines(page).first().click()
  await page.getByRole('button', { name: `دزينة من ${shop.product.name}` }).click()
  await expect(lines(page)).toContainText('دزينة')
  // Four of the twelve are free.
  await expect(lines(page)).toContainText('عرض: الثالثة مجاناً')
  // Twelve pieces with every third one free leave eight to pay: 8 × 10.00.
  await expect(lines(page)).toContainText('80.00')

  await page.getByRole('button', { name: 'الخط', exact: true }).click()
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.keyboard.press('Escape')

  // No promotion of the store stands behind the discount: it can be seen, and not sold.
  await page.keyboard.press('F2')
  await page.getByRole('dialog').getByRole('button', { name: 'تأكيد البيع' }).click()
  await expect(page.getByRole('status')).toContainText('تغيّرت العروض السارية')
  await page.keyboard.press('Escape')
  await page.getByRole('toolbar').getByRole('button', { name: 'كمية', exact: true }).click()
  // Two pieces are too few for the free third one. The discount falls away, the line costs 20.00
  // and the sale can go through.
  await page.keyboard.type('2')
  await page.keyboard.press('Enter')
  await expect(lines(page)).toContainText('20.00')

  await page.keyboard.press('F2')
  await page.getByRole('dialog').getByRole('button', { name: 'تأكيد البيع' }).click()
  await page.getByRole('button', { name: 'شكراً على' }).click()
  // Pressing the extension's button after the sale must also take it away, leaving an empty till
  // for the next customer.
  await expect(page.getByRole('button', { name: 'شكراً على' })).toHaveCount(0)
  await expect(lines(page)).toHaveCount(0)
})
