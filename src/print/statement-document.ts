// untranslated file: documents have the language of the store's receipts, whatever the language of the screen
import { formatDate } from '#src/core/dates.ts'
import type { Currency } from '#src/core/money.ts'
import { documentHead, documentPage } from '#src/ui/printable-document.ts'
import { printedText } from '#src/ui/report-print.ts'
import type { ReceiptLanguage } from './receipt-settings.ts'
import { receiptBilingual } from './receipt-texts.ts'

/** What vouchers and statements say of the store. */
export interface DocumentPrintContext {
  businessName: string
  taxNumber: string
  logo?: string | null
  currency: Currency
  /** An amount with its currency. */
  fmt: (amount: number) => string
  lang: ReceiptLanguage
}

/**
 * Entries are printed and added up in the order given, so the caller sorts them.
 */
export interface StatementPrintData {
  /** A customer or a supplier. */
  partyName: string
  /**
   * Null and 0 alike start the balance at zero and print no opening row; a negative opening is
   * printed.
   */
  opening: number | null
  periodLabel: string | null
  entries: {
    /**
     * Null leaves the cell blank.
     */
    date: string | null
    description: string
    debit: number
    credit: number
    reference: string | null
  }[]
}

/** The account of a customer or supplier with its running balance, as a page to print. */
export function statementHtml(
  { partyName, opening, periodLabel, entries }: StatementPrintData,
  context: DocumentPrintContext,
): string {
  const { fmt, lang } = context
  const label = (arabic: string, english: string) => receiptBilingual(lang, arabic, english)
  // For the debit and credit columns only: a balance of zero is printed as an amount, not as a
  // dash.
  const amount = (value: number) => (value === 0 ? '-' : printedText(fmt(value)))
  // Cells go in as markup, just as they come, so text has to pass through printedText before it
  // gets here.
  const row = (cells: readonly string[]) => `<tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr>`

  // Carried from row to row by the map below, which therefore has to run once and in order. From
  // an opening of 100, a debit of 50 gives 150 and a credit of 30 then gives 120.
  let balance = opening ?? 0
  const rows = entries.map(({ date, description, debit, credit, reference }) => {
    balance += debit - credit
    const source = reference ? ` <small>${printedText(reference)}</small>` : ''
    return row([
      date ? printedText(formatDate(date)) : '',
      printedText(description) + source,
      amount(debit),
      amount(credit),
      `<b>${printedText(fmt(balance))}</b>`,
    ])
  })
  // The balance already began with the opening, so this row only shows it and adds nothing. It is
  // put in front after the entries are done.
  if (opening) {
    const name = `<b>${printedText(label('رصيد افتتاحي', 'Opening balance'))}</b>`
    rows.unshift(row(['', name, '-', '-', `<b>${printedText(fmt(opening))}</b>`]))
  }

  // The order is that of the cells in each row, and the widths in the style count on it too.
  const columns = [
    label('التاريخ', 'Date'),
    label('البيان', 'Description'),
    label('مدين', 'Debit'),
    label('دائن', 'Credit'),
    label('الرصيد', 'Balance'),
  ]
  // Built after the rows, when balance has reached its closing value. The two totals leave the
  // opening out: with 100 at the start, 50 debit and 30 credit, the balance is 120 and not 20.
  const sums = [
    [label('إجمالي المدين', 'Total debit'), sumOf(entries, 'debit')],
    [label('إجمالي الدائن', 'Total credit'), sumOf(entries, 'credit')],
    [label('الرصيد', 'Balance'), balance],
  ] as const
  const heading = `${label('كشف حساب', 'Account Statement')}: ${partyName}`
  const period = periodLabel ? `<p>${printedText(periodLabel)}</p>` : ''
  return documentPage({
    title: `${label('كشف حساب', 'Statement')}: ${partyName}`,
    style: statementStyle,
    body: `${documentHead(
      { name: context.businessName, logo: context.logo, taxNumber: context.taxNumber },
      `<h1>${printedText(heading)}</h1>${period}`,
      label('الرقم الضريبي', 'VAT No.'),
    )}
<table><thead><tr>${columns.map((name) => `<th>${printedText(name)}</th>`).join('')}</tr></thead>
<tbody>${rows.join('\n')}</tbody></table>
<dl class="totals">${sums.map(([name, value]) => `<div><dt>${printedText(name)}</dt><dd>${printedText(fmt(value))}</dd></div>`).join('')}</dl>`,
  })
}

/**
 * No entries give 0, so an empty statement still has its totals.
 */
const sumOf = (entries: StatementPrintData['entries'], side: 'debit' | 'credit') =>
  entries.reduce((sum, entry) => sum + entry[side], 0)

/**
 * Columns are styled by position. The fixed widths take 60%, which leaves 40% for the description;
 * a column added or moved needs these numbers changed. The break rule keeps the totals together on
 * one page.
 */
const statementStyle = `@page { margin: 10mm; }
@media screen { body { margin: 14mm; } }
thead th { background: #12203a; color: #fff; text-align: center; }
th:nth-child(1) { width: 14%; }
th:nth-child(3), th:nth-child(4) { width: 15%; }
th:nth-child(5) { width: 16%; }
td:nth-child(n + 3) { text-align: center; white-space: nowrap; }
small { color: #4b5768; font-size: 10px; }
.totals { display: flex; align-items: baseline; justify-content: space-between; margin-top: 12px; padding: 8px 10px; border: 1px solid #c9d2d8; break-inside: avoid; }
.totals div:last-child { font-size: 16px; }`
