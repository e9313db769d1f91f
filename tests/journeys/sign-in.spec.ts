/*
 * Goes through the ways into the till and out of it: password, second factor, passkey, outside
 * provider, sign-in without a connection, the lock screen and the support preview. The tests share
 * small locators: the frame with the navigation means somebody is in, the lock screen means the
 * session is held back. A refusal is checked by its message first and by the missing frame or the
 * address afterwards, since something hidden proves nothing on a page still loading. Where time
 * has to pass, the tests change the database instead of waiting.
 */
import { expect, type Page, test } from '@playwright/test'
import { supportPreview } from '#server/identity/links.ts'
import { openServerSecret } from '#server/identity/secret.ts'
import { stepAt, totpCode } from '#server/identity/totp.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { installedBrowser } from '#tests/harness/browser.ts'
import { testServer } from '#tests/harness/run.ts'
import { runServer } from '#tests/harness/server.ts'
import { fillIn, signIn } from '#tests/harness/sign-in.ts'
import { database, newStore, type TestStore, testPassword } from '#tests/harness/store.ts'
import { startIdentityProvider } from '#tests/identity-provider.ts'

/**
 * The page asked for is part of the address, so a test can check that signing in leads back to it
 * and not to a fixed start page.
 */
const till = (store: TestStore, page = '/shifts') => `${store.address}/${store.slug}pos${page}`
const frame = (page: Page) => page.locator('div[data-nav-layout]')
const lockScreen = (page: Page) => page.getByTestId('lock-screen')
const signOut = (page: Page) => page.getByTestId('toolbar-sign-out').click()

const userOf = async (person: ApiClient) =>
  (await person.auth('/user', undefined, { method: 'GET' })) as { id: string; email: string }
const emailOf = async (person: ApiClient) => (await userOf(person)).email

test('wrong passwords are slowed down, and the right one opens the till when the time is over', async ({
  page,
}) => {
  const store = await newStore()
  const { id, email } = await userOf(await store.as('cashier'))
  await page.goto(till(store))
  for (let attempt = 1; attempt <= 5; attempt++) {
    await fillIn(page, email, `guess ${attempt}`)
    await expect(page.getByTestId('login-error-credentials')).toContainText('كلمة المرور غير صحيحة')
  }
  // The sixth attempt has the right password and is refused all the same. Otherwise the lock would
  // tell a guesser when a guess was right.
  await fillIn(page, email, testPassword)
  await expect(page.getByTestId('login-error-locked')).toContainText('محاولات كثيرة — أعد المحاولة بعد دقيقة')
  await expect(page).toHaveURL(till(store, '/login'))

  // Ends the lock now instead of waiting out the minute. The subject begins with the user's id, so
  // attempts of other tests running on the same database stay untouched.
  await database().platform(
    (db) => db.rows`
      update platform.attempts set locked_until = now() where starts_with(subject, ${`password:${id}:`})`,
  )
  await fillIn(page, email, testPassword)
  await expect(frame(page)).toBeVisible()
  await expect(page).toHaveURL(till(store))
})

test('a second factor is asked for, and a code counts once', async ({ page }) => {
  const store = await newStore()
  const cashier = await store.as('cashier')
  const proof = { email: await emailOf(cashier), password: testPassword, verify_only: true }
  await cashier.auth('/token?grant_type=password', { ...proof, tenant_slug: store.slug })
  const { id, secret } = (await cashier.auth('/mfa/totp/enroll', {})) as { id: string; secret: string }
  // The time is read at each call. The code for 0 is therefore kept in a constant: computed again
  // later, it could belong to another step and would not show that a used code is refused.
  const codeAfter = (steps: number) => totpCode(fromBase32(secret), stepAt(new Date()) + steps)
  const spent = codeAfter(0)
  // Confirming the new factor uses the code up, so the same one is refused at the sign-in below
  // although its time may not be over.
  await cashier.auth('/mfa/totp/verify', { id, code: spent })

  await page.goto(till(store))
  await fillIn(page, await emailOf(cashier), testPassword)
  const code = page.getByLabel('رمز التحقق')
  await code.fill(spent)
  await code.press('Enter')
  await expect(page.getByTestId('login-error-mfa_code')).toBeVisible()
  // The code of the next step, which cannot have been used yet. The server accepts it a little
  // ahead of time.
  await code.fill(codeAfter(1))
  await code.press('Enter')
  await expect(frame(page)).toBeVisible()
})

