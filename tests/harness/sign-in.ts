import type { Page } from '@playwright/test'
import type { ApiClient } from '#src/core/api-client.ts'
import { asOnOlderTablets } from './older-browser.ts'
import { type TestStore, testPassword } from './store.ts'

/** Signs the person in on the store's login screen; answers when the application stands. Without one, the owner. */
export async function signIn(page: Page, store: TestStore, person: ApiClient = store.owner): Promise<void> {
  const email = await emailOf(person)
  if (!page.url().startsWith(store.address)) {
    await asOnOlderTablets(page)
    await page.goto(`${store.address}/${store.slug}pos/pos`)
  }
  await fillIn(page, email, testPassword)
  // What the test is about has not begun: a busy machine may take its time for this.
  await page.waitForURL((url) => !url.pathname.endsWith('/login'))
  await page.locator('div[data-nav-layout]').waitFor()
}

export const emailOf = async (person: ApiClient): Promise<string> =>
  ((await person.auth('/user', undefined, { method: 'GET' })) as { email: string }).email

/** Sends the login form. */
export async function fillIn(page: Page, email: string, password: string): Promise<void> {
  await page.getByLabel('البريد الإلكتروني').fill(email)
  await page.locator('input[type=password]').fill(password)
  await page.getByRole('button', { name: 'تسجيل الدخول', exact: true }).click()
}
