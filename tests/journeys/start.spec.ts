import { expect, test } from '@playwright/test'
import { newStore } from '#tests/harness/store.ts'

test('a store opens under its own address, in Arabic from right to left', async ({ page }) => {
  const faults: string[] = []
  page.on('pageerror', (error) => faults.push(error.message))
  const shop = await newStore()
  await page.goto(shop.address)
  await expect(page.locator('html')).toHaveAttribute('dir', 'rtl')
  await expect(page.locator('#root')).not.toBeEmpty()
  expect(faults).toEqual([])
})
