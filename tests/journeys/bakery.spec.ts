/*
 * Runs a bakery's day through the browser and compares stock, orders and books with figures worked
 * out by hand. The first test carries ingredients through a recipe, a batch, a bundle and two
 * sales, then undoes both sales. The other two follow kitchen orders as the cart is parked,
 * emptied, paid or lost with its tab. Screens do the work under test, while the owner's client
 * prepares goods and reads the results, often by polling because the till saves in its own time.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { buy } from '#tests/harness/goods.ts'
import { routeFromNow } from '#tests/harness/route.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('a bakery’s morning: a recipe, a batch with waste, sold alone and in a box, one back and one voided', async ({
  page,
}) => {
  const store = await newStore({ type: 'bakery' })
  // The store needs this feature before a product can be made up of others, as the breakfast box
  // is below.
  await store.owner.rpc('console_set_features', { p: { bundles: true } })
  // Goods start with no stock and no cost, so that the later figures come from the purchases and
  // the batch alone.
  const goods = { cost_price: 0, stock_qty: 0 }
  const flour = await newProduct(store, { ...goods, name: 'دقيق', barcode: '6281000000011', unit: 'كجم' })
  const butter = await newProduct(store, { ...goods, name: 'زبدة', barcode: '6281000000028', unit: 'كجم' })
  const carton = await newProduct(store, { ...goods, name: 'علبة', barcode: '6281000000035' })
  const bun = await newProduct(store, { ...goods, name: 'كرواسون', barcode: '6281000000042', sell_price: 5 })
  await newProduct(store, { ...goods, name: 'فطور', barcode: '6281000000059', sell_price: 20 })
  await buy(store, flour.id, 50, 4)
  await buy(store, butter.id, 1, 30)
  await buy(store, carton.id, 10, 1)
  const stock = async () => {
    const rows = (await store.owner.select('products', { select: 'name,stock_qty' })) as {
      name: string
      stock_qty: number
    }[]
    // Keyed by product name, so the expectations below can name only the goods they care about.
    return Object.fromEntries(rows.map((row) => [row.name, row.stock_qty]))
  }
  const open = (path: string) => page.goto(`${store.address}/${store.slug}pos${path}`)
  const dialog = page.getByRole('dialog')
  const told = (text: string) => expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

  await open('/recipes')
  await signIn(page, store)
  await page.getByRole('button', { name: 'إنشاء أول وصفة' }).click()
  await dialog.getByText('كرواسون').click()
  for (const [row, [code, quantity]] of [
    ['6281000000011', '0.5'],
    ['6281000000028', '0.1'],
  ].entries()) {
    // The ingredient is found by its barcode and taken with Enter; it becomes the next row, whose
    // quantity label counts from 1.
    await dialog.getByRole('combobox', { name: 'إضافة مكوّن' }).fill(String(code))
    await page.keyboard.press('Enter')
    await dialog.getByLabel(`الكمية ${row + 1}`).fill(String(quantity))
  }
  await dialog.getByRole('button', { name: 'حفظ الوصفة' }).click()
  await told('تم حفظ الوصفة')
  // 0.5 × 4 + 0.1 × 30 = 5: it is sold for what it costs.
  await expect(page.getByRole('row', { name: 'كرواسون' })).toContainText('0%')

  await open('/production')
  await page.getByRole('button', { name: 'إضافة دفعة' }).click()
  await dialog.getByRole('button', { name: 'الصنف' }).click()
  // The product picker opens over the batch dialog, hence `last()`.
  await dialog.last().getByText('كرواسون').click()
  await dialog.getByLabel('الحالة').selectOption('مكتمل')
  await dialog.getByLabel('الكمية المخططة').fill('20')
  await dialog.getByLabel('الكمية المنتَجة').fill('20')
  await dialog.getByLabel('كمية الهالك').fill('2')
  await dialog.getByLabel('سبب الهالك').selectOption('محروق')
  await dialog.getByRole('button', { name: 'إضافة', exact: true }).click()
  // The baker had more butter than the store knows of.
  await told('رصيد المنتج «زبدة» أصبح سالباً: -1')
  await expect(page.getByRole('article')).toContainText(/وصفة مخصومة · 100\.00.*محروق/)
  // A batch of 20 uses 20 × 0.5 = 10 flour and 20 × 0.1 = 2 butter: 50 - 10 = 40, and 1 - 2 = -1.
  // The ingredients of the burnt pieces are used up too, but only 20 - 2 = 18 reach the shelf.
  // Missing butter brings a warning and doesn't stop the batch.
  expect(await stock()).toMatchObject({ دقيق: 40, زبدة: -1, كرواسون: 18 })

  await open('/products')
  await page.getByRole('row', { name: 'فطور' }).getByRole('button', { name: 'تعديل' }).click()
  await page.getByText('طقم / حزمة').click()
  const parts = page.getByRole('combobox', { name: 'أضف مكوّناً' })
  for (const code of ['6281000000042', '6281000000035']) {
    await parts.fill(code)
    await page.keyboard.press('Enter')
    // An emptied field shows that the part was taken; filling in the next code earlier could
    // disturb the search still under way.
    await expect(parts).toHaveValue('')
  }
  await page.getByLabel('كمية كرواسون').fill('2')
  await page.getByRole('button', { name: 'حفظ التعديلات' }).click()
  await told('تم تحديث المنتج بنجاح')

  await open('/pos')
  const sales = async () =>
    (await store.owner.select('sales', { select: 'id', order: 'created_at.asc' })) as { id: string }[]
  // `before` is the number of sales already stored, so the poll waits for this sale to arrive
  // before the next one starts.
  for (const [before, code] of ['6281000000042', '6281000000059'].entries()) {
    await page.getByRole('textbox', { name: 'بحث', exact: true }).fill(code)
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'نقدي فوري' }).click()
    await expect.poll(async () => (await sales()).length).toBe(before + 1)
  }
  // One bun alone and two in the box leave 18 - 3 = 15, and the box takes one carton.
  expect(await stock()).toMatchObject({ كرواسون: 15, علبة: 9 })
  const [single, boxed] = await sales()
  // The refund brings back the single bun, and the void below brings back the box's parts: 15 + 1
  // + 2 = 18 buns and 10 cartons. The box itself stays at 0, as only its parts are kept in stock.
  await store.owner.rpc('post_refund', {
    p_refund: { sale_id: String(single?.id) },
    p_items: [{ product_id: bun.id, quantity: 1 }],
  })
  await store.owner.rpc('void_sale', { p_sale_id: String(boxed?.id), p_reason: null })
  expect(await stock()).toMatchObject({ دقيق: 40, زبدة: -1, كرواسون: 18, علبة: 10, فطور: 0 })
  expect(await faultsInBooks(store.id)).toEqual([])

  // Two burnt pieces at 5 each are all that the morning has lost.
  const lines = (await store.owner.select('journal_entry_lines', {
    filters: { account_code: 'in.(5101,5206)' },
  })) as { account_code: string; debit: number; credit: number }[]
  // Credits are subtracted, so a cost that was posted and later taken back counts as nothing.
  const spent = (code: string) =>
    lines.reduce((sum, line) => sum + (line.account_code === code ? line.debit - line.credit : 0), 0)
  expect([spent('5206'), spent('5101')]).toEqual([10, 0])
})

test('what a bakery’s kitchen has is parked for the next customer, and never lost', async ({ page }) => {
  const store = await newStore({ type: 'bakery' })
  await newProduct(store, { name: 'كعكة', barcode: '6281000000059' })
  await newProduct(store, { name: 'خبز', barcode: '6281000000066' })
  await signIn(page, store)
  const cart = page.getByRole('region', { name: 'الطلب والدفع' })
  // Leaves a cake in the cart that the kitchen already has; the changed button shows that the
  // order has been received.
  const order = async () => {
    await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000059')
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
    await expect(page.getByRole('button', { name: 'أُرسل للمطبخ ✓' })).toBeVisible()
  }
  // Opens the list of parked orders and presses the named button, to fetch an order back or to
  // delete it.
  const recall = async (name: string) => {
    await page.keyboard.press('F7')
    await page.getByRole('dialog').getByRole('button', { name }).click()
  }
  // The first order is parked, fetched back and paid, which should close it and not create
  // another.
  await order()
  await page.keyboard.press('F9')
  await expect(cart).not.toContainText('كعكة')
  await recall('استرجاع')
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(cart).not.toContainText('كعكة')
  // Nobody wants these two: one lies in the cart, the other is parked.
  await order()
  // The next customer doesn't wait for the server.
  const { promise: answer, resolve: goOn } = Promise.withResolvers<void>()
  // Set up before F3, so that the cancellation is held back while the next customer's bread is
  // rung up.
  await routeFromNow(page, '**/rpc/order_cancel', async (route) => {
    await answer
    await route.continue()
  })
  await page.keyboard.press('F3')
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000066')
  await page.keyboard.press('Enter')
  await expect(cart).toContainText('خبز')
  goOn()
  // The late answer must touch neither cart: the cake stays away, and the bread isn't swept out
  // with it.
  await expect(cart).not.toContainText('كعكة')
  await expect(cart).toContainText('خبز')
  await page.keyboard.press('F3')
  await expect(cart).not.toContainText('خبز')
  await order()
  await page.keyboard.press('F9')
  await recall('حذف')
  const orders = async () =>
    ((await store.owner.select('orders', { order: 'created_at.asc' })) as { status: string }[]).map(
      ({ status }) => status,
    )
  // In order of creation: the paid order, the one dropped from the cart with F3, and the one
  // deleted while parked.
  await expect.poll(orders).toEqual(['closed', 'cancelled', 'cancelled'])

  const [sale] = (await store.owner.select('sales', { filters: { status: 'eq.completed' } })) as {
    id: string
  }[]
  await store.owner.rpc('void_sale', { p_sale_id: String(sale?.id), p_reason: null })
  // Voiding the sale cancels its order as well.
  expect(await orders()).toEqual(['cancelled', 'cancelled', 'cancelled'])
  const lost = await store.owner.rpc('activity_search', { p_action: 'order_dishes_dropped' })
  // One entry for each order whose dishes were made for nothing: two cancelled directly, and one
  // through the voided sale.
  expect(lost).toHaveLength(3)
})

