/*
 * Plays a restaurant's day at the till: orders at tables and for delivery, the kitchen, split
 * bills, and a connection that comes and goes. The tests build a store of their own, drive one
 * page, and let the harness act as the other waiter or the other till by changing the same orders
 * behind the page's back. What counts in the end is mostly read from the orders and sales in the
 * database, polled where the page sends its work in the background. An order's total is kept
 * without tax while its sale has 15% on top, so 22 on the order is 25.30 on the sale. A product
 * made without a price costs 10 in these sums.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { keptOnDevice, tablesOnDevice } from '#tests/harness/device.ts'
import { printedText } from '#tests/harness/printed-text.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newOption, newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('a table orders, waits while others are served, orders more at another till, and pays', async ({
  page,
}) => {
  const store = await newStore({ type: 'restaurant' })
  const newDish = (name: string, barcode: string, sell_price: number) =>
    newProduct(store, { name, barcode, sell_price })
  const tea = await newDish('شاي', '6281000000024', 5)
  await newDish('شوربة عدس', '6281000000017', 12)
  await store.owner.insert('dining_tables', [
    { name: 'طاولة 1', zone: 'الصالة', seats: 4 },
    { name: 'طاولة 2', zone: 'الصالة', seats: 2, sort_order: 1 },
  ])
  await signIn(page, store)
  // Hides the imported helper of the same name within this test: the code goes through the search
  // box and Enter.
  const scan = async (barcode: string) => {
    await page.getByRole('textbox', { name: 'بحث', exact: true }).fill(barcode)
    await page.keyboard.press('Enter')
  }
  const bar = page.getByRole('radiogroup', { name: 'نوع الطلب' }).locator('..')
  const tables = page.getByLabel('اختيار الطاولة')
  // An option's text changes with the state of its table, so it is found by part of its name and
  // chosen by its value.
  const sit = async (name: string) => {
    await bar.getByRole('radio', { name: 'محلي / طاولة' }).click()
    const option = tables.getByRole('option', { name })
    await tables.selectOption(await option.getAttribute('value'))
  }
  const cart = page.getByRole('region', { name: 'الطلب والدفع' })

  await sit('طاولة 1')
  await scan('6281000000017')
  await expect(cart).toContainText('شوربة عدس')
  await page.getByRole('button', { name: 'إرسال وتعليق للطاولة' }).click()
  await expect(
    page.getByRole('status').filter({ hasText: /أُرسل الطلب ORD-\S+ إلى شاشة المطبخ/ }),
  ).toBeVisible()
  // The cart has to be empty before the table is opened again, or the soup found there could be
  // the one that never left.
  await expect(cart).not.toContainText('شوربة عدس')

  // Another waiter, at the table with a tablet of his own.
  const [order] = (await store.owner.select('orders', { select: 'id,order_number' })) as {
    id: string
    order_number: string
  }[]
  const dish = { product_id: tea.id, product_name: tea.name, unit_price: 5, quantity: 2 }
  // Goes straight to the database, so the page learns of the two teas only by reading the order
  // again.
  await store.owner.rpc('order_change', { p_order_id: String(order?.id), p_changes: { add: [dish] } })

  await sit('طاولة 1')
  await expect(cart).toContainText('شاي')
  await expect(cart).toContainText('شوربة عدس')
  // Somebody with a coffee to go is in a hurry.
  await page.keyboard.press('F6')
  // The table's order is put aside as a whole, so that the next tea is a sale of its own and not a
  // third one for the table.
  await expect(cart).not.toContainText('شاي')
  await scan('6281000000024')
  await expect(cart).toContainText('شاي')
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(page.getByText(/تم البيع بنجاح/)).toBeVisible()
  await expect(cart).not.toContainText('شاي')

  await page.keyboard.press('F7')
  await page.getByRole('dialog').getByRole('button', { name: 'استرجاع' }).click()
  await expect(cart).toContainText('شوربة عدس')
  // The cart that was put aside must come back tied to its order, or paying it would leave the
  // table occupied.
  await expect(tables).toContainText(`مشغولة (${order?.order_number})`)
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(cart).not.toContainText('شوربة عدس')

  // Picks the table's order by its id and brings the sale linked to it along.
  const settled = async () =>
    (
      await store.owner.select('orders', {
        select: 'status,total,sales(total)',
        filters: { id: `eq.${order?.id}` },
      })
    )[0]
  // 12 for the soup and 2 × 5 for the tea make 22, and with tax 25.30. The tea to go is not in it.
  await expect.poll(settled).toEqual({ status: 'closed', total: 22, sales: { total: 25.3 } })
  // The cart that was put aside may not stay behind as a held sale once it has been paid.
  expect(await store.owner.select('sales', { filters: { status: 'eq.held' } })).toEqual([])
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('the pay button names what one press takes: dishes, delivery and tax', async ({ page }) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'شوربة عدس', barcode: '6281000000017', sell_price: 12 })
  await signIn(page, store)
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000017')
  await page.keyboard.press('Enter')
  await page.getByRole('radio', { name: 'توصيل' }).click()
  await page.getByLabel('رسوم التوصيل').fill('10')
  // The fee is taxed like the dishes: (12 + 10) × 1.15 = 25.30.
  await expect(page.getByRole('button', { name: 'F2' })).toContainText('25.30')
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(page.getByText(/تم البيع بنجاح/)).toBeVisible()
  expect(await store.owner.select('sales', { select: 'total' })).toEqual([{ total: 25.3 }])
})

test('a table that has paid while the line is down is not asked to pay again', async ({ page, context }) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'شوربة عدس', barcode: '6281000000017', sell_price: 12 })
  await store.owner.insert('dining_tables', [{ name: 'طاولة 1' }])
  await signIn(page, store)
  const dineIn = page.getByRole('radio', { name: 'محلي / طاولة' })
  const tables = page.getByLabel('اختيار الطاولة')
  await dineIn.click()
  // The first entry is the empty choice, so index 1 is the only table.
  await tables.selectOption({ index: 1 })
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000017')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  // The order number shows that the order has been stored; only then may the line go, as the test
  // is about paying an order that already exists.
  await expect(tables).toContainText('مشغولة (ORD-')

  await context.setOffline(true)
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'تم (Enter)' }).click()
  await dineIn.click()
  // The till has to count the table as free on its own account, since the server can't have heard
  // of the payment yet.
  await expect(tables).toContainText('خالية')

  await context.setOffline(false)
  const orders = () => store.owner.select('orders', { select: 'status,total' })
  // The sale waits on the device and is sent once the line is back, hence the long timeout. A
  // single closed order also shows that the payment made no second one.
  await expect.poll(orders, { timeout: 30_000 }).toEqual([{ status: 'closed', total: 12 }])
  // Checked again after the order is closed, as fresh data from the server might have marked the
  // table occupied once more.
  await expect(tables).toContainText('خالية')
})

test('a delivery whose fee can’t be read goes neither to the kitchen nor to the payment', async ({
  page,
}) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'شاي', barcode: '6281000000024', sell_price: 5 })
  await signIn(page, store)
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000024')
  await page.keyboard.press('Enter')
  await page.getByRole('radio', { name: 'توصيل' }).click()
  const fee = page.getByLabel('رسوم التوصيل')
  // A number followed by a word: the till must refuse it instead of reading a 10 or leaving the
  // fee out.
  await fee.fill('10 ريال')
  for (const name of ['إرسال للمطبخ', 'نقدي فوري', /F2/]) {
    await page.getByRole('button', { name }).click()
    // A click moves the focus away from the field, so finding it there shows that the press was
    // turned down and the cashier sent back.
    await expect(fee).toBeFocused()
  }
  // The key is tried apart from the button, since it could reach the payment by a way of its own.
  await page.keyboard.press('F2')
  await expect(page.getByText('أدخل رقماً صحيحاً')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await fee.fill('10')
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  const sales = () => store.owner.select('sales', { select: 'extra_fee,total' })
  // (5 + 10) × 1.15 = 17.25, and only one sale, so the refused presses sold nothing.
  await expect.poll(sales).toEqual([{ extra_fee: 10, total: 17.25 }])
  expect(await store.owner.select('orders', {})).toHaveLength(1)
})

test('a tea that is ordered in a size is asked about, however it comes into the cart', async ({
  page,
  context,
}) => {
  const store = await newStore({ type: 'restaurant' })
  const code = '6281000000024'
  const tea = await newProduct(store, { name: 'شاي', barcode: code })
  await newProduct(store, { name: 'شوربة', barcode: '6281000000017', sell_price: 12 })
  // At least one option must be chosen, which is why the tea can't go into the cart without a
  // question.
  const [size] = (await store.owner.insert('modifier_groups', { name: 'الحجم', min_select: 1 })) as {
    id: string
  }[]
  // The small size has no surcharge and stays at 10, the large one costs 15.
  const options = [{ name: 'صغير' }, { name: 'كبير', price_delta: 5 }]
  await store.owner.insert(
    'modifier_options',
    options.map((option) => ({ group_id: size?.id, ...option })),
  )
  await store.owner.insert('product_modifier_groups', { product_id: tea.id, group_id: size?.id })
  await signIn(page, store)
  const search = page.getByRole('textbox', { name: 'بحث', exact: true })
  const cart = page.getByRole('region', { name: 'الطلب والدفع' })
  const dialog = page.getByRole('dialog')
  // Answers the question that is open at the moment; with several waiting, the order of the calls
  // decides which tea gets which size.
  const choose = async (name: string) => {
    await dialog.getByText(name, { exact: true }).click()
    await dialog.getByRole('button', { name: 'إضافة للطلب' }).click()
  }

  await search.fill('شاي')
  await page.keyboard.press('Enter')
  await choose('كبير')
  await expect(page.getByRole('button', { name: 'F2' })).toContainText('17.25')

  // Three in a row, and a fourth while the question stands: each has its turn.
  await search.focus()
  // Tea, soup, tea: the first tea opens the question, and what follows has to wait behind it
  // without being lost or typed into the dialog.
  await scan(page, code, '6281000000017', code)
  await expect(dialog).toContainText('شاي')
  await scan(page, code)
  // Answers the first tea, after which the soup goes in without a question and the second tea asks
  // for its size.
  await choose('صغير')
  await expect(cart).toContainText('شوربة')
  await choose('كبير')
  // This is the tea scanned while the first question stood. Cancelling drops that one alone, and
  // the sum below shows that the others stayed.
  await expect(dialog).toContainText('صغير')
  await dialog.getByRole('button', { name: 'إلغاء' }).click()
  await expect(dialog).toHaveCount(0)
  // The next scan is typed wherever the focus is, so it has to return to the search box when the
  // last question closes.
  await expect(search).toBeFocused()
  // (2 × 15 + 10 + 12) × 1.15
  await expect(page.getByRole('button', { name: 'F2' })).toContainText('59.80')

  await context.setOffline(true)
  await search.fill(code)
  await page.keyboard.press('Enter')
  await choose('صغير')
  // Another small tea makes 62 before tax, and 62 × 1.15 = 71.30; its sizes are known without the
  // line.
  await expect(page.getByRole('button', { name: 'F2' })).toContainText('71.30')
})

test('a delivery is paid with its fee when the driver is back, and only once when it is split', async ({
  page,
}) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'شاي', barcode: '6281000000024' })
  await signIn(page, store)
  const search = page.getByRole('textbox', { name: 'بحث', exact: true })
  await search.fill('6281000000024')
  await page.keyboard.press('Enter')
  await page.getByRole('radio', { name: 'توصيل' }).click()
  await page.getByLabel('رسوم التوصيل').fill('15')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  await expect(page.getByRole('button', { name: 'أُرسل للمطبخ ✓' })).toBeVisible()
  await page.keyboard.press('F9')

  const dialog = page.getByRole('dialog')
  // Finds the order again by way of the list of deliveries, as the cart no longer holds it after
  // F9.
  const open = async () => {
    await page.getByRole('button', { name: 'الطاولات', exact: true }).click()
    await page.getByRole('button', { name: 'توصيل', exact: true }).click()
    await page.getByRole('button', { name: /ORD-/ }).click()
  }
  // Waits for the sum to leave the button, so that the next step doesn't begin while the sale is
  // still under way.
  const pay = async (sum: string) => {
    await expect(page.getByRole('button', { name: 'F2' })).toContainText(sum)
    await page.getByRole('button', { name: 'نقدي فوري' }).click()
    await expect(page.getByRole('button', { name: 'F2' })).not.toContainText(sum)
  }
  await open()
  // (10 + 15) × 1.15 = 28.75 for the tea and its delivery.
  await expect(dialog).toContainText('28.75')
  await dialog.getByRole('button', { name: 'تقسيم الفاتورة' }).click()
  // The tea is 11.50 with tax, halved 5.75. The first bill carries the whole fee as well: 5.75 +
  // 17.25 = 23.00.
  await expect(dialog).toContainText(/كل فاتورة ≈ 5\.75.*هذه الفاتورة:23\.00/)
  await dialog.getByRole('button', { name: 'إلى الكاشير' }).click()
  await pay('23.00')
  await open()
  await dialog.getByRole('button', { name: 'فوترة الباقي' }).click()
  await pay('5.75')
  const sales = () => store.owner.select('sales', { select: 'extra_fee,total', order: 'created_at.asc' })
  // The fee stands on the first bill only, and 23.00 + 5.75 is again the 28.75 of the whole order.
  await expect.poll(sales).toEqual([
    { extra_fee: 15, total: 23 },
    { extra_fee: 0, total: 5.75 },
  ])
})

test('what is typed for a delivery that the kitchen has goes with it, or the cart stays', async ({
  page,
  context,
}) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'كباب', barcode: '6281000000024', sell_price: 40 })
  await signIn(page, store)
  const cart = page.getByRole('region', { name: 'الطلب والدفع' })
  await page.getByRole('radio', { name: 'توصيل' }).click()
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000024')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  await expect(page.getByRole('button', { name: 'أُرسل للمطبخ ✓' })).toBeVisible()
  // Typed only after the order has gone to the kitchen, so these three are not yet part of what
  // was stored.
  await page.getByLabel('جوال العميل للتوصيل').fill('0500000001')
  await page.getByLabel('عنوان التوصيل').fill('حي الورود')
  await page.getByLabel('رسوم التوصيل').fill('15')

  await context.setOffline(true)
  await page.keyboard.press('F9')
  await expect(page.getByText('لم يُحفظ ما كُتب للطلب')).toBeVisible()
  // The cart is the only place that still has the phone, the address and the fee, so it may not be
  // cleared when saving fails.
  await expect(cart).toContainText('كباب')
  await context.setOffline(false)
  // The page may need a moment to notice the line, so the key is pressed again until the cart is
  // empty; the short inner timeout leaves room for another try.
  await expect(async () => {
    await page.keyboard.press('F9')
    await expect(cart).not.toContainText('كباب', { timeout: 1_000 })
  }).toPass()
  const select = 'phone,address,delivery_fee'
  expect(await store.owner.select('orders', { select })).toEqual([
    { phone: '0500000001', address: 'حي الورود', delivery_fee: 15 },
  ])
  // What the driver asks for.
  await page.getByRole('button', { name: 'الطاولات', exact: true }).click()
  await page.getByRole('button', { name: 'توصيل', exact: true }).click()
  // Looked up anew at each use, so further down the same locator finds the second order, the first
  // being closed by then.
  const listed = page.getByRole('button', { name: /ORD-/ })
  // (40 + 15) × 1.15 = 63.25, so the fee typed late is in the sum.
  await expect(listed).toContainText('63.25')

  // Nobody has pressed anything: the cashier goes to the list, and bills it there.
  await listed.click()
  await page.getByRole('button', { name: 'تحويل لفاتورة' }).click()
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(cart).not.toContainText('كباب')
  await page.getByRole('radio', { name: 'توصيل' }).click()
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000024')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  await expect(page.getByRole('button', { name: 'أُرسل للمطبخ ✓' })).toBeVisible()
  // This fee too comes after the kitchen has the order, and the cashier leaves for the list
  // without F9.
  await page.getByLabel('رسوم التوصيل').fill('20')
  await page.getByRole('button', { name: 'الطاولات', exact: true }).click()
  await page.getByRole('button', { name: 'توصيل', exact: true }).click()
  // (40 + 20) × 1.15 = 69.00, which shows that leaving the cart stored the fee.
  await expect(listed).toContainText('69.00')
})

test('an order that ended elsewhere leaves the next customer neither its fee nor its table', async ({
  page,
}) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'كباب', barcode: '6281000000024', sell_price: 40 })
  const water = await newProduct(store, { name: 'ماء', barcode: '6281000000017', sell_price: 3 })
  await store.owner.insert('dining_tables', { name: 'طاولة 1' })
  // Makes a forgotten table visible: a charge of 10% on the water would take it off its 3.45.
  await store.owner.insert('settings', { key: 'service_charge_pct', value: '10' })
  await signIn(page, store)
  const cart = page.getByRole('region', { name: 'الطلب والدفع' })
  const scan = async (code: string) => {
    await page.getByRole('textbox', { name: 'بحث', exact: true }).fill(code)
    await page.keyboard.press('Enter')
  }
  const send = async () => {
    await scan('6281000000024')
    await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
    await expect(page.getByRole('button', { name: 'أُرسل للمطبخ ✓' })).toBeVisible()
    // Newest first, as the earlier orders of this test are still in the table; the dishes are
    // needed to bill them one by one.
    const orders = await store.owner.select('orders', {
      select: '*,order_items(*)',
      order: 'created_at.desc',
    })
    return orders[0] as { id: string; order_items: { id: string; product_id: string }[] }
  }
  const drive = async () => {
    await page.getByRole('radio', { name: 'توصيل' }).click()
    await page.getByLabel('رسوم التوصيل').fill('15')
    return send()
  }
  /** At another till, from the page of the orders. */
  const payElsewhere = async ({ id, order_items: [dish] }: Awaited<ReturnType<typeof send>>) => {
    const kebab = { id: String(dish?.product_id), name: 'كباب', sell_price: 40 }
    // Ties the line of the sale to the dish on the order, so that this very piece counts as
    // billed.
    const meta = { dishes: [{ id: dish?.id, pieces: 1 }] }
    const source_document = { kind: 'order', id }
    const fee = { extra_fee: 15, meta: { extra_fee_label: 'رسوم توصيل' } }
    await sell(
      store.owner,
      saleOf([{ product: kebab, quantity: 1, extra: { meta } }], { source_document, ...fee }),
    )
  }
  const pay = () => page.getByRole('button', { name: 'F2' })
  const payWater = async () => {
    await scan('6281000000017')
    // The word boundary keeps a longer sum that ends in 3.45, such as 63.45, from passing for the
    // water alone.
    await expect(pay()).toContainText(/\b3\.45/)
    await page.getByRole('button', { name: 'نقدي فوري' }).click()
    await expect(cart).not.toContainText('ماء')
  }

  await payElsewhere(await drive())
  // Goes through the payment dialog this time, while the later rounds use the quick cash button.
  await pay().click()
  await page.getByRole('button', { name: 'تأكيد البيع' }).click()
  await expect(page.getByText(/مدفوع بالفاتورة .* خرجت أصنافه من السلة/)).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await payWater()

  // The guests have added a water to what the driver has been paid for.
  await payElsewhere(await drive())
  await scan('6281000000017')
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  // Only the kebab that is already paid may go; the water is new, stays in the cart and is paid by
  // the next press without the fee.
  await expect(cart).not.toContainText('كباب')
  await expect(pay()).toContainText(/\b3\.45/)
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(cart).not.toContainText('ماء')

  await page.getByRole('radio', { name: 'محلي / طاولة' }).click()
  await page.getByLabel('اختيار الطاولة').selectOption({ index: 1 })
  const table = await send()
  // The order ends without a sale, so nothing may be taken for the kebab and the table may not
  // stay with the cart.
  await store.owner.rpc('order_cancel', { p_order_id: table.id })
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(cart).not.toContainText('كباب')
  await payWater()
  const sales = await store.owner.select('sales', { select: 'extra_fee,total', order: 'created_at.asc' })
  const alone = { extra_fee: 0, total: 3.45 }
  const driven = { extra_fee: 15, total: 63.25 }
  // Two kebabs paid at the other till and three waters here. A refused payment that had been
  // booked all the same would be a sixth sale.
  expect(sales).toEqual([driven, alone, driven, alone, alone])
  const { stock_qty: left } = (
    await store.owner.select('products', { filters: { id: `eq.${water.id}` } })
  )[0] as {
    stock_qty: number
  }
  // The three waters sold are gone from a stock of 100, and the refused payments have taken none.
  expect(left).toBe(97)
})

