/*
 * Sells six products on a screen as small as a phone's and checks that lines, total and pay button
 * are fully in view together. The sale is then read back from the server.
 */
import { expect, test } from '@playwright/test'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test.use({ viewport: { width: 390, height: 844 } })

test('a phone shows six lines, the total and the pay button at once, and sells', async ({ page }) => {
  const store = await newStore({ type: 'grocery' })
  const names = ['حليب', 'خبز', 'جبن', 'شاي', 'سكر', 'أرز']
  for (const name of names) await newProduct(store, { name, sell_price: 5 })
  await page.goto(`${store.address}/${store.slug}pos/pos`)
  await signIn(page, store)
  for (const name of names) await page.getByText(name, { exact: true }).click()
  await page.getByRole('button', { name: 'عرض الطلب والدفع' }).click()
  for (const line of await page.locator('[data-line]').all()) await expect(line).toBeInViewport({ ratio: 1 })
  // Six products at 5 are 30, and 15% VAT brings the total to 34.50. A ratio of 1 demands that the
  // whole element is visible, so a cut-off edge fails.
  await expect(page.getByText('34.50').last()).toBeInViewport({ ratio: 1 })
  await expect(page.getByRole('button', { name: 'الدفع والتنفيذ' })).toBeInViewport({ ratio: 1 })

  await page.getByRole('button', { name: 'الدفع والتنفيذ' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'تأكيد البيع' }).click()
  await expect(page.getByText(/تم البيع بنجاح/)).toBeVisible()
  await expect(page.locator('[data-line]')).toHaveCount(0)
  // The whole list is compared, so a second sale would fail as well as a wrong total.
  expect(await store.owner.select('sales', { select: 'total' })).toEqual([{ total: 34.5 }])
})
