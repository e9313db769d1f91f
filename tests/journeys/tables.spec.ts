/*
 * Two journeys follow a restaurant's order from the table to the till. In the first it is paid
 * offline, and the table must stay free although the page gets no new list of orders. In the
 * second the dishes come in courses, pass through the kitchen and are paid in three parts, with
 * one dish added in between. Both also read the rows on the server through the owner's API, apart
 * from what the page shows.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { keptOnDevice } from '#tests/harness/device.ts'
import { routeFromNow } from '#tests/harness/route.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('a bill that was paid while the line is down is offered to nobody again', async ({ page, context }) => {
  const store = await newStore({ type: 'restaurant' })
  const soup = await newProduct(store, { name: 'شوربة', sell_price: 12 })
  const [table] = (await store.owner.insert('dining_tables', { name: '1' })) as { id: string }[]
  const p_order = { table_id: String(table?.id) }
  const { order_id } = (await store.owner.rpc('order_open', { p_order })) as { order_id: string }
  const add = [{ product_id: soup.id, product_name: soup.name, unit_price: 12 }]
  // Sent to the kitchen at once, which is why the page finds the table as being prepared.
  await store.owner.rpc('order_change', { p_order_id: order_id, p_changes: { add, send: 'all' } })
  await signIn(page, store)
  await keptOnDevice(page)
  const orders = page.getByRole('navigation').getByRole('link', { name: 'الطلبات والطاولات' })
  await orders.click()
  await page.getByRole('button', { name: /^1 .*قيد التحضير/ }).click()
  await page.getByRole('button', { name: 'تحويل لفاتورة' }).click()
  await expect(page.getByText(/فاتورة الطلب ORD-/)).toBeVisible()

  await context.setOffline(true)
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'تم (Enter)' }).click()
  await orders.click()
  // A locator looks anew at each use, so this one serves for both visits to the list.
  const free = page.getByRole('button', { name: /^1 .*خالية/ })
  await expect(free).toBeVisible()

  // The line is back just long enough for the sale, and no list is read.
  await routeFromNow(page, /\/rest\/v1\/orders/, () => undefined)
  await context.setOffline(false)
  // Asked by the test and not by the page, so the held-up list is not in its way. Payment closes
  // the order even while the soup is still 'preparing'.
  const settled = () => store.owner.select('orders', { select: 'status,order_items(paid_qty,status)' })
  await expect
    .poll(settled, { timeout: 30_000 })
    .toEqual([{ status: 'closed', order_items: [{ paid_qty: 1, status: 'preparing' }] }])
  // Cut before the list is opened again, so what it shows can come only from the device, which
  // must still know that the table is free after the sale has gone out.
  await context.setOffline(true)
  await page.getByRole('link', { name: 'نقطة البيع' }).first().click()
  await orders.click()
  await expect(free).toBeVisible()
})

test('a table eats in two courses, and three guests split the bill while one more dish comes', async ({
  page,
}) => {
  const store = await newStore({ type: 'restaurant' })
  for (const [name, sell_price] of [
    ['شوربة', 12],
    ['كبسة', 45],
    ['شاي', 5],
  ] as const) {
    await newProduct(store, { name, sell_price })
  }
  await store.owner.insert('dining_tables', [
    { name: '1', seats: 4 },
    { name: '2', sort_order: 1 },
  ])
  await store.owner.insert('settings', { key: 'service_charge_pct', value: '10' })
  await signIn(page, store)
  const menu = page.getByRole('navigation')
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  const dialog = page.getByRole('dialog')
  // Needs the table's dialog open and leaves it open. Waiting for the list item keeps the next
  // step from running ahead of the dish.
  const order = async (name: string) => {
    await button('إضافة صنف').click()
    await dialog.getByRole('button', { name }).click()
    await expect(dialog.getByRole('listitem').filter({ hasText: name })).toBeVisible()
  }
  const told = (text: string | RegExp) =>
    expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

  await menu.getByRole('link', { name: 'الطلبات والطاولات' }).click()
  await button(/^1 .*خالية/).click()
  await order('شوربة')
  // The soup was added before this choice and goes with course 1. What follows belongs to course
  // 2, and stays on hold when course 1 is fired.
  await page.getByLabel('المرحلة').selectOption('2')
  await order('كبسة')
  await button('إطلاق المرحلة (1)').first().click()
  await told(/أُطلقت المرحلة 1/)
  await expect(dialog.getByRole('listitem').filter({ hasText: 'كبسة' })).toContainText('معلّق')
  await page.keyboard.press('Escape')

  await menu.getByRole('link', { name: 'شاشة المطبخ' }).click()
  const card = page.getByRole('article').filter({ hasText: 'طاولة 1' })
  await card.getByRole('listitem').filter({ hasText: 'شوربة' }).getByRole('button', { name: 'جاهز' }).click()
  await expect(card).not.toContainText('شوربة')
  await card.getByRole('button', { name: 'بدء التحضير' }).click()
  await expect(card.getByRole('button', { name: 'بدء التحضير' })).toBeHidden()

  const openTable = async () => {
    await menu.getByRole('link', { name: 'الطلبات والطاولات' }).click()
    // The state in the button's name changes as dishes are cooked and paid, so one of three will
    // do.
    await button(/^1 .*(قيد التحضير|جاهز|مشغولة)/).click()
  }
  // Parts are paid in order from 1. The first sets the number of bills, where one press makes it
  // 3, and the later ones expect the dialog to remember the split. After part 1 the till tells
  // that 2 of 3 are left.
  const payPart = async (part: number) => {
    await openTable()
    await button('تقسيم الفاتورة').click()
    if (part === 1) await dialog.getByRole('button', { name: 'زيادة' }).click()
    else await expect(dialog).toContainText(`التالي: فاتورة ${part}`)
    await button('إلى الكاشير').click()
    await expect(page.getByText(/فاتورة الطلب ORD-/)).toBeVisible()
    await button('نقدي فوري').click()
    await told(part < 3 ? `بقي ${3 - part} من 3 فواتير` : 'بقي 1 بند غير مفوتر')
  }
  await payPart(1)
  await openTable()
  // Added after the split began, so it is in none of the three parts and is billed alone at the
  // end.
  await order('شاي')
  await page.keyboard.press('Escape')
  await payPart(2)
  await payPart(3)
  await openTable()
  await expect(dialog).toContainText('غير المفوتر')
  await button('فوترة الباقي').click()
  await button('نقدي فوري').click()
  await expect(page.getByText('لا توجد عناصر في الطلب')).toBeVisible()

  const orders = () =>
    store.owner.select('orders', { select: 'status,total,order_items(quantity,paid_qty,status)' })
  // Dishes paid in thirds must add up to a whole 1 again. The order's total is 12 + 45 + 5 = 62,
  // before service and tax.
  const done = { quantity: 1, paid_qty: 1 }
  await expect.poll(orders).toEqual([
    {
      status: 'closed',
      total: 62,
      order_items: expect.arrayContaining([
        { ...done, status: 'ready' },
        { ...done, status: 'preparing' },
        { ...done, status: 'preparing' },
      ]),
    },
  ])
  // 57 in three parts and 5 alone, each with 10 percent for service and 15 of tax on both.
  const sales = (await store.owner.select('sales', { select: 'total', order: 'created_at' })) as {
    total: number
  }[]
  // An even third would be 19 × 1.1 × 1.15 = 24.035. The first two come out a little lower and the
  // last takes up the difference, within 0.05 of 24.1. The tea is 5 × 1.1 × 1.15 = 6.325, rounded
  // to 6.33.
  expect(sales.map((sale) => sale.total)).toEqual([24.01, 24.01, expect.closeTo(24.1, 1), 6.33])
  expect(await faultsInBooks(store.id)).toEqual([])
})
