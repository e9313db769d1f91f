/*
 * Tests transfers between branches and stock counts at a desk, mainly where the line is slow or
 * failing or where somebody else acts at the same time. Most of the count tests start from
 * `heldCount`, which opens a sheet of two products and holds back each quantity the page sends. A
 * test then answers the held requests one by one, with success or an error, and compares what was
 * sent with what the server has stored.
 */
import { randomUUID } from 'node:crypto'
import { expect, type Page, type Route, test } from '@playwright/test'
import { branchesApi } from '#src/domain/stock/branches.ts'
import { inventoryCountsApi } from '#src/domain/stock/counts.ts'
import { stockTransfersApi } from '#src/domain/stock/transfers.ts'
import { routeFromNow } from '#tests/harness/route.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

// Requests of a page that its service worker takes over meanwhile go past `page.route`.
test.use({ serviceWorkers: 'block' })

async function open(page: Page, store: TestStore, path: string) {
  await page.goto(`${store.address}/${store.slug}pos${path}`)
  await signIn(page, store)
}

test('goods go to another branch once, and who comes too late is told so', async ({ page }) => {
  const store = await newStore()
  const rice = await newProduct(store, { barcode: '6281000000012', stock_qty: 10 })
  const place = { name: 'المستودع', code: null, kind: 'warehouse', address: null, phone: null }
  const warehouse = (await branchesApi.create(store.owner, { ...place, is_active: true })).id
  await open(page, store, '/stock-transfers')

  const dialog = page.getByRole('dialog')
  // Ends with the click on save and waits for no result, so the caller can expect either a refusal
  // in the open dialog or a new row.
  const draft = async (quantity: string) => {
    await page.getByRole('button', { name: 'تحويل جديد' }).click()
    await dialog.getByLabel('من فرع').selectOption('الفرع الرئيسي')
    await dialog.getByLabel('إلى فرع').selectOption('المستودع')
    await dialog.getByRole('combobox', { name: 'أضف صنفاً للتحويل' }).fill('6281000000012')
    await page.keyboard.press('Enter')
    await dialog.getByLabel('الكمية 1').fill(quantity)
    await dialog.getByRole('button', { name: 'حفظ كمسودة' }).click()
  }
  // One more than the 10 in stock. The dialog stays open with its entries, so correcting the
  // quantity to 4 is enough.
  await draft('11')
  await expect(dialog.getByRole('alert')).toContainText('أكبر من رصيد الفرع المصدر (10)')
  await dialog.getByLabel('الكمية 1').fill('4')
  await dialog.getByRole('button', { name: 'حفظ كمسودة' }).click()
  const first = page.getByRole('row', { name: 'TR-000001' })
  await first.getByRole('button', { name: 'تنفيذ' }).click()
  await dialog.getByRole('button', { name: 'تنفيذ' }).click()
  await expect(first).toContainText('مكتمل')

  await draft('2')
  const second = page.getByRole('row', { name: 'TR-000002' })
  await expect(second).toContainText('مسودة')
  // The first transfer is complete, so the list of drafts holds just the second. It is carried out
  // behind the page's back, while the page still offers to cancel it.
  const [known] = await stockTransfersApi.list(store.owner, 'draft')
  await stockTransfersApi.execute(store.owner, known?.id ?? '')
  await second.getByRole('button', { name: 'إلغاء' }).click()
  await dialog.getByRole('button', { name: 'إلغاء التحويل' }).click()
  await expect(page.getByText('لا يمكن إلغاء تحويل مكتمل')).toBeVisible()
  await expect(second).toContainText('مكتمل')
  // 4 from the first transfer and 2 from the second. The late cancellation took nothing back and
  // nothing moved twice.
  expect(await branchesApi.qtyOf(store.owner, rice.id, warehouse)).toBe(6)
})

