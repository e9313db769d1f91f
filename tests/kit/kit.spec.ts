/*
 * Drives a page of dialogs, questions, toasts and tables in a real browser and checks keyboard,
 * focus, pointer and colour behaviour. The dialog tests share a setup that leaves a form open, so
 * each one begins inside that form. The last tests load the page once per brand and run a function
 * inside the browser that measures the contrast of each visible text. That function returns the
 * texts that fail, so an empty list is the passing result.
 */
import { expect, type Page, test } from '@playwright/test'

/**
 * The extra query is appended after `lang=ar`, so it has to begin with `&`, as in `&brand=sky`.
 */
const openKit = (page: Page, query = '') => page.goto(`/tests/kit/index.html?lang=ar${query}`)

test.describe('dialogs', () => {
  test.beforeEach(async ({ page }) => {
    await openKit(page)
    await page.getByTestId('open-form').click()
  })

  // Both dialogs can be open together, so each is found by its accessible name; the bare role
  // would match two elements and the locator would throw.
  const form = (page: Page) => page.getByRole('dialog', { name: 'عميل جديد' })
  const question = (page: Page) => page.getByRole('dialog', { name: 'حذف الفاتورة؟' })

  test('Escape closes the upper dialog only, and answers its question with no', async ({ page }) => {
    await page.getByTestId('ask-inside').click()
    await expect(question(page)).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(question(page)).toBeHidden()
    await expect(form(page)).toBeVisible()
    await expect(page.getByTestId('answer')).toHaveText('no')
    // Focus has to return to the button that opened each dialog, one level at a time: first to the
    // button inside the form, later to the one on the page.
    await expect(page.getByTestId('ask-inside')).toBeFocused()
    await page.keyboard.press('Escape')
    await expect(form(page)).toBeHidden()
    await expect(page.getByTestId('open-form')).toBeFocused()
  })

  test('the first field has the focus, and Tab stays inside in both directions', async ({ page }) => {
    await expect(page.getByTestId('name')).toBeFocused()
    // The close button comes first in the tab order, the name field after it and `ask-inside`
    // last. Going back from the close button must therefore wrap round to `ask-inside`, and Tab
    // from there must wrap forward again.
    const close = form(page).getByRole('button', { name: 'إغلاق' })
    await page.keyboard.press('Shift+Tab')
    await expect(close).toBeFocused()
    await page.keyboard.press('Shift+Tab')
    await expect(page.getByTestId('ask-inside')).toBeFocused()
    await page.keyboard.press('Tab')
    await expect(close).toBeFocused()
    // After the blur no element of the dialog has the focus. Tab must still enter the dialog at
    // its first control and not wander into the page behind.
    await page.evaluate(() => (document.activeElement as HTMLElement).blur())
    await page.keyboard.press('Tab')
    await expect(close).toBeFocused()
  })

  test('the backdrop closes on a press that begins on it, not on one that only ends there', async ({
    page,
  }) => {
    const box = await page.getByTestId('name').boundingBox()
    if (!box) throw new Error('The field has no place on the page')
    // Presses inside the field, drags out and releases on the backdrop, as happens when someone
    // selects text with a wide sweep. Only the later click, which both begins and ends at (5, 5),
    // may close the form.
    await page.mouse.move(box.x + 5, box.y + 5)
    await page.mouse.down()
    await page.mouse.move(5, 5)
    await page.mouse.up()
    await expect(form(page)).toBeVisible()
    await page.mouse.click(5, 5)
    await expect(form(page)).toBeHidden()
  })

  test('a dialog without controls keeps Escape and Enter to itself', async ({ page }) => {
    // Closes the form that the shared setup opened, so that the button behind it can be reached.
    await page.keyboard.press('Escape')
    await page.getByTestId('open-locked').click()
    const locked = page.getByRole('dialog', { name: 'نافذة ثابتة' })
    await page.keyboard.press('Escape')
    await page.keyboard.press('Enter')
    await page.mouse.click(5, 5)
    await expect(locked).toHaveCount(1)
    // Had the focus stayed on the opening button, Enter would have pressed it again. This line and
    // the count of one dialog above cover that case together.
    await expect(page.getByTestId('open-locked')).not.toBeFocused()
    await locked.getByRole('button', { name: 'إغلاق' }).click()
    await expect(locked).toBeHidden()
  })
})

