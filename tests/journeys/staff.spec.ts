/*
 * Checks staff rights both on the screens and at the server. In the first test the owner hires a
 * cashier in one browser context while she works in another, so a change of rights can be watched
 * from both sides. In the second a manager's own client calls the server directly, because a
 * hidden page alone would not prove that the request behind it is refused.
 */
import { expect, type Page, test } from '@playwright/test'
import type { ApiClient } from '#src/core/api-client.ts'
import { fillIn, signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'

const menuHas = (page: Page, name: string) => page.getByRole('link', { name, exact: true })

test('a cashier hired with a pack of rights sees just what she may, also when that changes', async ({
  page,
  browser,
}) => {
  const store = await newStore()
  const home = `${store.address}/${store.slug}pos`
  await signIn(page, store)
  await page.goto(`${home}/employees`)
  await page.getByRole('button', { name: 'إضافة موظف' }).click()
  const dialog = page.getByRole('dialog')
  // The empty form is sent first, to see that a missing name is reported and the dialog stays
  // open.
  await dialog.getByRole('button', { name: 'إضافة', exact: true }).click()
  await expect(dialog.getByText('الاسم مطلوب')).toBeVisible()

  const email = `suad@${store.slug}.test`
  await dialog.getByLabel('اسم الموظف').fill('سعاد المطيري')
  await dialog.getByLabel('البريد الإلكتروني').fill(email)
  await dialog.getByLabel('كلمة المرور').fill('short')
  await dialog.getByLabel('الراتب الشهري').fill('3200.50')
  await expect(dialog.getByRole('button', { name: /محدودة/ })).toHaveAttribute('aria-pressed', 'true')
  await dialog.getByLabel('المرتجعات', { exact: true }).check()
  await dialog.getByRole('button', { name: 'إضافة', exact: true }).click()
  await expect(dialog.getByText(/كلمة المرور 8 أحرف على الأقل/)).toBeVisible()
  // Only the password is corrected, from 5 characters to 11. Name, address, salary and rights are
  // not entered again, so the refused attempt must have kept them.
  await dialog.getByLabel('كلمة المرور').fill('long enough')
  await dialog.getByRole('button', { name: 'إضافة', exact: true }).click()
  await expect(page.getByText('تمت إضافة الموظف «سعاد المطيري» بنجاح')).toBeVisible()
  await expect(page.getByText('3,200.50').first()).toBeVisible()

  // A context of its own has separate cookies and storage, so owner and cashier stay signed in
  // side by side.
  const till = await (await browser.newContext()).newPage()
  await till.goto(`${home}/pos`)
  await fillIn(till, email, 'long enough')
  // Waits until the application stands, because another page load could interrupt the sign-in.
  await till.locator('div[data-nav-layout]').waitFor()
  await till.goto(`${home}/refunds`)
  // The visible links come first: `toBeHidden` also passes while no menu is drawn yet, and would
  // then prove nothing.
  await expect(menuHas(till, 'العملاء')).toBeVisible()
  await expect(menuHas(till, 'المرتجعات')).toBeVisible()
  await expect(menuHas(till, 'التقارير')).toBeHidden()
  await till.goto(`${home}/employees`)
  await expect(till.getByText('لا تملك صلاحية فتح «إدارة المستخدمين»')).toBeVisible()

  await page.getByRole('listitem').filter({ hasText: 'سعاد' }).getByTitle('تعديل').click()
  await dialog.getByLabel('المرتجعات', { exact: true }).uncheck()
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  // The closed dialog marks the end of the save. Without this wait the till could load with the
  // old rights.
  await expect(dialog).toBeHidden()
  await till.goto(`${home}/refunds`)
  await expect(till.getByText('لا تملك صلاحية فتح «المرتجعات»')).toBeVisible()
  await till.context().close()
})

test('a manager who was given the staff may do nothing that is the owner’s', async ({ page }) => {
  const store = await newStore()
  const manager = await store.as('manager', { employees: true, payroll: false })
  const [owner] = (await store.owner.select('staff', { filters: { role: 'eq.owner' } })) as {
    user_id: string
  }[]
  // Gives the activity log an entry about a salary of 9000, which the last checks of this test
  // look for.
  await store.owner.rpc('update_staff_member', {
    p_user_id: owner?.user_id as string,
    p_display_name: 'المالك',
    p_role: 'admin',
    p_salary: 9000,
  })
  const home = `${store.address}/${store.slug}pos`
  await signIn(page, store, manager)
  await page.goto(`${home}/employees`)
  // The right to `employees` opens the staff overview but not user management, and without
  // `payroll` the overview leaves out the wages due.
  await expect(page.getByText('لا تملك صلاحية فتح «إدارة المستخدمين»')).toBeVisible()
  await page.goto(`${home}/staff`)
  await expect(page.getByText('إجمالي الموظفين')).toBeVisible()
  await expect(page.getByText('أيام الحضور')).toBeVisible()
  await expect(page.getByText(/الرواتب المستحقة/)).toBeHidden()

  // The manager's own id lets the attempts below include raising himself to admin.
  const self = (await manager.auth('/user', undefined, { method: 'GET' })) as { id: string }
  const terms = { p_display_name: 'أنا', p_role: 'admin' } as const
  // Functions rather than promises, so that no request starts before the loop reaches it and no
  // rejection goes unhandled meanwhile.
  const attempts: ((by: ApiClient) => Promise<unknown>)[] = [
    (by) => by.rpc('update_staff_member', { ...terms, p_user_id: self.id }),
    (by) =>
      by.rpc('create_staff_member', { ...terms, p_email: `x@${store.slug}.test`, p_password: 'long enough' }),
    (by) => by.rpc('set_staff_active', { p_user_id: owner?.user_id as string, p_active: false }),
    (by) => by.rpc('set_supervisor_pin', { p_user_id: self.id, p_pin: '4711' }),
    (by) => by.rpc('employee_profile', { p_user_id: self.id }),
    (by) => by.rpc('month_pay', { p_period: '2027-01' }),
    (by) => by.select('staff', { select: 'salary' }),
    (by) => by.update('staff', { role: 'admin' }, { user_id: `eq.${self.id}` }),
  ]
  // Only status 403 passes. A call that failed over a wrong argument or an unknown name would
  // answer differently and fail the test.
  for (const attempt of attempts) await expect(attempt(manager)).rejects.toMatchObject({ status: 403 })
  // The whole answer is searched as text, so the salary would be found in any field. The entry
  // itself must be there first; in an empty log the missing 9000 would mean nothing.
  const log = JSON.stringify(await manager.rpc('activity_search', { p_limit: 100 }))
  expect(log).toContain('staff_updated')
  expect(log).not.toContain('9000')
})
