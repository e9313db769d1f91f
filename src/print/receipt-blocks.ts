// untranslated file: receipts have a language of their own, whatever the language of the screen
import { MoneyFormatter } from '#src/core/money.ts'
import type { ReceiptPlace } from '#src/extensions/receipt-contribution.ts'
import { fitsCode128 } from '#src/ui/code128.ts'
import { amountInArabicWords } from './amount-in-words.ts'
import { applyReceiptOptions } from './receipt-context.ts'
import type { ReceiptContext, ReceiptModel } from './receipt-model.ts'
import {
  dueDateText,
  formatReceiptDateTime,
  formatReceiptQty,
  hasBuyerVatNumber,
  isCustomerHidden,
  isSaudiReceipt,
  paymentMethodLabel,
  provisionalReceiptNote,
  receiptDocTitle,
  receiptLabel,
  receiptLineName,
  receiptSectionLines,
  resolveReceiptBrandLines,
} from './receipt-texts.ts'
import { showTaxGroups, taxBreakdown, taxGroupLabel } from './tax-breakdown.ts'

/** What a text is on the receipt; each renderer has a look for it. */
export type TextRole =
  | 'store'
  | 'head'
  | 'provisional'
  | 'docTitle'
  | 'cashier'
  | 'customer'
  | 'footer'
  | 'thanks'
  | 'words'
  | 'codeTitle'
  | 'certified'
  | 'brand'

/**
 * One label with its amount, both already worded and formatted; renderers only place them.
 */
export interface AmountRow {
  label: string
  value: string
  /** The usual one unless given. */
  weight?: 'total' | 'bold' | 'small'
}

/**
 * The table of sold goods with its cells as finished text. In a receipt of two languages a head
 * holds both, parted by a slash, which the renderer may split. A null discount means that no
 * discount line is printed.
 */
export interface ItemsBlock {
  kind: 'items'
  heads: { name: string; quantity: string; price: string; amount: string }
  lines: { name: string; quantity: string; price: string; amount: string; discount: string | null }[]
}

/**
 * The kind tells a renderer which fields are there. Texts are plain, may hold line breaks and are
 * not escaped: that is the renderer's work. A new kind needs a case in blockHtml, which has no
 * default branch.
 */
export type ReceiptBlock =
  | { kind: 'logo'; address: string }
  | { kind: 'text'; role: TextRole; text: string }
  | { kind: 'rule' }
  | { kind: 'number'; number: string; time: string }
  | { kind: 'section'; place: ReceiptPlace; lines: string[] }
  | ItemsBlock
  | { kind: 'rows'; part: 'sums' | 'taxes' | 'box'; rows: AmountRow[] }
  | { kind: 'code'; data: string }
  /** The number as bars, for the scanner when goods come back. */
  | { kind: 'bars'; text: string }

