/*
 * Drives the e-invoicing tab in a browser against a running server, with a new store for the test.
 * The form is first refused and then accepted, after which a sale made through the API is signed
 * and its QR code and XML are checked on the page. The server started before the tests is stopped
 * after them.
 */
import { expect, type Page, test } from '@playwright/test'
import startForRun from '#tests/harness/run.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

let stop: () => Promise<void>
test.beforeAll(async () => {
  stop = await startForRun()
})
test.afterAll(() => stop())

/**
 * Hands the page the owner's bare token in its address, then waits for a label of the form, so
 * that no test types before the tab is there.
 */
async function open(page: Page, store: TestStore, rest = 'lang=ar') {
  const token = store.owner.headers().Authorization?.replace('Bearer ', '') ?? ''
  await page.goto(`zatca.html?${new URLSearchParams({ server: store.owner.apiOrigin, token })}&${rest}`)
  await expect(page.getByText('رقم السجل التجاري (CRN)')).toBeVisible()
}

test('an owner connects the store, whose sales are signed from then on', async ({ page }) => {
  const store = await newStore()
  await open(page, store)
  await expect(page.getByLabel('المدينة *')).toHaveValue('')
  // Typed in Arabic digits with spaces; the title checked below shows the same number as 15 plain
  // digits.
  await page.getByLabel(/^الرقم الضريبي/).fill('٣٠٠ ٠٠٠ ٠٠٠ ٠٠٠ ٠٠٣')
  await page.getByLabel('بيئة الربط').selectOption('production')
  await page.getByRole('button', { name: 'حفظ إعدادات المنشأة' }).click()
  await expect(page.getByText('أدخل رقم المبنى من 4 أرقام')).toBeVisible()

  await page.getByLabel('بيئة الربط').selectOption('sandbox')
  await page.getByLabel(/^رمز التفعيل/).fill('١٢٣٤٥٦')
  await page.getByLabel(/^رمز التفعيل/).press('Enter')
  await expect(page.getByText('مرتبط ومفعّل (CSID نشط ومستقل لهذا المتجر)')).toBeVisible()
  await expect(page).toHaveTitle('300000000000003')

  const product = await newProduct(store)
  const sale = await sell(store.owner, saleOf([{ product, quantity: 2 }]))
  await store.owner.auth('/zatca/sign', { kind: 'sale', id: sale.id })
  await page.getByRole('button', { name: 'تحديث' }).click()
  await page.getByRole('button', { name: 'فحص QR' }).click()
  await expect(page.getByText('Tag 9')).toBeVisible()
  // Listens before the click, since a download that began earlier would be missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: /^تنزيل ملف XML/ }).click()
  expect((await download).suggestedFilename()).toBe(`${sale.invoice_number}.xml`)
})
