/*
 * Sells at the till and reads what comes out on paper, through a print agent that the tests run
 * themselves or through the browser's own printing. The agent keeps its finished jobs, and its
 * beforeJob hook lets a test hold a job back or make it fail. Sums are mostly read from the QR
 * code on the paper and compared with the screen or with the rows on the server. Together the
 * tests cover a store's first signed receipt, a reload in the middle of printing, failures of
 * printer and server, credit notes, and rounding in three countries.
 */
import { expect, type Page } from '@playwright/test'
import { decodeZatcaTlv, isPhase2Qr } from '#src/domain/einvoice/qr-content.ts'
import { zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { connectToAuthority } from '#tests/harness/e-invoicing.ts'
import { codeOnPaper, startPrintAgent, withAgent } from '#tests/harness/print-agent.ts'
import { scan } from '#tests/harness/scanner.ts'
import { signIn } from '#tests/harness/sign-in.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import type { PrintedPaper } from '#tests/harness/thermal-printer.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { test } from './till/shop.ts'

const open = (page: Page, store: TestStore, path: string) =>
  page.goto(`${store.address}/${store.slug}pos/${path}`)

const barcode = '6281000000017'
const cart = (page: Page) => page.locator('[data-line]')

/**
 * Puts one more piece in the cart. Pieces of one product gather on a single line, and the check
 * relies on that: a locator that finds two elements fails here.
 */
async function ringUp(page: Page): Promise<void> {
  await scan(page, barcode)
  await expect(cart(page)).toBeVisible()
}

/**
 * Pays by card in one press. The emptied cart is the sign that the sale was taken, whether or not
 * its receipt has been printed.
 */
async function pay(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'شبكة فوري' }).click()
  await expect(cart(page)).toBeHidden()
}

test('a Saudi store goes from its settings to its first signed receipt', async ({ page }) => {
  const store = await newStore({ type: 'grocery', country: 'SA' })
  await newProduct(store, { barcode, sell_price: 10 })
  const agent = await startPrintAgent()
  await open(page, store, 'settings?tab=zatca')
  await signIn(page, store)
  await page.getByLabel('الاسم الرسمي للمنشأة').fill('بقالة النور')
  await page.getByLabel(/^الرقم الضريبي/).fill('300000000000003')
  await page.getByLabel('بيئة الربط').selectOption('sandbox')
  await page.getByLabel(/^رمز التفعيل/).fill('123456')
  await page.getByRole('button', { name: 'ربط وتفعيل شهادة زاتكا (CSID)' }).click()
  await expect(page.getByText('مرتبط ومفعّل (CSID نشط ومستقل لهذا المتجر)')).toBeVisible()

  await page.getByRole('tab', { name: 'الطابعة' }).click()
  await page.getByRole('switch', { name: 'طباعة تلقائية بعد البيع' }).press('Space')
  await page.getByRole('switch', { name: 'فتح درج النقدية تلقائياً' }).press('Space')
  await page.getByRole('radio', { name: 'وكيل الطباعة الصامتة' }).check()
  // The agent's address is known once it has started, so it must be running before this page is
  // filled in.
  await page.getByLabel('عنوان الوكيل المحلي').fill(agent.url)
  await expect(page.getByText('متصل وجاهز')).toBeVisible()
  await page.getByLabel('الطابعة المختارة للطباعة التلقائية الصامتة').selectOption('XP-80C')
  await page.getByRole('button', { name: 'حفظ الإعدادات' }).click()
  await expect(page.getByText('تم حفظ الإعدادات')).toBeVisible()

  await open(page, store, 'pos')
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  await ringUp(page)
  await pay(page)

  await expect.poll(() => agent.jobs.length).toBe(1)
  const [paper] = agent.papers()
  // The bands are the picture of the receipt, and their number depends on its length. What is left
  // is the order of the commands: the drawer opens after the cut.
  expect(paper?.steps.filter((step) => !step.startsWith('band'))).toEqual(['init', 'feed 3', 'cut', 'drawer'])
  const code = paper && codeOnPaper(paper)
  const [document] = await store.owner.select('zatca_invoices', { select: 'qr,status' })
  // Read once, without polling: by the time the paper is out, the invoice has been reported and
  // its code is the one printed.
  expect(document).toEqual({ qr: code, status: 'reported' })
  expect(isPhase2Qr(code)).toBe(true)
  // Tag 4 of the code is the total with tax, here 10 and 15 percent.
  expect(decodeZatcaTlv(String(code)).get(4)).toBe('11.50')
  await agent.stop()
})