test('at a desk a count is typed down the list, and what the server missed it gets before the end', async ({
  page,
}) => {
  const store = await newStore()
  for (const name of ['أرز', 'سكر', 'شاي']) await newProduct(store, { name, stock_qty: 10.125 })
  const { id } = await inventoryCountsApi.create(store.owner, { notes: null, branchId: null })
  await open(page, store, '/inventory-count')
  await page.getByText('0% مكتمل').click()

  const field = (name: string) => page.getByLabel(`الكمية الفعلية: ${name}`)
  // The last cell of a row shows the counted quantity minus the expected one.
  const difference = (name: string) => page.getByRole('row', { name }).getByRole('cell').last()
  await field('أرز').focus()
  await page.keyboard.type('10.125')
  await page.keyboard.press('Enter')
  await expect(field('سكر')).toBeFocused()
  await expect(difference('أرز')).toHaveText('0')
  await routeFromNow(page, '**/inventory_count_items?*', (route) =>
    route.fulfill({ status: 500, body: '{}' }),
  )
  await page.keyboard.type('9')
  await page.keyboard.press('Enter')
  await expect(page.getByText(/لم تُحفظ كمية «سكر»/)).toBeVisible()
  // The refused quantity stays in the field, so the person need not count again.
  await expect(field('سكر')).toHaveValue('9')
  await page.unroute('**/inventory_count_items?*')

  // A number that merely stands there is no count; typed again it is one, also a single digit over itself.
  const saved: string[] = []
  // Records from here on, so the failed attempt above is not among the saved requests.
  page.on('request', (request) => {
    if (request.method() === 'PATCH') saved.push(request.postData() ?? '')
  })
  await field('أرز').focus()
  await field('سكر').focus()
  await page.keyboard.type('9')
  await field('أرز').focus()
  await expect.poll(() => saved.length).toBe(1)
  // 9 - 10.125 = -1.125.
  await expect(difference('سكر')).toHaveText('-1.125')
  await field('سكر').focus()
  await page.keyboard.type('9')
  await field('أرز').focus()
  await expect.poll(() => saved.length).toBe(2)
  // The second 9 was typed over a 9 that already stood there. It must replace it; appended it
  // would have been sent as 99.
  expect(saved.every((text) => text.includes('"actual_qty":9'))).toBe(true)

  await page.getByRole('button', { name: 'إتمام الجرد' }).click()
  await expect(page.getByText('يوجد 1 منتج لم يتم جرده')).toBeVisible()
  await page.getByRole('button', { name: 'إتمام', exact: true }).click()
  await expect(page.getByText('تم إتمام الجرد (مطابق: 1، زيادة: 0، نقص: 1)')).toBeVisible()
  // Tea stays null, which means not counted and is not the same as a count of zero.
  const counted = (await inventoryCountsApi.items(store.owner, id)).map((item) => item.actual_qty)
  expect(counted).toEqual([10.125, 9, null])
})

/** A count of two items, whose quantities go nowhere until the test lets them. */
async function heldCount(page: Page) {
  const store = await newStore()
  await newProduct(store, { name: 'أرز', stock_qty: 10, barcode: '6281000000029' })
  await newProduct(store, { name: 'سكر', stock_qty: 10, barcode: '6281000000012' })
  const { id } = await inventoryCountsApi.create(store.owner, { notes: null, branchId: null })
  await open(page, store, '/inventory-count')
  await page.getByText('0% مكتمل').click()
  const held: Route[] = []
  // A held request is neither answered nor passed on, so to the page it looks like a slow line.
  // Everything but PATCH goes through, which lets the sheet itself load.
  await routeFromNow(page, '**/inventory_count_items?*', (route) =>
    route.request().method() === 'PATCH' ? void held.push(route) : route.continue(),
  )
  const fieldOf = (name: string) => page.getByLabel(`الكمية الفعلية: ${name}`)
  return {
    held,
    fieldOf,
    // Only stops later requests from being held. Those already in `held` still wait for an answer
    // of their own.
    letGo: () => page.unroute('**/inventory_count_items?*'),
    // Answered requests remain in the list, so it is the full history of what the page sent, in
    // order.
    sent: () => held.map((route) => route.request().postDataJSON().actual_qty),
    counted: async () => (await inventoryCountsApi.items(store.owner, id)).map((item) => item.actual_qty),
    /** On another device, by somebody who sees what the count holds. */
    async countElsewhere(name: string, actual: number) {
      // Reads the item afresh to get its latest entry, which is then passed on as `known`. That
      // makes this a deliberate replacement and not a conflicting count.
      const item = (await inventoryCountsApi.items(store.owner, id)).find(
        (each) => each.product_name === name,
      )
      if (!item) throw new Error(`${name} is not in the count`)
      const entry = { id: randomUUID(), itemId: item.id, actual, known: [item.entry_id] }
      await inventoryCountsApi.setActual(store.owner, entry)
    },
    // Types without clearing the field, so replacing an older quantity is left to the page. An
    // empty quantity is just a visit followed by Enter.
    async enter(name: string, quantity: string) {
      await fieldOf(name).focus()
      await page.keyboard.type(quantity)
      await page.keyboard.press('Enter')
    },
  }
}

