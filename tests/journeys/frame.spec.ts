/*
 * Checks what surrounds the pages on a wide screen: the menu, the open tabs, unsaved entries, the
 * lock screen, the connection and the notifications. Each test makes a store of its own and signs
 * in through the page, after any device preferences have been laid down, because the application
 * reads those at its start. Several tests then reload, open a second window or change the user, to
 * see what the device keeps and what goes with the person.
 */
import { expect, type Page, test } from '@playwright/test'
import { routeFromNow } from '#tests/harness/route.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { database, newStore, type TestStore, testPassword } from '#tests/harness/store.ts'

const open = (store: TestStore, path = '/shifts') => `${store.address}/${store.slug}pos${path}`

/** What this one device prefers, before the application reads it. */
const prefer = (page: Page, prefs: object) =>
  page.context().addInitScript((state) => {
    // Runs at every load of every page in this context, so reloads and second windows start from
    // these preferences too. The state is passed in as an argument, because the function runs in
    // the browser and cannot see the test's variables.
    localStorage.setItem('vantu_pos_device_prefs', JSON.stringify({ state, version: 0 }))
  }, prefs)

const lockScreen = (page: Page) => page.getByTestId('lock-screen')

/**
 * Takes the right password unless another is given, as the test of a refusal does.
 */
async function unlock(page: Page, password = testPassword) {
  await lockScreen(page).getByLabel('كلمة المرور').fill(password)
  await page.keyboard.press('Enter')
}

for (const { type, role, has, lacks } of [
  { type: 'grocery', role: 'owner', has: ['الرئيسية', 'نقطة البيع', 'التقارير'], lacks: ['شاشة المطبخ'] },
  { type: 'grocery', role: 'cashier', has: ['نقطة البيع'], lacks: ['الرئيسية', 'التقارير'] },
  // The simple mode is the store's, and leaves these out at the till.
  {
    type: 'grocery',
    role: 'warehouse',
    has: ['تحويلات المخزون', 'دفتر حركات المخزون'],
    lacks: ['نقطة البيع'],
  },
  { type: 'restaurant', role: 'owner', has: ['شاشة المطبخ'], lacks: ['المرضى والمواعيد'] },
  { type: 'hospital', role: 'owner', has: ['المرضى والمواعيد'], lacks: ['شاشة المطبخ'] },
  { type: 'accounting', role: 'owner', has: ['لوحة المحاسبة'], lacks: ['نقطة البيع'] },
]) {
  test(`the menu of a ${type}’s ${role}`, async ({ page }) => {
    const store = await newStore({ type })
    // Owners are looked up by the type of store, others by their role. A warehouse user starts on
    // the products, the owner of an accounting store on the journal; a grocery's cashier is in
    // neither entry and falls back to `/security`.
    const first = { accounting: '/journal-entries', warehouse: '/products' }[role === 'owner' ? type : role]
    await page.goto(open(store, first ?? '/security'))
    await signIn(page, store, await (role === 'owner' ? store.owner : store.as(role)))
    const menu = page.getByTestId('day-sidebar')
    // The entries that must be there come first: they wait for the menu to be drawn, without which
    // the missing ones would prove nothing.
    for (const name of has) await expect(menu.getByRole('link', { name, exact: true })).toBeVisible()
    for (const name of lacks) await expect(menu.getByRole('link', { name, exact: true })).toHaveCount(0)
  })
}

