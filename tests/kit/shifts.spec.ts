/*
 * Checks that the list of shifts uses the window well: enough rows at common sizes, no scrolling
 * of the page around them, and the first entry visible on a phone. The last test covers closing a
 * drawer whose shortage has no reason given.
 */
import { expect, type Page, test } from '@playwright/test'

/** Rows that can be read whole without scrolling. */
const rowsInView = (page: Page) =>
  page.locator('.table-scroller').evaluate((scroller) => {
    // Rows scrolled under the header do not count, so the view begins at its lower edge. The pixel
    // of tolerance allows for fractional positions. With a header ending at 100, a scroller ending
    // at 500 and rows of 40, ten rows fit.
    const top = scroller.querySelector('thead')?.getBoundingClientRect().bottom ?? 0
    const { bottom } = scroller.getBoundingClientRect()
    const boxes = [...scroller.querySelectorAll('tbody tr')].map((row) => row.getBoundingClientRect())
    return boxes.filter((box) => box.top >= top - 1 && box.bottom <= bottom + 1).length
  })

for (const [width, height, rows] of [
  [1024, 768, 10],
  [1440, 900, 15],
] as const) {
  test(`${width}×${height} shows ${rows} rows, and only the list scrolls`, async ({ page }) => {
    await page.setViewportSize({ width, height })
    await page.goto('shifts.html?lang=ar')
    // The count is taken once and does not wait, so the rows have to be there first.
    await page.locator('tbody tr').first().waitFor()
    expect(await rowsInView(page)).toBeGreaterThanOrEqual(rows)
    const main = page.locator('main')
    // A difference of one pixel can come from rounding; more would mean that the page itself
    // scrolls.
    expect(await main.evaluate((element) => element.scrollHeight - element.clientHeight)).toBeLessThanOrEqual(
      1,
    )
    await expect(page.getByTestId('toolbar-sign-out')).toBeInViewport({ ratio: 1 })
  })
}

test('a phone without a line shows the first row at once', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto('shifts.html?lang=ar&face=stale')
  await expect(page.getByTestId('offline-banner')).toBeVisible()
  // The offline banner takes up height as well, and the first entry must still be wholly visible
  // without scrolling.
  await expect(page.locator('main li').first()).toBeInViewport({ ratio: 1 })
})

test('a drawer that is short without a reason marks the note and puts the cursor there', async ({ page }) => {
  await page.goto('shifts.html?lang=ar')
  // An exact name keeps out buttons that merely contain this word.
  await page.getByRole('button', { name: 'إغلاق', exact: true }).first().click()
  await page.getByLabel('الرصيد الفعلي بالصندوق').fill('1')
  await page.keyboard.press('Enter')
  // Just the beginning of the label is matched, so whatever follows it may change.
  const notes = page.getByLabel(/^ملاحظات/)
  await expect(notes).toBeFocused()
  // Focus alone would not tell a screen reader that the field is the cause, so both are required.
  await expect(notes).toHaveAttribute('aria-invalid', 'true')
})
