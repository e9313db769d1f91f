/*
 * Drives the catalogue page in a browser and checks what it draws, how it treats products that are
 * out, and what its batch and serial pickers hand back. The page shows its state in two outputs,
 * "pieces" for the cart and "picked" for the pickers, and the tests read their results there. The
 * expected values follow from the page's invented products, batches and serials.
 */
import { expect, type Page, test } from '@playwright/test'

const entries = (page: Page) => page.locator('[data-entry]')

/** What the page draws anew in the catalogue while something is done. */
async function drawnDuring(page: Page, work: () => Promise<void>): Promise<number> {
  // A handle keeps the counter object alive in the page, where the observer goes on adding to it;
  // a plain evaluate would return a copy frozen at the start.
  const counter = await entries(page)
    .first()
    .evaluateHandle((entry) => {
      const seen = { changes: 0 }
      const observer = new MutationObserver((changes) => {
        seen.changes += changes.length
      })
      // Watches the nearest focusable ancestor with everything in it, so entries that are added,
      // removed or altered all count.
      observer.observe(entry.closest('[tabindex="0"]') ?? entry, {
        subtree: true,
        childList: true,
        attributes: true,
        characterData: true,
      })
      return seen
    })
  await work()
  return counter.evaluate((seen) => seen.changes)
}

for (const form of ['list', 'grid', 'cards']) {
  test(`the ${form} draws what is in view, and nothing anew when the cart changes`, async ({ page }) => {
    await page.goto(`catalogue.html?lang=ar&form=${form}`)
    await entries(page).first().waitFor()
    // Only a window of the 20,000 products may be in the document.
    expect(await entries(page).count()).toBeLessThan(60)
    const changes = await drawnDuring(page, async () => {
      await page.getByText('صنف 2', { exact: true }).click()
      await expect(page.getByTestId('pieces')).toHaveText('1')
    })
    // A card counts how many of it are in the cart.
    expect(changes).toBeLessThanOrEqual(form === 'cards' ? 2 : 0)
  })
}

test('a picture that comes late, or never, moves nothing', async ({ page }) => {
  // The picture is held back until the places have been measured, so the first measurement surely
  // comes before it loads.
  const { promise: held, resolve: release } = Promise.withResolvers<void>()
  await page.route('**/favicon.png', async (route) => {
    await held
    await route.continue()
  })
  await page.goto('catalogue.html?lang=ar&form=grid')
  const places = () =>
    entries(page).evaluateAll((all) => all.map((entry) => JSON.stringify(entry.getBoundingClientRect())))
  await entries(page).first().waitFor()
  const before = await places()
  release()
  // A natural width above zero means that the picture has really arrived; comparing earlier would
  // prove nothing.
  await expect
    .poll(() =>
      page.locator('img[src="/favicon.png"]').evaluate((img) => (img as HTMLImageElement).naturalWidth),
    )
    .toBeGreaterThan(0)
  await expect(page.locator('img[src="/no-such-picture.png"]')).toBeHidden()
  expect(await places()).toEqual(before)
})

test('what is out offers others in its place', async ({ page }) => {
  await page.goto('catalogue.html?lang=ar')
  // Product 13 is out and has no alternatives, so it cannot be pressed; product 3 is out too, but
  // names 4 and 13.
  await expect(page.getByRole('button', { name: 'صنف 13' })).toBeDisabled()
  await page.getByRole('button', { name: 'صنف 3', exact: false }).first().click()
  const dialog = page.getByRole('dialog', { name: 'نفد «صنف 3» — البدائل المتاحة' })
  await expect(dialog.getByRole('button', { name: 'صنف 13' })).toBeDisabled()
  await dialog.getByRole('button', { name: 'صنف 4' }).click()
  await expect(page.getByTestId('pieces')).toHaveText('1')
})

test('a scan that ends while a dialog asks presses none of its choices', async ({ page }) => {
  await page.goto('catalogue.html?lang=ar')
  await page.getByRole('button', { name: 'صنف 3', exact: false }).first().click()
  await page.getByRole('dialog').waitFor()
  // This is the barcode of product 9. Neither that product nor the choice in focus may reach the
  // cart when Enter ends the scan.
  await page.keyboard.type('628000009')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog')).toBeVisible()
  await expect(page.getByTestId('pieces')).toHaveText('0')
})

test('batches are proposed, first what expires first, and can be chosen otherwise', async ({ page }) => {
  await page.goto('catalogue.html?lang=ar')
  await page.getByRole('button', { name: 'Batches' }).click()
  const fresh = page.getByLabel('الكمية', { exact: true })
  // Seven are needed: the proposal skips the expired B-7 and takes 5 from B-8 and 2 from B-9.
  await expect(fresh.first()).toHaveValue('5')
  // Now 3 + 2 = 5, two short, so confirming is refused until the expired batch supplies them.
  await fresh.first().fill('3')
  await page.getByRole('button', { name: 'تأكيد' }).click()
  await expect(page.getByRole('alert')).toHaveText('المجموع المختار 5 والمطلوب 7')
  await page.getByLabel('الكمية من دفعة منتهية B-7').fill('2')
  await expect(page.getByText('سيُسجَّل ذلك على الفاتورة بقرارك')).toBeVisible()
  await page.getByRole('button', { name: 'تأكيد' }).click()
  await expect(page.getByTestId('picked')).toHaveText('B-7×2,B-8×3,B-9×2')
})

test('serials stay ticked while others are searched, and no more are taken than needed', async ({ page }) => {
  await page.goto('catalogue.html?lang=ar')
  await page.getByRole('button', { name: 'Serials' }).click()
  const search = page.getByLabel('ابحث برقم تسلسلي')
  // As a scanner does.
  await search.pressSequentially('359123000456739')
  await search.press('Enter')
  await expect(page.getByRole('group', { name: 'المطلوب 2 · المختار 1' })).toBeVisible()
  // Clearing the search brings the other serials back, while the one ending in 39 must stay
  // ticked.
  await search.fill('')
  await page.getByText('359123000456707').click()
  // A third choice is turned down, and the first two stay.
  await page.getByText('359123000456708').click()
  await expect(page.getByRole('alert')).toHaveText('العدد المطلوب 2 فقط')
  await page.getByRole('button', { name: 'تأكيد' }).click()
  await expect(page.getByTestId('picked')).toHaveText('s39,s7')
})
