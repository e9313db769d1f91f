/*
 * Drives a browser through one bank reconciliation: entries are posted through the API, a
 * statement is created, its lines are imported twice, matched and closed. The amounts depend on
 * each other, so a change to one entry or file row also changes the closing balance, the counts in
 * the messages and what is left to match. Steps share one page and one store and must stay in this
 * order. At the end the books as a whole are checked for faults.
 */
import { expect, test } from '@playwright/test'
import { addDays } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

const daysAgo = (days: number) => todayIso(addDays(todayIso(), -days))
/**
 * Turns year-month-day into day/month/year, the order used in the bank's file.
 */
const dayFirst = (day: string) => day.split('-').reverse().join('/')

test('a month is reconciled from the file of a bank to a closed statement', async ({ page }) => {
  const store = await newStore()
  // The sign of the amount picks the sides: 300 debits 1102 and credits the account, while -900
  // debits the account and credits 1102 with 900.
  const book = (account: string, amount: number, days: number, description: string) =>
    store.owner.rpc('post_journal_entry', {
      p_entry: { description, posting_date: daysAgo(days) },
      p_lines: [
        { account_code: amount > 0 ? '1102' : account, debit: Math.abs(amount) },
        { account_code: amount > 0 ? account : '1102', credit: Math.abs(amount) },
      ],
    })
  // Forty days back lies before the statement's start of thirty, so this entry alone makes up the
  // opening 5,000.00.
  await book('3101', 5000, 40, 'رأس المال')
  await book('4102', 1250.75, 12, 'دفعة شركة الأفق')
  await book('5201', -900, 10, 'إيجار المعرض')
  await book('4102', 300, 20, 'شيك قديم')

  await signIn(page, store)
  await page.goto(`${store.address}/${store.slug}pos/bank-reconciliation`)
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'كشف جديد' }).click()
  await dialog.getByLabel('اسم الكشف').fill('كشف الشهر')
  await dialog.getByLabel('من تاريخ').fill(formatDate(daysAgo(30)))
  // An empty field takes what the books held before the period.
  await expect(dialog).toContainText('رصيد الدفاتر قبل بداية الفترة: 5,000.00')
  // 5000 + 1250.75 - 900 + 300 - 25 = 5625.75. The fee of 25 is not in the books yet, so they
  // stand at 5650.75 until it is posted below.
  await dialog.getByLabel(/الرصيد الختامي/).fill('5625.75')
  await dialog.getByRole('button', { name: 'إنشاء' }).click()

  // As the bank exports it: a title above, Arabic digits, what went out and what came in.
  const file = [
    'مصرف التجربة',
    `الفترة;${dayFirst(daysAgo(30))};${dayFirst(daysAgo(0))}`,
    'التاريخ;البيان;المرجع;سحب;إيداع;الرصيد',
    `${dayFirst(daysAgo(11))};حوالة واردة;TR1;0٫00;١٢٥٠٫٧٥;6250,75`,
    `${dayFirst(daysAgo(9))};تحويل صادر;TR2;900;0;5350,75`,
    `${dayFirst(daysAgo(5))};تحصيل شيك;TR3;;300;5650,75`,
    `${dayFirst(daysAgo(1))};رسوم حساب;TR4;25;;5625,75`,
    'الإجمالي;;;925;1550,75;',
  ].join('\r\n')
  const bring = async () => {
    await page.getByRole('button', { name: 'استيراد CSV / لصق نص' }).click()
    await dialog.getByLabel('ملف CSV').setInputFiles({
      name: 'statement.csv',
      mimeType: 'text/csv',
      buffer: Buffer.from(`\ufeff${file}`, 'utf16le'),
    })
    await expect(dialog.getByLabel('نص CSV')).toHaveValue(/مصرف التجربة/)
    await dialog.getByRole('button', { name: 'استيراد' }).click()
  }
  await bring()
  await expect(page.getByText('أُضيف: 4 سطراً · تُخطّي: 1 سطراً')).toBeVisible()
  // The same file again adds nothing: the four movements now count as skipped, beside the one row
  // skipped the first time.
  await bring()
  await expect(page.getByText('أُضيف: 0 سطراً · تُخطّي: 5 سطراً')).toBeVisible()

  // The transfer of 1250.75 and the rent of 900 each lie one day from their entries. The cheque
  // lies fifteen days away, and the fee has no entry at all.
  await page.getByRole('button', { name: 'مطابقة تلقائية' }).click()
  await expect(page.getByText('طوبقت 2 سطراً تلقائياً')).toBeVisible()

  // The cheque took longer than automatic matching looks.
  const match = page.getByRole('button', { name: 'مطابقة يدوية' })
  await expect(match).toBeDisabled()
  // One row comes from the bank and one from the ledger; their descriptions differ, so each
  // pattern finds its own side.
  await page.getByRole('row', { name: /تحصيل شيك/ }).click()
  await expect(page.getByText('أسطر الأستاذ غير المسوّاة (1)')).toBeVisible()
  await page.getByRole('row', { name: /شيك قديم/ }).click()
  await match.click()
  await expect(page.getByText('تمت المطابقة')).toBeVisible()

  const fee = page.getByRole('row', { name: /رسوم حساب/ })
  await fee.getByRole('button', { name: 'إنشاء قيد' }).click()
  await dialog.getByRole('button', { name: 'ترحيل ومطابقة' }).click()
  await expect(page.getByText(/أُنشئ القيد JE-\d+ وطوبق بالسطر/)).toBeVisible()
  await expect(page.getByText('مطابَق 4 · غير مطابَق 0')).toBeVisible()

  await page.getByRole('button', { name: 'إقفال التسوية' }).click()
  // The button on the page opens the dialog, and the one of the same name inside it confirms.
  await dialog.getByRole('button', { name: 'إقفال التسوية' }).click()
  await expect(page.getByText('كشف مُسوّى — للعرض فقط')).toBeVisible()
  await expect(match).toBeHidden()
  await expect(fee.getByRole('button')).toHaveCount(0)
  await page.getByRole('button', { name: 'رجوع إلى الكشوف' }).click()
  await expect(page.getByText('مُسوّى', { exact: true })).toBeVisible()
  expect(await faultsInBooks(store.id)).toEqual([])
})