test('Enter presses the filled button of a harmless question, and the other one of a dangerous one', async ({
  page,
}) => {
  await openKit(page)
  // The harmless question runs first and leaves `yes` on the page, so the `no` of the second round
  // has to come from a new answer and cannot be a leftover.
  for (const [button, answer] of [
    ['ask-harmless', 'yes'],
    ['ask', 'no'],
  ] as const) {
    await page.getByTestId(button).click()
    // Enter must wait for the dialog: pressed earlier, it would go to the button that was just
    // clicked.
    await expect(page.getByRole('dialog')).toBeVisible()
    await page.keyboard.press('Enter')
    await expect(page.getByTestId('answer')).toHaveText(answer)
  }
})

test('names stay as they were typed while the page speaks English', async ({ page }) => {
  await page.goto('/tests/kit/index.html?lang=en')
  const rows = page.getByRole('table').first()
  await expect(rows.getByRole('columnheader', { name: 'Customer' })).toBeVisible()
  await expect(rows.getByText('مدير الفرع').first()).toBeVisible()
  await expect(page.getByTestId('shipped')).toHaveText('Main branch · فرع الملز')
})

test('a newer toast takes the place of the shown one', async ({ page }) => {
  await openKit(page)
  const shown = page.locator('[aria-live="polite"] [role="status"]')
  await page.getByRole('button', { name: 'success' }).click()
  await page.getByRole('button', { name: 'danger' }).click()
  // An array makes Playwright compare the whole set of matches, so this passes only when exactly
  // one toast is left and it is the later one.
  await expect(shown).toHaveText(['تعذّر الاتصال بالخادم'])
})

for (const brand of ['platform', 'sunny', 'plum', 'sky']) {
  test(`every text can be read on its ground under the brand ${brand}`, async ({ page }) => {
    await openKit(page, `&brand=${brand}`)
    // Waits until the page is drawn. Measured too early, a page without texts would return an
    // empty list and pass.
    await expect(page.locator('[data-icon="bolt"]')).toBeVisible()
    // Playwright sends the source of the function to the browser, so `faintTexts` may use nothing
    // declared outside itself.
    expect(await page.evaluate(faintTexts)).toEqual([])
  })
}

/** Runs in the page: the texts whose contrast with what lies behind them is below 4.5. */
function faintTexts(): string[] {
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  if (!pen) throw new Error('No canvas')
  // Lays the colours over each other on one pixel, bottom layer first, and returns the relative
  // luminance of the result, from 0 for black to 1 for white. The canvas does the blending, so
  // half-transparent colours and any CSS colour notation it can parse need no code here.
  const paint = (colors: string[]) => {
    pen.fillStyle = '#fff'
    // The opaque white covers the pixel of the previous call; without it, transparent layers would
    // blend with old colours.
    for (const color of ['#fff', ...colors]) {
      pen.fillStyle = color
      pen.fillRect(0, 0, 1, 1)
    }
    const [r = 0, g = 0, b = 0] = pen.getImageData(0, 0, 1, 1).data
    const linear = [r, g, b].map((channel) => {
      const share = channel / 255
      // Turns the stored channel into linear light before weighting: 128 is a share of 0.502 and
      // becomes about 0.216.
      return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * (linear[0] ?? 0) + 0.7152 * (linear[1] ?? 0) + 0.0722 * (linear[2] ?? 0)
  }
  const faint: string[] = []
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode.textContent?.trim()
    const parent = texts.currentNode.parentElement
    // Skips blank text, hidden elements, scripts, and disabled controls with their labels.
    if (!text || !parent?.checkVisibility() || parent.closest('script, :disabled, label:has(:disabled)'))
      continue
    const grounds: string[] = []
    // Climbs from the text to the root and puts each ancestor in front, which gives the order in
    // which `paint` needs the layers.
    for (let element: Element | null = parent; element; element = element.parentElement) {
      grounds.unshift(getComputedStyle(element).backgroundColor)
    }
    const ground = paint(grounds)
    // The text colour goes on top of the same grounds, so a translucent ink is judged as it
    // appears on them.
    const ink = paint([...grounds, getComputedStyle(parent).color])
    // Grey #777 on white gives 1.05 / 0.234 = 4.48 and is reported; #767676 gives 4.54 and passes.
    const contrast = (Math.max(ground, ink) + 0.05) / (Math.min(ground, ink) + 0.05)
    if (contrast < 4.5) faint.push(`${text} ${contrast.toFixed(2)}`)
  }
  return faint
}