test('of the quantities entered for one item the last one is counted, however slow the line is', async ({
  page,
}) => {
  const { held, fieldOf, letGo, sent, counted, enter } = await heldCount(page)
  const field = fieldOf('أرز')
  await enter('أرز', '90')
  await expect.poll(sent).toEqual([90])
  await enter('أرز', '9.50')
  // The second quantity waits while the first is unanswered. Two at once could arrive in the wrong
  // order and leave 90 as the result.
  expect(sent()).toEqual([90])
  // The failed 90 is not tried again, because a newer quantity has taken its place.
  await held[0]?.fulfill({ status: 500, body: '{}' })
  await expect.poll(sent).toEqual([90, 9.5])

  // Back in the field before the answer is: the next key still replaces what stands there.
  await field.focus()
  // The answer comes while the field has the focus. It must not spoil the selection, or the next
  // key would be added to 9.5 instead of replacing it.
  await held[1]?.continue()
  await expect(page.getByRole('row', { name: 'أرز' })).toContainText('-0.500')
  await page.keyboard.type('8')
  await expect(field).toHaveValue('8')
  await page.keyboard.press('Enter')
  await expect.poll(sent).toEqual([90, 9.5, 8])
  await enter('أرز', '7')
  await held[2]?.continue()
  await expect.poll(sent).toEqual([90, 9.5, 8, 7])
  // Nothing newer follows this time, so the failure has to be reported.
  await held[3]?.fulfill({ status: 500, body: '{}' })
  await expect(page.getByText(/لم تُحفظ كمية «أرز»/)).toBeVisible()
  await letGo()
  // Completing sends the unsaved 7 once more, as the stored result shows. Sugar was never counted,
  // hence the second confirmation.
  await page.getByRole('button', { name: 'إتمام الجرد' }).click()
  await page.getByRole('button', { name: 'إتمام', exact: true }).click()
  await expect(page.getByText(/تم إتمام الجرد/)).toBeVisible()
  expect(await counted()).toEqual([7, null])
})

