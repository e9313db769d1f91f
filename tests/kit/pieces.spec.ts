/*
 * Drives the pieces page in a real browser and checks how its form and list components behave,
 * chiefly by keyboard and in a right-to-left layout. Each test opens the page with a query that
 * selects what is shown, then acts through roles and visible Arabic labels as a user would. A
 * delay of 60 ms between keys marks typing by hand, while text sent without one can pass for a
 * barcode scanner. No state is carried from one test to the next except what a helper sets up by
 * loading the page again.
 */
import { expect, type Page, test } from '@playwright/test'

/**
 * goto may return before React has drawn anything, so this also waits for main to have content.
 * Without that, a key press could reach a page that is not listening yet.
 */
const open = async (page: Page, query: string) => {
  await page.goto(`pieces.html?lang=ar&${query}`)
  await expect(page.locator('main')).not.toBeEmpty()
}
const toasts = (page: Page) => page.locator('[aria-live="polite"] [role="status"]')

test.describe('lines of a document', () => {
  const field = (page: Page, name: string) =>
    page.getByRole('table', { name: 'أسطر القيد' }).getByLabel(name, { exact: true })

  test('an entry is written without a mouse, and Enter never posts it', async ({ page }) => {
    await open(page, 'show=entry')
    await field(page, 'الحساب 3').focus()
    await page.keyboard.type('1103', { delay: 60 }) // Not a scanner.
    await page.keyboard.press('Enter') // Picks the account and goes on.
    await expect(field(page, 'مدين 3')).toBeFocused()
    // Arabic digits and the Arabic decimal mark must come out as the formatted figure 2,500.50
    // after Enter.
    await page.keyboard.type('٢٥٠٠٫٥')
    await page.keyboard.press('Enter')
    await expect(field(page, 'مدين 3')).toHaveValue('2,500.50')
    await expect(field(page, 'دائن 3')).toBeFocused()
    await page.keyboard.press('Delete') // The figure is marked whole.
    await expect(field(page, 'دائن 3')).toHaveValue('')
    await page.keyboard.press('Enter')
    await expect(field(page, 'مركز التكلفة 3')).toBeFocused()
    await page.keyboard.press('Enter')
    await expect(field(page, 'الحساب 4')).toBeFocused()
    await page.keyboard.type('إيجار')
    await page.keyboard.press('Enter')
    await expect(field(page, 'الحساب 4')).toHaveValue('5201 إيجار')
    await expect(field(page, 'مدين 4')).toBeFocused()
    await field(page, 'الحساب 1').focus()
    await page.keyboard.press('Enter') // Passes by an account, and leaves it as it was.
    await expect(field(page, 'مدين 1')).toBeFocused()
    await expect(field(page, 'الحساب 1')).toHaveValue('5201 إيجار')
    // Nothing was announced on the way, which is how the test sees that none of those Enter
    // presses posted the entry.
    await expect(toasts(page)).toHaveCount(0)
  })

  test('the arrows go to the neighbours, but stay inside a text that is being written', async ({ page }) => {
    await open(page, 'show=entry')
    await field(page, 'مدين 1').focus()
    await page.keyboard.press('ArrowDown')
    await expect(field(page, 'مدين 2')).toBeFocused()
    await page.keyboard.press('ArrowLeft') // Onwards in Arabic.
    await expect(field(page, 'دائن 2')).toBeFocused()
    await page.keyboard.press('End')
    await page.keyboard.press('ArrowLeft')
    // End and one step left put the caret before the last digit: 1200|0 plus 5 gives 120050. Had
    // the arrow left the field, the 5 would have landed elsewhere.
    await page.keyboard.type('5')
    await expect(field(page, 'دائن 2')).toHaveValue('120050')
    await page.keyboard.press('Shift+Enter')
    await expect(field(page, 'مدين 2')).toBeFocused()
  })

  test('a removed line leaves the focus in its column, and the last two stay', async ({ page }) => {
    await open(page, 'show=entry')
    await field(page, 'دائن 3').focus()
    await page.keyboard.press('Control+Delete')
    await expect(field(page, 'دائن 3')).toHaveCount(0)
    await expect(field(page, 'دائن 2')).toBeFocused()
    await page.keyboard.press('Control+Delete')
    await expect(field(page, 'دائن 2')).toBeVisible()
  })

  test('a key pressed in one of 500 lines costs little more than in one of three', async ({ page }) => {
    const devtools = await page.context().newCDPSession(page)
    // The page's own share of the processor: the clock would also count what other programs take.
    await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
    const busyMs = async () => {
      const { metrics } = await devtools.send('Performance.getMetrics')
      // The metric is in seconds, hence the factor of 1000. If it is missing the result is NaN,
      // which fails the comparison at the end instead of passing unnoticed.
      return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN)
    }
    const costOfKey = async (lines: number) => {
      await open(page, `show=entry&lines=${lines}`)
      await field(page, `مدين ${Math.ceil(lines / 2)}`).focus()
      // The first digit is typed before measuring starts, so the one-time work of beginning an
      // edit is not counted.
      await page.keyboard.type('1')
      const before = await busyMs()
      await page.keyboard.type('23456789012345678901', { delay: 60 })
      // Twenty digits were typed, so this is the mean for one key.
      return ((await busyMs()) - before) / 20
    }
    const few = await costOfKey(3)
    const many = await costOfKey(500)
    console.log(`${few.toFixed(1)} ms of work a key in 3 lines, ${many.toFixed(1)} ms in 500`)
    // A ratio holds on slow and fast machines alike, where a limit in milliseconds would not.
    expect(many / few).toBeLessThan(5)
  })
})

