/*
 * Reads the printed codes back from pixels, as a phone or a till scanner would. The page shows a
 * receipt as a document in an iframe and as the canvas of a simulated thermal printer. The tests
 * fetch the dots of either and decode them in Node, so the drawing code is not judged by itself.
 */
import { expect, type Page, test } from '@playwright/test'
import jsQR from 'jsqr'
import { readBarcode } from '#tests/harness/read-barcode.ts'

/** Another program's reader on the dots of a picture: the printer's paper, or the code of the printed page. */
async function scan(page: Page, what: 'roll' | 'sheet'): Promise<string | undefined> {
  const { width, height, base64 } = await page.evaluate(async (source) => {
    let canvas = document.querySelector('canvas') as HTMLCanvasElement
    if (source === 'sheet') {
      // The printed page holds its code as SVG, which has to be turned into dots before a reader
      // can use it.
      const svg = document.querySelector('iframe')?.contentDocument?.querySelector('svg')?.outerHTML ?? ''
      const image = new Image()
      image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
      // Drawing before the image is decoded would leave the canvas blank.
      await image.decode()
      canvas = document.createElement('canvas')
      canvas.width = canvas.height = 300 // As a laser printer draws it: an inch wide.
      canvas.getContext('2d')?.drawImage(image, 0, 0, 300, 300)
    }
    const dots = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height).data ?? []
    // One character for each byte, as btoa takes characters up to 255. Adding them one at a time
    // avoids passing millions of arguments to a single call.
    let text = ''
    for (const value of dots) text += String.fromCharCode(value)
    return { width: canvas.width, height: canvas.height, base64: btoa(text) }
  }, what)
  // The reader wants four bytes for each dot and answers null when it finds no code, which becomes
  // undefined here.
  return jsQR(new Uint8ClampedArray(Buffer.from(base64, 'base64')), width, height)?.data
}

test('a reader finds the invoice in the code of both receipts, however long they are', async ({ page }) => {
  // The narrowest paper and the longest receipt: one leaves little width for the code, the other
  // puts it far down the roll.
  for (const address of ['sample=grocery&paper_size=58', 'sample=long']) {
    await page.goto(`receipts.html?${address}`)
    await expect(page.locator('canvas')).toBeVisible()
    const onRoll = await scan(page, 'roll')
    const content = Buffer.from(String(onRoll), 'base64')
    // The content is a chain of tag, length and value. The length counts UTF-8 bytes, not letters:
    // this name has 20 characters but 38 bytes, so it ends before byte 40.
    expect(content.subarray(2, 2 + Number(content[1])).toString()).toBe('بقالة النور المركزية')
    expect(await scan(page, 'sheet')).toBe(onRoll)
  }
})

test('the far denser code of a signed invoice can be read as well', async ({ page }) => {
  // 544 characters, none of which changes its meaning in an address; a plus sign, for one, would
  // arrive as a space.
  const signed = 'ASvZhNiq'.repeat(68)
  await page.goto(`receipts.html?paper_size=58&signed=${signed}`)
  await expect(page.locator('canvas')).toBeVisible()
  expect(await scan(page, 'roll')).toBe(signed)
  expect(await scan(page, 'sheet')).toBe(signed)
})

test('the number can be scanned from a roll when goods come back', async ({ page }) => {
  for (const paper of [80, 58]) {
    await page.goto(`receipts.html?bars&paper_size=${paper}`)
    await expect(page.locator('canvas')).toBeVisible()
    const { dots, columns } = await page.evaluate(() => {
      const { width, height } = document.querySelector('canvas') as HTMLCanvasElement
      const pen = document.querySelector('canvas')?.getContext('2d')
      // The foot of the paper, below the QR code.
      const { data } = pen?.getImageData(0, height - 130, width, 130) ?? { data: [] }
      // The picture is black and white, so the first of the four bytes of a dot tells enough. What
      // is left is one byte for each dot, in rows of columns dots.
      return { columns: width, dots: Array.from(data).filter((_, at) => at % 4 === 0) }
    })
    expect(readBarcode(Uint8ClampedArray.from(dots), columns)).toBe('INV-K7Q-000123')
  }
})

test('a roll that was drawn in pieces shows no seam', async ({ page }) => {
  await page.goto('receipts.html?sample=long')
  await expect(page.locator('canvas')).toBeVisible()
  // The comparison runs in the page and covers each byte of the job, so a single row lost or
  // doubled between pieces would show.
  expect(await page.evaluate(() => window.isSeamless())).toBe(true)
})
