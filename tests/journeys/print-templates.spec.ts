/*
 * Follows receipt templates from plain stored settings to a second design that replaces the first.
 * The owner's client writes the settings before the page opens and reads them again after the
 * default has changed, so the test sees both the editor and what is stored. The order matters: the
 * first template can be deleted only once another one is the default.
 */
import { expect, test } from '@playwright/test'
import { receiptTemplateDefaults } from '#src/domain/sales/receipt-template.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

const settingsOf = async (client: Awaited<ReturnType<typeof newStore>>['owner']) => {
  const rows = (await client.select('settings', { select: 'key,value' })) as { key: string; value: string }[]
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]))
}

test('an owner designs a second receipt, makes it the default, and can then delete the first', async ({
  page,
}) => {
  const store = await newStore()
  // No template is created here, only settings. The page presents them as the default one, where
  // 'detailed' appears as كلاسيكي and '58' as 58 مم.
  await store.owner.insert('settings', [
    { key: 'receipt_template', value: 'detailed' },
    { key: 'receipt_header', value: 'الرياض' },
    { key: 'paper_size', value: '58' },
  ])
  await page.goto(`${store.address}/${store.slug}pos/print-templates`)
  await signIn(page, store)
  const list = page.getByRole('region', { name: 'القوالب' })
  await expect(list.getByRole('button', { name: /الإيصال الافتراضي.*كلاسيكي · 58 مم/ })).toBeVisible()
  await expect(page.getByLabel('ترويسة الإيصال')).toHaveValue('الرياض')
  // The only template is also the default, so deleting it isn't offered.
  await expect(page.getByRole('button', { name: 'حذف' })).toBeHidden()

  // A copy takes along what hasn't been saved; the original stays as it is stored.
  await page.getByLabel('سطر الشكر').fill('نراكم قريباً')
  await page.getByRole('button', { name: 'نسخ' }).click()
  await expect(list.getByRole('button', { name: /نسخة/ })).toHaveAttribute('aria-current', 'true')
  await page.getByLabel('القالب', { exact: true }).selectOption('modern')
  await page.getByLabel('تذييل الإيصال').fill('لا تُسترد المبالغ بعد 3 أيام')
  await page.getByRole('radio', { name: '80 مم' }).click()
  await expect(page.getByRole('article', { name: 'معاينة الإيصال' })).toContainText(
    'لا تُسترد المبالغ بعد 3 أيام',
  )
  // The copy's name contains the original's, so the lookahead leaves the copy out. Leaving with
  // unsaved changes opens a question, and the answer keeps the copy open.
  await list.getByRole('button', { name: /الافتراضي(?! — نسخة)/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'متابعة الكتابة' }).click()
  await page.getByRole('button', { name: 'إعادة تسمية' }).click()
  await page.getByLabel('الاسم', { exact: true }).fill('إيصال رمضان')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'جعله الافتراضي' }).click()
  await expect(page.getByText('«إيصال رمضان» أصبح القالب الافتراضي')).toBeVisible()
  // Making it the default has saved the edits too, so nothing is left to save.
  await expect(page.getByRole('button', { name: 'حفظ', exact: true })).toBeHidden()

  // The settings now follow the new default: template and footer come from the copy, while the
  // header was carried over from the original.
  expect(await settingsOf(store.owner)).toMatchObject({
    receipt_template: 'modern',
    receipt_header: 'الرياض',
    receipt_footer: 'لا تُسترد المبالغ بعد 3 أيام',
  })
  expect(await receiptTemplateDefaults.defaultOptions(store.owner)).toMatchObject({
    thankYouLine: 'نراكم قريباً',
    paperWidth: '80',
  })
  await list.getByRole('button', { name: /الإيصال الافتراضي/ }).click()
  // The thank-you line was typed here before copying but never saved, so it went to the copy
  // alone.
  await expect(page.getByLabel('سطر الشكر')).toHaveValue('')
  await page.getByRole('button', { name: 'حذف' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'حذف' }).click()
  await expect(list.getByRole('button')).toHaveCount(1)
})