test('no count is completed without a quantity that was not saved, or that nobody can read', async ({
  page,
}) => {
  const { held, fieldOf, letGo, sent, counted, enter } = await heldCount(page)
  await enter('أرز', '7')
  await expect.poll(sent).toEqual([7])
  // Only passed on the way back up the list: nothing new was found.
  await enter('أرز', '')
  // The empty visit above must not have replaced the 7, or this failure would go unnoticed.
  await held[0]?.fulfill({ status: 500, body: '{}' })
  await expect(page.getByText(/لم تُحفظ كمية «أرز»/)).toBeVisible()
  await letGo()

  // The scan starts inside a field that holds an unsaved 7. Neither the barcode's digits nor the
  // cancelled dialog may change it, as the stored 7 further down confirms.
  await fieldOf('أرز').focus()
  await scan(page, '6281000000029')
  await page.getByRole('dialog', { name: 'أرز' }).getByRole('button', { name: 'إلغاء' }).click()
  await fieldOf('أرز').focus()
  await scan(page, '6281000000012')
  const next = page.getByRole('dialog', { name: 'سكر' })
  await next.getByLabel('الكمية الفعلية').fill('10')
  await page.keyboard.press('Enter')
  await expect(next).toBeHidden()

  await fieldOf('سكر').fill('8-')
  // The unreadable `8-` stops the completion, yet the 7 is saved on the way and sugar keeps its
  // earlier 10.
  await page.getByRole('button', { name: 'إتمام الجرد' }).click()
  await expect(page.getByText(/لم تُحفظ كمية «سكر»/).first()).toBeVisible()
  await expect.poll(counted).toEqual([7, 10])
  await enter('سكر', '8')
  // Both items are counted now, so no further confirmation is needed.
  await page.getByRole('button', { name: 'إتمام الجرد' }).click()
  await expect(page.getByText(/تم إتمام الجرد/)).toBeVisible()
  expect(await counted()).toEqual([7, 8])
})

test('a row stays while somebody corrects it, also where its first quantity takes it off the list', async ({
  page,
}) => {
  const { held, fieldOf, letGo, sent, counted, enter } = await heldCount(page)
  // The filter shows uncounted items only, so a row would normally leave the list once its first
  // quantity is saved.
  await page.getByLabel('تصفية').selectOption('not_counted')
  await enter('أرز', '90')
  await expect.poll(sent).toEqual([90])
  await fieldOf('أرز').focus()
  await page.keyboard.type('9')
  // The 90 is saved while a 9 is already being typed over it. The row must stay, with the 9 still
  // in its field.
  await held[0]?.continue()
  await letGo()
  await expect.poll(counted).toEqual([90, null])
  await expect(page.getByRole('row', { name: 'أرز' })).toContainText('+80')
  // Continues the 9 to 95. Had the answer overwritten the field, the stored quantity would be
  // another.
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
  // Once the correction is confirmed nobody is editing the row, and the filter takes it away.
  await expect(fieldOf('أرز')).toBeHidden()
  await expect.poll(counted).toEqual([95, null])
})

test('what is scanned belongs to the count and presses none of its buttons', async ({ page }) => {
  const { fieldOf, counted, letGo } = await heldCount(page)
  await letGo()
  const dialog = (name: string) => page.getByRole('dialog', { name })
  await fieldOf('سكر').focus()
  await page.keyboard.type('10')
  await page.keyboard.press('Tab')
  await expect(page.getByRole('button', { name: 'إتمام الجرد' })).toBeFocused()
  // A scan ends with Enter, which would press the focused button. Instead each barcode opens its
  // product, and the last one stays on screen.
  await scan(page, '6281000000029', '6281000000012')
  await expect(dialog('سكر')).toBeVisible()

  // From the buttons of the next dialog as from its field.
  await page.keyboard.type('8')
  await page.keyboard.press('Tab')
  await scan(page, '6281000000029')
  await expect(dialog('أرز')).toBeVisible()
  await page.keyboard.press('Escape')
  // The scan confirmed sugar's 8. Rice was opened twice but never given a quantity, so it stays
  // uncounted.
  await expect.poll(counted).toEqual([null, 8])

  await page.getByRole('button', { name: 'إتمام الجرد' }).click()
  await expect(page.getByText('يوجد 1 منتج لم يتم جرده')).toBeVisible()
  // The warning must still stand after the scan, so its buttons were not pressed by the scanner's
  // Enter either.
  await scan(page, '6281000000029')
  await expect(page.getByText('يوجد 1 منتج لم يتم جرده')).toBeVisible()
  await page.getByRole('button', { name: 'إلغاء' }).click()
  // With the two Enters of some scanners, over a quantity that stands there.
  await scan(page, '6281000000012', '')
  // The extra Enter must not confirm the quantity and close the dialog before anybody has typed.
  await expect(dialog('سكر').getByLabel('الكمية الفعلية')).toBeFocused()
})