/**
 * Takes the sum from the code and not from the printed figures, so it also proves that the code
 * can be read.
 */
const totalOnPaper = (paper: PrintedPaper | undefined) =>
  decodeZatcaTlv(String(paper && codeOnPaper(paper))).get(4)

test('a receipt that a reload took from the printer is offered again', async ({ shop, page }) => {
  const agent = await startPrintAgent()
  // A promise that never settles keeps the receipt in the printer until the reload breaks it off.
  agent.beforeJob = () => new Promise(() => undefined)
  await withAgent(page, agent)
  await shop.openOn(page)
  await open(page, shop.store, 'pos')
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
  await ringUp(page)
  await pay(page)
  await page.reload()
  // Released after the reload and not before, or the first job could still finish and there would
  // be nothing to offer.
  agent.beforeJob = async () => undefined
  const notice = page.getByText('انقطعت طباعة إيصال الفاتورة INV-000001')
  await expect(notice).toBeVisible()
  await page.getByRole('button', { name: 'طباعة', exact: true }).click()
  // The job that was broken off is not counted, so this one is the receipt asked for by hand.
  await expect.poll(() => agent.jobs.length).toBe(1)
  await expect(notice).toBeHidden()
  await agent.stop()
})

test('no printer and no cut line holds up the queue', async ({ shop, page }) => {
  const { store, gateway } = shop
  await store.owner.insert('settings', { key: 'country', value: 'SA' }, { upsert: true })
  await connectToAuthority(store)
  const agent = await startPrintAgent()
  await withAgent(page, agent)
  await shop.openOn(page)
  await open(page, store, 'pos')
  await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()

  // The first receipt is still in the printer when the next two customers have paid.
  const printer = Promise.withResolvers<void>()
  agent.beforeJob = () => printer.promise
  for (const pieces of [1, 2, 3]) {
    // One, two and three pieces give each sale its own sum, by which the papers can be told apart
    // below.
    for (let piece = 0; piece < pieces; piece += 1) await ringUp(page)
    await pay(page)
  }
  // Three customers have paid and nothing is printed yet, so no payment has waited for the paper.
  expect(agent.jobs).toEqual([])
  printer.resolve()
  // The receipts kept their order while they waited.
  await expect.poll(() => agent.papers().map(totalOnPaper)).toEqual(['11.50', '23.00', '34.50'])

  agent.beforeJob = () => Promise.reject(new Error('نفد الورق'))
  await ringUp(page)
  await pay(page)
  // The next customer's goods are already in the cart when the failure shows, and the notice must
  // not stand in their way.
  await ringUp(page)
  await expect(page.getByText('نفد الورق')).toBeVisible()
  agent.beforeJob = async () => undefined
  await pay(page)
  // Three and this one. The receipt that failed is not printed again by itself, or the counts from
  // here on would be higher.
  await expect.poll(() => agent.jobs.length).toBe(4)

  // From here the till has no server. The sale is kept on the device, and the scanner still works
  // behind the notice.
  await gateway.stop('SIGTERM')
  await ringUp(page)
  await page.getByRole('button', { name: 'شبكة فوري' }).click()
  await expect(page.getByRole('dialog')).toContainText('حُفظت الفاتورة بلا اتصال')
  await ringUp(page)
  // The paper may take a while, since the till has to do without the server's answer first.
  await expect.poll(() => agent.jobs.length, { timeout: 60_000 }).toBe(5)
  const code = codeOnPaper(agent.papers()[4] as PrintedPaper)
  // Without the server there is no signature, so the code is the simpler kind, but it still names
  // the sum.
  expect(isPhase2Qr(code)).toBe(false)
  expect(decodeZatcaTlv(String(code)).get(4)).toBe('11.50')

  await agent.stop()
  // Pays for the goods scanned before the agent was stopped. Now both server and printer are gone,
  // and the sale still goes through.
  await page.getByRole('button', { name: 'شبكة فوري' }).click()
  await expect(page.getByText('وكيل الطباعة لا يردّ')).toBeVisible()
  await gateway.start()
  await expect
    .poll(
      async () => (await store.owner.select('zatca_invoices', { filters: { status: 'eq.reported' } })).length,
      {
        timeout: 60_000,
      },
    )
    .toBe(7)
})

