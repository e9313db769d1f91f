// untranslated file: documents have the language of the store's receipts, whatever the language of the screen
import { formatDate, formatDateTime } from '#src/core/dates.ts'
import { documentHead, documentPage } from '#src/ui/printable-document.ts'
import { printedText } from '#src/ui/report-print.ts'
import { amountInArabicWords } from './amount-in-words.ts'
import { receiptBilingual } from './receipt-texts.ts'
import type { DocumentPrintContext } from './statement-document.ts'

export interface VoucherPrintData {
  /** Money came in; otherwise it was paid out. */
  isReceipt: boolean
  voucherNumber: string
  partyName: string
  amount: number
  method: string
  description: string | null
  /** A calendar day or a time; the time of printing without one. */
  date: string | Date | null
  /** Who prints it. */
  userName: string | null
}

/** A receipt or payment voucher on half a sheet, to be signed. */
export function voucherHtml(voucher: VoucherPrintData, context: DocumentPrintContext): string {
  const { isReceipt, voucherNumber, userName } = voucher
  const label = (arabic: string, english: string) => receiptBilingual(context.lang, arabic, english)
  const title = isReceipt ? label('سند قبض', 'Receipt Voucher') : label('سند صرف', 'Payment Voucher')
  const lines = [
    [
      isReceipt
        ? label('استلمنا من السيد/السادة', 'Received from')
        : label('صُرف إلى السيد/السادة', 'Paid to'),
      voucher.partyName.trim() || '—',
    ],
    [label('مبلغ وقدره', 'Amount in words'), amountInArabicWords(voucher.amount, context.currency)],
    [label('وذلك عن', 'Being'), voucher.description?.trim() || '—'],
    [label('طريقة الدفع', 'Payment method'), voucherMethodWord(voucher.method)],
  ] as const
  const signatures = [
    label('المحاسب', 'Accountant') + (userName ? `: ${userName}` : ''),
    isReceipt ? label('المستلِم', 'Receiver') : label('المستلِم منه', 'Payee'),
    label('الاعتماد', 'Approved'),
  ]
  const facts = [
    [label('رقم السند', 'Voucher No.'), voucherNumber],
    [label('التاريخ', 'Date'), voucherDate(voucher.date)],
  ] as const
  const what = `<h1>${printedText(title)}</h1>${facts
    .map(([name, value]) => `<p>${printedText(name)}: <b>${printedText(value)}</b></p>`)
    .join('')}`
  return documentPage({
    title: `${title} ${voucherNumber}`,
    style: voucherStyle(isReceipt ? '#2E7D32' : '#C62828'),
    body: `<div class="sheet">
${documentHead(
  { name: context.businessName, logo: context.logo, taxNumber: context.taxNumber },
  what,
  label('الرقم الضريبي', 'VAT No.'),
)}
<div class="amount">${printedText(context.fmt(voucher.amount))}</div>
${lines.map(([name, value]) => `<div class="line"><b>${printedText(name)}: </b><span>${printedText(value)}</span></div>`).join('\n')}
<div class="signatures">${signatures.map((name) => `<span>${printedText(name)}</span>`).join('')}</div>
</div>`,
  })
}

function voucherDate(date: VoucherPrintData['date']): string {
  const isDay = typeof date === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(date)
  return isDay ? formatDate(date) : formatDateTime(date || new Date())
}

export function voucherMethodWord(method: string): string {
  if (method === 'card' || method === 'transfer') return 'شبكة'
  return method === 'bank' || method === 'bank_transfer' ? 'تحويل بنكي' : 'نقداً'
}

const voucherStyle = (colour: string) => `@page { size: A5 landscape; margin: 8mm; }
.sheet { display: flex; flex-direction: column; min-height: 118mm; padding: 5mm 6mm; border: 2px solid ${colour}; border-radius: 3mm; }
@media screen { .sheet { max-width: 194mm; margin: 0 auto; } }
h1 { display: inline-block; padding: 0 5mm; border-radius: 2mm; background: ${colour}; color: #fff; }
.amount { align-self: center; margin: 2mm 0 4mm; padding: 0.5mm 10mm; border: 1.5px solid ${colour}; border-radius: 2mm; color: ${colour}; font-size: 24px; font-weight: 800; }
.line { display: flex; gap: 2mm; margin-bottom: 3mm; font-size: 14px; }
.line b { white-space: nowrap; }
.line span { flex: 1; border-bottom: 1px dotted #4b5768; }
.signatures { margin-top: auto; padding-top: 12mm; }`
