import { expect, type Page } from '@playwright/test'

/**
 * `page.route` for a page that is loaded already. The browser lets requests of the next moment go past a page's first
 * route; when this ends, it holds.
 */
export async function routeFromNow(page: Page, ...route: Parameters<Page['route']>): Promise<void> {
  await page.route(...route)
  await page.route('**/is-routed', (probe) => probe.fulfill({ status: 204 }))
  const answer = () => page.evaluate(async () => (await fetch('/is-routed', { method: 'POST' })).status)
  await expect.poll(answer).toBe(204)
}
