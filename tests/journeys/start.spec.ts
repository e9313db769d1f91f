/*
 * Follows a till from its address to the first usable screen: through the sign-in, past wrong
 * addresses and missing rights, and without a server or a line. The line is cut in two ways:
 * `cutServer` aborts only the requests for data, so the page's own files still load, while
 * `setOffline` takes the whole network away. The tests that reopen the till offline rely on what
 * the browser context has stored. The last group blocks service workers, so there a page has only
 * what it has already loaded.
 */
import { expect, type Page, test } from '@playwright/test'
import { keptOnDevice } from '#tests/harness/device.ts'
import { testServer } from '#tests/harness/run.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

/**
 * The page starts with a slash and defaults to the selling screen, so `till(store)` is also the
 * address where a refused cashier should end up.
 */
const till = (store: TestStore, page = '/pos') => `${store.address}/${store.slug}pos${page}`

const businessName = (page: Page) => page.getByText('متجر التجربة').first()

/** The page itself still loads; whatever it asks the server gets no answer. */
const cutServer = (page: Page) =>
  page.context().route(/\/(rest|auth)\/v1\/|\/config\.json/, (route) => route.abort())

test('a first start leads through the sign-in to the page that was asked for', async ({ page }) => {
  const store = await newStore()
  // The query is part of what must survive the sign-in, not just the path.
  await page.goto(till(store, '/shifts?tab=registers'))
  await expect(page).toHaveTitle(/متجر التجربة/)
  // Another language takes nothing back of what was typed.
  await page.getByLabel('كلمة المرور').first().fill('half a pass')
  await page.getByTestId('language-switch').click()
  await expect(page.getByRole('heading', { level: 1 })).toContainText('Sign in')
  // Found by its type, because the Arabic label is gone once the language has changed.
  await expect(page.locator('input[type=password]')).toHaveValue('half a pass')
  await page.getByTestId('language-switch').click()
  await signIn(page, store)
  await expect(page).toHaveURL(till(store, '/shifts?tab=registers'))
  // A reload drops everything in memory, so the session has to come from storage and the address
  // must stay as it is.
  await page.reload()
  await expect(page.getByRole('heading', { level: 1 })).toBeVisible()
  await expect(page).toHaveURL(till(store, '/shifts?tab=registers'))
})

test('an address without a store says so, and leads to the one that is meant', async ({ page }) => {
  const store = await newStore()
  // The test server's port is kept and only the host changes. Names under localhost stand for the
  // local machine, so this one needs no DNS entry.
  const { port } = new URL(testServer().origin)
  await page.goto(`http://nobody-here.localhost:${port}/`)
  await expect(page.getByText('لم يُعثر على المتجر «nobody-here»')).toBeVisible()
  await page.getByLabel('رمز المتجر أو رابط الكاشير').fill(store.slug)
  await page.getByRole('button', { name: 'ربط المتجر والمتابعة' }).click()
  await expect(page).toHaveURL(`${store.address}/login`)
})

test('another store’s till path is refused, and leads to the right one', async ({ page }) => {
  const store = await newStore()
  // The host is right and only the path prefix is wrong: `otherpos` instead of the store's slug
  // followed by `pos`.
  await page.goto(`${store.address}/otherpos/sales`)
  await expect(page.getByText('مسار الكاشير غير مطابق لهذا المتجر')).toBeVisible()
  await page.getByRole('link', { name: 'فتح نظام الكاشير الصحيح' }).click()
  await expect(page).toHaveURL(till(store, '/login'))
})

test('a cashier is told why a page does not open', async ({ page }) => {
  const store = await newStore()
  await page.goto(till(store, '/settings'))
  await signIn(page, store, await store.as('cashier'))
  // Unlike in the first test, the page asked for is not opened after the sign-in, since a cashier
  // has no right to the settings. She lands at the till.
  await expect(page).toHaveURL(till(store))
  await page.goto(till(store, '/settings'))
  await expect(page.getByText('لا تملك صلاحية فتح «الإعدادات»')).toBeVisible()
  await expect(page).toHaveURL(till(store))
})

test('without the server a new device says so, and a known one opens its store', async ({ page }) => {
  const store = await newStore()
  // Cut before the first load, so the device has had no chance to learn which store it belongs to.
  await cutServer(page)
  await page.goto(till(store))
  await expect(page.getByText('تعذّر تشغيل النظام')).toBeVisible()

  await page.context().unrouteAll()
  await page.getByRole('button', { name: 'إعادة المحاولة' }).click()
  await signIn(page, store)
  await expect(businessName(page)).toBeVisible()

  // By now the store has been opened once on this device. `goto` loads the document anew, so store
  // and session must come from what the browser kept.
  await cutServer(page)
  await page.goto(till(store, '/shifts'))
  await expect(businessName(page)).toBeVisible()
  await expect(page).toHaveURL(till(store, '/shifts'))
})

