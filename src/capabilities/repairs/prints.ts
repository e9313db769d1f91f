/*
 * Builds two papers for a repair ticket as HTML strings: the customer's intake receipt and the
 * workshop's ticket card. Both start from the same ticket rows, add their own, and pass through
 * one table builder and one page frame that carries the styles. Text typed by people is escaped
 * when a row is made, because the table builder inserts its cells as markup.
 */
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { documentHead, documentPage, printedTable } from '#src/ui/printable-document.ts'
import type { PrintedStore } from '#src/ui/printed-store.ts'
import { printedText } from '#src/ui/report-print.ts'
import { repairStatusInfo } from './statuses.ts'
import {
  heldOf,
  leftToPay,
  type RepairItem,
  type RepairTicket,
  repairItemsTotal,
  repairLineTotal,
} from './tickets.ts'

// untranslated file: both papers are Arabic, whatever the language of the screen

export interface RepairPrintContext {
  /** From `usePrintedStore`. */
  store: PrintedStore
  money: MoneyFormatter
  terms: string
  /**
   * Read by the ticket card alone, where null prints as no technician.
   */
  technicianName: string | null
  /** The store adds tax at the till; the customer must not read less than is paid then. */
  isTaxed?: boolean
  /**
   * Gives the tax on the items as an amount, not a rate. Without it the card counts 0, even when
   * `isTaxed` changes the labels.
   */
  taxOn?: (items: readonly RepairItem[]) => number
}

/**
 * Any falsy value, the empty string too, leaves the whole row out of the paper.
 */
type Row = readonly [label: string, html: string | false | null]

/**
 * Arrival falls back to the creation time. A missing name or problem prints a dash, while a
 * missing serial, missing accessories or a false warranty drops the row.
 */
function ticketRows(ticket: RepairTicket): Row[] {
  const { customer_name: name, customer_phone: phone, serial, accessories, source_invoice: invoice } = ticket
  return [
    ['رقم التذكرة', `<b>${printedText(ticket.ticket_number)}</b>`],
    ['تاريخ الاستلام', printedText(formatDateTime(ticket.received_at ?? ticket.created_at))],
    ['العميل', printedText([name || '—', phone].filter(Boolean).join(' — '))],
    ['الجهاز / المركبة', printedText(ticket.device)],
    ['السيريال / IMEI', serial && printedText(serial)],
    ['العطل المُبلَغ عنه', printedText(ticket.problem || '—')],
    ['الملحقات المستلَمة', accessories && printedText(accessories)],
    ['الضمان', ticket.is_warranty && `مطالبة ضمان${invoice ? ` — فاتورة ${printedText(invoice)}` : ''}`],
    ['الحالة', repairStatusInfo(ticket.status).label],
  ]
}

const rowsTable = (rows: readonly Row[]) =>
  `<table class="ticket">${rows.map(([label, html]) => (html ? `<tr><th>${label}</th><td>${html}</td></tr>` : '')).join('\n')}</table>`

/**
 * `pre-line` keeps the line breaks that were typed into notes, problems and terms, which HTML
 * would otherwise fold into spaces.
 */
const page = (store: PrintedStore, title: string, tag: string, body: string) =>
  documentPage({
    title,
    style: `@page { margin: 10mm; }
.title b { display: inline-block; padding: 3px 12px; border-radius: 4px; background: #12203a; color: #fff; font-size: 14px; }
.ticket { margin-bottom: 12px; }
.ticket th { width: 32%; }
.ticket td { white-space: pre-line; }
.terms { padding: 8px 10px; border: 1px dashed #4b5768; font-size: 11px; white-space: pre-line; }
.mark { color: #4b5768; font-size: 10px; }`,
    body: `${documentHead(store, tag)}\n${body}`,
  })

const taxNote = (isTaxed = false) => (isTaxed ? ' قبل الضريبة' : '')

/** Handed to the customer when the device is taken in. */
export function repairIntakeReceiptHtml(
  ticket: RepairTicket,
  { store, money, terms, isTaxed }: RepairPrintContext,
) {
  // An amount of 0 is not printed: with an estimate of 0 and a deposit of 300, only the deposit
  // gets a row.
  const rows: Row[] = [
    ...ticketRows(ticket),
    [`التقدير المبدئي${taxNote(isTaxed)}`, ticket.estimate > 0 && printedText(money.format(ticket.estimate))],
    ['موعد الوعد بالتسليم', ticket.promised_at && printedText(formatDateTime(ticket.promised_at))],
    ['العربون المدفوع', ticket.deposit > 0 && printedText(money.format(ticket.deposit))],
  ]
  return page(
    store,
    `إيصال استلام ${ticket.ticket_number}`,
    '<b>إيصال استلام جهاز</b>',
    `${rowsTable(rows)}
<p class="terms"><strong>الشروط:</strong> ${printedText(terms)}</p>
<div class="signatures"><span>توقيع العميل</span><span>موظف الاستلام</span></div>`,
  )
}

/** The sheet that stays with the device in the workshop. */
export function repairTicketCardHtml(
  ticket: RepairTicket,
  items: readonly RepairItem[],
  { store, money, technicianName, isTaxed, taxOn = () => 0 }: RepairPrintContext,
) {
  const rows: Row[] = [
    ...ticketRows(ticket),
    ['الفني', printedText(technicianName || 'بلا فني')],
    ['التشخيص', printedText(ticket.diagnosis || '—')],
    ['موعد الوعد', ticket.promised_at && printedText(formatDateTime(ticket.promised_at))],
    ['ملاحظات', ticket.notes && printedText(ticket.notes)],
  ]
  // This sum is before tax; tax enters only into what is left to pay.
  const total = repairItemsTotal(items)
  // The deposit and the rest appear only while some deposit is held. Items of 200, tax of 30 and a
  // deposit of 100 leave 130; items of 260 against a deposit of 300 leave 0, not a negative sum.
  const sums = [
    [`الإجمالي${taxNote(isTaxed)}`, total],
    ...(heldOf(ticket) > 0
      ? ([
          ['العربون', heldOf(ticket)],
          [isTaxed ? 'المتبقي شامل الضريبة' : 'المتبقي', leftToPay(ticket, total, taxOn(items))],
        ] as const)
      : []),
  ] as const
  const lines = printedTable({
    columns: ['البند', 'الكمية', 'السعر', 'المبلغ'],
    rows: items.map((item) => [
      item.is_service ? `${item.product_name} (أجرة/خدمة)` : item.product_name,
      String(item.qty),
      money.format(item.unit_price),
      money.format(repairLineTotal(item)),
    ]),
  })
  const footer = `<dl class="sums">${sums.map(([label, sum]) => `<div><dt>${label}</dt><dd>${printedText(money.format(sum))}</dd></div>`).join('')}</dl>`
  return page(
    store,
    `تذكرة ${ticket.ticket_number}`,
    `<b>${printedText(ticket.ticket_number)}</b><p>بطاقة تذكرة صيانة</p>`,
    `${rowsTable(rows)}
${items.length > 0 ? `${lines}${footer}` : '<p class="mark">لا بنود بعد</p>'}`,
  )
}
