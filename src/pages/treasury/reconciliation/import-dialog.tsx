/*
 * Takes bank lines as pasted CSV text, imports them into one statement and tells how it went. The
 * shared CSV dialog calls `read` to parse the text and `save` to send the rows. The parser's
 * skipped rows and errors are kept aside in between, because the dialog receives rows only, and
 * they join the closing message.
 */
import { useMoney } from '#src/core/app-store.ts'
import { toldTogether } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import { CsvImportDialog } from '#src/ui/csv-import-dialog.tsx'
import { toast } from '#src/ui/toast.tsx'
import { type BankStatement, bankReconciliationService } from './bank-statements.ts'
import { type ParsedStatement, type ParsedStatementLine, parseBankStatementCsv } from './statement-file.ts'
import { bankQueries } from './use-bank-statements.ts'

interface ImportDialogProps {
  statement: BankStatement
  onClose: () => void
}

/** Lines from a bank's file, or as they were copied from its page. */
export function ImportDialog({ statement, onClose }: ImportDialogProps) {
  const api = useApi()
  const { decimals } = useMoney()
  const { from_date: from, to_date: to } = statement
  let read: ParsedStatement = { lines: [], skipped: 0, errors: [] }

  async function save(lines: readonly ParsedStatementLine[]): Promise<void> {
    const { skipped, errors } = read
    const added = await bankReconciliationService.importLines(api, statement.id, lines)
    // Rows the parser skipped plus those the store did not add: 1 skipped, 5 sent and 3 added
    // leave out 1 + 5 - 3 = 3.
    const leftOut = skipped + lines.length - added
    // ISO days compare as text, and both ends belong to the period.
    const outside = lines.filter(({ date }) => date < from || date > to).length
    // Only the first error is told, and parts that do not apply are passed as false or undefined.
    const message = toldTogether(
      `نتيجة الاستيراد — أُضيف: ${added} سطراً · تُخطّي: ${leftOut} سطراً`,
      outside > 0 && `منها ${outside} سطراً خارج فترة الكشف`,
      errors[0],
    )
    // Lines that the account already holds are no cause for a warning.
    if (outside > 0 || errors.length > 0) toast.warning(message)
    else toast.success(message)
  }

  return (
    <CsvImportDialog<ParsedStatementLine>
      onClose={onClose}
      title="لصق نص الكشف"
      hint="الصق أسطر الكشف بصيغة CSV — تاريخ، بيان، مرجع، مبلغ (أو سحب ودائن)."
      example="2026-04-02,رسوم تحويل,REF1,-25.50"
      read={(text) => {
        // The currency's decimals and the statement's period go to the parser with the text.
        read = parseBankStatementCsv(text, decimals, { from, to })
        return { rows: read.lines }
      }}
      save={save}
      refresh={bankQueries}
    />
  )
}