test('a number prompt takes no scanned code, and says why it refuses', async ({ page }) => {
  await open(page, 'show=till')
  const press = () => page.getByTitle('تحديد الكمية').click()
  await press()
  const dialog = page.getByRole('dialog')
  const field = dialog.getByRole('textbox')
  // At a scanner's pace.
  await page.keyboard.type('6281000000001')
  await page.keyboard.press('Enter')
  await expect(page.getByText('هذا الحقل للأرقام')).toBeVisible()
  // The field still has its starting quantity; none of the scanned digits stayed in it.
  await expect(field).toHaveValue('2')
  for (const [typed, refusal] of [
    ['0', 'أدخل رقماً صحيحاً'],
    ['41', 'الكمية المتاحة 40 فقط'],
  ] as const) {
    await page.keyboard.type(typed, { delay: 60 }) // Writes over what was refused before.
    await expect(field).toHaveValue(typed)
    await page.keyboard.press('Enter')
    await expect(dialog.getByRole('alert')).toHaveText(refusal)
  }
  await page.keyboard.type('٧')
  await page.keyboard.press('Enter')
  await expect(dialog).toHaveCount(0)
  await expect(page.getByTitle('تحديد الكمية')).toHaveText('7')
})

test('a date is typed as people write it, moved by the arrows, and never guessed', async ({ page }) => {
  await open(page, 'show=fields')
  const field = page.getByRole('textbox', { name: 'تاريخ الترحيل' }).first()
  await field.click()
  await page.keyboard.type('31/3/2026', { delay: 60 })
  await field.press('ArrowUp')
  // One day after 31 March, so the step has to carry into the next month.
  await expect(field).toHaveValue('2026/04/01')
  await field.fill('31/4/2026')
  await field.press('Tab')
  await expect(page.getByText('اكتب التاريخ هكذا')).toBeVisible()
  // April has 30 days. The text stays as typed for the user to correct, and is not rolled over to
  // 1 May.
  await expect(field).toHaveValue('31/4/2026')
  await field.fill('2026-02-28')
  await field.press('Tab')
  await expect(field).toHaveValue('2026/02/28')
})

test('choices side by side follow the arrows in the direction of the page', async ({ page }) => {
  await open(page, 'show=fields')
  await page.getByRole('tab', { name: 'المعلومات الأساسية' }).focus()
  await page.keyboard.press('ArrowLeft')
  await expect(page.getByRole('tab', { name: 'الأسعار' })).toBeFocused()
  await expect(page.getByRole('tabpanel')).toHaveText('سعر البيع والجملة')
  await page.keyboard.press('Home')
  // Home goes to the first tab, and in a right-to-left page the right arrow means back, so this
  // step wraps to the last one.
  await page.keyboard.press('ArrowRight') // Round the end.
  await expect(page.getByRole('tabpanel')).toHaveText('الكمية والوحدة')
})

test('a tree opens and closes by keyboard, and a search shows the way to its hits', async ({ page }) => {
  await open(page, 'show=lists')
  const tree = page.getByRole('list', { name: 'شجرة الحسابات' })
  await tree.getByRole('button', { name: 'الأصول المتداولة' }).focus()
  // Left points inwards in Arabic, so it opens the branch; the right arrow further down closes
  // one.
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowDown')
  await expect(tree.getByRole('button', { name: 'الصندوق' })).toBeFocused()
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowRight')
  await expect(tree.getByRole('button', { name: 'الصندوق' })).toHaveCount(0)
  await page.getByRole('textbox', { name: 'بحث' }).fill('الروضة')
  // The list form requires exactly these three items in this order: the hit 1201 and the two
  // accounts above it, with the other branches gone.
  await expect(tree.getByRole('listitem')).toHaveText([/^1الأصول/, /^12الأصول الثابتة/, /^1201/])
})

test('a file from an old Arabic spreadsheet keeps its letters, and only good rows are saved', async ({
  page,
}) => {
  await open(page, 'show=dialogs&open=import')
  // "الاسم" and "كهرباء" in the code page windows-1256.
  const name = [0xc7, 0xe1, 0xc7, 0xd3, 0xe3]
  const power = [0xdf, 0xe5, 0xd1, 0xc8, 0xc7, 0xc1]
  // ASCII characters have the same bytes in windows-1256, so these parts can be joined with the
  // Arabic ones into a single file.
  const text = (ascii: string) => [...Buffer.from(ascii)]
  const buffer = Buffer.from([...text('code,'), ...name, ...text('\n5301,'), ...power, ...text('\n1101,x')])
  await page.locator('input[type=file]').setInputFiles({ name: 'chart.csv', mimeType: 'text/csv', buffer })
  await page.getByRole('button', { name: 'معاينة' }).click()
  await expect(page.getByRole('row', { name: /5301/ })).toContainText('كهرباء')
  await expect(page.getByRole('row', { name: /1101/ })).toContainText('الكود مستخدم')
  await page.getByRole('button', { name: 'إنشاء' }).click()
  // Row 1101 was refused in the preview as a code already in use, so the message names 5301 alone.
  await expect(toasts(page)).toHaveText(['حُفظ: 5301'])
  await expect(page.getByRole('dialog')).toHaveCount(0)
})