test('a passkey takes the place of the password', async ({ page }) => {
  const store = await newStore()
  const cashier = await store.as('cashier')
  const { devtools, authenticatorId } = await addFingerprintSensor(page)
  await page.goto(till(store))
  await page.getByLabel('البريد الإلكتروني').fill(await emailOf(cashier))
  await page.locator('input[type=password]').fill(testPassword)
  // Pressed in place of the usual sign-in button: it signs in with the password just typed and
  // registers the fingerprint in one go.
  await page.getByTestId('login-biometric-enroll-btn').click()
  await expect(page.getByText('تم تسجيل بصمتك بنجاح')).toBeVisible()
  const { credentials } = await devtools.send('WebAuthn.getCredentials', { authenticatorId })
  // Exactly one key, bound to the host name of the store.
  expect(credentials).toMatchObject([{ rpId: new URL(store.address).hostname }])

  await signOut(page)
  await page.getByRole('button', { name: /كاشير.*دخول/ }).click()
  await expect(frame(page)).toBeVisible()

  // Somebody else's finger.
  await signOut(page)
  // The sensor still holds the key but now reports that the person was not recognised.
  await devtools.send('WebAuthn.setUserVerified', { authenticatorId, isUserVerified: false })
  await page.getByRole('button', { name: /كاشير.*دخول/ }).click()
  await expect(page.getByRole('alert')).toBeVisible()
  await expect(frame(page)).toBeHidden()
})

// Declares one test for each place. They differ only in the button and the message; the old
// session and the password question are the same.
for (const [place, button, added] of [
  ['the banner', 'تفعيل البصمة الآن', 'تم تفعيل الدخول السريع بالبصمة لحسابك بنجاح'],
  ['the security page', 'إضافة مفتاح من هذا الجهاز', 'تستطيع الدخول به من شاشة الدخول'],
] as const) {
  test(`${place} adds a key to a session of this morning once the password was typed`, async ({ page }) => {
    const store = await newStore()
    await addFingerprintSensor(page)
    await page.goto(till(store, '/security'))
    await signIn(page, store)
    // Makes the session three hours old, which is what brings up the password question. It has to
    // follow the sign-in, as there is no session to change before it.
    await database().platform(
      (db) => db.rows`
        update platform.sessions set created_at = created_at - interval '3 hours' where tenant_id = ${store.id}`,
    )
    await page.getByRole('button', { name: button }).click()
    const password = page.getByRole('dialog').getByLabel('كلمة المرور الحالية')
    await password.fill(testPassword)
    await password.press('Enter')
    await expect(page.getByText(added)).toBeVisible()
  })
}

test('an account at an outside provider opens the installed application, and links a fingerprint', async ({
  page,
}) => {
  // The browser property by which a web page can tell that it runs as an installed application. It
  // is set before any script of the page runs.
  await page.addInitScript(() => Object.defineProperty(navigator, 'standalone', { value: true }))
  await addFingerprintSensor(page)
  const store = await newStore()
  const provider = await startIdentityProvider({ id: 'our-id', secret: 'our-secret' })
  const { databaseUrl, dataFolder } = testServer()
  // A server of its own, because the provider's settings are given to it at the start. It uses the
  // same database and data folder as the shared test server, so the store created above exists
  // here too.
  const server = await runServer({
    DATABASE_URL: databaseUrl,
    DATA_FOLDER: dataFolder,
    OIDC_GOOGLE_CLIENT_ID: 'our-id',
    OIDC_GOOGLE_CLIENT_SECRET: 'our-secret',
    OIDC_GOOGLE_ISSUER: provider.issuer,
  })
  // The same store under the new server's port; the slug in the host name says which store is
  // meant.
  const address = `http://${store.slug}.localhost:${new URL(server.origin).port}`
  const google = page.getByTestId('pos-google-login-btn')
  try {
    await page.goto(till({ ...store, address }))
    provider.person = { sub: `guest ${store.slug}`, email: 'nobody@elsewhere.test', email_verified: true }
    // Pressed once only, before going to the provider. The wish for a fingerprint has to outlast
    // the way there and back, and even the refused stranger, as the owner's sign-in below ends
    // with the fingerprint linked.
    await page.getByTestId('login-biometric-enroll-btn').click()
    await google.click()
    await expect(page.getByTestId('login-error-not_member')).toContainText('هذا البريد غير مسجّل')

    // The provider vouches for whoever is set here, so this must change before the next click. The
    // email is what makes this person known to the store.
    provider.person = { sub: `owner ${store.slug}`, email: store.signIn.email, email_verified: true }
    await google.click()
    await expect(page.getByText('تم تسجيل بصمتك بنجاح')).toBeVisible()
    // Nothing handed over in the fragment may stay in the address bar.
    expect(page.url()).not.toContain('#')
    await expect(page.getByTestId('pos-microsoft-login-btn')).toBeHidden()
  } finally {
    await server.end('SIGTERM')
    provider.close()
  }
})

