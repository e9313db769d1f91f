/*
 * Takes opening balances as CSV text, previews them and hands them to the caller as one amount per
 * account code. CsvImportDialog runs the flow: parseOpeningCsv turns the text into rows, which
 * feed the preview, its totals and the consent line, and on saving go to onApply with the number
 * of skipped lines. The same money rounding is used for parsing and for the totals.
 */
import { useMoney } from '#src/core/app-store.ts'
import type { Account } from '#src/domain/accounting/accounts.ts'
import {
  isImportableOpeningRow,
  type OpeningAmounts,
  type OpeningCsvRow,
  openingTotals,
  parseOpeningCsv,
} from '#src/domain/accounting/opening-balances.ts'
import { CsvImportDialog } from '#src/ui/csv-import-dialog.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { Name } from '#src/ui/name.tsx'

export interface OpeningCsvImportDialogProps {
  /** Those that take an opening amount. */
  accounts: readonly Account[]
  onClose: () => void
  /** Gets the balances that can be taken, and how many lines can't. */
  onApply: (amounts: OpeningAmounts, skipped: number) => void
}

/** Opening balances from a spreadsheet. It fills the page and posts nothing. */
export function OpeningCsvImportDialog({ accounts, onClose, onApply }: OpeningCsvImportDialogProps) {
  const money = useMoney()
  const round = (amount: number) => money.round(amount)
  // Keyed by code, so a code that came twice would keep its last amount. Totals and saving both
  // pass through this map: 1101 with 5000 and 2103 with 1200 become { 1101: 5000, 2103: 1200 }.
  const amountsOf = (rows: readonly OpeningCsvRow[]): OpeningAmounts =>
    Object.fromEntries(rows.map(({ code, amount }) => [code, amount]))
  const totals = (rows: readonly OpeningCsvRow[]) => openingTotals(amountsOf(rows), accounts, round)
  // Builds the debit and the credit column from one rule: a row fills the one that matches its
  // nature. With debitNature false and amount 1200, the credit cell shows 1200 and the debit cell
  // stays empty.
  const column = (key: string, header: string, isDebit: boolean): DataTableColumn<OpeningCsvRow> => ({
    key,
    header,
    align: 'figure',
    cell: ({ debitNature, amount }) =>
      debitNature === isDebit && amount > 0 && <span className="num">{money.number(amount)}</span>,
  })

  return (
    <CsvImportDialog<OpeningCsvRow>
      onClose={onClose}
      title="لصق نص CSV"
      hint="الأعمدة: الكود، ثم مدين ودائن، أو الرصيد وحده."
      example={'الكود,مدين,دائن\n1101,5000,\n2103,,1200'}
      read={(text) => parseOpeningCsv(text, accounts, round)}
      preview={{
        title: 'معاينة الأرصدة الافتتاحية',
        rowKey: ({ line }) => String(line),
        // The parser's own problem goes first; a row without one may still have nothing to import
        // and is then marked as skipped.
        problem: (row) => row.problem ?? (isImportableOpeningRow(row) ? null : 'بلا رصيد — يُتخطى'),
        ready: 'سيُحمَّل',
        summary: (good, all, rows) => {
          const { debit, credit, diff } = totals(rows)
          return (
            <>
              <p>
                {`صالح للاستيراد: ${good} من ${all} صفاً · إجمالي مدين: ${money.format(debit)} · إجمالي دائن: ${money.format(credit)}`}
              </p>
              {diff === 0 ? (
                <p className="text-primary-ink">الملف متوازن (مدين = دائن)</p>
              ) : (
                <p className="text-danger">{`غير متوازن — الفرق ${money.format(Math.abs(diff))}`}</p>
              )}
            </>
          )
        },
        consent: (rows) => (totals(rows).diff === 0 ? null : 'سيُوازن الفرق على 3101 رأس المال'),
        columns: [
          { key: 'code', header: 'الكود', ltr: true, cell: (row) => row.code },
          { key: 'name', header: 'الحساب', cell: (row) => <Name shipped>{row.name}</Name> },
          column('debit', 'مدين', true),
          column('credit', 'دائن', false),
        ],
      }}
      save={async (rows, skipped) => onApply(amountsOf(rows), skipped)}
    />
  )
}
