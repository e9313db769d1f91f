/*
 * Works the list, form and picker components through the browser the way a user or a barcode
 * scanner would. Each test loads one part of the kit page through `open` and then relies on the
 * fixed data behind it, such as 138 orders numbered from INV-100000 and products named by their
 * index. Several tests provoke races on purpose: late search answers, a double press on save,
 * Escape during a save. The last ones check sizes and speed: what scrolls, what is printed and how
 * much work a scrolled frame costs.
 */
import { expect, type Page, test } from '@playwright/test'

/**
 * `part` is the value of `show` in the address. The wait for content in `main` keeps the tests
 * from acting before the page has rendered.
 */
const open = async (page: Page, part: string) => {
  await page.goto(`lists.html?lang=ar&show=${part}`)
  await expect(page.locator('main')).not.toBeEmpty()
}

test.describe('product picker', () => {
  const picker = (page: Page) => page.getByRole('combobox', { name: /أضف صنفاً/ })
  const lines = (page: Page) => page.getByTestId('lines').getByRole('listitem')

  test('Enter picks a hit of the text in the box, whatever earlier texts still answer', async ({ page }) => {
    await open(page, 'pickers')
    await picker(page).pressSequentially('Sugar 1', { delay: 250 }) // Each letter starts a search that answers late.
    // These letters come without a delay and Enter follows at once, so the hits on hand may still
    // belong to a shorter text. "Sugar 1" also matches Sugar 11 and Sugar 16, while "Sugar 121"
    // matches one product only, and that one has to be picked.
    await picker(page).pressSequentially('21')
    await picker(page).press('Enter')
    await expect(lines(page)).toHaveText([/Sugar 121/])
    await expect(picker(page)).toHaveValue('')
    await expect(picker(page)).toBeFocused()
  })

  test('a scanner may send the next code before the last one is found', async ({ page }) => {
    await open(page, 'pickers')
    // The first and third codes are the same product, Sugar 1, so its line must grow to 2 instead
    // of appearing twice. 999 is the code of a carton of 12 of product 0, which gives a line with
    // quantity 12. Four scans thus end in three lines.
    for (const code of ['6281000000001', '6281000000003', '6281000000001', '999']) {
      await picker(page).focus()
      // Typing has no pauses and nothing waits for the line to appear, so the next code starts
      // while the lookup of the last one, 60 ms or more, may still be running.
      await page.keyboard.type(code)
      await page.keyboard.press('Enter')
    }
    await expect(lines(page)).toHaveCount(3)
    const quantity = (name: RegExp) => lines(page).filter({ hasText: name }).getByRole('textbox')
    await expect(quantity(/Sugar 1/)).toHaveValue('2')
    await expect(quantity(/أرز بسمتي 0/)).toHaveValue('12')
  })

  test('several hits and no mark: Enter picks nothing, the arrows do', async ({ page }) => {
    await open(page, 'pickers')
    await picker(page).fill('Sugar')
    await picker(page).press('Enter')
    // Waiting for the options comes first because "no lines" would also be true before the search
    // had answered.
    await expect(page.getByRole('option')).toHaveCount(12)
    await expect(lines(page)).toHaveCount(0)
    // The first arrow marks Sugar 1 and the second Sugar 6, the next product with that name, since
    // the five names repeat in turn.
    await picker(page).press('ArrowDown')
    await picker(page).press('ArrowDown')
    await picker(page).press('Enter')
    await expect(lines(page)).toHaveText([/Sugar 6/])
  })
})