test('a bakery finds the orders of a closed tab again, and those whose only cake was taken out of the cart', async ({
  page,
  context,
}) => {
  const store = await newStore({ type: 'bakery' })
  await newProduct(store, { name: 'كعكة', barcode: '6281000000059' })
  const till = `${store.address}/${store.slug}pos/pos`
  await signIn(page, store)
  await page.getByRole('radio', { name: 'توصيل' }).click()
  await page.getByLabel('جوال العميل للتوصيل').fill('0500000001')
  await page.getByLabel('رسوم التوصيل').fill('15')
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000059')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  await expect(page.getByRole('button', { name: 'أُرسل للمطبخ ✓' })).toBeVisible()
  // While it lies in the cart it is not lost.
  await page.keyboard.press('F7')
  await expect(page.getByText('لا توجد طلبات معلقة')).toBeVisible()

  // A page of the same context shares cookies and storage with the first, so it needs no new
  // sign-in when the old tab closes.
  const next = await context.newPage()
  await page.close()
  await next.goto(till)
  const cart = next.getByRole('region', { name: 'الطلب والدفع' })
  // The order must turn up under the delivery phone number, and fetching it must bring the cake
  // back into the cart.
  const find = async () => {
    await next.keyboard.press('F7')
    const dialog = next.getByRole('dialog')
    await expect(dialog).toContainText(/ORD-.*0500000001/)
    await dialog.getByRole('button', { name: 'استرجاع' }).click()
    await expect(cart).toContainText('كعكة')
  }
  await expect(cart).toBeVisible()
  await find()
  // Removing the only cake empties the cart, but the kitchen still has the order, so it must be
  // listed again after the reload.
  await cart.getByText('كعكة').click()
  await next.getByRole('button', { name: 'حذف' }).click()
  await expect(cart).not.toContainText('كعكة')
  await next.reload()
  await expect(cart).toBeVisible()
  await find()
  // The cake at its default price of 10 and the delivery fee of 15 make 25, and 15 percent tax on
  // both gives 28.75. The fee has therefore survived the closed tab and the reload.
  await expect(next.getByRole('button', { name: 'F2' })).toContainText('28.75')
  await next.getByRole('button', { name: 'نقدي فوري' }).click()
  const orders = () => store.owner.select('orders', { select: 'status,phone,delivery_fee,sales(total)' })
  // A single row shows that fetching the order twice made no copy of it, and that the sale was
  // tied to the original.
  await expect
    .poll(orders)
    .toEqual([{ status: 'closed', phone: '0500000001', delivery_fee: 15, sales: { total: 28.75 } }])
})
