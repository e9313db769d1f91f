/*
 * Drives the bookkeeping pages in a browser and checks the outcome there, in the store's data or
 * in a download. The first test follows one manual entry from typing through refusal and posting
 * to its reversal. The second imports accounts as CSV, posts to one of them through the owner's
 * client, and opens its ledger from the chart.
 */
import { expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

test('an accountant books an old debt by hand, finds it in the ledger and takes it back', async ({
  page,
}) => {
  const store = await newStore()
  await store.owner.insert('customers', { name: 'سارة القحطاني' })
  await signIn(page, store)
  const home = `${store.address}/${store.slug}pos`
  await page.goto(`${home}/journal-entries`)
  await page.getByRole('button', { name: 'قيد يدوي' }).click()

  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('وصف القيد').fill('دين من الدفتر القديم')
  // By keyboard alone: each choice leads on to the next cell.
  await dialog
    .getByRole('combobox', { name: /^الحساب/ })
    .first()
    .click()
  await page.keyboard.type('1103')
  // Enter picks from the open list, so the test waits until the search has brought up the account.
  await expect(page.getByRole('option', { name: /^1103/ })).toBeVisible()
  await page.keyboard.press('Enter')
  // Account 1103 asks for a customer, and the focus must already be there, since the next keys are
  // typed without a click.
  await expect(dialog.getByRole('combobox', { name: /العميل/ })).toBeFocused()
  await page.keyboard.type('سارة')
  await expect(page.getByRole('option', { name: 'سارة القحطاني' })).toBeVisible()
  await page.keyboard.press('Enter')
  await page.keyboard.type('250')
  await dialog
    .getByRole('combobox', { name: /^الحساب/ })
    .nth(1)
    .click()
  // Only goods that move change the stock account.
  await page.keyboard.type('1104')
  await expect(page.getByText('لا نتائج')).toBeVisible()
  // Selecting the text makes 3101 replace the fruitless 1104 instead of being appended to it.
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.type('3101')
  await expect(page.getByRole('option', { name: /^3101/ })).toBeVisible()
  await page.keyboard.press('Enter')
  const save = dialog.getByRole('button', { name: 'حفظ' })
  // Only the debit of 250 is filled in so far, so this save must be refused; the dialog stays open
  // for the credit.
  await save.click()
  await expect(page.getByText('القيد غير متوازن — المدين يجب أن يساوي الدائن')).toBeVisible()
  await dialog.getByLabel(/^دائن/).nth(1).fill('250')
  await save.click()
  await expect(page.getByText(/تم ترحيل القيد JE-/)).toBeVisible()

  await page.goto(`${home}/general-ledger?code=1103`)
  await page.getByText('دين من الدفتر القديم').click()
  await expect(dialog).toContainText('سارة القحطاني')
  await dialog.getByRole('button', { name: 'عكس القيد' }).click()
  // The confirmation opens as a second dialog above the entry and has a button of the same name,
  // hence `last()`.
  await page.getByRole('dialog').last().getByRole('button', { name: 'عكس القيد' }).click()
  await expect(page.getByText(/تم ترحيل القيد العكسي JE-/)).toBeVisible()
  await expect(page.getByText(/^عكس قيد JE-/)).toBeVisible()
  // The debt of 250 and its reversal cancel out on the customer's balance.
  expect(await store.owner.select('customers', { select: 'balance' })).toEqual([{ balance: 0 }])

  // An entry that has been reversed can't be reversed a second time.
  await page.getByText('دين من الدفتر القديم').click()
  await expect(dialog.getByRole('button', { name: 'عكس القيد' })).toBeDisabled()
})

test('an accountant brings a chart of accounts along and prints what an account moved', async ({ page }) => {
  const store = await newStore()
  await signIn(page, store)
  const home = `${store.address}/${store.slug}pos`
  await page.goto(`${home}/chart-of-accounts`)
  await page.getByRole('button', { name: 'استيراد شجرة CSV' }).click()
  const dialog = page.getByRole('dialog')
  // The text tries three things at once: a name with a comma inside semicolon-separated fields, a
  // child (5311) listed before its parent (5310), and a code the store already has (1101). So 2 of
  // 3 rows are created and 1 is skipped.
  await dialog
    .getByLabel('نص CSV')
    .fill(
      'الكود;الاسم;النوع;الأب\n5311;قرطاسية, ومطبوعات;مصروفات;5310\n5310;إدارية;مصروفات;\n1101;مكرر;أصول;',
    )
  await dialog.getByRole('button', { name: 'معاينة' }).click()
  await expect(dialog).toContainText('سيُنشأ 2 حساباً من 3 صفاً')
  await dialog.getByRole('button', { name: 'إنشاء' }).click()
  await expect(
    page.getByText('نتيجة الاستيراد — تم إنشاء: 2 حساباً · تم تخطّي: 1 صفاً · أخطاء: 0'),
  ).toBeVisible()

  await store.owner.rpc('post_journal_entry', {
    p_entry: { description: 'حبر للطابعة' },
    p_lines: [
      { account_code: '5311', debit: 86.25 },
      { account_code: '1101', credit: 86.25 },
    ],
  })
  await page.getByRole('button', { name: /قرطاسية, ومطبوعات/ }).click()
  await expect(page.getByRole('row', { name: /حبر للطابعة/ })).toContainText('86.25')
  await page.getByRole('button', { name: 'تصدير' }).click()
  // The wait begins before the click and is awaited after it, so that a quick download isn't
  // missed.
  const file = page.waitForEvent('download')
  await page.getByRole('button', { name: /تصدير Excel/ }).click()
  expect((await file).suggestedFilename()).toMatch(/^ledger_5311_/)

  // A bookmark may outlive its account.
  await page.goto(`${home}/general-ledger?code=5999`)
  await expect(page.getByText('الحساب 5999 غير موجود')).toBeVisible()
})