test('neither a link nor “back” loses what was typed, and a save leads on without a question', async ({
  page,
}) => {
  const store = await newStore({ type: 'grocery' })
  await page.goto(`${store.address}/${store.slug}pos/products`)
  await signIn(page, store)
  await page.getByRole('button', { name: 'إضافة منتج' }).first().click()
  const name = page.getByLabel('اسم المنتج')
  await name.fill('حليب')
  const question = page.getByRole('dialog', { name: 'إغلاق بلا حفظ؟' })
  // Three ways out: the browser's history, a link, and signing out. Each has to raise the same
  // question, and declining must leave both the page and the text as they were.
  for (const leave of [
    () => page.goBack(),
    () => page.getByRole('link', { name: 'العملاء', exact: true }).click(),
    () => page.getByTestId('toolbar-sign-out').click(),
  ]) {
    await leave()
    await question.getByRole('button', { name: 'متابعة الكتابة' }).click()
    await expect(name).toHaveValue('حليب')
  }
  await page.getByLabel('سعر البيع').fill('10')
  await page.getByRole('button', { name: 'إضافة المنتج' }).click()
  await expect(page).toHaveURL(/\/products$/)
  // A saved form counts as finished, so leaving it for the list raises no question.
  await expect(question).toBeHidden()

  await page.getByRole('link', { name: 'العملاء', exact: true }).click()
  await page.getByRole('button', { name: 'إضافة عميل' }).click()
  await page.getByLabel('اسم العميل').fill('سالم')
  // Now the question is answered the other way, and the step back that was held up is carried out,
  // to the products.
  await page.goBack()
  await question.getByRole('button', { name: 'إغلاق بلا حفظ' }).click()
  await expect(page).toHaveURL(/\/products$/)

  await page.getByRole('button', { name: 'إضافة منتج' }).first().click()
  await name.fill('لبن')
  // Signing out, too, goes on to its end once the loss is accepted.
  await page.getByTestId('toolbar-sign-out').click()
  await question.getByRole('button', { name: 'إغلاق بلا حفظ' }).click()
  await expect(page).toHaveURL(/\/login$/)
  await expect(question).toBeHidden()
})

test('the open pages are there again after a reload, and gone with their user', async ({ page }) => {
  const store = await newStore()
  await prefer(page, { navLayout: 'top' })
  await page.goto(open(store))
  await signIn(page, store)
  const tabs = page.getByTestId('day-tab-strip')
  await page.getByRole('button', { name: 'العملاء' }).click()
  await page.getByRole('menuitem', { name: 'العملاء' }).click()
  // Waits until the page is really open, so that the reload does not come before its tab exists.
  await expect(page).toHaveTitle('العملاء — متجر التجربة')
  await page.reload()
  // The home page is among the tabs though nobody opened it here.
  await expect(tabs.getByRole('link')).toHaveText(['الرئيسية', 'الورديات', 'العملاء'])

  await tabs.getByRole('button', { name: 'إغلاق العملاء' }).click()
  // Closing the tab that is in view leads to the one beside it.
  await expect(page).toHaveURL(open(store))
  await page.getByTestId('toolbar-sign-out').click()
  await expect(page).toHaveURL(open(store, '/login'))
  await signIn(page, store, await store.as('manager'))
  // The manager signs in on the same device and finds one tab of their own, with none of the
  // owner's.
  await expect(tabs.getByRole('link')).toHaveText(['نقطة البيع'])
})

test('a till that is locked stays locked, here and in a new tab, until its user is back', async ({
  page,
  context,
}) => {
  const store = await newStore()
  await prefer(page, { autoLockMinutes: 5 })
  await page.goto(open(store))
  await signIn(page, store)
  await expect(page.getByTestId('toolbar-lock')).toBeVisible()
  // The page comes after its frame, which listens to the keys by then.
  await expect(page.getByRole('button', { name: 'فتح وردية' })).toBeVisible()
  await page.keyboard.press('Control+Shift+KeyL')
  await expect(lockScreen(page)).toContainText('قُفلت الشاشة يدوياً')
  // Neither a reload nor a second window may be a way around the lock.
  await page.reload()
  await expect(lockScreen(page)).toBeVisible()
  const other = await context.newPage()
  await other.goto(open(store))
  await expect(lockScreen(other)).toBeVisible()

  // The new window has taken the front, and the keys should go to the first one again.
  await page.bringToFront()
  // Escape must not close the lock screen; the wrong password that follows is still entered into
  // it.
  await page.keyboard.press('Escape')
  await unlock(page, 'wrong')
  await expect(page.getByTestId('lock-error')).toHaveText('كلمة المرور غير صحيحة')
  // The line is cut: the device knows the password since the sign-in.
  await context.setOffline(true)
  await unlock(page)
  await expect(lockScreen(page)).toHaveCount(0)
  // Unlocking one window frees the other as well, even with the line down.
  await expect(lockScreen(other)).toHaveCount(0)
})