test('a sent order keeps its table, and its bill says what a waiter has added since', async ({ page }) => {
  const store = await newStore({ type: 'restaurant' })
  const tea = await newProduct(store, { name: 'شاي', barcode: '6281000000024' })
  await store.owner.insert('dining_tables', { name: 'طاولة 1' })
  await signIn(page, store)
  const tables = page.getByLabel('اختيار الطاولة')
  const sit = async () => {
    await page.getByRole('radio', { name: 'محلي / طاولة' }).click()
    await tables.selectOption({ index: 1 })
  }
  await sit()
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000024')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  await expect(tables).toContainText('مشغولة (ORD-')
  // Tries to take the table away from an order the kitchen already has; the choice must not stay
  // empty.
  await tables.selectOption('')
  await expect(tables).not.toHaveValue('')
  await page.keyboard.press('F9')

  await sit()
  await expect(page.getByRole('region', { name: 'الطلب والدفع' })).toContainText('شاي')
  const [order] = (await store.owner.select('orders', {})) as { id: string }[]
  const add = [{ product_id: tea.id, product_name: tea.name }]
  // Comes after the cart has loaded the order, so the cart still holds one tea while the order has
  // two.
  await store.owner.rpc('order_change', { p_order_id: String(order?.id), p_changes: { add } })
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  // The payment covers what the cashier saw, and the till must say that the second tea is still
  // open, or it would go unpaid.
  await expect(page.getByText(/بقي 1 بند غير مفوتر/)).toBeVisible()
})

test('a restaurant without tables finds its orders again', async ({ page }) => {
  const store = await newStore({ type: 'restaurant' })
  await newProduct(store, { name: 'شاي', barcode: '6281000000024' })
  await signIn(page, store)
  await page.getByRole('radio', { name: 'محلي / طاولة' }).click()
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000024')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  await page.getByRole('button', { name: 'حفظ الطلب وطلب جديد ←' }).click()
  await expect(page.getByText('تم حفظ الطلب وتجهيز الكاشير لطلب جديد')).toBeVisible()
  await page.getByRole('button', { name: 'الطاولات', exact: true }).click()
  // With no tables there is no plan to find it on, so the order itself has to be listed, with its
  // 10 plus tax.
  await page.getByRole('button', { name: /ORD-.*11\.50/ }).click()
  await page.getByRole('button', { name: 'تحويل لفاتورة' }).click()
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  const orders = () => store.owner.select('orders', { select: 'status,order_type' })
  await expect.poll(orders).toEqual([{ status: 'closed', order_type: 'dine_in' }])
})

test('a ticket has what is being typed, and what was cooked from it is missed', async ({ page }) => {
  const store = await newStore({ type: 'restaurant' })
  const kebab = await newProduct(store, { name: 'كباب' })
  const tea = await newProduct(store, { name: 'شاي' })
  await store.owner.insert('dining_tables', { name: '7' })
  // Set up before the page is opened, so that it is in place when the ticket is printed.
  const paper = await printedText(page)
  await page.goto(`${store.address}/${store.slug}pos/orders`)
  await signIn(page, store)
  await page.getByRole('button', { name: /^7 .*خالية/ }).click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('ORD-')
  const [order] = (await store.owner.select('orders', {})) as { id: string }[]
  const add = [kebab, tea].map(({ id, name }) => ({ product_id: id, product_name: name }))
  await store.owner.rpc('order_change', { p_order_id: String(order?.id), p_changes: { add } })
  // Typed right after the dishes were added from outside and without saving, so an update of the
  // order could overwrite it.
  await dialog.getByLabel('ملاحظات عامة على الطلب').fill('حساسية قمح')
  await dialog.getByLabel('عدد الضيوف').fill('4')
  const dish = dialog.getByRole('listitem').filter({ hasText: 'كباب' })
  await expect(dish).toBeVisible({ timeout: 20_000 })
  await dialog.getByRole('button', { name: 'تذكرة المطبخ' }).click()
  // The pattern also fixes the order on the paper: guests, then the dish, then the note, with line
  // breaks allowed between.
  await expect.poll(paper).toMatch(/4 ضيوف[\s\S]*كباب[\s\S]*ملاحظات: حساسية قمح/)
  const items = () => store.owner.select('order_items', { select: 'status,ticket_qty' })
  const printed = { status: 'pending', ticket_qty: 1 }
  // Each dish remembers how many pieces the kitchen was told of; that is what makes the removal
  // below a loss and not a correction.
  await expect.poll(items).toEqual([printed, printed])

  await dish.getByRole('button', { name: 'حذف' }).click()
  await expect(dish).toHaveCount(0)
  await dialog.getByRole('button', { name: 'تقسيم الفاتورة' }).click()
  await dialog.getByRole('button', { name: 'إلى الكاشير' }).click()
  // Only the tea is left to split: 11.50 with tax, of which half is 5.75.
  await expect(page.getByRole('button', { name: 'F2' })).toContainText('5.75')
  expect(await store.owner.select('orders', { select: 'notes,guests' })).toEqual([
    { notes: 'حساسية قمح', guests: 4 },
  ])
  // Removing a dish the kitchen had on its ticket must leave a trace naming the dish and the
  // quantity.
  const lost = await store.owner.rpc('activity_search', { p_action: 'order_dishes_dropped' })
  expect(lost).toMatchObject([{ details: expect.stringContaining('كباب × 1') }])
})

test('after days without a line, and an update, the till still knows options and tables', async ({
  page,
  context,
}) => {
  const store = await newStore({ type: 'cafe' })
  const tea = await newProduct(store, { name: 'شاي', sell_price: 10 })
  await newOption(store, tea, { price_delta: 15 })
  await store.owner.insert('dining_tables', { name: 'طاولة 1' })
  const at = (path: string) => `${store.address}${path}`
  const till = at(`/${store.slug}pos/pos`)
  await page.goto(till)
  await signIn(page, store, await store.as('cashier'))
  const options = page.getByRole('dialog', { name: 'شاي' })
  const orderTea = () => page.getByRole('button', { name: /شاي/ }).first().click()
  const dineIn = () => page.getByRole('radio', { name: 'محلي / طاولة' }).click()
  const tables = page.getByLabel('اختيار الطاولة')
  await dineIn()
  await expect(tables).toContainText('طاولة 1')
  // Opened once with the line up, so that the tea's options have been loaded and can be kept.
  await orderTea()
  await expect(options).toBeVisible()
  await keptOnDevice(page)
  await tablesOnDevice(page)

  // Where no application runs that would write it again.
  await page.goto(at('/config.json'))
  await page.evaluate(async (slug) => {
    // Defined inside because this function runs in the browser and sees nothing of the test but
    // the slug handed to it.
    const read = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result)
      })
    const db = await read(indexedDB.open('korvan_pos_offline'))
    // One transaction serves both reading and writing. It stays open only while requests follow
    // one another, so nothing else may be awaited in between.
    const kv = db.transaction('kv', 'readwrite').objectStore('kv')
    const entry = await read(kv.get(`till_lists:${slug}`))
    const threeDaysAgo = Date.now() - 3 * 86_400_000
    // Makes the kept lists look three days old and written by another release, either of which
    // could lead the till to throw them away.
    Object.assign(entry.value, { buster: 'vantu-pos:of-the-release-before', timestamp: threeDaysAgo })
    // Every list has an age of its own besides that of the whole, so these are set back too.
    for (const query of entry.value.clientState.queries) query.state.dataUpdatedAt = threeDaysAgo
    await read(kv.put(entry))
    db.close()
  }, store.slug)
  await context.setOffline(true)
  // Loads the application itself without the line, so what is shown next can only come from the
  // device.
  await page.goto(till)
  await dineIn()
  await expect(tables).toContainText('طاولة 1')
  await orderTea()
  await expect(options).toBeVisible()
})
