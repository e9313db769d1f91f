/*
 * Takes one asset through purchase, two months of depreciation and sale, with the books checked at
 * the end. The figures build on each other: a cost of 1000 and a residual value of 100 over a life
 * of 3 give 300 a month, two months leave 400, and a sale at 450 gains 50. The purchase has to lie
 * in the previous month, or there would be no missed month to catch up on.
 */
import { expect, test } from '@playwright/test'
import { todayIso } from '#src/core/dates.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

test('a van is bought, loses its value and is sold', async ({ page }) => {
  const store = await newStore()
  const balance = async (code: string) => {
    const accounts = (await store.owner.rpc('cash_bank_accounts', {})) as { code: string; balance: number }[]
    // Undefined when no account has the code, which then fails the comparison instead of passing
    // as zero.
    return accounts.find((account) => account.code === code)?.balance
  }
  const today = new Date(`${todayIso()}T12:00:00`)
  // The tenth exists in every month, so stepping back never spills over into another one. In
  // January, month -1 becomes December of the year before.
  const lastMonth = todayIso(new Date(today.getFullYear(), today.getMonth() - 1, 10))
  await signIn(page, store)
  await page.goto(`${store.address}/${store.slug}pos/fixed-assets`)
  await page.getByRole('button', { name: 'أصل جديد' }).click()
  // Looked up anew at each use, so it follows whichever dialog is last, including the
  // confirmations and the schedule that open from the asset.
  const dialog = page.getByRole('dialog').last()
  await dialog.getByLabel('الكود').fill('V1')
  await dialog.getByLabel('اسم الأصل').fill('سيارة توصيل')
  await dialog.getByLabel('التكلفة').fill('1000')
  // Both this and the life of 12.5 are wrong on purpose: a residual value must be below the cost,
  // and the life must be a whole number. One attempt to save has to name both.
  await dialog.getByLabel('القيمة التخريدية').fill('1000')
  await dialog.getByLabel('العمر الإنتاجي').fill('12.5')
  await dialog.getByLabel('تاريخ الشراء', { exact: true }).fill(lastMonth)
  await dialog.getByText('ترحيل قيد شراء الأصل').click()
  await expect(dialog).toContainText('نقد الدرج المفتوح يبقى في ورديته')
  await dialog.getByLabel('طريقة الدفع').selectOption('bank')
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  await expect(dialog).toContainText('يجب أن تقل عن التكلفة')
  await expect(dialog).toContainText('قيمة غير صحيحة')
  await dialog.getByLabel('القيمة التخريدية').fill('100')
  await dialog.getByLabel('العمر الإنتاجي').fill('3')
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  await expect(page.getByText('تم تسجيل الأصل V1')).toBeVisible()
  // Paid by bank, so that account falls by the full cost.
  expect(await balance('1102')).toBe(-1000)

  // This month by itself, then what was missed before it.
  await page.getByRole('row', { name: /سيارة توصيل/ }).click()
  await dialog.getByRole('button', { name: 'ترحيل إهلاك شهر' }).click()
  await dialog.getByRole('button', { name: 'متابعة' }).click()
  await expect(dialog).toContainText('من مصروف الإهلاك إلى مجمّع الإهلاك')
  await dialog.getByRole('button', { name: 'ترحيل' }).click()
  await expect(page.getByText(/^تم ترحيل إهلاك 300\.00/)).toBeVisible()
  // Once a month is posted, the asset can no longer be deleted.
  await expect(dialog.getByRole('button', { name: 'حذف' })).toBeHidden()
  await dialog.getByRole('button', { name: 'تدارك الأشهر الفائتة' }).click()
  await dialog.getByRole('button', { name: 'تدارك' }).click()
  await expect(page.getByText(/^رُحّل 1 قسطاً بمبلغ 300\.00/)).toBeVisible()
  await dialog.getByRole('button', { name: 'جدول الإهلاك' }).click()
  // 1000 less two instalments of 300.
  await expect(dialog.getByRole('row').last()).toContainText('400.00')
  await dialog.getByRole('button', { name: 'إغلاق' }).last().click()

  await dialog.getByRole('button', { name: 'استبعاد / بيع الأصل' }).click()
  await dialog.getByLabel('متحصلات البيع').fill('450')
  await expect(dialog).toContainText('ربح استبعاد متوقع: 50.00')
  await dialog.getByRole('button', { name: 'استبعاد' }).click()
  await expect(page.getByText(/^تم استبعاد سيارة توصيل/)).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByRole('row', { name: /سيارة توصيل/ })).toContainText('مستبعد')
  // The proceeds of 450 went into the cash account, and the bank still shows the purchase alone.
  expect([await balance('1101'), await balance('1102')]).toEqual([450, -1000])
  expect(await faultsInBooks(store.id)).toEqual([])
})
