/*
 * Computes one running statement from the lines on each render and feeds it to everything shown:
 * the list rows, the sums in the footer and the table that is printed or exported. Figures on the
 * screen and on paper therefore come from the same calculation. The caller does the loading and
 * hands in both the query state and the lines. Depending on `exports`, the footer offers either
 * the export button or the print button, and both stay disabled while there are no rows.
 */
import { useMoney } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { formatDate } from '#src/core/dates.ts'
import { Button } from '#src/ui/button.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, type ListBodyProps } from '#src/ui/list-body.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { DialogSums, SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  amountOrDash,
  runningStatement,
  type StatementLine,
  type StatementPaper,
  statementTable,
} from './running-statement.ts'

/**
 * The component takes its own fields out of the props by name and passes the rest on to
 * `statementTable` as the paper. A field added here must be taken out there too, or it travels
 * along with the paper.
 */
export interface StatementDialogProps extends StatementPaper {
  partyName: string
  /**
   * Undefined until loaded. The footer then treats the statement as empty, but the list receives
   * undefined rather than an empty array.
   */
  lines: readonly StatementLine[] | undefined
  /**
   * Typed over unknown rows because the list shows the computed rows, not what the query itself
   * holds.
   */
  query: ListBodyProps<unknown>['query']
  /**
   * A caption, like `creditTotal`: the amounts beside them come from the statement.
   */
  debitTotal: string
  creditTotal: string
  /**
   * Names the closing sum in the footer only; the balance column keeps its own header.
   */
  balanceLabel?: string
  empty?: ListBodyProps<unknown>['empty']
  /** It can be saved as well as printed: somebody works with its lines. */
  exports?: boolean
  onClose: () => void
}

/** The account of a customer or supplier with its running balance, to read and to print. */
export function StatementDialog({
  partyName,
  lines,
  query,
  debitTotal,
  creditTotal,
  balanceLabel = 'الرصيد',
  empty = { icon: 'statement', title: 'لا توجد حركات' },
  exports = false,
  onClose,
  ...paper
}: StatementDialogProps) {
  const money = useMoney()
  const businessName = useBusinessName()
  // Missing lines count as none, so the sums and `isEmpty` can be worked out before the data has
  // arrived.
  const statement = runningStatement(lines ?? [])
  const isEmpty = statement.rows.length === 0
  const print = useAction({
    async call() {
      // The printing code is loaded on the first click. Importing it inside the action makes a
      // failed load end like a failed print, with the same message.
      const { printReport } = await import('#src/ui/report-print.ts')
      // Awaited so that the button stays busy until printing has ended.
      await printReport(statementTable(partyName, statement, paper, money), businessName)
    },
    failure: 'فشلت الطباعة',
  })
  return (
    <Modal
      open
      size="xl"
      onClose={onClose}
      title={<RecordTitle what="كشف حساب:" name={partyName} />}
      footer={
        <>
          {!isEmpty && (
            <DialogSums
              total={<SummaryRow bold label={balanceLabel} value={money.format(statement.balance)} />}
            >
              <SummaryRow label={debitTotal} value={money.format(statement.debit)} />
              <SummaryRow label={creditTotal} value={money.format(statement.credit)} />
            </DialogSums>
          )}
          {exports ? (
            <ExportButton
              size="md"
              disabled={isEmpty}
              payload={() => statementTable(partyName, statement, paper, money)}
            />
          ) : (
            <Button icon="print" disabled={isEmpty} loading={print.busy} onClick={() => void print.run()}>
              طباعة
            </Button>
          )}
          <Button onClick={onClose}>إغلاق</Button>
        </>
      }
    >
      <ListBody
        dense
        query={query}
        rows={lines && statement.rows}
        rowKey={({ id }) => id}
        empty={empty}
        columns={[
          { key: 'date', header: 'التاريخ', ltr: true, cell: (row) => formatDate(row.entry_date) },
          {
            key: 'what',
            header: 'البيان',
            minWidth: '11rem',
            cell: (row) => (
              <Name written className="whitespace-normal">
                {row.description}
              </Name>
            ),
          },
          {
            key: 'debit',
            header: paper.debit,
            align: 'figure',
            // Only a debit above zero is red. On the narrow card one signed figure replaces both
            // columns: a debit of 0 and a credit of 50 show as -50, without the red.
            cell: (row) => (
              <span className={`num ${row.debit > 0 ? 'text-danger' : ''}`}>
                {amountOrDash(row.debit, money)}
              </span>
            ),
          },
          {
            key: 'credit',
            header: paper.credit,
            align: 'figure',
            cell: (row) => <span className="num">{amountOrDash(row.credit, money)}</span>,
          },
          {
            key: 'balance',
            header: 'الرصيد',
            align: 'figure',
            // Formatted even at zero, where the debit and credit columns go through
            // `amountOrDash`.
            cell: (row) => <span className="num font-bold">{money.format(row.balance)}</span>,
          },
        ]}
        card={(row) => (
          <div className="flex items-center gap-3 text-sm">
            <div className="min-w-0 flex-1">
              <Name written className="whitespace-normal">
                {row.description}
              </Name>
              <span className="num block w-fit text-secondary text-xs">{formatDate(row.entry_date)}</span>
            </div>
            <span className="text-end">
              <span className={`num block ${row.debit > 0 ? 'text-danger' : ''}`}>
                {money.format(row.debit - row.credit)}
              </span>
              <span className="num block text-secondary text-xs">{money.format(row.balance)}</span>
            </span>
          </div>
        )}
      />
    </Modal>
  )
}
