/*
 * Follows one cashier from a late start to her pay, with amounts that build on each other from
 * step to step. The till runs in a browser context of its own under her session, while the owner
 * works in the office on the fixture's page. Changing a price, a rate or a counted balance
 * therefore shifts the later figures too.
 */
import { expect } from '@playwright/test'
import { faultsInBooks } from '#tests/harness/books.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { database } from '#tests/harness/store.ts'
import { sell, test } from './till/shop.ts'

test('a cashier comes late, sells, closes with a shortage, has it deducted and is paid', async ({
  shop,
  page,
  browser,
}) => {
  const { store, cashier } = shop
  const { id } = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  await store.owner.rpc('update_staff_member', {
    p_user_id: id,
    p_display_name: 'سعاد المطيري',
    p_role: 'cashier',
    p_salary: 3000,
    p_commission_rate: 10,
  })
  // Her day began half an hour ago.
  await database().platform(
    (db) => db.rows`
      insert into staff_date_overrides (tenant_id, user_id, date, start_time, end_time, grace_minutes)
      select ${store.id}, ${id}, (now() at time zone time_zone - interval '30 minutes')::date,
             (now() at time zone time_zone - interval '30 minutes')::time, (now() at time zone time_zone + interval '8 hours')::time, 10
        from stores where id = ${store.id}`,
  )

  // A separate context keeps the cashier's session apart from the owner's, who signs in on page
  // later.
  const till = await (await browser.newContext()).newPage()
  await shop.openOn(till)
  await expect(till.getByRole('button', { name: /متأخر \d+ د/ })).toBeVisible()
  await till.evaluate(() => window.till?.openShift(100))
  const today = (await cashier.rpc('my_today_attendance', {})) as { late_minutes: number }
  // Time runs on during the test, so 30 is a lower bound. The 10 minutes of grace are not taken
  // off the lateness.
  expect(today.late_minutes).toBeGreaterThanOrEqual(30)
  for (let sale = 0; sale < 10; sale += 1) await sell(till, shop.product)
  // Ten sales at 11.50 make 115, and with the opening 100 the drawer should hold 215. Counting 195
  // leaves the difference of -20.
  await till.evaluate(() => window.till?.closeShift(195))
  await expect
    .poll(() =>
      database().platform((db) => db.value`select difference from shifts where tenant_id = ${store.id}`),
    )
    .toBe(-20)
  await till.context().close()

  const home = `${store.address}/${store.slug}pos`
  await signIn(page, store)
  await page.goto(`${home}/employee-performance?filter=shortage`)
  const person = page.getByRole('listitem').filter({ hasText: 'سعاد المطيري' })
  await expect(person).toContainText('عجز غير مسوّى: 20.00')
  await person.getByRole('button', { expanded: false }).click()
  await expect(person).toContainText('المتوقع: 215.00')
  await person.getByRole('button', { name: 'تحميل العجز على الموظف' }).click()
  await page.getByRole('button', { name: 'تأكيد تحميل العجز' }).click()
  await expect(person).toContainText('محمّل على مستحقات الموظف')

  // 100 sold without VAT earn 10.
  await page.getByRole('link', { name: 'صرف راتب / سلفة / خصم' }).click()
  // Salary 3000 plus commission 10 minus the shortage of 20 gives 2,990.
  await expect(person).toContainText('2,990.00')
  const act = async (name: string) => {
    await person.getByRole('button', { name: 'إجراءات' }).click()
    await page.getByRole('menuitem', { name }).click()
  }
  const dialog = page.getByRole('dialog')
  await act('تسجيل سلفة')
  await dialog.getByLabel('المبلغ').fill('0')
  await page.keyboard.press('Enter')
  await expect(dialog).toContainText('أدخل مبلغاً صحيحاً')
  // The refused 0 left the dialog open, so this goes into the same field. Arabic digits must be
  // read as 490, which leaves 2,990 - 490 = 2,500 for the salary.
  await dialog.getByLabel('المبلغ').fill('٤٩٠')
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()

  await act('صرف راتب')
  await expect(dialog.getByLabel('مبلغ الراتب')).toHaveValue('2500')
  // Somebody else pays a part of it meanwhile.
  const period = new Date(Date.now() + 3 * 3_600_000).toISOString().slice(0, 7)
  // Posted past the open dialog, which still offers 2500. The next Enter must be refused, and the
  // field then falls to 2500 - 1000 = 1500.
  await store.owner.rpc('post_salary_payment', {
    p_pay: { user_id: id, amount: 1000, period, period_label: period },
  })
  await page.keyboard.press('Enter')
  await expect(page.getByText(/صُرف لهذا الموظف مبلغ آخر/)).toBeVisible()
  await expect(dialog.getByLabel('مبلغ الراتب')).toHaveValue('1500')
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()
  const left = person.getByRole('definition').last()
  await expect(left).toHaveText('0.00')

  const advance = page.getByRole('row').filter({ hasText: 'سلفة' })
  // An advance that a salary payment has already settled cannot be deleted first, so the salary
  // row has to go before it.
  await advance.getByRole('button', { name: 'حذف الحركة' }).click()
  await page.getByRole('button', { name: 'حذف', exact: true }).click()
  await expect(page.getByText('احذف صرف الراتب أولاً')).toBeVisible()
  await page
    .getByRole('row')
    .filter({ hasText: '1,500.00' })
    .getByRole('button', { name: 'حذف الحركة' })
    .click()
  await page.getByRole('button', { name: 'حذف', exact: true }).click()
  // Only the payment of 1,500 was taken back. The other 1,000 and the advance still count: 2,990 -
  // 490 - 1,000.
  await expect(left).toHaveText('1,500.00')
  expect(await faultsInBooks(store.id)).toEqual([])
})
