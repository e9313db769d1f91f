/*
 * Takes one browser page through the life of a spare part, from the cars it fits to a warranty
 * claim. Each stage feeds the next: the fitment saved on the product lets the part be found by the
 * customer's car, the sale records car, serial and warranty, and the claim starts from that sale.
 * The store owner's client seeds rows and reads them back, so stored data is checked beside what
 * the screens show.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct } from '#tests/harness/till.ts'

test('a spare part is found by the customer’s car, sold under warranty, looked up and claimed', async ({
  page,
}) => {
  const store = await newStore({ type: 'spare_parts' })
  const part = await newProduct(store, {
    name: 'دينمو',
    sell_price: 300,
    stock_qty: 2,
    track_serial: true,
    attrs: { oem_numbers: ['27060-0T041'], note: 'رف 7' },
  })
  // Two serials match the stock of 2, so the sale has to say which piece leaves the shelf.
  const serials = ['DN-77001', 'DN-77002']
  await store.owner.insert(
    'serial_numbers',
    serials.map((serial) => ({ product_id: part.id, serial, status: 'in_stock' })),
  )
  await newCustomer(store, { name: 'ماجد العتيبي', phone: '0551234567' })
  // Playwright ignores `exact` when the name is a regular expression, so patterns still match a
  // part of the label.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const dialog = page.getByRole('dialog')
  const open = (path: string) => page.goto(`${store.address}/${store.slug}pos/${path}`)
  await open('products')
  await signIn(page, store)

  // Which cars it fits, and for how long it is promised.
  await open(`products/edit/${part.id}`)
  await expect(field('مدة الضمان (أشهر)')).toHaveValue('0')
  await field('مدة الضمان (أشهر)').fill('١٢')
  await button('إضافة توافق').click()
  // The product has a make of its own.
  await field('الماركة').first().fill('Toyota')
  // Filled before the second fitment row is added: with two rows a label would match two fields,
  // and Playwright refuses to act on an ambiguous locator.
  await field('الموديل').fill('Corolla')
  await field('من سنة').fill('٢٠١٤')
  await expect(field('من سنة')).toHaveValue('2014')
  // This second row stays empty. The expected `attrs` hold a single fitment, so an empty row must
  // not be saved.
  await button('إضافة توافق').click()
  await button(/^حفظ/).first().click()
  const fits = { make: 'Toyota', model: 'Corolla', year_from: '2014', year_to: '', engine: '' }
  // Polled because the click does not wait for the server. The exact comparison also proves that
  // the OEM number and the note survive the edit.
  await expect
    .poll(() => store.owner.select('products', { select: 'warranty_months,attrs' }))
    .toEqual([
      { warranty_months: 12, attrs: { oem_numbers: ['27060-0T041'], note: 'رف 7', fitment: [fits] } },
    ])

  await open('customers')
  await page.getByRole('row', { name: /ماجد/ }).click()
  await button('تعديل').click()
  await button('إضافة مركبة').click()
  await field('اللوحة').fill('ABC 1234')
  // Case differs on purpose from the product's Toyota and Corolla. The year 2015 fits because the
  // range starts at 2014 and has no end.
  await field('الماركة').fill('toyota')
  await field('الموديل').fill('COROLLA')
  await field('السنة').fill('٢٠١٥')
  await button('حفظ').click()
  // Waits for the form to close, since the page load that follows could cut off a save still under
  // way.
  await expect(button('حفظ')).toHaveCount(0)

  await open('pos')
  await page.getByRole('tab', { name: 'توافق القطع' }).click()
  await field('مركبات عميل مسجَّل — بالاسم أو الهاتف أو اللوحة').fill('abc 12')
  await button(/toyota COROLLA 2015 — ABC 1234/).click()
  await expect(page.getByText('تُوسم الفاتورة بـ:')).toBeVisible()
  await button(/دينمو/).click()
  await expect(page.locator('[data-line]')).toContainText('دينمو')
  await button(/^نقد/).first().click()
  await dialog.getByText('DN-77002').click()
  await button('تأكيد').click()
  // The next customer has another car.
  await expect(field('الماركة')).toHaveValue('')
  await expect(page.getByText('تُوسم الفاتورة بـ:')).toHaveCount(0)
  // An array has to match in length too, so there is exactly one sale. Its customer came with the
  // chosen car; nobody picked one separately.
  expect(await store.owner.select('sales', { select: 'customer_id,meta' })).toMatchObject([
    {
      customer_id: expect.any(String),
      meta: { vehicle: { plate: 'ABC 1234' }, warranty: [{ product_name: 'دينمو', months: 12 }] },
    },
  ])

  await open('warranty')
  await field('الرقم التسلسلي').fill('77002')
  await page.keyboard.press('Enter')
  const found = page.getByRole('listitem').filter({ hasText: 'دينمو' })
  await expect(found).toContainText('الضمان ساري')
  await expect(found).toContainText('ماجد العتيبي')
  await expect(button('DN-77002')).toBeEnabled()

  await open('sales')
  await page.getByRole('row', { name: /INV/ }).click()
  await button('تذكرة صيانة / مطالبة ضمان').click()
  await expect(field('السيريال / IMEI')).toHaveValue('DN-77002')
  await button('استلام الجهاز').click()
  await expect(page.getByText(/تم إنشاء مطالبة الضمان RPR/)).toBeVisible()
  // Twelve months from today end far beyond the 30 days asked for, hence one active warranty and
  // none expiring.
  expect(await store.owner.rpc('report_warranty', { p_days: 30 })).toMatchObject({
    active: 1,
    expiring: 0,
    claims: { total: 1, open: 1 },
  })
  expect(await faultsInBooks(store.id)).toEqual([])
})