/** The one description of a receipt, from top to bottom, that every renderer draws. */
export function describeReceipt(receipt: ReceiptModel, given: ReceiptContext): ReceiptBlock[] {
  // Everything below must read this context, not the given one, or a logo or code that the
  // template switches off would come back. Callers pass the context without applying the options
  // themselves, as a second pass would add the thank-you line to the footer twice.
  const context = applyReceiptOptions(given)
  const { lang, templateOptions } = context
  const money = new MoneyFormatter(context.currency)
  const label = (arabic: string) => receiptLabel(lang, arabic)
  // The same object is put into the list several times, so a renderer must not change the blocks
  // it gets.
  const rule: ReceiptBlock = { kind: 'rule' }

  // Gives a list of one block or none, so that it can be spread into the receipt: null, empty and
  // blank values vanish along with their label. With a name, the translated label goes in front,
  // as in "الكاشير: ليلى".
  const text = (role: TextRole, value: string | null | undefined, named?: string): ReceiptBlock[] => {
    const trimmed = value?.trim()
    return trimmed ? [{ kind: 'text', role, text: named ? `${label(named)} ${trimmed}` : trimmed }] : []
  }
  // Extension lines for one place on the receipt; a place without lines leaves no empty frame
  // behind.
  const section = (place: ReceiptPlace): ReceiptBlock[] => {
    const lines = receiptSectionLines(context, place)
    return lines.length > 0 ? [{ kind: 'section', place, lines }] : []
  }
  // Worked out before the list, because the rule above the taxes is drawn only if there are rows.
  // Comparing with false keeps the breakdown for receipts without a template.
  const taxes = templateOptions?.showTaxBreakdown === false ? [] : taxRows(receipt, context, money)
  const box = boxRows(receipt, context, money)
  // Null when the store's country has no such code or the template hides it; the rule, the title
  // and the certified note then go with it.
  const qr = context.zatcaQrData

  // The order of this list is the order on paper. Parts that may be missing are spread as empty
  // lists. Switches compared with false are on when there is no template, whereas the bars need a
  // template that asks for them and a number that fits Code 128.
  return [
    ...(context.logoUrl ? [{ kind: 'logo', address: context.logoUrl } as const] : []),
    ...text('store', context.businessName),
    ...text('head', context.headerText),
    ...text('provisional', context.provisional ? provisionalReceiptNote : null),
    ...text('head', context.companyAddress),
    ...text('head', context.businessPhone, 'الهاتف:'),
    ...text('head', context.taxNumber, 'الرقم الضريبي:'),
    ...text('head', context.crNumber, 'السجل التجاري:'),
    ...text('docTitle', headTitle(receipt, context)),
    ...text(
      'head',
      receipt.originalInvoiceNumber && `#${receipt.originalInvoiceNumber.trim()}`,
      'مرجع الفاتورة الأصلية:',
    ),
    rule,
    { kind: 'number', number: `#${receipt.invoiceNumber}`, time: formatReceiptDateTime(receipt.createdAt) },
    ...(templateOptions?.showCashier === false ? [] : text('cashier', receipt.cashierName, 'الكاشير:')),
    ...(isCustomerHidden(context)
      ? []
      : [
          ...text('customer', receipt.customerName, 'العميل:'),
          ...text('customer', receipt.customerVat, 'الرقم الضريبي للعميل:'),
        ]),
    ...section('afterHeader'),
    rule,
    {
      kind: 'items',
      heads: {
        name: label('الصنف'),
        quantity: label('الكمية'),
        price: label('السعر'),
        amount: label('المبلغ'),
      },
      lines: receipt.items.map((item) => ({
        name: receiptLineName(item, lang),
        quantity: formatReceiptQty(item.quantity),
        price: money.number(item.unitPrice),
        amount: money.number(item.total),
        discount:
          item.discount > 0 && templateOptions?.showItemDiscounts !== false
            ? `${label('خصم:')} ${money.format(item.discount)}`
            : null,
      })),
    },
    ...section('afterItems'),
    {
      kind: 'rows',
      part: 'sums',
      rows: [
        { label: label('المجموع'), value: money.format(receipt.subtotal) },
        ...amountIfAny(label('الخصم'), receipt.discount, money),
        ...amountIfAny(label('الضريبة'), receipt.tax, money),
      ],
    },
    rule,
    {
      kind: 'rows',
      part: 'sums',
      rows: [
        { label: label('الإجمالي'), value: money.format(receipt.total), weight: 'total' },
        { label: paymentMethodLabel(receipt.paymentMethod, lang), value: money.format(receipt.paid) },
        ...amountIfAny(label('الباقي'), receipt.changeAmount, money),
      ],
    },
    ...(taxes.length > 0 ? [rule, { kind: 'rows', part: 'taxes', rows: taxes } as const] : []),
    rule,
    ...text('footer', withoutThanks(context.footerText)),
    ...text('thanks', label(thanks)),
    ...section('footer'),
    ...(box.length > 0 ? [{ kind: 'rows', part: 'box', rows: box } as const] : []),
    ...text(
      'words',
      context.showTafqeet && receipt.total > 0 ? amountInArabicWords(receipt.total, context.currency) : null,
    ),
    ...section('beforeQr'),
    ...(qr
      ? [
          rule,
          { kind: 'code', data: qr } as const,
          ...text('codeTitle', receiptDocTitle(receipt, lang)),
          ...text('certified', context.zatcaPhase2 ? label('فاتورة إلكترونية موثّقة (زاتكا 2)') : null),
        ]
      : []),
    ...(templateOptions?.showBarcode && fitsCode128(receipt.invoiceNumber)
      ? [{ kind: 'bars', text: receipt.invoiceNumber } as const]
      : []),
    ...resolveReceiptBrandLines(context).flatMap((line) => text('brand', line)),
  ]
}

/**
 * Serves both as the key for the translated thanks and as the line taken out of the footer. A
 * footer of "نراكم قريباً" followed by this line keeps its first line, and the thanks is printed
 * once, below it.
 */
const thanks = 'شكراً لزيارتكم'

