import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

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
  const scan = async (barcode: string) => {
    await page.getByRole('textbox', { name: 'بحث', exact: true }).fill(barcode)
    await page.keyboard.press('Enter')
  }
  const bar = page.getByRole('radiogroup', { name: 'نوع الطلب' }).locator('..')
  const tables = page.getByLabel('اختيار الطاولة')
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
  await expect(cart).not.toContainText('شوربة عدس')

  // Another waiter, at the table with a tablet of his own.
  const [order] = (await store.owner.select('orders', { select: 'id,order_number' })) as {
    id: string
    order_number: string
  }[]
  const dish = { product_id: tea.id, product_name: tea.name, unit_price: 5, quantity: 2 }
  await store.owner.rpc('order_change', { p_order_id: String(order?.id), p_changes: { add: [dish] } })

  await sit('طاولة 1')
  await expect(cart).toContainText('شاي')
  await expect(cart).toContainText('شوربة عدس')
  // Somebody with a coffee to go is in a hurry.
  await page.keyboard.press('F6')
  await expect(cart).not.toContainText('شاي')
  await scan('6281000000024')
  await expect(cart).toContainText('شاي')
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(page.getByText(/تم البيع بنجاح/)).toBeVisible()
  await expect(cart).not.toContainText('شاي')

  await page.keyboard.press('F7')
  await page.getByRole('dialog').getByRole('button', { name: 'استرجاع' }).click()
  await expect(cart).toContainText('شوربة عدس')
  await expect(tables).toContainText(`مشغولة (${order?.order_number})`)
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await expect(cart).not.toContainText('شوربة عدس')

  const settled = async () =>
    (
      await store.owner.select('orders', {
        select: 'status,total,sales(total)',
        filters: { id: `eq.${order?.id}` },
      })
    )[0]
  await expect.poll(settled).toEqual({ status: 'closed', total: 22, sales: { total: 25.3 } })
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
  await tables.selectOption({ index: 1 })
  await page.getByRole('textbox', { name: 'بحث', exact: true }).fill('6281000000017')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'إرسال للمطبخ' }).click()
  await expect(tables).toContainText('مشغولة (ORD-')

  await context.setOffline(true)
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'تم (Enter)' }).click()
  await dineIn.click()
  await expect(tables).toContainText('خالية')

  await context.setOffline(false)
  const orders = () => store.owner.select('orders', { select: 'status,total' })
  await expect.poll(orders, { timeout: 30_000 }).toEqual([{ status: 'closed', total: 12 }])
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
  await fee.fill('10 ريال')
  for (const name of ['إرسال للمطبخ', 'نقدي فوري', /F2/]) {
    await page.getByRole('button', { name }).click()
    await expect(fee).toBeFocused()
  }
  await page.keyboard.press('F2')
  await expect(page.getByText('أدخل رقماً صحيحاً')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await fee.fill('10')
  await page.getByRole('button', { name: 'نقدي فوري' }).click()
  const sales = () => store.owner.select('sales', { select: 'extra_fee,total' })
  await expect.poll(sales).toEqual([{ extra_fee: 10, total: 17.25 }])
  expect(await store.owner.select('orders', {})).toHaveLength(1)
})