test('a quantity is typed anew where no row follows, and one that was not saved gives way to a later one', async ({
  page,
}) => {
  const { held, fieldOf, letGo, sent, counted, enter } = await heldCount(page)
  await enter('أرز', '7')
  await expect.poll(sent).toEqual([7])
  await held[0]?.fulfill({ status: 500, body: '{}' })
  await expect(fieldOf('أرز')).toHaveAttribute('aria-invalid', 'true')
  await letGo()

  // The same item is counted again through the dialog. The later 8 clears the error mark and the
  // failed 7 must not come back.
  await page.getByLabel('بحث بالاسم أو مسح الباركود').focus()
  await scan(page, '6281000000029')
  await page.getByRole('dialog', { name: 'أرز' }).getByLabel('الكمية الفعلية').fill('8')
  await page.keyboard.press('Enter')
  await expect(fieldOf('أرز')).toHaveValue('8')
  await expect(fieldOf('أرز')).not.toHaveAttribute('aria-invalid')

  await fieldOf('أرز').focus()
  // Enter on an unchanged quantity only moves to the next row.
  await page.keyboard.press('Enter')
  await expect(fieldOf('سكر')).toBeFocused()
  // Sugar is the last row, so the focus stays after Enter. The 6 must replace `98.0` rather than
  // extend it.
  await page.keyboard.type('98.0')
  await page.keyboard.press('Enter')
  await page.keyboard.type('6')
  await page.keyboard.press('Enter')
  await expect.poll(counted).toEqual([8, 6])
  // Also after the answer.
  await expect(page.getByRole('row', { name: 'سكر' })).toContainText('-4')
  // Must give 5, not 65, though the focus never left the field.
  await page.keyboard.type('5')
  await page.keyboard.press('Enter')
  await expect.poll(counted).toEqual([8, 5])
})

test('two devices count one sheet, and nothing that one has found is lost without a word', async ({
  page,
}) => {
  const { letGo, counted, enter, countElsewhere } = await heldCount(page)
  await letGo()
  const row = (name: string) => page.getByRole('row', { name })
  await countElsewhere('أرز', 10)
  // This sheet does not know of the colleague's 10. The server keeps that 10, and the row shows
  // the conflict instead of overwriting it.
  await enter('أرز', '5')
  await expect(row('أرز')).toContainText('عدّه شخص آخر: 10')
  expect(await counted()).toEqual([10, null])

  // Typed down the list nobody is interrupted; before the end the question must be answered.
  await page.keyboard.type('10')
  await page.keyboard.press('Enter')
  await expect(row('سكر').getByRole('cell').last()).toHaveText('0')
  // A colleague types over what this sheet shows.
  await countElsewhere('سكر', 12)
  await page.getByRole('button', { name: 'إتمام الجرد' }).click()
  const question = page.getByRole('dialog', { name: 'أرز' })
  await expect(question).toContainText('عدّه شخص آخر: 10، وعددتَ أنت 5')
  // Left empty because the page cannot know whether both counted the same pieces or two places.
  // The test answers 10 + 5 = 15.
  await expect(question.getByLabel('كم في المكانين معاً؟')).toHaveValue('')
  await page.keyboard.type('15')
  await page.keyboard.press('Enter')
  await expect(page.getByText('«سكر» — كانت 10 وصارت 12')).toBeVisible()
  // Changed again while the confirmation is open. The first click must therefore report 15
  // becoming 16, and only the second one completes the count.
  await countElsewhere('أرز', 16)
  await page.getByRole('button', { name: 'إتمام', exact: true }).click()
  await expect(page.getByText('«أرز» — كانت 15 وصارت 16')).toBeVisible()
  await page.getByRole('button', { name: 'إتمام', exact: true }).click()
  // Both are above the expected 10: rice with 16 and sugar with 12.
  await expect(page.getByText('تم إتمام الجرد (مطابق: 0، زيادة: 2، نقص: 0)')).toBeVisible()
  expect(await counted()).toEqual([16, 12])
})
