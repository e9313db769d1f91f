/*
 * Follows a quotation from its first line to the money, and checks who may grant a discount on it.
 * The first test carries one sum through every page: the quotation becomes a sale on credit, the
 * sale a delivery note and a debt, and the debt is paid. The second sets up a store that asks for
 * a supervisor's PIN and saves the same quotation twice, first with a new discount and then with
 * nothing but a new note.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct } from '#tests/harness/till.ts'

test('a quotation is sold on 30 days, delivered and paid', async ({ page }) => {
  const store = await newStore({ type: 'wholesale' })
  const customer = await newCustomer(store, { name: 'مقاولات النخيل', address: 'حي الورود' })
  await newProduct(store, { name: 'إسمنت', sell_price: 20, stock_qty: 500 })
  // With a pattern the exact option has no effect, so a pattern matches any part of the name.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const dialog = page.getByRole('dialog')
  // Found by the customer's name alone, so the same locator serves the quotation here and its
  // delivery note later.
  const card = page.getByRole('listitem').filter({ hasText: 'مقاولات النخيل' })
  const open = (path: string) => page.goto(`${store.address}/${store.slug}pos${path}`)
  const choose = async (action: string) => {
    await card.getByRole('button', { name: 'خيارات' }).click()
    await page.getByRole('menuitem', { name: action }).click()
  }

  await open('/quotations')
  await signIn(page, store)
  // Opened again, so that the test stands on the quotations wherever the sign-in has led.
  await open('/quotations')
  await button('عرض جديد').first().click()
  await field('اسم العميل').fill('مقاولات النخيل')
  // A quotation without a line is refused, and the dialog stays open with the name in it.
  await button('حفظ').click()
  await expect(page.getByText('أضف صنفاً واحداً على الأقل')).toBeVisible()
  await button('إضافة صنف').click()
  await button(/إسمنت/).click()
  // Arabic digits must count like Latin ones: 100 at 18.50 is 1,850, less 50 for the whole line.
  await field('الكمية 1').fill('١٠٠')
  await field('السعر 1').fill('18.5')
  await field('خصم 1').fill('50')
  // 1,800 and their tax.
  await expect(dialog).toContainText('2,070.00')
  await button('حفظ').click()
  // The s flag lets the dots run across line breaks, since the parts of a card stand in separate
  // elements.
  await expect(card).toContainText(/QT-000001.*مسودة.*1 صنف.*2,070\.00/s)

  await choose('تحويل لفاتورة (نقطة البيع)')
  await expect(page.locator('[data-line]')).toHaveText([/إسمنت/])
  await page.keyboard.press('F2')
  await button('آجل').click()
  // The customer is picked here from those on record, since a debt needs an account to stand in.
  await dialog.getByRole('combobox', { name: 'العميل' }).fill('النخيل')
  await page.getByRole('option', { name: /مقاولات النخيل/ }).click()
  await expect(dialog).toContainText(/شروط الائتمان:\s*30\s*يوماً — يستحق/)
  await field('مندوب البيع').selectOption('المالك')
  await button('تأكيد البيع الآجل').click()
  await expect(dialog).toHaveCount(0)
  // The whole sum is owed, tax included. It is polled because the dialog closing says nothing
  // about the server.
  await expect.poll(customer.balance).toBe(2070)

  await open('/sales')
  await page.getByRole('row', { name: /مقاولات النخيل/ }).click()
  await button('سند توصيل لهذه الفاتورة').click()
  // The address comes from the customer and the goods from the invoice. Neither was typed for this
  // note.
  await expect(field('العنوان')).toHaveValue('حي الورود')
  await expect(field('الصنف 1')).toHaveValue('إسمنت')
  await field('اسم السائق').fill('علي')
  await button('حفظ').click()
  await expect(page.getByText('تم إنشاء سند التوصيل DN-000001')).toBeVisible()
  await expect(page).not.toHaveURL(/new=/)
  await choose('تحديد كمُسلَّم')
  await expect(card).toContainText(/DN-000001.*تم التسليم.*علي/s)

  await open('/customers')
  await page.getByRole('row', { name: /مقاولات النخيل/ }).click()
  await button('تسجيل سداد').click()
  // No amount is typed: the one that the dialog offers must be the whole debt, or the balance
  // would not reach 0.
  await button('تأكيد السداد').click()
  await expect.poll(customer.balance).toBe(0)

  await open('/reports')
  // The seller chosen at the payment is credited with one sale, counted without its tax: 1,800 and
  // not 2,070.
  await expect(page.getByRole('main')).toContainText(/المبيعات بالمندوب.*المالك.*1.*1,800\.00/s)
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('a quotation’s discount waits for a supervisor’s word, its notes don’t', async ({ page }) => {
  const store = await newStore({ type: 'wholesale' })
  const { owner } = store
  await newProduct(store, { name: 'إسمنت', sell_price: 20 })
  await owner.insert('settings', { key: 'require_supervisor_pin', value: '1' }, { upsert: true })
  const me = (await owner.auth('/user', undefined, { method: 'GET' })) as { id: string }
  // The PIN belongs to the owner, while a manager sits at the screen, so the word comes from
  // somebody else.
  await owner.rpc('set_supervisor_pin', { p_user_id: me.id, p_pin: '4711' })
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const card = page.getByRole('listitem').filter({ hasText: 'QT-0' })

  await page.goto(`${store.address}/${store.slug}pos/quotations`)
  await signIn(page, store, await store.as('manager'))
  await page.goto(`${store.address}/${store.slug}pos/quotations`)
  await button('عرض جديد').first().click()
  await button('إضافة صنف').click()
  await button(/إسمنت/).click()
  await field('خصم 1').fill('5')
  await button('حفظ').click()
  await field('رمز المشرف / المدير (PIN)').fill('4711')
  await page.keyboard.press('Enter')
  // 20 less 5 is 15, and with 15 percent 17.25.
  await expect(card).toContainText('17.25')

  await card.getByRole('button', { name: 'خيارات' }).click()
  await page.getByRole('menuitem', { name: 'تعديل' }).click()
  await field('ملاحظات').fill('التسليم صباحاً')
  await button('حفظ').click()
  // A question for the PIN would be a dialog still open here.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // One row, so the edit changed the quotation and made no second one, and the approved discount
  // is still in its total.
  expect(await owner.select('quotations', { select: 'notes,total' })).toEqual([
    { notes: 'التسليم صباحاً', total: 17.25 },
  ])
})
