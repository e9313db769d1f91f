/*
 * Drives the bookkeeping pages of a fresh store: opening balances, closing a period, recurring
 * entries and the lock date. What the pages report is checked as text, and the resulting amounts
 * are read back through the owner's client. Dates are counted from today in Riyadh, so the tests
 * hold on whatever day they run. The amounts carry over from one step to the next, which makes the
 * order of the steps part of each test.
 */
import { expect, test } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

const oneDay = 86_400_000
/** So many days from today in Riyadh. */
const day = (days: number) => new Date(Date.now() + days * oneDay + 3 * 3_600_000).toISOString().slice(0, 10)

/** What each of the accounts holds. */
const balancesOf = async ({ owner }: TestStore, ...codes: string[]) => {
  // An account without a row counts as 0, and the result follows the order of the codes asked for,
  // not that of the report.
  const rows = (await owner.rpc('trial_balance', { p_roll_up: true })) as { code: string; balance: number }[]
  return codes.map((code) => rows.find((row) => row.code === code)?.balance ?? 0)
}

test('a new shop’s opening balances come from a file, and a wrong one is taken back', async ({ page }) => {
  const store = await newStore()
  await signIn(page, store)
  const home = `${store.address}/${store.slug}pos`
  const dialog = page.getByRole('dialog')

  // Goes as far as asking for the opening entry. The dialog that confirms it stays open, so the
  // caller can look at its text before pressing the last button.
  async function post(csv: string): Promise<void> {
    await page.goto(`${home}/opening-balances`)
    await page.getByRole('button', { name: 'استيراد CSV' }).click()
    // The byte order mark in front is what spreadsheet programs often write, and it must not
    // become part of the first heading.
    const file = { name: 'balances.csv', mimeType: 'text/csv', buffer: Buffer.from(`\uFEFF${csv}`) }
    await dialog.locator('input[type=file]').setInputFiles(file)
    await dialog.getByRole('button', { name: 'معاينة' }).click()
    await dialog.getByText('سيُوازن الفرق على 3101 رأس المال').click()
    await dialog.getByRole('button', { name: 'استيراد' }).click()
    await page.getByRole('button', { name: 'تسجيل القيد الافتتاحي' }).click()
  }

  // Semicolons, points for thousands and a comma for decimals: 50.000,00 is fifty thousand. Two of
  // the four rows are skipped. The difference is 50,000 - 2,000 = 48,000, so the 900 on 1103 is
  // not among the loaded ones.
  await post('الكود;مدين;دائن\n1101;50.000,00;\n1103;900;\n1202;;2.000,00\n2103;;قليل\n')
  await expect(page.getByText('تم تحميل 2 رصيداً من الملف — تُخطّي 2 صفاً')).toBeVisible()
  await expect(dialog).toContainText('سيوازَن الفرق (48,000.00')
  await expect(dialog).not.toContainText('يوجد قيد افتتاحي سابق')
  await dialog.getByRole('button', { name: 'تسجيل القيد' }).click()
  await expect(page.getByText(/تم تسجيل القيد الافتتاحي JE-/)).toBeVisible()
  // 1202 and 3101 are both credited, yet one reads -2000 and the other 48,000: the sign follows
  // the normal side of the account.
  expect(await balancesOf(store, '1101', '1202', '3101')).toEqual([50_000, -2000, 48_000])

  // One nought too many.
  await page.goto(`${home}/journal-entries`)
  await page.getByText('القيد الافتتاحي — أرصدة أول المدة').click()
  await dialog.getByRole('button', { name: 'عكس القيد' }).click()
  // Two dialogs are open now, the entry and the question on top of it, and last picks the
  // question.
  await dialog.last().getByRole('button', { name: 'عكس القيد' }).click()
  await expect(page.getByText(/تم ترحيل القيد العكسي JE-/)).toBeVisible()

  await post('الكود,مدين,دائن\n1101,5000,\n1202,,2000\n')
  await expect(dialog).toContainText('سيوازَن الفرق (3,000.00')
  // A reversed opening entry no longer counts as an earlier one, so the corrected file meets no
  // warning.
  await expect(dialog).not.toContainText('يوجد قيد افتتاحي سابق')
  await dialog.getByRole('button', { name: 'تسجيل القيد' }).click()
  await expect(page.getByText(/تم تسجيل القيد الافتتاحي JE-/)).toBeVisible()
  expect(await balancesOf(store, '1101', '1202', '3101')).toEqual([5000, -2000, 3000])
})