test('a till that nobody touches locks itself', async ({ page }) => {
  const store = await newStore()
  await prefer(page, { autoLockMinutes: 5 })
  // The clock is replaced before the page loads, so that the page's timers run on it and minutes
  // pass at once.
  await page.clock.install()
  await page.goto(open(store))
  await signIn(page, store)
  await expect(page.getByTestId('toolbar-lock')).toBeVisible()
  await page.clock.fastForward('04:00')
  // A movement after four minutes starts the five anew. After four more, eight have passed in all
  // but only four without a touch, so the till is still open.
  await page.mouse.move(300, 300)
  await page.clock.fastForward('04:00')
  await expect(lockScreen(page)).toHaveCount(0)
  // Four and two make six idle minutes, past the limit of five.
  await page.clock.fastForward('02:00')
  await expect(lockScreen(page)).toContainText('قُفلت الشاشة بعد 5 دقائق من الخمول')
})

test('whoever takes over a locked till never sees it open', async ({ page }) => {
  const store = await newStore()
  await prefer(page, { autoLockMinutes: 5 })
  await page.goto(open(store))
  await signIn(page, store)
  await page.getByTestId('toolbar-lock').click()
  await expect(lockScreen(page)).toBeVisible()
  await page.evaluate(() => {
    // Looks at every frame that is drawn, since the till could be open for a moment too short for
    // an ordinary check. The mark stays on the root element once it is set.
    const look = () => {
      const isOpen =
        document.querySelector('[data-nav-layout]') && !document.querySelector('[data-testid="lock-screen"]')
      if (isOpen) document.documentElement.dataset.seen = 'open'
      requestAnimationFrame(look)
    }
    look()
  })
  await routeFromNow(page, /\/logout/, async (route) => {
    // Holds the sign-out back for half a second, which gives an open till time to show itself
    // while the answer is pending.
    await new Promise((resolve) => setTimeout(resolve, 500))
    await route.continue()
  })
  await page.getByRole('button', { name: 'تبديل الموظف أو تسجيل الخروج' }).click()
  await expect(page).toHaveURL(open(store, '/login'))
  await expect(page.locator('html')).not.toHaveAttribute('data-seen')
  await signIn(page, store, await store.as('cashier'))
  await expect(page.getByTestId('status-bar')).toContainText('كاشير')
  // The lock belonged to the owner who left, and does not meet the cashier who signed in.
  await expect(lockScreen(page)).toHaveCount(0)
})

test('a lost connection is said, and so is its return', async ({ page, context }) => {
  const store = await newStore()
  await page.goto(open(store))
  await signIn(page, store)
  // Starts from a known connection, so that the messages below come from the change and not from
  // the start.
  await expect(page.getByTestId('connection-chip')).toHaveAttribute('data-status', 'online')
  const banner = page.getByTestId('offline-banner')
  await context.setOffline(true)
  await expect(banner).toContainText('إعادة المحاولة خلال')
  await expect(page.getByText(/^انقطع الاتصال بالخادم/)).toBeVisible()
  await context.setOffline(false)
  await expect(page.getByText('عاد الاتصال بالخادم')).toBeVisible()
  await expect(banner).toHaveCount(0)
})

test('a message of the platform reaches the bell once, and goes when it is taken back', async ({ page }) => {
  const store = await newStore()
  // Written straight into the database, since such a message comes from the platform and not from
  // anyone in the store.
  await database().platform((db) =>
    db.query(
      `insert into store.merchant_notifications (tenant_id, source, severity, title, body)
              values ($1, 'admin', 'danger', 'فاتورة مرفوضة', 'INV-7')`,
      [store.id],
    ),
  )
  await page.goto(open(store))
  await signIn(page, store)
  const bell = page.getByTestId('notifications-bell')
  await expect(bell).toHaveAccessibleName('الإشعارات — 1 غير مقروء')
  await bell.click()
  // Opening the message is what marks it as read.
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /فاتورة مرفوضة/ })
    .click()
  await page.reload()
  // Before the messages have arrived, the bell would show no number either. Only after the answer
  // does its plain name mean that nothing is unread.
  await page.waitForResponse(/merchant_notifications/)
  await expect(bell).toHaveAccessibleName('الإشعارات')

  await database().platform(
    (db) => db.rows`delete from store.merchant_notifications where tenant_id = ${store.id}`,
  )
  // The page is loaded anew, so that the list comes from the server after the deletion.
  await page.reload()
  await page.waitForResponse(/merchant_notifications/)
  await bell.click()
  await expect(page.getByRole('dialog')).toContainText('لا توجد إشعارات')
})
