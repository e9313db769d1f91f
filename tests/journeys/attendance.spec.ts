/*
 * Follows one shift from the roster through a late check-in and a missing check-out to the
 * manager's correction. The manager's page stays open throughout, while the cashier checks in from
 * a separate browser context. Times are reckoned from the present moment in a zone chosen so that
 * it is midday, and the passing of a night is imitated by moving stored dates back.
 */
import { expect, test } from '@playwright/test'
import { dayInZone, timeInZone } from '#src/domain/workforce/working-days.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { database, newStore } from '#tests/harness/store.ts'

const minute = 60_000
/** It is noon in this store, whenever the test runs: a day has room before and after. */
const hoursFromGreenwich = 12 - new Date().getUTCHours()
/**
 * The signs of `Etc/GMT` zones are reversed: `Etc/GMT-3` is three hours ahead of UTC. At 09:20 UTC
 * the difference is 12 - 9 = 3, which gives `Etc/GMT-3` and a local time of 12:20. The difference
 * runs from -11 to 12, and zones exist for that whole range.
 */
const zone = `Etc/GMT${hoursFromGreenwich > 0 ? '-' : '+'}${Math.abs(hoursFromGreenwich)}`
const clock = (moment: number) => timeInZone(moment, zone)

test('a roster is planned, a cashier comes late and forgets to check out, and a manager corrects it', async ({
  page,
  browser,
}) => {
  const store = await newStore()
  // The zone must be in place before the roster is planned, or the planned times would be read
  // against another clock.
  await database().platform((db) => db.rows`update stores set time_zone = ${zone} where id = ${store.id}`)
  const cashier = await store.as('cashier')
  const home = `${store.address}/${store.slug}pos`
  await signIn(page, store, await store.as('manager'))
  await page.goto(`${home}/attendance`)
  await page.getByRole('tab', { name: 'جدول الدوام الأسبوعي' }).click()
  await expect(page.getByText(/لم يُضبط جدول الأسبوع بعد/)).toBeVisible()

  await page.getByRole('button', { name: 'تعبئة جدول قياسي للفريق' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('الموظفون المستهدفون').selectOption({ label: 'cashier' })
  // A time that can't be read keeps the dialog open with a hint, so the same dialog is filled in
  // again.
  await dialog.getByLabel('وقت البداية').fill('soon')
  await dialog.getByRole('button', { name: 'اعتماد الجدول الأسبوعي' }).click()
  await expect(dialog.getByText('اكتب الوقت هكذا: 09:30')).toBeVisible()
  // At 12:10 this gives a shift from 11:30 to 18:50, which stays within one day for any minute of
  // the midday hour.
  await dialog.getByLabel('وقت البداية').fill(clock(Date.now() - 40 * minute))
  await dialog.getByLabel('وقت النهاية').fill(clock(Date.now() + 400 * minute))
  // Without a day off, the test doesn't depend on the weekday on which it runs.
  await dialog.getByLabel('يوم الإجازة الأسبوعية').selectOption('none')
  await dialog.getByRole('button', { name: 'اعتماد الجدول الأسبوعي' }).click()
  await expect(page.getByText(/تم تطبيق جدول الدوام الأسبوعي بنجاح/)).toBeVisible()
  // Today's shift would have begun already: the roster leaves the day alone, and an entry of its own changes it.
  const weekday = new Date(`${dayInZone(Date.now(), zone)}T00:00:00Z`).getUTCDay()
  // `getUTCDay` counts from Sunday as 0, and the buttons in the cashier's row follow the same
  // order.
  const cells = page.getByRole('row').filter({ hasText: 'cashier' }).getByRole('button')
  await cells.nth(weekday).click()
  await dialog.getByLabel('نطاق التطبيق').selectOption('date_only')
  await dialog.getByLabel('وقت بداية الدوام').fill(clock(Date.now() - 40 * minute))
  await dialog.getByLabel('وقت نهاية الدوام').fill(clock(Date.now() + 400 * minute))
  await dialog.getByRole('button', { name: 'حفظ الدوام' }).click()
  await expect(page.getByText(/تم حفظ تكليف تاريخ/)).toBeVisible()
  const card = page.getByRole('listitem').filter({ hasText: 'cashier' })
  // The shift began 40 minutes ago; `4\d` leaves up to 49, so that a slow run still passes.
  await expect(card.getByText(/متأخر 4\d د/)).toBeVisible()

  // A new context has its own cookies, so the cashier's sign-in leaves the manager's session
  // alone.
  const till = await (await browser.newContext()).newPage()
  await signIn(till, store, cashier)
  await till.getByTestId('topbar-attendance-checkin').click()
  await expect(till.getByTestId('topbar-attendance-checkout')).toBeVisible()
  await till.context().close()
  await page.getByRole('button', { name: 'تحديث' }).click()
  await expect(card.getByText(/تأخير 4\d د/)).toBeVisible()
  await expect(card.getByRole('button', { name: 'انصراف الآن' })).toBeVisible()

  // The next day nobody has checked out.
  await database().platform(async (db) => {
    // The roster has to reach back as well, or yesterday would have no planned shift to be late
    // for.
    await db.rows`update staff_weekly_schedules set holds_from = holds_from - 7 where tenant_id = ${store.id}`
    await db.rows`
      update employee_attendance set date = date - 1, check_in = check_in - interval '1 day' where tenant_id = ${store.id}`
  })
  await page.reload()
  // The record now bears yesterday's date, so the range is widened to find it.
  await page.getByTestId('date-range').click()
  await page.getByRole('button', { name: 'كل الفترات' }).click()
  const row = page.getByRole('row').filter({ hasText: 'cashier' })
  await expect(row.getByText('لم يُسجَّل الانصراف')).toBeVisible()
  await row.getByRole('button', { name: 'تصحيح' }).click()
  // From check-in to 400 minutes from now is a little over 6 hours 40 minutes, which shows as 6
  // hours.
  await dialog.getByLabel('وقت الانصراف').fill(clock(Date.now() + 400 * minute))
  await dialog.getByRole('button', { name: 'حفظ' }).click()
  await expect(page.getByText('تم حفظ سجل الدوام بنجاح')).toBeVisible()
  await expect(row.getByText(/6 س/)).toBeVisible()
  await expect(row.getByText('يدوي (الإدارة)')).toBeVisible()

  await page.getByRole('tab', { name: 'سجل الالتزام بالمواعيد' }).click()
  await page.getByTestId('date-range').click()
  await page.getByRole('button', { name: 'كل الفترات' }).click()
  await page.getByLabel('الموظف', { exact: true }).selectOption({ label: 'cashier' })
  // Correcting the check-out must not wipe out the lateness of the check-in.
  await expect(row.getByText(/متأخر 4\d دقيقة/)).toBeVisible()
})