test('staff known to a device sign in with the plug pulled, also after a restart of the browser', async () => {
  const store = await newStore()
  const staff = [await store.as('cashier'), await store.as('manager')]
  const browser = installedBrowser()
  try {
    const first = (await browser.start()).pages()[0] as Page
    await first.goto(till(store))
    // Each person signs in once with a connection, which is what makes them known to this device.
    // The last one below has never done so.
    for (const person of staff) {
      await signIn(first, store, person)
      await expect(frame(first)).toBeVisible()
      await signOut(first)
      await expect(first).toHaveURL(till(store, '/login'))
    }
    // Without an active service worker in control, nothing would answer the goto after the
    // restart, as the browser is offline by then.
    await first.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')

    const restarted = await browser.start()
    // Set before the first page is opened, so the restarted browser never reaches the server.
    await restarted.setOffline(true)
    const page = restarted.pages()[0] as Page
    await page.goto(till(store))
    const email = await emailOf(staff[0] as ApiClient)
    await fillIn(page, email, 'not the password')
    await expect(page.getByRole('alert')).toBeVisible()
    await expect(frame(page)).toBeHidden()
    for (const person of staff) {
      await signIn(page, store, person)
      await expect(frame(page)).toBeVisible()
      await signOut(page)
    }
    // The right password, but of an account new to this device. There is nothing here to check it
    // against, so it is refused for want of a connection.
    await fillIn(page, await emailOf(await store.as('warehouse')), testPassword)
    await expect(page.getByTestId(/^login-error-(offline|network)$/)).toBeVisible()
  } finally {
    await browser.remove()
  }
})

test.describe('a locked till', () => {
  test.beforeEach(async ({ context }) => {
    // The lock is offered where the till also locks itself.
    await context.addInitScript(() => {
      // Runs at each page load, reloads included. The assignment happens only if nothing is stored
      // yet, so it does not overwrite what the application saved in the meantime.
      localStorage.vantu_pos_device_prefs ??= JSON.stringify({ state: { autoLockMinutes: 15 }, version: 0 })
    })
  })

  test('stays locked after a reload and in a new tab, online and offline', async ({ page, context }) => {
    const store = await newStore()
    await page.goto(till(store))
    await signIn(page, store, await store.as('cashier'))
    // The reload further down happens offline and needs the service worker in control.
    await page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
    await expect(page.getByRole('button', { name: 'فتح وردية' })).toBeVisible()
    await page.keyboard.press('Control+Shift+L')
    await expect(lockScreen(page)).toBeVisible()
    await page.reload()
    await expect(lockScreen(page)).toBeVisible()

    const second = await context.newPage()
    await second.goto(till(store))
    await expect(lockScreen(second)).toBeVisible()
    await unlock(second, 'not the password')
    await expect(second.getByTestId('lock-error')).toContainText('كلمة المرور غير صحيحة')
    await unlock(second, testPassword)
    await expect(lockScreen(second)).toBeHidden()
    // Unlocking in one tab opens the other as well, as does locking in the next step, also
    // offline.
    await expect(lockScreen(page)).toBeHidden()

    await context.setOffline(true)
    await second.getByTestId('toolbar-lock').click()
    await expect(lockScreen(page)).toBeVisible()
    await second.reload()
    // The password is checked on the device now: a wrong one is still told from the right one
    // without a server.
    await unlock(second, 'not the password')
    await expect(second.getByTestId('lock-error')).toContainText('كلمة المرور غير صحيحة')
    await unlock(second, testPassword)
    await expect(lockScreen(second)).toBeHidden()
  })

  test('is handed to somebody else without being seen', async ({ page }) => {
    const store = await newStore()
    await page.goto(till(store))
    await signIn(page, store, await store.as('cashier'))
    await page.getByTestId('toolbar-lock').click()
    await expect(lockScreen(page)).toBeVisible()
    await page.evaluate(() => {
      // The frame could show for a moment too short for a check from outside. This looks at each
      // change of the document and leaves a mark if the frame is there with no modal dialog over
      // it.
      const watch = new MutationObserver(() => {
        if (!document.querySelector('div[data-nav-layout]') || document.querySelector('dialog:modal')) return
        // Comes before the mark is set: the mark is itself a change of an attribute and would call
        // the observer again.
        watch.disconnect()
        document.documentElement.dataset.seen = 'yes'
      })
      watch.observe(document, { childList: true, subtree: true, attributes: true })
    })
    await page.getByRole('button', { name: 'تبديل الموظف أو تسجيل الخروج' }).click()
    await expect(page).toHaveURL(till(store, '/login'))
    await expect(page.locator('html')).not.toHaveAttribute('data-seen')

    await signIn(page, store, await store.as('manager'))
    await expect(frame(page)).toBeVisible()
    // The lock belonged to the cashier's session and must not meet the next person.
    await expect(lockScreen(page)).toBeHidden()
    await expect(page.getByTestId('toolbar-user')).toHaveAttribute('title', /مدير/)
  })
})

