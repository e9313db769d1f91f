/*
 * Pins down the wording of receipts by turning sample sales into plain lines and comparing them
 * with expected text. The printed helper builds a receipt and its context, runs describeReceipt
 * and flattens the blocks to strings, which the cases then filter or search. A case varies the
 * receipt, the store's settings, the print options or the sold lines. The tenant in the app store
 * is shared state, so it is cleared before each case.
 */
import { beforeEach, expect, it } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { defaultReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import { sampleOptions, sampleReceipt } from '#tests/kit/receipt-samples.ts'
import { describeReceipt } from './receipt-blocks.ts'
import { buildReceiptContext } from './receipt-context.ts'
import type { PrintSaleOptions, ReceiptModel } from './receipt-model.ts'

// With no tenant, a blank country setting falls through to SD; the case with an empty country
// relies on that to get no Saudi title.
beforeEach(() => useAppStore.setState({ tenant: null }))

const bread = { name: 'خبز', quantity: 2, unitPrice: 25 }

/** The receipt as lines of plain text. */
function printed(
  receipt: Partial<ReceiptModel>,
  settings: Record<string, string> = {},
  options: Partial<PrintSaleOptions> = {},
  lines = [bread],
): string[] {
  const model = sampleReceipt(lines, receipt)
  const context = buildReceiptContext(model, { ...sampleOptions(settings), ...options })
  return describeReceipt(model, context).flatMap((block) => {
    if (block.kind === 'text') return [block.text]
    if (block.kind === 'rows') return block.rows.map(({ label, value }) => `${label} = ${value}`)
    if (block.kind === 'items') return block.lines.map(({ name, discount }) => `${name}|${discount}`)
    // Code and section blocks leave just their kind, enough to test that they are there; logos,
    // rules, numbers and bars leave nothing.
    return block.kind === 'code' || block.kind === 'section' ? [block.kind] : []
  })
}

const onAccount = { customerId: 'c', prevBalance: 100, total: 50 }

// The first row owes 100 and buys for 50 on credit, so the new balance is 150. Without the credit
// method nothing goes on account and the row for this invoice disappears.
it.each([
  [
    'a credit sale adds to what is owed',
    { ...onAccount, paymentMethod: 'credit' },
    {},
    ['الرصيد السابق = 100.00 ⃁', 'هذه الفاتورة = 50.00 ⃁', 'الرصيد الجديد = 150.00 ⃁'],
  ],
  ['a paid one leaves it', onAccount, {}, ['الرصيد السابق = 100.00 ⃁', 'الرصيد الجديد = 100.00 ⃁']],
  ['which the store may keep to itself', onAccount, { invoice_show_balance: '0' }, []],
])('%s', (_rule, receipt, settings, rows) => {
  const lines = printed(receipt, settings)
  expect(lines.filter((line) => /^(?:الرصيد|هذه)/.test(line))).toEqual(rows)
})

// A title found twice stands in the head and again under the code; a simplified invoice has it
// under the code only. The second and third rows show that spaces in the buyer's number do not
// matter but its last digit does.
it.each([
  [{}, 'SA', ['فاتورة ضريبية مبسّطة']],
  [{ customerVat: '310000 00000 0003' }, 'SA', ['فاتورة ضريبية', 'فاتورة ضريبية']],
  [{ customerVat: '310000000000004' }, 'SA', ['فاتورة ضريبية مبسّطة']],
  [
    { docKind: 'credit_note' },
    'SA',
    ['إشعار دائن للفاتورة الضريبية المبسّطة', 'إشعار دائن للفاتورة الضريبية المبسّطة'],
  ],
  [{ docKind: 'credit_note' }, 'KW', ['إشعار مرتجع']],
  [{ customerVat: '310000000000003' }, '', []],
] as const)('%j in %s is titled %j', (receipt, country, titles) => {
  const lines = printed(receipt, { country })
  expect(lines.filter((line) => /^(?:فاتورة|إشعار)/.test(line))).toEqual(titles)
})

it("a template's texts stand where the store has none, and its switches hold everywhere", () => {
  const templateOptions = {
    ...defaultReceiptOptions,
    headerText: 'من القالب',
    footerText: 'من القالب',
    thankYouLine: 'شكراً',
    showQr: false,
    showCustomer: false,
    showCashier: false,
    showItemDiscounts: false,
  }
  const lines = printed(
    { customerName: 'سارة', cashierName: 'ليلى' },
    { receipt_header: '', receipt_footer: 'من المتجر' },
    { templateOptions },
    [{ ...bread, discount: 5 } as typeof bread],
  )
  // The blank header falls back to the template, while the saved footer wins and gets the
  // template's thank-you line below it. The null after the bar is the discount of 5, hidden by its
  // switch.
  expect(lines).toEqual(expect.arrayContaining(['من القالب', 'من المتجر\nشكراً', 'خبز|null']))
  expect(lines.join()).not.toMatch(/سارة|ليلى|code/)
})

it('lists taxes by rate and category, and leaves out what one rate says anyway', () => {
  const at = (taxRate: number, zatcaCode: string | null, taxAmount?: number) => ({
    ...bread,
    taxRate,
    zatcaCode,
    ...(taxAmount !== undefined && { taxAmount }),
  })
  // The codes s and S must fall into one group, two lines of 50 making 100.00 taxed with 15.00.
  // The last line, with no category and a tax of 0, adds no row.
  const lines = [at(0, 'Z'), at(15, 's'), at(0, 'E'), at(15, 'S'), at(0, null, 0)]
  const taxes = (country: string, of = lines) =>
    printed({}, { country }, {}, of).filter((line) => line.includes('⇒'))
  expect(taxes('SA')).toEqual([
    'ضريبة 15% — الأساسية (S) = 100.00 ⃁ ⇒ 15.00 ⃁',
    'ضريبة 0% — معفاة (E) = 50.00 ⃁ ⇒ 0.00 ⃁',
    'ضريبة 0% — صفرية (Z) = 50.00 ⃁ ⇒ 0.00 ⃁',
  ])
  // The same lines give no rows in AE, whereas two different rates above zero give one row each.
  expect(taxes('AE')).toEqual([])
  expect(taxes('AE', [at(5, null), at(12.5, null)])).toHaveLength(2)
})

it('names unit, serials and batches under a line, in the language of the receipt', () => {
  const line = {
    ...bread,
    quantity: 1.5,
    unitName: 'كجم',
    serials: ['A1', ' ', 'A2'],
    batches: [{ batchNumber: 'B7', expiryDate: '2027-01-31T00:00', qty: 1 }],
  }
  // The blank serial is dropped and the time is cut off the expiry date. Each detail is a further
  // line of the item's name, so renderers must keep its line breaks.
  expect(printed({}, { receipt_lang: 'both' }, {}, [line])).toContain(
    'خبز (كجم)\nSN: A1، A2\nتشغيلة: / Batch: B7 · ينتهي: / Exp.: 2027/01/31|null',
  )
})

it('says that the number of a waiting sale will change, and when a credit sale is due', () => {
  // The sale is made ten minutes before midnight and is due the next day: days are counted by the
  // calendar, not in spans of 24 hours.
  const lines = printed(
    { createdAt: new Date(2026, 2, 5, 23, 50).toISOString(), dueDate: '2026-03-06' },
    { receipt_lang: 'en' },
    { provisional: true },
  )
  expect(lines).toContain('رقم مؤقت — يُستبدل برقم رسمي عند الاتصال')
  expect(lines).toContain('Due date = 2026/03/06 (in 1 days)')
})

it('taxes what the discount of the invoice leaves of each line', () => {
  const line = { ...bread, zatcaCode: 'S', taxRate: 15, taxAmount: 6 }
  // The line costs 50 and the invoice takes off 10, so tax is shown on 40.00, and the 6 stored
  // with the line is printed unchanged.
  expect(printed({ discount: 10, tax: 6 }, { country: 'SA' }, {}, [line])).toContain(
    'ضريبة 15% — الأساسية (S) = 40.00 ⃁ ⇒ 6.00 ⃁',
  )
})

it.each([
  ['ar', {}, 'شكراً لزيارتكم'],
  ['en', {}, 'Thank you for your visit'],
  ['ar', { receipt_footer: 'نراكم قريباً\nشكراً لزيارتكم' }, 'نراكم قريباً شكراً لزيارتكم'],
])('thanks once in %s with %j', (receipt_lang, settings, words) => {
  const lines = printed({}, { receipt_lang, ...settings })
  // The pattern covers both languages, so an Arabic thanks left in the footer of an English
  // receipt would fail the case.
  expect(lines.filter((line) => /شكراً|Thank|نراكم/.test(line)).join(' ')).toBe(words)
})