test('with the plug pulled the installed application opens at the till', async ({ page, context }) => {
  const store = await newStore()
  await page.goto(till(store))
  await signIn(page, store)
  await keptOnDevice(page)
  // Read while there is still a line. The start address in the manifest is the one an installed
  // application opens with.
  const manifest = await page.evaluate(async () => (await fetch('/manifest.webmanifest')).json())
  await page.close()

  await context.setOffline(true)
  // A new page of the same context shares its storage and caches but nothing in memory, much like
  // closing and reopening the application.
  const again = await context.newPage()
  await again.goto(store.address + manifest.start_url)
  await expect(businessName(again)).toBeVisible()
  await expect(again).toHaveURL(till(store))
})

test('a till that was switched to English stays English without a line', async ({ page, context }) => {
  const store = await newStore()
  await page.goto(till(store))
  await signIn(page, store)
  await keptOnDevice(page)
  await page.getByTestId('language-switch').first().click()
  // Matches only an English placeholder, so finding the field also proves the language.
  const searchField = (till: Page) => till.getByPlaceholder(/search/i).first()
  await expect(searchField(page)).toBeVisible()
  // Goes through every cache of the origin until one holds the script of the selling page. Offline
  // before that, the reopened till could lack its screen.
  await page.waitForFunction(async () => {
    const kept = await Promise.all(
      (await caches.keys()).map(async (name) => (await caches.open(name)).keys()),
    )
    return kept.flat().some(({ url }) => url.includes('/assets/pages-pos'))
  })
  await page.close()

  await context.setOffline(true)
  const again = await context.newPage()
  await again.goto(till(store))
  await expect(searchField(again)).toBeVisible()
})

test.describe('without a copy on the device', () => {
  test.use({ serviceWorkers: 'block' })

  test('a till whose line goes as soon as it stands has all of a payment', async ({ page, context }) => {
    const store = await newStore({ type: 'electronics' })
    // The 24 months of warranty put the warranty line into the payment dialog, which is checked
    // once the line is gone.
    const laptop = await newProduct(store, { barcode: '6281000000017', warranty_months: 24 })
    // A computer that never comes to rest.
    await page.addInitScript(() => {
      // The callback is never run, so whatever is put off until the browser is idle never loads.
      // The payment has to be ready without it.
      window.requestIdleCallback = () => 0
    })
    await page.goto(till(store))
    await signIn(page, store)
    await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
    await scan(page, '6281000000017')
    // The product must be in the cart before the network goes; from here on nothing more can be
    // fetched.
    await expect(page.locator('[data-line]')).toContainText(laptop.name)
    await context.setOffline(true)
    await page.keyboard.press('F2')
    await expect(page.getByRole('dialog')).toContainText('ضمان:')
    await expect(page.getByText('تعذّر تشغيل')).toBeHidden()
  })

  test('a page that was never loaded opens as soon as it can be had', async ({ page, context }) => {
    const store = await newStore()
    await page.goto(till(store))
    await signIn(page, store)
    await expect(businessName(page)).toBeVisible()
    const heading = page.getByRole('heading', { level: 1 })

    await context.setOffline(true)
    // `goto` would fail offline on the document itself. Changing the address inside the loaded
    // page reaches the router instead, and as `pushState` fires no `popstate`, the event is sent
    // by hand.
    await page.evaluate(
      (address) => {
        history.pushState(null, '', address)
        dispatchEvent(new PopStateEvent('popstate'))
      },
      till(store, '/shifts'),
    )
    await expect(page.getByTestId('route-error')).toContainText('لا يوجد اتصال بالإنترنت')
    // No button is pressed here: the page has to open by itself when the line returns.
    await context.setOffline(false)
    await expect(heading).toBeVisible()

    // Once for each path the page is loaded anew; then the person is asked.
    await context.route(/\/assets\/shifts-page/, (route) => route.abort())
    // Only the script of this one page is refused now, with the network up, so the message speaks
    // of the screen and not of the connection.
    await page.reload()
    await expect(page.getByTestId('route-error')).toContainText('تعذّر تحميل الشاشة')
    await context.unrouteAll()
    await page.getByTestId('route-error').getByRole('button', { name: 'إعادة المحاولة' }).click()
    await expect(heading).toBeVisible()
  })
})
