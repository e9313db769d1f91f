/*
 * Prints shelf labels in two sizes and checks the page count, the paper size and whether the
 * barcodes can be read at printer resolution. The test takes the HTML out of the app's print frame
 * and gives it to a helper, which renders it in a browser context of its own, once as a PDF for
 * the measurements and once as label pictures for the barcode reader.
 */
import { type Browser, expect, test } from '@playwright/test'
import { readBarcode } from '#tests/harness/read-barcode.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'

test('labels print at their true size, and a reader finds their barcodes on a 203 dpi printer', async ({
  page,
  browser,
}) => {
  const store = await newStore()
  await newProduct(store, { name: 'شاي', barcode: '6281000123456', sell_price: 12 })
  await newProduct(store, { name: 'سكر', barcode: 'ABC-42/x', sell_price: 4.5 })
  // This barcode has Arabic letters, and its product cannot be ticked for printing. That is why
  // two labels are expected from three products.
  await newProduct(store, { name: 'عسل', barcode: 'عسل-1' })
  await page.goto(`${store.address}/${store.slug}pos/products`)
  await signIn(page, store)

  for (const [size, millimetres] of [
    ['صغير', [40, 25]],
    ['متوسط', [58, 38]],
  ] as const) {
    await page.getByRole('button', { name: 'أدوات المنتجات' }).click()
    await page.getByRole('menuitem', { name: 'ملصقات الرفّ' }).click()
    await expect(page.getByRole('checkbox', { name: /عسل/ })).toBeDisabled()
    await page.getByRole('radio', { name: 'طابعة ملصقات' }).click()
    await page.getByRole('button', { name: size }).click()
    await page.getByRole('button', { name: 'طباعة (2 ملصق)' }).click()
    await expect(page.getByRole('dialog')).toBeHidden()
    const printed = await page.frameLocator('iframe[data-print-frame]').locator('html').innerHTML()
    // 12 before tax: a shelf promises what the till will ask for.
    expect(printed).toContain('13.80')
    const paper = await print(browser, printed)
    expect(paper.pages).toBe(2)
    // Browsers round a page to whole pixels.
    for (const [side, length] of paper.millimetres.entries()) {
      expect(Math.abs(length - (millimetres[side] ?? 0))).toBeLessThan(0.3)
    }
    // Sorted because the order of the labels is not under test; digits come before capital
    // letters.
    expect(paper.codes.sort()).toEqual(['6281000123456', 'ABC-42/x'])
  }
})

/** The document as a label printer would have it: pages of the size it asks for, in black dots. */
async function print(browser: Browser, html: string) {
  // CSS counts 96 pixels to the inch, so this scale makes one screenshot pixel equal one printer
  // dot. A 40 mm label becomes 40 / 25.4 × 203, about 320 dots wide.
  const context = await browser.newContext({ deviceScaleFactor: 203 / 96 })
  const page = await context.newPage()
  await page.setContent(html)
  // Latin-1 maps each byte to one character, so binary parts of the PDF cannot upset the searches
  // below.
  const pdf = (await page.pdf({ preferCSSPageSize: true })).toString('latin1')
  // Only the first page is measured. Without a match the sizes become NaN, which fails the
  // comparison in the test.
  const [, width, height] = /\/MediaBox\s*\[0 0 ([\d.]+) ([\d.]+)\]/.exec(pdf) ?? []
  const codes: string[] = []
  // The pictures are taken one after another and before the context closes, since scan also needs
  // this page to decode them.
  for (const label of await page.locator('.label').all()) codes.push(await scan(await label.screenshot()))
  await context.close()
  return {
    pages: pdf.match(/\/Type\s*\/Page\b/g)?.length,
    millimetres: [width, height].map((points) => (Number(points) * 25.4) / 72),
    codes,
  }

  async function scan(picture: Buffer): Promise<string> {
    // The browser decodes the PNG. Arguments and results cross over as serialised values, hence
    // base64 on the way in and a plain array on the way out.
    const { columns, dots } = await page.evaluate(async (base64) => {
      const image = new Image()
      image.src = `data:image/png;base64,${base64}`
      await image.decode()
      const canvas = new OffscreenCanvas(image.width, image.height)
      const drawing = canvas.getContext('2d')
      drawing?.drawImage(image, 0, 0)
      const { data = [] } = drawing?.getImageData(0, 0, image.width, image.height) ?? {}
      // A thermal head burns a dot or leaves it.
      const burnt = Array.from({ length: data.length / 4 }, (_, dot) =>
        (data[4 * dot] ?? 0) < 128 ? 0 : 255,
      )
      return { columns: image.width, dots: burnt }
    }, picture.toString('base64'))
    return readBarcode(Uint8ClampedArray.from(dots), columns)
  }
}
