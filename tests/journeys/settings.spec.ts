/*
 * Covers the settings page from the owner's form through to what is stored, what other devices
 * show, and who is kept out. The pages are driven in the browser, while the stored values are read
 * through the owner's API client, so a success message alone does not pass. A second browser
 * context plays the till that has to pick up changes by itself.
 */
import { expect, type Page, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

const open = (page: Page, store: TestStore, path: string) =>
  page.goto(`${store.address}/${store.slug}pos/${path}`)
/**
 * Gives undefined when the key has no row, which lets a test tell a setting never written from one
 * saved as an empty text.
 */
const settingOf = async (store: TestStore, key: string) =>
  (
    (await store.owner.select('settings', { filters: { key: `eq.${key}` } }))[0] as
      | { value: string }
      | undefined
  )?.value

test('a new owner sets up the shop, and the till follows within a minute', async ({ page, browser }) => {
  const store = await newStore({ type: 'grocery' })
  const till = await (await browser.newContext()).newPage()
  // The clock is replaced before the page loads, so that the timers the application sets are the
  // ones fastForward moves later.
  await till.clock.install()
  await open(till, store, 'shifts')
  await signIn(till, store, await store.as('cashier'))
  await expect(till.getByText('متجر التجربة').first()).toBeVisible()

  await open(page, store, 'settings')
  await signIn(page, store)
  const save = page.getByRole('button', { name: 'حفظ الإعدادات' })
  const tab = (name: string) => page.getByRole('tab', { name }).click()
  await page.getByLabel('اسم النشاط').fill('بقالة النور')
  await page.getByLabel('الرقم الضريبي').fill('300000000000003')
  // A word instead of a number, so the save must fail. The test then moves to another tab, to have
  // the fault out of sight when saving.
  await page.getByLabel('نسبة الضريبة %').fill('خمسة')
  await tab('الفواتير')
  await page.getByLabel('بادئة الفاتورة').fill('NR')
  await save.click()
  await expect(page.getByText('لم يتم الحفظ — تحقق من الحقول المظللة بالأحمر')).toBeVisible()
  // Which tab hides it stands on the tab.
  await tab('التاجر 1')
  await expect(page.getByText('نسبة الضريبة غير صحيح')).toBeVisible()
  // The same 15 in Arabic digits, which the field has to accept as a number.
  await page.getByLabel('نسبة الضريبة %').fill('١٥')

  // Meanwhile somebody else saves another setting.
  await store.owner.insert('settings', { key: 'receipt_header', value: 'أهلاً' }, { upsert: true })
  await page.getByLabel('نسبة الضريبة %').press('Enter')
  await expect(page.getByText('تم حفظ الإعدادات')).toBeVisible()
  // The form was loaded before this value was written. Had it sent back all its fields, the old
  // value would have replaced the new one.
  expect(await settingOf(store, 'receipt_header')).toBe('أهلاً')
  // Same rule from the other side: a field nobody touched gets no row.
  expect(await settingOf(store, 'receipt_footer')).toBeUndefined()
  const { invoice_number } = await sell(
    store.owner,
    saleOf([{ product: await newProduct(store), quantity: 1 }]),
  )
  // The new prefix is used by the server for sales made outside the page too, and this is the
  // store's first invoice.
  expect(invoice_number).toBe('NR-000001')

  // One minute on the till's clock, without waiting for it. The till is not reloaded, so the new
  // name can only come from its own refresh.
  await till.clock.fastForward('01:00')
  await expect(till.getByText('بقالة النور').first()).toBeVisible()
  // Changed a second time, to show that the till goes on asking and did not do so just once.
  await store.owner.insert('settings', { key: 'business_name', value: 'أسواق النور' }, { upsert: true })
  await till.clock.fastForward('01:00')
  await expect(till.getByText('أسواق النور').first()).toBeVisible()
})

test('a logo and what is switched on hold at once, however fast they are pressed', async ({ page }) => {
  const store = await newStore({ type: 'grocery' })
  await open(page, store, 'settings')
  await signIn(page, store)
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9"/></svg>'
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'logo.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) })
  await expect(page.getByText('تم حفظ الشعار')).toBeVisible()
  expect(await settingOf(store, 'store_logo')).toMatch(/^\/media\//)
  const logo = page.getByRole('img', { name: 'شعار المتجر' })
  // naturalWidth is 0 until an image has loaded and been decoded, hence the poll. A 9 means that
  // the drawing sent above, 9 wide, really came back from the server.
  await expect.poll(() => logo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(9)

  await page.getByRole('tab', { name: 'الميزات' }).click()
  // The four switches are pressed without waiting in between. If a press were saved from a state
  // that lacked the one before, an earlier switch would be lost.
  await page.getByRole('switch', { name: 'الأطقم والحزم المجمّعة' }).click()
  await page.getByRole('switch', { name: 'التسعير المتدرج بالكمية' }).click()
  await page.getByRole('switch', { name: 'كوبونات الخصم' }).click()
  await page.getByRole('switch', { name: 'الفروع والمستودعات' }).click()
  await expect(page.getByRole('switch', { name: 'الفروع والمستودعات' })).toBeChecked()
  await expect(page.getByRole('switch', { name: 'كوبونات الخصم' })).toBeChecked()
  // Two of the switches end up here as paths and the other two as overrides of the business
  // profile below. The text is compared exactly: coupons was pressed first, yet branches is stored
  // first.
  expect(await settingOf(store, 'ui_enabled_paths')).toBe('["/branches","/coupons"]')
  expect(await store.owner.rpc('tenant_business_profile')).toMatchObject({
    overrides: { bundles: true, tiered_pricing: true },
  })
})

test('a cashier gets into no page of settings by its address', async ({ page }) => {
  const store = await newStore()
  const cashier = await store.as('cashier')
  await open(page, store, 'shifts')
  await signIn(page, store, cashier)
  for (const path of [
    'settings',
    'settings?tab=zatca',
    'settings/pos',
    'console',
    'print-templates',
    'branches',
  ]) {
    await open(page, store, path)
    // The store's own base ends in its slug followed directly by pos, so this pattern does not
    // match the base but only the page called pos beneath it, where a cashier is sent.
    await expect(page).toHaveURL(/\/pos$/)
    await expect(page.getByText('حفظ الإعدادات')).toHaveCount(0)
  }
  // Being sent away by the page is not enough: the same cashier is refused by the server when
  // calling it directly.
  const refused = { status: 403 }
  const write = cashier.insert('settings', { key: 'tax_rate', value: '0' }, { upsert: true })
  await expect(write).rejects.toMatchObject(refused)
  await expect(cashier.rpc('console_set_features', { p: { barcode: false } })).rejects.toMatchObject(refused)
})
