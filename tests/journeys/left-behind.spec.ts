/*
 * Checks that confidential data disappears from a shared device at sign-out, even when the browser
 * is killed right after it. One long test plants four recognisable values on the server, lets the
 * owner's session bring them onto the device, signs out offline, kills the browser and searches
 * what is left. A cashier then signs in and sells without a connection, and the sale and the
 * sign-out must both reach the server afterwards. The steps build on one browser profile, so their
 * order cannot be changed.
 */
import { expect, type Page, test } from '@playwright/test'
import { installedBrowser } from '#tests/harness/browser.ts'
import { keptOnDevice, tablesOnDevice, textOnDevice } from '#tests/harness/device.ts'
import { emailOf, fillIn, signIn } from '#tests/harness/sign-in.ts'
import { database, newStore, type TestStore, testPassword } from '#tests/harness/store.ts'
import { newOption, newProduct } from '#tests/harness/till.ts'

/** What somebody finds who opens the browser's own tools at the till. */
const secrets = { pay: '7777.31', diagnosis: 'سكري-سر', insurance: 'POL-سر', bank: 'SA03-سر' }

/**
 * Puts each secret into a different kind of record and returns the cashier's account. The salary
 * is set on that same cashier, whose own later sign-in must not bring it back.
 */
async function plant({ owner, ...store }: TestStore) {
  const cashier = await store.as('cashier')
  const { id } = (await cashier.auth('/user', undefined, { method: 'GET' })) as { id: string }
  await owner.rpc('update_staff_member', { p_user_id: id, p_salary: Number(secrets.pay) })
  const insurance = { insurer_id: crypto.randomUUID(), policy_no: secrets.insurance, copay_pct: 20 }
  await owner.insert('customers', { name: 'سالم', attrs: { insurance } })
  await owner.insert('prescriptions', { patient_name: 'سالم', diagnosis: secrets.diagnosis })
  await owner.insert('accounts', { code: '1150', name: secrets.bank, type: 'asset', parent_code: '1102' })
  return cashier
}

/** Which of them lie in the page's databases, in its storages and in the browser's copies of the server's answers. */
const found = async (page: Page, urls: Iterable<string> = []): Promise<string[]> => {
  // This part runs inside the page, since the storages and the browser's HTTP cache can only be
  // read from there.
  const elsewhere = await page.evaluate(
    async (asked) => {
      const texts = [JSON.stringify({ ...localStorage, ...sessionStorage })]
      for (const url of asked) {
        texts.push(
          await fetch(url, { cache: 'force-cache' }).then(
            (answer) => answer.text(),
            () => '',
          ),
        )
      }
      return texts.join('\n')
    },
    [...urls],
  )
  const text = elsewhere + (await textOnDevice(page))
  // Returns the names in the order of the secrets object, so a test can compare with its keys
  // directly.
  return Object.entries(secrets).flatMap(([name, secret]) => (text.includes(secret) ? [name] : []))
}