test('a month is closed, reopened and closed again while a till’s queue brings late sales of it', async ({
  page,
}) => {
  const store = await newStore()
  const product = await newProduct(store, { sell_price: 100, cost_price: 60 })
  /** Rung up yesterday, without a connection. */
  const lateSale = () =>
    sell(
      store.owner,
      saleOf([{ product, quantity: 1 }], {
        created_at: new Date(Date.now() - oneDay).toISOString(),
        offline_synced: true,
      }),
    )
  // Lies in the month before it is closed and gives the first closing its profit: 100 - 60 = 40.
  await lateSale()
  await signIn(page, store)
  const home = `${store.address}/${store.slug}pos`
  await page.goto(`${home}/fiscal-periods`)
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'فترة جديدة' }).click()
  await dialog.getByLabel('اسم الفترة').fill('الشهر الماضي')
  await dialog.getByLabel('من', { exact: true }).fill(day(-30).replaceAll('-', '/'))
  // The period ends yesterday with that day included. The late sales are stamped yesterday and so
  // fall inside it, while today stays open.
  await dialog.getByLabel('إلى (يوم كامل مشمول)').fill(day(-1).replaceAll('-', '/'))
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  await expect(page.getByText('تم إنشاء الفترة الشهر الماضي')).toBeVisible()

  const month = page.getByRole('row', { name: /الشهر الماضي/ })
  const close = async (told: RegExp) => {
    await month.getByRole('button', { name: 'إقفال' }).click()
    await dialog.getByRole('button', { name: 'إقفال' }).click()
    await expect(page.getByText(told)).toBeVisible()
  }
  await close(/تم الإقفال — صافي ربح: 40\.00/)
  await expect(month).toContainText('مقفلة')
  await expect(month).toContainText(/JE-\d+/)

  // The month is over: the sale counts today.
  await lateSale()
  // The sale just sent is dated yesterday, but its day is closed, so the revenue must show up in
  // today's statement.
  const today = { p_from: day(0), p_to: day(0) }
  expect(await store.owner.rpc('income_statement', today)).toMatchObject({ sales_revenue: 100 })

  await month.getByRole('button', { name: 'إعادة فتح' }).click()
  await dialog.getByRole('button', { name: 'إعادة فتح' }).click()
  await expect(page.getByText('أُعيد فتح الفترة الشهر الماضي')).toBeVisible()
  // Now its days take sales again.
  await lateSale()
  // The first and the third sale lie in the month, 2 × 40 = 80. The second stays on today, where
  // it was posted.
  await close(/تم الإقفال — صافي ربح: 80\.00/)
  // Reopening has undone the first closing. Had it stayed, the account would hold 40 + 80 = 120.
  expect(await balancesOf(store, '3102')).toEqual([80])
  expect(await faultsInBooks(store.id)).toEqual([])

  await page.goto(`${home}/audit-trail`)
  await expect(page.getByRole('row', { name: /إعادة فتح فترة/ })).toContainText('الشهر الماضي')
  await expect(page.getByRole('row', { name: /إقفال فترة/ })).toHaveCount(2)
})

test('rent is written once and posts itself, and a locked day takes nothing more', async ({ page }) => {
  const store = await newStore()
  await signIn(page, store)
  const home = `${store.address}/${store.slug}pos`
  const dialog = page.getByRole('dialog')
  await page.goto(`${home}/recurring-entries`)
  await page.getByRole('button', { name: 'قالب جديد' }).click()
  await dialog.getByLabel('اسم القالب').fill('إيجار المحل')
  await dialog.getByLabel('الدورة').selectOption('يومي')
  await dialog.getByLabel('تاريخ البداية').fill(day(-2).replaceAll('-', '/'))
  // entries gives the place with each code, so 5201 goes to the first line and 1102 to the second.
  for (const [line, code] of ['5201', '1102'].entries()) {
    await dialog
      .getByRole('combobox', { name: /^الحساب/ })
      .nth(line)
      .click()
    await page.keyboard.type(code)
    await page.getByRole('option', { name: new RegExp(`^${code}`) }).click()
  }
  await dialog.getByLabel(/^مدين/).first().fill('150')
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  // One line with an amount is not enough. The dialog stays open, and the credit of the second
  // line completes the entry.
  await expect(page.getByText('القالب يحتاج سطرين على الأقل')).toBeVisible()
  await dialog.getByLabel(/^دائن/).nth(1).fill('150')
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  await expect(page.getByText('تم حفظ القالب')).toBeVisible()

  await page.getByRole('button', { name: 'ترحيل كل المستحقة (1)' }).click()
  await dialog.getByRole('button', { name: 'ترحيل الكل' }).click()
  // The 1 on the button counts templates, and this counts entries. A daily template that began two
  // days ago is due three times, today included, which makes 3 × 150 = 450 and tomorrow the next
  // date.
  await expect(page.getByText('تم ترحيل 3 قيداً')).toBeVisible()
  await expect(page.getByRole('row', { name: /إيجار المحل/ })).toContainText(day(1).replaceAll('-', '/'))
  expect(await balancesOf(store, '5201')).toEqual([450])

  await page.goto(`${home}/accounting-settings`)
  // Typed in Arabic digits and stored as the plain text 45, as the loaded settings show below.
  await page.getByLabel('أيام الاستحقاق الافتراضية للبيع الآجل').fill('٤٥')
  await page.getByLabel('تاريخ قفل الترحيل').fill(day(-1).replaceAll('-', '/'))
  await page.getByRole('button', { name: 'حفظ الإعدادات' }).click()
  await expect(page.getByText('تم حفظ إعدادات المحاسبة')).toBeVisible()
  expect(await store.owner.rpc('acct_settings_load', {})).toMatchObject({
    'acct.lock_date': day(-1),
    'acct.default_due_days': '45',
  })

  await page.goto(`${home}/recurring-entries`)
  await page.getByRole('button', { name: 'إجراءات القالب' }).click()
  await page.getByText('ترحيل الآن').click()
  // This is the lock date itself, not a day before it, so the last locked day counts as closed
  // too.
  await dialog.getByLabel('تاريخ التنفيذ').fill(day(-1).replaceAll('-', '/'))
  await expect(dialog).toContainText('التاريخ يقع في فترة مالية مقفلة')
})
