/*
 * Takes one clinic visit from the patient's file and appointment through the sale to the stored
 * invoice, the doctor's commission and the books. A second sale, to nobody in particular, follows
 * in the same page to show that patient and doctor stay with the first. Both are made while the
 * browser is offline, so what the server holds is read after the poll that waits for two sales.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('a visit is booked, billed and paid with the line down, and the next patient inherits nothing', async ({
  page,
}) => {
  const store = await newStore({ type: 'hospital' })
  await newProduct(store, { name: 'كشف عام', sell_price: 200, is_service: true, stock_qty: 0 })
  await newProduct(store, { name: 'مرهم', sell_price: 20, barcode: '6281000000017' })
  const doctor = { name: 'ريم الحربي', specialty: 'باطنة', commission_pct: 10 }
  await store.owner.insert('doctors', doctor)
  // Without exact, the name إضافة would also match إضافة مريض, and a click on two matches fails.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const dialog = page.getByRole('dialog')

  await page.goto(`${store.address}/${store.slug}pos/patients`)
  await signIn(page, store)
  // Asked for again, so that it does not matter where signing in leaves the page.
  await page.goto(`${store.address}/${store.slug}pos/patients`)
  await button('إضافة مريض').click()
  await field('الاسم *').fill('سالم القحطاني')
  await field('الهاتف').fill('0551234567')
  await field('الحساسية').fill('بنسلين')
  await button('إضافة').click()
  await page.getByRole('listitem').filter({ hasText: 'P-000001' }).click()
  await expect(dialog).toContainText('بنسلين')
  await page.keyboard.press('Escape')

  await page.getByRole('tab', { name: 'المواعيد' }).click()
  await button('إضافة موعد').click()
  // Without a patient the appointment is refused, and the same dialog is then filled in.
  await button('حفظ').click()
  await expect(dialog).toContainText('الرجاء اختيار المريض')
  await page.getByRole('combobox', { name: 'المريض *' }).fill('سالم')
  await page.getByRole('option', { name: /سالم القحطاني/ }).click()
  await field('الطبيب').selectOption({ label: 'ريم الحربي — باطنة' })
  await page.getByRole('combobox', { name: /الصنف المفوتَر/ }).fill('كشف')
  await page.getByRole('option', { name: 'كشف عام' }).click()
  // Choosing the item to be billed fills in the name of the service as well.
  await expect(field('الخدمة')).toHaveValue('كشف عام')
  await button('حفظ').click()

  await button('فوترة').click()
  await expect(page.locator('[data-line]')).toHaveText([/كشف عام/])
  await page.context().setOffline(true)
  // Waits until the page itself has noticed, so that the sale starts out as an offline one.
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
  await page.keyboard.press('F2')
  await expect(dialog).toContainText('سالم القحطاني')
  // Nobody chose the doctor here; he came along from the appointment.
  await expect(field('الطبيب المعالج').locator('option:checked')).toHaveText('ريم الحربي — باطنة')
  await button('تأكيد البيع').click()
  await button('تم (Enter)').click()
  await expect(page.locator('[data-line]')).toHaveCount(0)

  // Somebody buys an ointment, and is nobody's patient.
  await scan(page, '6281000000017')
  // A list of one asks for exactly one line, so nothing of the visit may be left in the cart.
  await expect(page.locator('[data-line]')).toHaveText([/مرهم/])
  await page.keyboard.press('F2')
  await expect(dialog).toContainText('بلا مريض')
  await button('تأكيد البيع').click()
  await button('تم (Enter)').click()
  await expect(page.locator('[data-line]')).toHaveCount(0)

  await page.context().setOffline(false)
  // The dearest first: the visit at 200 comes before the ointment at 20, and the destructuring
  // below relies on it.
  const sales = () => store.owner.select('sales', { select: 'invoice_number,meta', order: 'total.desc' })
  await expect.poll(async () => (await sales()).length, { timeout: 30_000 }).toBe(2)
  const [visit, ointment] = (await sales()) as { invoice_number: string; meta: object | null }[]
  expect(visit?.meta).toMatchObject({ patient_name: 'سالم القحطاني', doctor_name: 'ريم الحربي' })
  // Searched as text, so that a leftover key is found at any depth, whatever its value. A meta of
  // null counts as empty.
  expect(JSON.stringify(ointment?.meta ?? {})).not.toMatch(/patient|doctor|appointment/)

  await page.goto(`${store.address}/${store.slug}pos/patients`)
  await page.getByRole('tab', { name: 'المواعيد' }).click()
  await expect(page.getByRole('row').filter({ hasText: 'سالم' })).toContainText(`${visit?.invoice_number}`)
  // Once billed, the appointment offers no button to bill it a second time.
  await expect(button('فوترة')).toHaveCount(0)
  await page.goto(`${store.address}/${store.slug}pos/doctors`)
  await page.getByRole('tab', { name: 'العمولات' }).click()
  // 10 percent of the 200 for the visit. Had the ointment counted too, it would be 22.00.
  await expect(page.getByRole('row').filter({ hasText: 'ريم' })).toContainText('20.00')
  expect(await faultsInBooks(store.id)).toEqual([])
})
