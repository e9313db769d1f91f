/*
 * Checks the frame around the pages in a real browser: how its toolbar and menus adapt to the
 * width, that nothing overflows, and that the till can take the whole screen. Each test opens the
 * frame page with a query that sets its starting state, then changes the window or the layout.
 */
import { expect, test } from '@playwright/test'

test('an extension stands in the toolbar of both layouts, and hears how much room there is', async ({
  page,
}) => {
  await page.goto('frame.html?lang=ar')
  const contribution = page.getByTestId('contribution')
  await expect(contribution).toHaveText('compact')
  // From here the other layout is in use, first with ample room and then with little.
  await page.getByTestId('nav-layout-toggle').click()
  await page.setViewportSize({ width: 2200, height: 800 })
  await expect(contribution).toHaveText('full')
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect(contribution).toHaveText('compact')
})

test('the top menus give up words and then a row, but never a menu', async ({ page }) => {
  await page.goto('frame.html?lang=ar&type=restaurant&layout=top&mode=full')
  const bar = page.getByTestId('day-menubar')
  const menus = bar.getByRole('navigation')
  const height = async () => (await bar.boundingBox())?.height ?? 0
  // Back to the first width at the end, so that the menus must also return to one row.
  for (const [width, rows] of [
    [2100, 1],
    [1100, 2],
    [2100, 1],
  ] as const) {
    await page.setViewportSize({ width, height: 800 })
    // A bar taller than 60 pixels counts as two rows. It is polled because the layout settles
    // after the resize.
    await expect.poll(async () => ((await height()) > 60 ? 2 : 1)).toBe(rows)
    // One pixel is allowed for rounding; more would mean that a menu is cut off.
    expect(await menus.evaluate((row) => row.scrollWidth - row.clientWidth)).toBeLessThanOrEqual(1)
  }
})

test('nothing that the frame draws pushes a page sideways', async ({ page }) => {
  // A long name, a notice, waiting sales and the preview banner together make the frame as crowded
  // as it gets here.
  const name = encodeURIComponent('مطعم ومقهى حدائق الشرق للمأكولات البحرية والمشويات')
  const notice = encodeURIComponent('صيانة مجدولة الليلة من 2:00 إلى 2:30 صباحاً.')
  for (const rest of ['lang=ar', 'lang=en&layout=top&mode=full']) {
    await page.goto(`frame.html?${rest}&type=restaurant&name=${name}&notice=${notice}&pending=3&preview`)
    await expect(page.getByTestId('offline-banner')).toBeVisible()
    for (const width of [360, 390, 820, 1024, 1280, 1440]) {
      await page.setViewportSize({ width, height: 720 })
      // Above zero when the document is wider than the window.
      const wider = () => page.evaluate(() => document.documentElement.scrollWidth - innerWidth)
      await expect.poll(wider, `${width} ${rest}`).toBeLessThanOrEqual(0)
    }
  }
})

test('the till can have the whole screen, and keeps what stands on it', async ({ page }) => {
  await page.goto('frame.html?lang=ar&page=/pos')
  await expect(page.getByTestId('day-sidebar')).toHaveAttribute('data-collapsed', '1')
  // A mark that React knows nothing of: it is lost if the card is built anew, and so shows whether
  // the element survived.
  await page.locator('main .card').evaluate((card) => card.setAttribute('data-kept', ''))
  await page.evaluate(async () => {
    // The import runs in the page, to reach the store that the frame itself uses. Holding the path
    // in a variable keeps the type checker from resolving it.
    const path = '/src/core/app-store.ts'
    const { useAppStore } = await import(/* @vite-ignore */ path)
    useAppStore.getState().setPosFullscreen(true)
  })
  await expect(page.getByTestId('day-topbar')).toHaveCount(0)
  await expect(page.getByTestId('status-bar')).toHaveCount(0)
  await page.setViewportSize({ width: 800, height: 1200 })
  await expect(page.locator('[data-kept]')).toBeVisible()
})
