/*
 * Follows one expense of 30 from an offline entry to its posting and its deletion, and checks the
 * drawer at each stage. The shift is opened and closed through the owner's calls, while the
 * expense itself goes through the page. The shift must be counted before the expense is deleted,
 * since the point is that a finished count stays as it was.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from '@playwright/test'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

test('an expense is paid from the drawer with the line down, posted later, and deleted after the drawer was counted', async ({
  page,
}) => {
  const store = await newStore()
  // The id is made here so that the same shift can be closed further down.
  const shift = { p_shift_id: randomUUID() }
  await store.owner.rpc('open_shift', { ...shift, p_opening: 100 })
  await signIn(page, store)
  await page.goto(`${store.address}/${store.slug}pos/expenses`)
  await expect(page.getByText('لا توجد مصروفات')).toBeVisible()

  await page.context().setOffline(true)
  await page.getByRole('button', { name: 'إضافة مصروف' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('البيان').fill('ماء للمحل')
  // Arabic digits are typed on purpose; the sum must come out as 30.00.
  await dialog.getByLabel('المبلغ').fill('٣٠')
  // Whatever day it is booked on, the money has left the drawer now.
  await dialog.getByLabel('تاريخ المصروف').fill('2026/01/15')
  await dialog.getByLabel('الفئة').selectOption('مياه')
  await page.keyboard.press('Enter')
  const row = page.getByRole('row', { name: /ماء للمحل/ })
  await expect(row).toContainText(/OFF-EXP-\d{6}-\d{3}/)
  // Until it is posted, the row carries a provisional number and offers no action, deletion
  // included.
  await expect(row.getByRole('button')).toHaveCount(0)
  await expect(page.getByLabel('الأرقام')).toContainText('30.00')

  await page.context().setOffline(false)
  await expect(row.getByRole('button', { name: 'حذف' })).toBeVisible({ timeout: 30_000 })
  // The posted expense takes the place of the provisional row and does not stand beside it.
  await expect(row).toHaveCount(1)
  await expect(row).not.toContainText('OFF-')
  const drawer = async () => (await shiftsApi.list(store.owner))[0]
  // 100 at opening less the 30 paid out leaves 70.
  await store.owner.rpc('close_shift', { ...shift, p_closing: 70 })
  expect(await drawer()).toMatchObject({ expected_balance: 70, difference: 0 })

  await row.getByRole('button', { name: 'حذف' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'حذف' }).click()
  await expect(page.getByText('تم حذف المصروف بنجاح')).toBeVisible()
  await expect(page.getByText('لا توجد مصروفات')).toBeVisible()
  expect(await drawer()).toMatchObject({ expected_balance: 70, difference: 0 })
  expect(await faultsInBooks(store.id)).toEqual([])
})