test.describe('form dialog', () => {
  test('keeps what was typed when saving fails, and a double press saves once', async ({ page }) => {
    await open(page, 'orders')
    await page.getByRole('button', { name: 'إضافة' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByRole('button', { name: 'حفظ' }).click()
    // Customer and amount are both empty here, and the focus must go to the first of them. `exact`
    // is needed because the label of the notify switch also contains the word for customer.
    await expect(dialog.getByLabel('العميل', { exact: true })).toBeFocused()

    // Types into whatever has the focus, so it also depends on the focus having really moved to
    // the customer field.
    await page.keyboard.type('سارة')
    // Arabic digits and the Arabic decimal mark must count as a valid amount; otherwise the form
    // would refuse to save and the failure below would not come.
    await dialog.getByLabel('المبلغ').fill('١٢٫٥')
    // The save of the kit page throws when the notes are exactly `fail`.
    await dialog.getByLabel('ملاحظات').fill('fail')
    await page.mouse.click(5, 5) // Beside the dialog.
    // The locator accepts one dialog only, so this step also fails if the press beside the form
    // closed it or raised a question.
    await dialog.getByRole('button', { name: 'حفظ' }).dblclick()
    await expect(page.getByText('تعذّر الحفظ')).toBeVisible()
    await expect(dialog.getByLabel('العميل', { exact: true })).toHaveValue('سارة')
    // The page counts each save as it starts, including those that fail, so 1 proves that the
    // second press of the double click started none.
    await expect(page.locator('body')).toHaveAttribute('data-saves', '1')

    await dialog.getByLabel('ملاحظات').fill('')
    // With the notes emptied the save succeeds, and Enter in a one-line field must submit just as
    // the button does.
    await dialog.getByLabel('المبلغ').press('Enter')
    await expect(dialog).toHaveCount(0)
  })

  test('Escape closes the list of a field first, then the dialog', async ({ page }) => {
    await open(page, 'orders')
    await page.getByRole('button', { name: 'إضافة' }).click()
    await page.getByRole('combobox', { name: 'الحساب' }).click()
    await expect(page.getByRole('listbox')).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(page.getByRole('listbox')).toHaveCount(0)
    await expect(page.getByRole('dialog')).toBeVisible()
    // Nothing was changed in the form, so it closes without asking.
    await page.keyboard.press('Escape')
    await expect(page.getByRole('dialog')).toHaveCount(0)
  })
})

test.describe('what the hand does', () => {
  test('the buttons of a row are in view where the table is wider than its place', async ({ page }) => {
    await open(page, 'orders')
    await page.addStyleTag({ content: 'main { width: 28rem }' })
    const scroller = page.locator('.table-scroller')
    // The 40 pixels of margin make sure that a clear part of the table is cut off, not just a
    // rounding difference.
    const isWider = () => scroller.evaluate(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 40)
    // Checks the precondition: in a table that fits, the buttons would be in view anyway and the
    // test would prove nothing.
    expect(await isWider()).toBe(true)
    const options = page.getByRole('row', { name: /INV-100001/ }).getByRole('button', { name: 'خيارات' })
    // The check uses the intersection with the visible area, so a button clipped by the scroller
    // does not count. It does not scroll either, which a click would do first.
    await expect(options).toBeInViewport({ ratio: 1 })
  })

  test('the press that closes a menu opens no row below it, and the next one does', async ({ page }) => {
    await open(page, 'orders')
    const row = page.getByRole('row', { name: /INV-100004/ })
    await page
      .getByRole('row', { name: /INV-100001/ })
      .getByRole('button', { name: 'خيارات' })
      .click()
    await expect(page.getByRole('menu')).toBeVisible()
    // `force` skips Playwright's test that the row itself receives the press. The open menu may
    // hold the press back, and that is the very behaviour under test.
    await row.click({ force: true })
    await expect(page.getByRole('menu')).toHaveCount(0)
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await row.click()
    await expect(page.getByRole('dialog')).toBeVisible()
  })

  test('a changed form is left only after a question, and never while it is being saved', async ({
    page,
  }) => {
    await open(page, 'orders')
    await page.getByRole('button', { name: 'إضافة' }).click()
    // The form and the question are told apart by title, since both are open while the question is
    // shown.
    const form = page.getByRole('dialog', { name: 'إضافة' })
    const question = page.getByRole('dialog', { name: 'إغلاق بلا حفظ؟' })
    const customer = form.getByLabel('العميل', { exact: true })
    await customer.fill('سارة')
    await form.getByLabel('المبلغ').fill('12')
    // Each way out starts from the same changed form, because Enter on the question leads back to
    // it with the text intact. That is why the three can run one after another without refilling.
    for (const leave of [
      () => page.keyboard.press('Escape'),
      () => form.getByRole('button', { name: 'إلغاء' }).click(),
      () => form.getByRole('button', { name: 'إغلاق' }).click(),
    ]) {
      await leave()
      await expect(question).toBeVisible()
      await page.keyboard.press('Enter') // What is written survives the key that everybody presses.
      await expect(question).toHaveCount(0)
      await expect(customer).toHaveValue('سارة')
    }
    await form.getByRole('button', { name: 'حفظ' }).click()
    // The save takes 300 ms on the kit page. This check and the Escape after it have to fall into
    // that time, before the form closes by itself.
    await expect(form.getByRole('button', { name: 'إغلاق' })).toBeDisabled()
    await page.keyboard.press('Escape')
    await expect(question).toHaveCount(0)
    await expect(page.getByText('تم الحفظ')).toBeVisible()
    await expect(form).toHaveCount(0)
  })

  test('a text that was typed and not chosen is marked, and not saved', async ({ page }) => {
    await open(page, 'orders')
    await page.getByRole('button', { name: 'إضافة' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByLabel('العميل', { exact: true }).fill('سارة')
    await dialog.getByLabel('المبلغ').fill('12')
    const account = page.getByRole('combobox', { name: 'الحساب' })
    await account.fill('الصند')
    // Leaving the field with unfinished text is what brings up the mark.
    await page.keyboard.press('Tab')
    await expect(dialog.getByText('اختر من القائمة')).toBeVisible()
    await dialog.getByRole('button', { name: 'حفظ' }).click()
    await expect(account).toBeFocused()
    // The attribute is written when the first save starts, so its absence shows that none was
    // tried.
    await expect(page.locator('body')).not.toHaveAttribute('data-saves')
    // The focus is back in the account field, and its text matches just one account, so Enter can
    // pick it without an arrow key. After that the form may be saved.
    await page.keyboard.press('Enter')
    await expect(account).toHaveValue('1101 الصندوق')
    await dialog.getByRole('button', { name: 'حفظ' }).click()
    await expect(dialog).toHaveCount(0)
  })
})

test('a list in a dialog scrolls alone, with its totals in view', async ({ page }) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  await open(page, 'dialog')
  const dialog = page.getByRole('dialog')
  // Collects the elements that have more content than height and are allowed to scroll. One pixel
  // of slack allows for rounded heights. Class names are returned, not a count, so that a failure
  // shows which elements scroll.
  const scrolling = await dialog.evaluate((panel) =>
    [...panel.querySelectorAll('*')]
      .filter((element) => element.scrollHeight > element.clientHeight + 1)
      .filter((element) => /auto|scroll/.test(getComputedStyle(element).overflowY))
      .map((element) => element.className),
  )
  expect(scrolling).toHaveLength(1)
  await expect(dialog.locator('tfoot')).toBeInViewport({ ratio: 1 })
})

test('paper holds every row of a list', async ({ page }) => {
  await open(page, 'long')
  // On screen only a part of the 5,000 rows exists in the document, and the switch to print has to
  // bring in the others.
  expect(await page.locator('tbody tr').count()).toBeLessThan(100)
  await page.emulateMedia({ media: 'print' })
  // Laying out 40,000 cells takes a second, and a busy machine many.
  await expect(page.locator('tbody tr')).toHaveCount(5000, { timeout: 60_000 })
})

test('a list is worked by keyboard, and a filter leads back to its first page', async ({ page }) => {
  await open(page, 'orders')
  await page.getByRole('button', { name: 'التالي' }).click()
  await expect(page.getByText('26–50 / 138')).toBeVisible()
  // The blanks around the text must be dropped, as no order contains them. INV-10000 is then the
  // start of ten numbers, INV-100000 to INV-100009. Staying on the second page would show nothing,
  // because ten hits fill only the first.
  await page.getByRole('searchbox').fill(' INV-10000 ')
  await page.keyboard.press('Enter')
  await expect(page.getByText('1–10 / 10')).toBeVisible()

  await page.getByRole('row', { name: /INV-100000/ }).focus()
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('row', { name: /INV-100001/ })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog').getByLabel('العميل', { exact: true })).toHaveValue('نقدي')
  await page.keyboard.press('Escape')

  const menuButton = page.getByRole('row', { name: /INV-100001/ }).getByRole('button', { name: 'خيارات' })
  await menuButton.press('Enter')
  // Delete is the last entry of the menu, so this also shows that the arrow keys reach the end of
  // the list.
  await page.keyboard.press('ArrowUp')
  await expect(page.getByRole('menuitem', { name: 'حذف' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(menuButton).toBeFocused()
  // Enter and Escape were meant for the menu; neither may have reached the row, whose Enter opens
  // the form.
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('5,000 rows scroll without dropped frames', async ({ page }) => {
  await open(page, 'long')
  // Speaks the DevTools protocol, which Playwright offers for Chromium browsers only.
  const devtools = await page.context().newCDPSession(page)
  // The page's own share of the processor: the clock would also count what other programs take.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  // TaskDuration is a running total in seconds, so a cost is the difference of two readings. A
  // missing metric becomes NaN, which fails the comparison at the end instead of passing as zero.
  const busyMs = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
  }
  const before = await busyMs()
  const { late, drawn, top } = await page.locator('table').evaluate(async (table) => {
    const scroll = table.parentElement as HTMLElement
    let late = 0
    // The promise resolves with the timestamp of the frame, and this first one is the mark from
    // which the next is measured.
    let last = await new Promise<number>(requestAnimationFrame)
    for (let frame = 0; frame < 300; frame += 1) {
      scroll.scrollTop += 60
      const now = await new Promise<number>(requestAnimationFrame)
      // At 60 frames a second a frame lasts 16.7 ms, so a gap above 25 ms means that about one was
      // missed. The number is only printed, since it depends on the machine.
      if (now - last > 25) late += 1
      last = now
    }
    return { late, drawn: table.querySelectorAll('tbody tr').length, top: scroll.scrollTop }
  })
  // Holds the work of all 300 frames together; the division follows where it is used.
  const perFrame = (await busyMs()) - before
  console.log(`${(perFrame / 300).toFixed(1)} ms of work a frame, ${late} of 300 frames late`)
  // 300 steps of 60 pixels make 18,000. Coming close to that proves that the list really moved,
  // without which the cost would mean little.
  expect(top).toBeGreaterThan(17_000)
  expect(drawn).toBeLessThan(50)
  expect(perFrame / 300).toBeLessThan(16)
})