/** The usual footer says what every receipt says by itself, in its own language. */
const withoutThanks = (footer: string | null) =>
  footer
    ?.split('\n')
    .filter((line) => line.trim() !== thanks)
    .join('\n')

/** A simplified Saudi invoice is named under its code only. */
function headTitle(receipt: ReceiptModel, context: ReceiptContext): string | null {
  const isCreditNote = receipt.docKind === 'credit_note'
  // Outside Saudi Arabia an ordinary sale has no title, and a return has a plain one without any
  // mention of tax.
  if (!isSaudiReceipt(context)) return isCreditNote ? receiptLabel(context.lang, 'إشعار مرتجع') : null
  // Credit notes and invoices to a buyer with a valid VAT number carry their title in the head as
  // well as under the code.
  return isCreditNote || hasBuyerVatNumber(receipt) ? receiptDocTitle(receipt, context.lang) : null
}

/**
 * A row only for amounts above zero, so a receipt without discount, tax or change does not list
 * zeros. The list is new on each call, which lets boxRows add to it.
 */
const amountIfAny = (label: string, amount: number, money: MoneyFormatter): AmountRow[] =>
  amount > 0 ? [{ label, value: money.format(amount) }] : []

/**
 * Spreads the invoice's discount over the lines, groups them by tax and words each group as one
 * small row. An empty result means that the breakdown would tell the customer nothing new.
 */
function taxRows(receipt: ReceiptModel, context: ReceiptContext, money: MoneyFormatter): AmountRow[] {
  const { items, subtotal, discount } = receipt
  // With lines worth 50, a subtotal of 50 and a discount of 10, the share is 40 / 50 = 0.8. Lines
  // worth nothing in all get a share of 1, which avoids dividing by zero, and a discount above the
  // subtotal is held at a share of 0.
  const together = items.reduce((sum, { total }) => sum + total, 0)
  // Each line bears its share of the invoice's discount: what it is taxed on is less than its price.
  const share = together > 0 ? Math.max(0, subtotal - discount) / together : 1
  // Works on copies, because the table of goods still prints the full totals. Only the total is
  // scaled; a tax amount stored with the line goes on as it is.
  const taxed = items.map((item) => ({ ...item, total: item.total * share }))
  // The Saudi flag makes categories count beside rates: zero-rated and exempt goods are both at 0%
  // but get rows of their own.
  const groups = taxBreakdown(taxed, isSaudiReceipt(context), money.decimals)
  if (!showTaxGroups(groups)) return []
  return groups.map((group) => ({
    label: taxGroupLabel(context.lang, group),
    // After an Arabic currency sign the arrow would point the wrong way: an invisible mark holds it.
    value: `${money.format(group.taxable)} ⇒ ${money.format(group.tax)}`.replace(
      /(\p{Script=Arabic}) ⇒/u,
      '$1\u200E ⇒',
    ),
    weight: 'small',
  }))
}

/** Extra fee, due date and what the customer owes. */
function boxRows(receipt: ReceiptModel, context: ReceiptContext, money: MoneyFormatter): AmountRow[] {
  const label = (arabic: string) => receiptLabel(context.lang, arabic)
  const due = dueDateText(context.lang, receipt)
  // The store's own name for the fee goes before the general label; a fee of zero starts the box
  // empty.
  const rows = amountIfAny(
    receipt.extraFeeLabel?.trim() || label('رسوم إضافية (شحن/خدمة)'),
    receipt.extraFee,
    money,
  )
  if (due) rows.push({ label: label('تاريخ الاستحقاق'), value: due })
  // A balance needs a known customer and a known earlier balance. Null means unknown and ends the
  // box here, while a balance of 0 is still printed.
  if (!context.showBalance || receipt.prevBalance === null || receipt.customerId === null) return rows
  // What this sale adds to the debt. A stored amount counts even when it is 0; only without one
  // does the payment method decide, with the whole total for credit and nothing otherwise.
  const onAccount = receipt.onAccount ?? (receipt.paymentMethod === 'credit' ? receipt.total : 0)
  rows.push({ label: label('الرصيد السابق'), value: money.format(receipt.prevBalance) })
  if (onAccount > 0) rows.push({ label: label('هذه الفاتورة'), value: money.format(onAccount) })
  // An earlier balance of 100 with 50 on account gives 150; a paid sale repeats the earlier
  // balance.
  rows.push({
    label: label('الرصيد الجديد'),
    value: money.format(receipt.prevBalance + onAccount),
    weight: 'bold',
  })
  return rows
}
