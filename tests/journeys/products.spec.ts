/*
 * Enters products through the form as a new clothing shop would, then looks them up and sells them
 * with a cashier's client, and returns to the page to edit and delete one. The sale happens while
 * the product page stays open, which is how the test reaches stale quantities. Later steps rely on
 * earlier values: the belt's barcode 000001, the first shirt's 6281000, and the stock of 12 belts.
 * A helper draws the belt's picture in the browser.
 */
import { expect, type Page, test } from '@playwright/test'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { saleOf, sell } from '#tests/harness/till.ts'

const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

test('a new shop enters its first products by hand, with a picture and variants, and sells them', async ({
  page,
}) => {
  const store = await newStore({ type: 'clothing' })
  await page.goto(`${store.address}/${store.slug}pos/products`)
  await signIn(page, store)
  await page.getByRole('button', { name: 'إضافة أول منتج' }).click()

  // What is missing is marked, and the cursor stands there.
  await page.getByRole('button', { name: 'إضافة المنتج' }).click()
  await expect(page.getByText('هذا الحقل مطلوب')).toBeVisible()
  await expect(field(page, 'اسم المنتج')).toBeFocused()

  await page.keyboard.type('حزام جلد')
  await page.getByRole('button', { name: 'توليد باركود تلقائي' }).click()
  // The first generated barcode in an empty catalogue; the belt gets it back further down, after a
  // refused change.
  await expect(field(page, 'الباركود')).toHaveValue('000001')
  // A slip into the menu costs nothing.
  await page.locator('nav a').first().click()
  await page.getByRole('button', { name: 'متابعة الكتابة' }).click()
  await page.getByRole('button', { name: 'قسم جديد' }).click()
  await field(page, 'اسم القسم').fill('إكسسوارات')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('combobox', { name: 'القسم' }).locator('option:checked')).toHaveText(
    'إكسسوارات',
  )
  // Typed in Arabic-Indic digits on purpose: it has to be read as 40, which gives the profit of
  // 75.50 − 40 = 35.50 below.
  await field(page, 'سعر التكلفة').fill('٤٠')
  await field(page, 'سعر البيع').fill('75.5')
  await field(page, 'الكمية الإجمالية').fill('12')
  await expect(page.getByText(/البيع: ربح 35\.50/)).toBeVisible()
  await page.getByText('خيارات متقدمة للصنف').click()
  await page.locator('input[type=file]').setInputFiles({
    name: 'belt.png',
    mimeType: 'image/png',
    buffer: await largePicture(page),
  })
  await expect(page.getByRole('img', { name: 'الصورة' })).toBeVisible()
  await page.getByRole('button', { name: 'حفظ وإضافة آخر' }).click()

  // The next one begins in the same category, and becomes a product for each colour and size.
  await expect(page.getByText('تم إضافة المنتج بنجاح')).toBeVisible()
  await expect(field(page, 'اسم المنتج')).toHaveValue('')
  await expect(field(page, 'اسم المنتج')).toBeFocused()
  await page.keyboard.type('قميص')
  await field(page, 'سعر البيع').fill('89')
  await field(page, 'الكمية الإجمالية').fill('5')
  // Two colours and one size make 1 × 2 = 2 variants.
  for (const choice of ['أحمر', 'أزرق', 'M'])
    await page.getByRole('button', { name: choice, exact: true }).click()
  const variants = page.getByRole('table', { name: 'التنويعات' })
  // The total of 5 is divided between the two variants, and the first takes the odd piece: 3 and
  // 2.
  await expect(variants.getByLabel('الكمية 1')).toHaveValue('3')
  await expect(variants.getByLabel('الباركود 2')).toHaveValue(/^\d{6}$/)
  // Only the second variant, the blue one, gets its own price; the red one keeps the 89 entered
  // for both.
  await variants.getByLabel('السعر 2').fill('95')
  await variants.getByLabel('الباركود 1').fill('6281000')
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="24" height="12"><path d="M0 0h9v9z"/></svg>'
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'shirt.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) })
  await expect(page.getByRole('img', { name: 'الصورة' })).toBeVisible()
  await page.getByRole('button', { name: 'إضافة المنتج' }).click()
  await expect(page.getByText('تم إضافة 2 منتج بنجاح')).toBeVisible()

  const rows = page.getByRole('row')
  await expect(rows.filter({ hasText: 'قميص - أزرق - M' })).toContainText('95.00')
  await expect(rows.filter({ hasText: 'حزام جلد' })).toContainText('إكسسوارات')

  const till = await store.as('cashier')
  // Looked up with the cashier's client, so this also shows that a cashier finds what the owner
  // has just entered.
  const shirt = await posProductLookup.byBarcode(till, '6281000')
  const [belt] = await posProductLookup.search(till, 'حزام')
  expect(shirt).toMatchObject({ name: 'قميص - أحمر - M', sell_price: 89, stock_qty: 3 })
  expect(belt).toMatchObject({
    cost_price: 40,
    sell_price: 75.5,
    image_url: expect.stringMatching(/^\/media\//),
  })
  const picture = await fetch(`${till.cfg.apiUrl}${shirt?.image_url}`)
  // The shirt's picture was chosen as an SVG drawing, but what is served must be a JPEG.
  expect(picture.headers.get('content-type')).toBe('image/jpeg')
  // Only narrows the types for the sale below; a missing product has already failed the checks
  // above.
  if (!shirt || !belt) return
  await sell(
    till,
    saleOf([
      { product: shirt, quantity: 2 },
      { product: belt, quantity: 1 },
    ]),
  )

  // Sold meanwhile: the editor takes the new quantity, and writes only the difference to it.
  await rows.filter({ hasText: 'حزام جلد' }).getByRole('button', { name: 'تعديل' }).click()
  // The belt began with 12 and one was sold through the other client, so 11 is the current stock.
  await expect(field(page, 'الكمية')).toHaveValue('11')
  // A switch that was pressed by mistake and taken back writes off nothing.
  for (const isStocked of [0, 1]) {
    await page.getByText(/^خدمة تعديل/).click()
    await expect(field(page, 'الكمية')).toHaveCount(isStocked)
  }
  await expect(field(page, 'الكمية')).toHaveValue('11')
  await field(page, 'الكمية').fill('15')
  // This barcode belongs to the red shirt, so saving must be refused.
  await field(page, 'الباركود').fill('6281000')
  await page.getByRole('button', { name: 'حفظ التعديلات' }).click()
  await expect(page.getByText('الباركود "6281000" مستخدم لمنتج آخر')).toBeVisible()
  // What was typed outlives the refusal, and the reading of all products that follows it.
  await page.waitForLoadState('networkidle')
  await expect(field(page, 'الكمية')).toHaveValue('15')
  await field(page, 'الباركود').fill('000001')
  await page.getByRole('button', { name: 'حفظ التعديلات' }).click()
  await expect(page.getByText('تم تحديث المنتج بنجاح')).toBeVisible()
  await page.getByPlaceholder('ابحث بالاسم أو الباركود...').fill('حزام')
  // One row is the header, the other the belt.
  await expect(rows).toHaveCount(2)
  await expect(rows.nth(1)).toContainText('15')

  await rows.nth(1).getByRole('button', { name: 'خيارات' }).click()
  await page.getByRole('menuitem', { name: 'حذف' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'حذف' }).click()
  // The belt has been sold, so its record has to stay; deleting it only stops its sale, and the
  // till's search no longer finds it.
  await expect(page.getByText('للمنتج حركات محفوظة، فأُوقف بيعه بدلاً من حذفه')).toBeVisible()
  await expect(rows.nth(1)).toContainText('موقوف')
  expect(await posProductLookup.search(till, 'حزام')).toEqual([])
})

/** Larger than the catalogue keeps: 700 × 500 pixels that do not compress. */
async function largePicture(page: Page): Promise<Buffer> {
  // Runs inside the browser, where a canvas exists. The picture travels back as a data URL,
  // because the result has to be serialised on its way to the test.
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 700, height: 500 })
    const context = canvas.getContext('2d')
    const noise = context?.createImageData(700, 500)
    if (!context || !noise) return ''
    // Fills all four channels of each pixel. The remainder is at most 250, and setting the bit for
    // 4 keeps every byte between 4 and 254, so no pixel is fully transparent. Index 1, for
    // example, gives 7919 % 251 = 138, which becomes 142.
    for (let index = 0; index < noise.data.length; index++) noise.data[index] = ((index * 7919) % 251) | 4
    context.putImageData(noise, 0, 0)
    return canvas.toDataURL('image/png')
  })
  // Base64 contains no comma, so the part after the first one is the whole picture. If the canvas
  // gave nothing, the result is an empty buffer.
  return Buffer.from(address.split(',')[1] ?? '', 'base64')
}