test('who has gone leaves nothing behind, whatever is killed, and the next one sells without a line', async () => {
  test.setTimeout(240_000)
  const store = await newStore({ type: 'hospital' })
  await store.owner.rpc('console_set_features', { p: { dine_in: true, modifiers: true } })
  const cashier = await plant(store)
  const dish = await newProduct(store, { name: 'شوربة', sell_price: 12 })
  await newOption(store, dish, { price_delta: 3 })
  await store.owner.insert('dining_tables', { name: 'طاولة 1' })
  const at = (path: string) => `${store.address}/${store.slug}pos${path}`
  const browser = installedBrowser()
  try {
    let context = await browser.start()
    let page = context.pages()[0] as Page
    const urls = new Set<string>()
    // The listener belongs to this first page only. It collects the addresses of the data requests
    // made before the restart, to be looked up in the cache at the end.
    page.on('request', (request) => request.url().includes('/rest/v1/') && urls.add(request.url()))
    // Reads the page variable when it is called, so it also works on the page that replaces this
    // one after a restart.
    const leave = async () => {
      await page.getByTitle('تسجيل الخروج').click()
      await page.waitForURL('**/login')
    }
    // The cashier signs in once while online and waits until the products and tables are on the
    // device. The offline sign-in further down depends on this visit.
    await page.goto(at('/pos'))
    await signIn(page, store, cashier)
    await page.getByRole('radio', { name: 'محلي / طاولة' }).click()
    await expect(page.getByLabel('اختيار الطاولة')).toContainText('طاولة 1')
    await keptOnDevice(page)
    await tablesOnDevice(page)
    await leave()

    // Now the owner signs in, whose lists contain the secrets. Waiting until they are really on
    // the device matters: without it, finding nothing later would prove nothing.
    await signIn(page, store)
    const patience = { timeout: 30_000 }
    for (const [path, secret] of [
      ['/employees', 'pay'],
      ['/prescriptions', 'diagnosis'],
    ] as const) {
      await page.goto(at(path))
      await expect.poll(() => found(page), patience).toContain(secret)
    }
    // The other two are fetched behind, for screens that nobody has opened yet.
    await expect.poll(() => found(page), patience).toEqual(Object.keys(secrets))
    // A second window with the patient list is open when the browser is started again.
    const others = await context.newPage()
    await others.goto(at('/prescriptions'))

    // Whoever is still signed in after a restart has their lists again.
    context = await browser.start()
    page = context.pages()[0] as Page
    // Offline before the page is opened, so the list that appears can only come from the device.
    await context.setOffline(true)
    await page.goto(at('/prescriptions'))
    await expect(page.getByText('سالم').first()).toBeVisible(patience)
    await leave()
    await expect.poll(() => found(page), patience).toEqual([])
    // And the power goes, before the sign-out has reached the disk or the service.
    await browser.kill()

    context = await browser.start()
    page = context.pages()[0] as Page
    // The new context starts online, so the line is cut again before the app loads and could
    // finish the sign-out with the server's help.
    await context.setOffline(true)
    await page.goto(at('/pos'))
    await page.waitForURL('**/login')
    // Read once and not polled: after the kill nothing may be left by the time the sign-in page
    // shows.
    expect(await found(page)).toEqual([])
    await fillIn(page, await emailOf(cashier), testPassword)
    await page.getByRole('radio', { name: 'محلي / طاولة' }).click()
    const table = page.getByLabel('اختيار الطاولة')
    // The option is looked up by its label and then selected by its value, so extra text in the
    // label does no harm.
    await table.selectOption(await table.getByRole('option', { name: 'طاولة 1' }).getAttribute('value'))
    await page.getByRole('button', { name: /شوربة/ }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByText('خيار', { exact: true }).click()
    await dialog.getByRole('button', { name: /إضافة/ }).click()
    await page.getByRole('button', { name: 'نقدي فوري' }).click()
    await expect(page.getByText(/حُفظت|OFF-/).first()).toBeVisible()
    expect(await found(page)).toEqual([])

    await context.setOffline(false)
    const sold = async () => store.owner.select('sales', { select: 'total,sale_items(unit_price)' })
    // The dish at 12 with its option at 3 gives a unit price of 15, and 15% tax makes 17.25. The
    // price of the option was therefore known offline too.
    await expect.poll(sold, patience).toEqual([{ total: 17.25, sale_items: [{ unit_price: 15 }] }])
    // Back online, and this time with the collected addresses, so cached server answers are
    // searched as well.
    expect(await found(page, urls)).toEqual([])
    // The sign-out without a line has reached the service, though the power went right after it.
    const open = () =>
      database().platform(
        (db) => db.value<number>`
          select count(*) from platform.sessions s join platform.accounts a on a.id = s.account_id
           where s.tenant_id = ${store.id} and a.email = ${store.signIn.email} and revoked_at is null`,
      )
    // The test's own.
    await expect.poll(open, patience).toBe(1)
  } finally {
    await browser.remove()
  }
})