test('goods that come back get a signed credit note, and what is taken instead its own receipt', async ({
  page,
}) => {
  const store = await newStore({ country: 'SA' })
  await connectToAuthority(store)
  const cover = await newProduct(store, { name: 'غطاء', sell_price: 20 })
  await newProduct(store, { name: 'شاحن', sell_price: 40 })
  const sold = await sell(store.owner, saleOf([{ product: cover, quantity: 3 }]))
  // As its till does: the server by itself takes some seconds.
  await zatcaService.sign(store.owner, 'sale', sold.id)
  const agent = await startPrintAgent()
  await withAgent(page, agent)
  await signIn(page, store)
  await expect(page.getByRole('textbox', { name: 'بحث', exact: true })).toBeFocused()
  const dialog = page.getByRole('dialog')
  // Opens the returns, picks the one invoice and hands in a single cover. Used twice, it takes two
  // of the three sold.
  const handIn = async () => {
    await page.keyboard.press('F4')
    await dialog.getByRole('button', { name: /^INV-/ }).click()
    await dialog.getByRole('button', { name: 'زيادة' }).click()
  }

  await handIn()
  await dialog.getByRole('button', { name: 'تأكيد المرتجع' }).click()
  await expect.poll(() => agent.jobs.length).toBe(1)
  await handIn()
  await dialog.getByRole('radio', { name: 'استبدال' }).click()
  await dialog.getByRole('combobox', { name: 'ابحث عن منتج بديل' }).fill('شاحن')
  await page.getByRole('option', { name: /شاحن/ }).click()
  await dialog.getByRole('button', { name: 'تأكيد الاستبدال' }).click()
  // An exchange prints two papers, the credit note and the receipt for the charger, which makes
  // three with the first return.
  await expect.poll(() => agent.jobs.length).toBe(3)

  // The counter begins with the sale signed above, so everything after 1 belongs to the returns.
  const signed = (await store.owner.select('zatca_invoices', {
    select: 'doc_type,qr',
    filters: { icv: 'gt.1' },
    order: 'icv',
  })) as { doc_type: string; qr: string }[]
  // 381 is a credit note and 388 an invoice. In the exchange the credit note comes first.
  expect(signed.map(({ doc_type: type }) => type)).toEqual(['381', '381', '388'])
  // The papers leave the printer in the order in which the documents were signed, each with its
  // own code.
  expect(agent.papers().map(codeOnPaper)).toEqual(signed.map(({ qr }) => qr))
  // A cover is 20 and with tax 23.00, the charger 40 and with tax 46.00.
  expect(agent.papers().map(totalOnPaper)).toEqual(['23.00', '23.00', '46.00'])
  await agent.stop()
})

// Seven pieces each. In SA 7 times 3.33 is 23.31, with 15 percent 26.8065, so 26.81 is due. The
// other two add no tax: in KW 8.645 must keep its third decimal, and in SD 8753.85 is long enough
// to need a thousands separator.
for (const [country, price, due] of [
  ['SA', 3.33, 26.81],
  ['KW', 1.235, 8.645],
  ['SD', 1250.55, 8753.85],
] as const) {
  test(`screen, receipt and books name one sum in ${country}, and the next scan is taken meanwhile`, async ({
    page,
  }) => {
    const store = await newStore({ type: 'grocery', country })
    await newProduct(store, { barcode, sell_price: price })
    await withAgent(page, { url: '' }, { printTransport: 'browser', openCashDrawer: false })
    await signIn(page, store)
    await page.getByRole('textbox', { name: 'بحث', exact: true }).focus()
    for (let piece = 0; piece < 7; piece += 1) await ringUp(page)
    await page.keyboard.press('F2')
    await expect(page.getByLabel('المبلغ المدفوع')).toHaveValue(String(due))
    await page.keyboard.press('Enter')
    await expect(cart(page)).toBeHidden()
    // Read at once, since the frame is taken away after printing.
    const printed = await page.frameLocator('#__vantu_receipt_print__').locator('.lg').innerText()
    // The match begins and ends with a digit, which leaves out the currency, and the commas go
    // before the comparison: 8,753.85 becomes 8753.85.
    expect(Number(/\d[\d,.]*\d/.exec(printed)?.[0].replaceAll(',', ''))).toBe(due)
    // Without a dialog the paper comes at once, and the hidden page on it must not take the scanner's keys.
    await expect(page.locator('#__vantu_receipt_print__')).toHaveCount(0)
    await ringUp(page)
    // One sale, although another piece is already in the cart, and what was paid equals the total
    // to the last decimal.
    expect(await store.owner.select('sales', { select: 'total,paid' })).toEqual([{ total: due, paid: due }])
    expect(await faultsInBooks(store.id)).toEqual([])
  })
}