test('support looks at a store and can change nothing', async ({ page }) => {
  const store = await newStore()
  // The preview link is made in the test's own process, so the secret is opened first, from the
  // data folder of the server that has to accept the link.
  openServerSecret(testServer().dataFolder)
  const link = await supportPreview(database(), store.slug, 'نورة')
  await page.goto(till(store) + link)
  await expect(page.getByTestId('pos-impersonation-banner')).toBeVisible()
  // The fragment with the preview is gone from the address once it has been used.
  expect(page.url()).toBe(till(store))

  await page.getByRole('button', { name: 'فتح وردية' }).click()
  await page.getByLabel('الرصيد الافتتاحي').fill('100')
  await page.keyboard.press('Enter')
  await expect(page.getByText('للقراءة فقط ولا تقبل أي تعديل')).toBeVisible()
  expect(await store.owner.rpc('shifts_list')).toEqual([])

  // Nothing of it stays on the device.
  await page.reload()
  await expect(page).toHaveURL(till(store, '/login'))
})

test('a made-up preview link opens nothing', async ({ page }) => {
  const store = await newStore()
  // The claims name a real store, the owner's role and an expiry far in the future, 4e9 seconds
  // being past the year 2090. That leaves the signature as the reason for the refusal: it is just
  // the word "signed".
  const claims = {
    sub: 'me',
    impersonated_by: 'me',
    exp: 4e9,
    app_metadata: { tenant_id: store.id, role: 'owner' },
  }
  const token = ['{"alg":"HS256","typ":"JWT"}', JSON.stringify(claims), 'signed']
  const forged = token.map((part) => Buffer.from(part).toString('base64url')).join('.')
  await page.goto(`${till(store)}#impersonate=${forged}`)
  await expect(page).toHaveURL(till(store, '/login'))
})

/**
 * Adds a virtual authenticator that answers by itself, without a touch. It is returned with its
 * devtools session, as both are needed later to read its keys or to make the recognition fail.
 * Tests call this before opening the page, so the sensor is there when the application looks for
 * one.
 */
async function addFingerprintSensor(page: Page) {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('WebAuthn.enable')
  const { authenticatorId } = await devtools.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  })
  return { devtools, authenticatorId }
}

async function unlock(page: Page, password: string): Promise<void> {
  await page.getByLabel('كلمة المرور').fill(password)
  await page.getByTestId('lock-unlock').click()
}

/**
 * Each letter stands for 5 bits, and the joined bits are cut into bytes: MZXW6 gives 25 bits,
 * hence the three bytes of "foo", and the bit left over is dropped. The text must be upper case
 * and without padding, as a character outside the alphabet has no index and would spoil the bits.
 */
function fromBase32(text: string): Buffer {
  const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'
  const bits = Array.from(text, (letter) => letters.indexOf(letter).toString(2).padStart(5, '0')).join('')
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)))
}
