/*
 * Takes one bakery order from deposit to delivery on the page and checks the outcome on the
 * server. The store, customer and cake are made through the harness before the page opens. Each
 * stage needs the one before it: the deposit creates the order, production makes it ready, and
 * then the connection is cut for the handover. Once the line is back, the test waits for the sale
 * to arrive before it reads the balance and the books.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { keptOnDevice } from '#tests/harness/device.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct } from '#tests/harness/till.ts'

test('a cake is ordered with a deposit, baked, and handed over while the line is down', async ({
  page,
  context,
}) => {
  const store = await newStore({ type: 'bakery' })
  const customer = await newCustomer(store, { name: 'هدى العتيبي', phone: '0551234567' })
  // Stock starts at zero; the one piece handed over later comes from the batch finished below.
  await newProduct(store, { name: 'تورتة', sell_price: 100, stock_qty: 0 })
  const dialog = page.getByRole('dialog')
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const menu = (name: string) => page.getByRole('navigation').getByRole('link', { name, exact: true })
  const told = (text: string | RegExp) =>
    expect(page.getByRole('status').filter({ hasText: text })).toBeVisible()

  await page.goto(`${store.address}/${store.slug}pos/preorders`)
  await signIn(page, store)
  await button('طلب مسبق جديد').click()
  await button('حفظ الطلب').click()
  await expect(dialog).toContainText('اختر العميل — العربون يُسجَّل على حسابه')
  await dialog.getByLabel('العميل').fill('هدى')
  await page.getByRole('option', { name: /هدى العتيبي/ }).click()
  await button('إضافة صنف').click()
  await dialog.last().getByText('تورتة').click()
  const deposit = dialog.getByLabel('العربون (الافتراضي 50%)')
  // Half of what the till will ask for, which is with tax.
  await expect(deposit).toHaveValue('57.50')
  // With tax the order comes to 115, twice the 57.50 suggested, so 116 is just over what a deposit
  // may be.
  await deposit.fill('116')
  await button('حفظ الطلب وقبض العربون').click()
  await expect(dialog).toContainText('العربون يتجاوز إجمالي الطلب')
  await deposit.fill('50')
  await expect(dialog).toContainText(/المتبقي عند التسليم\s*65\.00/)
  await button('حفظ الطلب وقبض العربون').click()
  await told(/تم إنشاء الطلب المسبق PRE/)
  // A deposit counts in the customer's favour, hence the minus: 50 was paid and nothing is
  // invoiced yet.
  expect(await customer.balance()).toBe(-50)

  await button('إنتاج').click()
  await told('أُنشئت 1 دفعة إنتاج مخطَّطة')
  const batches = () => store.owner.select('production_batches', { select: 'id,status' })
  const [batch] = (await batches()) as { id: string }[]
  const p_batch = { status: 'done' as const, produced_qty: 1 }
  // The batch is finished through the owner's client, not on the page.
  await store.owner.rpc('save_production_batch', { p_id: String(batch?.id), p_batch })
  await button('جاهز').click()
  await expect(button('جاهز')).toHaveCount(0)

  await keptOnDevice(page)
  await context.setOffline(true)
  await button('تسليم وفوترة').click()
  await expect(page.locator('[data-line]')).toHaveText([/تورتة/])
  await expect(page.getByText('بعد عربون 50.00').first()).toBeVisible()
  await button(/^نقد/).first().click()
  await expect(dialog).toContainText(/المستحق من العميل\s*65\.00/)
  await button('تم (Enter)').click()
  await menu('الطلبات المسبقة').click()
  await expect(page.getByText('سُلّم — بانتظار المزامنة')).toBeVisible()
  // A handover still waiting to be synced must not be offered a second time.
  await expect(button('تسليم وفوترة')).toHaveCount(0)

  await context.setOffline(false)
  const states = () => store.owner.select('orders', { select: 'status,sales(total,status)' })
  // The sale arrives some time after reconnecting, so the rows are polled. The match is exact: a
  // second order or a missing sale would fail. The total is the full 115, not the 65 collected at
  // the handover.
  await expect
    .poll(states, { timeout: 30_000 })
    .toEqual([{ status: 'delivered', sales: { total: 115, status: 'completed' } }])
  // The deposit is used up: −50 + 115 invoiced − 65 in cash = 0.
  expect(await customer.balance()).toBe(0)
  await button('المنتهية').click()
  await expect(page.getByText(/INV-/)).toBeVisible()
  expect(await faultsInBooks(store.id)).toEqual([])
})
