import { test as base, expect, type Page } from '@playwright/test'
import type { ApiClient } from '#src/core/api-client.ts'
import { type Gateway, openGateway } from '#tests/harness/gateway.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, type TestProduct } from '#tests/harness/till.ts'

export interface Shop {
  /** Its address leads through the gateway. */
  store: TestStore
  gateway: Gateway
  cashier: ApiClient
  /** 100,000 pieces at 10, with 15 percent tax on top. */
  product: TestProduct & { barcode: string }
  page: string
  /** The cashier's first day on this device: it can go on without a line afterwards. */
  openOn(page: Page): Promise<void>
}

/** A shop of its own for each test, on a server that the test may stop. */
export const test = base.extend<{ shop: Shop }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads here which other fixtures this one needs
  shop: async ({}, use) => {
    const gateway = await openGateway()
    const made = await newStore({ type: 'grocery' })
    const store = { ...made, address: `http://${made.slug}.localhost:${gateway.port}` }
    const cashier = await store.as('cashier')
    const barcode = '6281000000017'
    const product = await newProduct(store, { barcode, stock_qty: 100_000, sell_price: 10 })
    const page = `${store.address}/${store.slug}pos/shifts`
    await use({
      store,
      gateway,
      cashier,
      product: { ...product, barcode },
      page,
      async openOn(tab) {
        await tab.goto(page)
        await signIn(tab, store, cashier)
        await tab.waitForFunction(
          () => window.till && navigator.serviceWorker.controller?.state === 'activated',
        )
      },
    })
    await gateway.close()
  },
})

export async function sell(page: Page, { barcode }: Shop['product']) {
  const sold = await page.evaluate((code) => window.till?.sell(code), barcode)
  if (!sold) throw new Error('The till is closed')
  return sold
}

/** Presses "post now" until the server has all that waits on the device. */
export async function postAll(page: Page): Promise<void> {
  await page.waitForFunction(() => window.till)
  await expect(async () => {
    await expect(page.locator('div[data-nav-layout]')).toBeVisible()
    await page.evaluate(() => window.till?.postNow())
  }).toPass()
}

/** In the order of their invoice numbers; without the row that a parked cart has until it is sold, at its sum before tax. */
export const postedSales = async ({ store }: Shop) =>
  (await store.owner.select('sales', {
    select: 'id,total,created_at',
    filters: { status: 'neq.held' },
    order: 'invoice_number',
  })) as { id: string; total: number; created_at: string }[]
