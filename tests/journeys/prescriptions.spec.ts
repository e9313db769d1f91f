/*
 * Checks that a pharmacy which requires prescriptions doesn't let a marked drug leave without one,
 * whether by sale or by exchange. The first test goes through refusal, a prescription issued on
 * the page, and a draft linked while offline, then compares the register of controlled drugs with
 * what was sold. Its steps share one cart and one series of prescription numbers, so their order
 * matters. The second test prepares two invoices directly on the server and shows that an exchange
 * is refused before any refund is written.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newPatient, newProduct, saleOf, sell } from '#tests/harness/till.ts'

test('a drug is refused without its prescription and sold with it, also with the line down', async ({
  page,
}) => {
  const store = await newStore({ type: 'pharmacy' })
  const cashier = await store.as('cashier')
  await store.owner.insert('settings', { key: 'require_rx', value: '1' }, { upsert: true })
  const attrs = { rx_required: true, controlled: true, default_dosage: 'حبة' }
  const drug = await newProduct(store, { name: 'ترامادول', barcode: '6281000000024', attrs })
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  const dialog = page.getByRole('dialog')
  const line = page.locator('[data-line]')
  // Doubles as a check that the cart was empty: the array has one entry, so exactly one line may
  // be there after the scan. A line left over from an earlier sale would fail here.
  const scanDrug = async () => {
    await expect(page.getByPlaceholder(/امسح الباركود/)).toBeVisible()
    await scan(page, '6281000000024')
    await expect(line).toHaveText([/ترامادول/])
  }

  await page.goto(`${store.address}/${store.slug}pos/pos`)
  await signIn(page, store, cashier)
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  await scanDrug()
  await button(/^نقد/).first().click()
  await expect(dialog).toContainText('لا يُصرف بلا وصفة طبية: ترامادول')
  // Confirming anyway must change nothing: the payment dialog stays open, and after Escape the
  // line is still in the cart.
  await button('تأكيد البيع').click()
  await expect(dialog).toContainText('طريقة الدفع')
  await page.keyboard.press('Escape')
  await expect(line).toHaveCount(1)

  await button('الوصفات').click()
  await button('وصفة جديدة').click()
  // Issued too early on purpose, to see that a prescription without a patient is refused.
  await button('إصدار الوصفة').click()
  await expect(dialog).toContainText('الرجاء اختيار المريض')
  await field('المريض *').fill('سالم القحطاني')
  await field('الطبيب').fill('ريم الحربي')
  await page.getByRole('combobox', { name: /أضف دواءً/ }).fill('ترام')
  await page.getByRole('option', { name: /ترامادول/ }).click()
  await field('الكمية 1').fill('2')
  // The dosage was not typed; it comes from the default_dosage given to the product above.
  await expect(field('الجرعة 1')).toHaveValue('حبة')
  await field('التكرار 1').fill('مرتين يومياً')
  await button('إصدار الوصفة').click()
  await expect(page.getByText('صدرت الوصفة RX-000001')).toBeVisible()
  await button('صرف').click()
  await expect(line).toHaveText([/ترامادول/])
  // With the prescription behind it, the same button that was refused before now completes the
  // sale and empties the cart.
  await button(/^نقد/).first().click()
  await expect(line).toHaveCount(0)

  const items = [{ product_id: drug.id, product_name: drug.name, qty: 1, dosage: 'نصف حبة' }]
  // This draft is written behind the page's back, so the page has to be reloaded and its requests
  // finished before the line is cut. Otherwise the till could not offer the draft offline. As the
  // store's second prescription it gets RX-000002.
  await cashier.insert('prescriptions', { patient_name: 'نورة', items })
  await page.reload()
  await expect(button('الوصفات')).toBeVisible()
  await page.waitForLoadState('networkidle')
  await page.context().setOffline(true)
  // Waits until the app itself has noticed the loss, so that the next sale is really handled as an
  // offline one.
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'offline')
  await scanDrug()
  await button(/^نقد/).first().click()
  await expect(dialog).toContainText('لا يُصرف بلا وصفة طبية: ترامادول')
  await field('ربط وصفة مسودة').fill('نور')
  await button(/RX-000002/).click()
  await expect(dialog).not.toContainText('لا يُصرف')
  await button('تأكيد البيع').click()
  await button('تم (Enter)').click()
  await expect(line).toHaveCount(0)
  // The next customer has no prescription, and can't have that one.
  await scanDrug()
  await button(/^نقد/).first().click()
  await expect(dialog).toContainText('لا يُصرف بلا وصفة طبية: ترامادول')
  await field('ربط وصفة مسودة').fill('نور')
  // The server hasn't heard of the offline sale yet, so the till itself has to remember that this
  // draft is used up.
  await expect(dialog).toContainText('لا وصفات مسودة مطابقة')
  await page.keyboard.press('Escape')
  await page.context().setOffline(false)

  const dispensed = () => store.owner.select('prescriptions', { filters: { status: 'eq.dispensed' } })
  // The third cart was abandoned, so two prescriptions are dispensed: one sold online, one sent
  // after reconnecting.
  await expect.poll(async () => (await dispensed()).length, { timeout: 30_000 }).toBe(2)
  const register = (await store.owner.rpc('controlled_drug_register', {})) as object[]
  // The later sale comes first, and the quantities follow the prescriptions: 1 for the draft, 2
  // for the one issued on the page.
  expect(register).toEqual([
    expect.objectContaining({ patient_name: 'نورة', quantity: 1, rx_number: 'RX-000002' }),
    expect.objectContaining({ patient_name: 'سالم القحطاني', doctor_name: 'ريم الحربي', quantity: 2 }),
  ])
  expect(await faultsInBooks(store.id)).toEqual([])
})

test('an exchange says before it takes anything back what it may not give out', async ({ page }) => {
  const store = await newStore({ type: 'pharmacy' })
  await store.owner.insert('settings', { key: 'require_rx', value: '1' }, { upsert: true })
  await newProduct(store, { name: 'ترامادول', attrs: { rx_required: true } })
  const plaster = await newProduct(store, { name: 'لصقة' })
  const insurer = await newCustomer(store, { name: 'شركة تأمين', customer_type: 'insurer' })
  const { invoice_number: own } = await sell(store.owner, saleOf([{ product: plaster, quantity: 1 }]))
  const patient = await newPatient(store, insurer)
  // The insurer's 5 and the patient's 6.5 together pay the invoice of 11.5.
  const share = { customer_id: patient.id, credit_party_id: insurer.id, credit_party_amount: 5, paid: 6.5 }
  const insured = await sell(store.owner, saleOf([{ product: plaster, quantity: 1 }], share))
  const dialog = page.getByRole('dialog')
  const exchange = dialog.getByRole('radio', { name: 'استبدال' })

  await signIn(page, store)
  // Focus in the search box shows that the till is ready for the F4 shortcut.
  await expect(page.getByPlaceholder(/امسح الباركود/)).toBeFocused()
  await page.keyboard.press('F4')
  await dialog.getByRole('button', { name: insured.invoice_number }).click()
  await expect(dialog).toContainText('تُرتجع أصنافها ولا تُستبدل')
  // An invoice shared with an insurer can be returned but not exchanged, so the choice isn't there
  // at all.
  await expect(exchange).toHaveCount(0)
  await page.keyboard.press('Escape')

  await page.keyboard.press('F4')
  await dialog.getByRole('button', { name: own }).click()
  await exchange.click()
  // One plaster is marked to be taken back; the replacement chosen next is the drug that needs a
  // prescription.
  await dialog.getByRole('listitem').getByRole('button', { name: 'زيادة' }).click()
  await dialog.getByRole('combobox', { name: 'ابحث عن منتج بديل' }).fill('ترام')
  await page.getByRole('option', { name: /ترامادول/ }).click()
  await dialog.getByRole('button', { name: 'تأكيد الاستبدال' }).click()
  await expect(page.getByText(/لا يُصرف في الاستبدال ما يحتاج وصفة طبية: ترامادول/)).toBeVisible()
  // The refusal must come before the return is posted. Otherwise the plaster would be taken back
  // with nothing given in exchange.
  expect(await store.owner.select('refunds', {})).toEqual([])
})
