/*
 * Builds receipts and print options from a few given fields, so that a sample states just what is
 * special about it. Line amounts are worked out first, then the sums over the lines, and whatever
 * the caller gives replaces the result at the end. The finished samples are looked up by name when
 * a receipt page opens.
 */
import { currencyByCode } from '#src/core/money.ts'
import { defaultReceiptOptions } from '#src/domain/sales/receipt-options.ts'
import type { PrintSaleOptions, ReceiptItem, ReceiptModel } from '#src/print/receipt-model.ts'

type Line = Partial<ReceiptItem> & { name: string }

/**
 * Replacing a field through given recalculates nothing: an extra fee or a previous balance leaves
 * total as it was, and paid equals the computed total unless it is given.
 */
export function sampleReceipt(lines: readonly Line[], given: Partial<ReceiptModel> = {}): ReceiptModel {
  const items = lines.map((line): ReceiptItem => {
    const { quantity = 1, unitPrice = 10, discount = 0, taxRate = 15 } = line
    // The discount is for the whole line, not for each piece, and tax is added on top. The
    // pressure gauge gives 2 × 389 − 38.9 = 739.1 and 110.865 tax; nothing is rounded here.
    const total = quantity * unitPrice - discount
    const rest = { unitName: null, serials: [], zatcaCode: taxRate > 0 ? 'S' : 'Z', batches: [], meta: {} }
    return {
      ...rest,
      quantity,
      unitPrice,
      discount,
      total,
      taxRate,
      taxAmount: (total * taxRate) / 100,
      ...line,
    }
  })
  // Sums work on the finished items, so an amount that a line sets itself is counted instead of
  // the computed one.
  const sum = (of: (item: ReceiptItem) => number) => items.reduce((all, item) => all + of(item), 0)
  const discount = sum((item) => item.discount)
  const tax = sum((item) => item.taxAmount ?? 0)
  // Item totals are already net of discount, which is why subtotal adds it back while total does
  // not. The pharmacy sample has 775.1 net, 814 as subtotal and 891.365 with tax.
  const total = sum((item) => item.total) + tax
  return {
    invoiceNumber: 'INV-K7Q-000123',
    createdAt: new Date(2026, 2, 5, 9, 7).toISOString(),
    customerId: null,
    customerName: null,
    customerVat: null,
    subtotal: sum((item) => item.total) + discount,
    discount,
    tax,
    total,
    paid: total,
    changeAmount: 0,
    paymentMethod: 'card',
    notes: null,
    dueDate: null,
    extraFee: 0,
    extraFeeLabel: null,
    prevBalance: null,
    meta: {},
    items,
    ...given,
  }
}

/**
 * The given words are laid over the store's settings, so an address such as paper_size=58 reaches
 * the receipt as a setting. The currency follows the same words and falls back to SAR.
 */
export const sampleOptions = (given: Record<string, string> = {}): PrintSaleOptions => ({
  settings: {
    country: 'SA',
    tax_number: '300000000000003',
    cr_number: '1010101010',
    company_address: 'الرياض، حي الملز، شارع الستين',
    business_phone: '+966 50 123 4567',
    receipt_footer: 'البضاعة المباعة تُستبدل خلال 3 أيام مع الفاتورة',
    ...given,
  },
  currency: currencyByCode(given.currency ?? 'SAR'),
  businessName: 'بقالة النور المركزية',
  templateOptions: defaultReceiptOptions,
  sections: [],
})

/**
 * Four different cases: a plain line, a weighed one with a unit and no tax, a name too long for
 * one line with a discount, and a Latin name among Arabic ones.
 */
const groceries: Line[] = [
  { name: 'حليب كامل الدسم 1.5 لتر', quantity: 2, unitPrice: 9.5 },
  { name: 'طماطم', quantity: 1.245, unitPrice: 6.95, unitName: 'كجم', taxRate: 0 },
  {
    name: 'زيت زيتون بكر ممتاز معصور على البارد، عبوة زجاجية داكنة 750 مل',
    unitPrice: 1249.5,
    discount: 49.5,
  },
  { name: 'Nescafé Gold 200 g', quantity: 3, unitPrice: 42.75 },
]

/**
 * The samples stretch the layout in different ways: batches, serials and a credit customer; an
 * amount of 17,961,562.5 with tax; and 60 lines that repeat the four groceries fifteen times.
 */
export const receiptSamples: Record<string, ReceiptModel> = {
  grocery: sampleReceipt(groceries, { paymentMethod: 'cash', paid: 1700, changeAmount: 36.12 }),
  pharmacy: sampleReceipt(
    [
      {
        name: 'بنادول إكسترا 500 ملغ 24 قرصاً',
        quantity: 3,
        unitPrice: 12,
        batches: [
          { batchNumber: 'B-2291', expiryDate: '2027-01-31', qty: 2 },
          { batchNumber: 'B-2305', expiryDate: null, qty: 1 },
        ],
      },
      {
        name: 'جهاز قياس ضغط الدم Omron M3 Comfort',
        quantity: 2,
        unitPrice: 389,
        discount: 38.9,
        serials: ['20210912345', '20210912346'],
      },
    ],
    {
      customerId: 'c1',
      customerName: 'مؤسسة الواحة الخضراء للتجارة والمقاولات العامة',
      customerVat: '310000000000003',
      paymentMethod: 'credit',
      paid: 0,
      dueDate: '2026-04-04',
      prevBalance: 1250,
      extraFee: 25,
    },
  ),
  dear: sampleReceipt([{ name: 'ثلاجة عرض بثلاثة أبواب', quantity: 12.5, unitPrice: 1_249_500 }]),
  long: sampleReceipt(Array.from({ length: 60 }, (_, at) => ({ ...(groceries[at % 4] as Line) }))),
}
