/*
 * The workspace that pairs the lines of one bank statement with unreconciled ledger lines. It
 * holds the choice on both sides; the chosen statement line also goes to the ledger pane, whose
 * query depends on it. Matching, unmatching and deleting run through one shared action, whose
 * success refreshes the bank queries and whose busy state is handed to the match buttons, the
 * summary and the statement pane. Adding a line or posting an entry runs in a dialog with an
 * action of its own. Without the right to write, or once the statement is no longer open, the same
 * view only shows.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { CashBankAccount } from '#src/domain/accounting/cash-bank.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useTooNarrow } from '#src/ui/use-too-narrow.ts'
import { BalancesDialog } from './balances-dialog.tsx'
import {
  type BankStatement,
  type BankStatementLine,
  bankReconciliationService as bank,
  isLineMatched,
  isStatementOpen,
  statementPeriodText,
  statementTitle,
  type UnreconciledLedgerLine,
} from './bank-statements.ts'
import { ImportDialog } from './import-dialog.tsx'
import { LedgerPane } from './ledger-pane.tsx'
import { LineDialog } from './line-dialog.tsx'
import { LineEntryDialog } from './line-entry-dialog.tsx'
import { StatementPane } from './statement-pane.tsx'
import { StatementName } from './statements-list.tsx'
import { SummaryCard } from './summary-card.tsx'
import { bankQueries, useReconciliationSummary, useStatementLines } from './use-bank-statements.ts'

interface ReconcileViewProps {
  account: CashBankAccount
  accounts: readonly CashBankAccount[]
  statement: BankStatement
  mayWrite: boolean
  onBack: () => void
}

/**
 * Holds at most one open dialog. Only `entry` carries data, because the line to book comes from
 * the row that was clicked, not from the choice in `line`.
 */
type OpenDialog = { kind: 'balances' | 'line' | 'import' } | { kind: 'entry'; line: BankStatementLine } | null

/**
 * Used only when the panes don't fit side by side. One is then mounted at a time, and the choices
 * survive a switch because they live in the view.
 */
const panes = [
  { value: 'ledger', label: 'أسطر الأستاذ' },
  { value: 'statement', label: 'أسطر الكشف' },
] as const

/** One statement beside the books, until both say the same. */
export function ReconcileView({ account, accounts, statement, mayWrite, onBack }: ReconcileViewProps) {
  const api = useApi()
  const queries = useQueryClient()
  const money = useMoney()
  const lines = useStatementLines(statement.id)
  const summary = useReconciliationSummary(statement.id)
  // The two halves of a pair to be, chosen in either order. They hold whole rows rather than ids
  // because their amounts are compared.
  const [line, setLine] = useState<BankStatementLine | null>(null)
  const [booked, setBooked] = useState<UnreconciledLedgerLine | null>(null)
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const [pane, setPane] = useState<(typeof panes)[number]['value']>('statement')
  const panesRef = useRef<HTMLDivElement>(null)
  // Judged by the container of the panes, whose ref is attached in both layouts, so the check
  // doesn't lose its element when the layout changes.
  const isNarrow = useTooNarrow(panesRef, 760)
  // The right to write and an open statement are both needed. When false, the panes get no
  // handlers, so nothing can be chosen.
  const isEditable = mayWrite && isStatementOpen(statement)
  const close = () => setDialog(null)

  /** All that changes pairs goes through here, one at a time. */
  const change = useAction({
    // The work is a closure that gets the key from the action and must pass it on to the service,
    // so that a repeat of the same `what` can be recognised as the same request.
    call: ({ work }: Change, key) => work(key),
    success: (message) => message,
    failure: 'تعذّر تنفيذ العملية',
    refresh: bankQueries,
  })
  const run = (what: string, work: Change['work']) => change.run({ what, work })

  // Both choices are cleared once the service answers, because either row may just have been
  // paired and would no longer be free for a manual match.
  const autoMatch = () =>
    run('auto', async (key) => {
      const count = await bank.autoMatch(api, statement.id, 3, key)
      clear()
      return count === 0 ? 'لم يُطابَق أي سطر تلقائياً' : `طوبقت ${count} سطراً تلقائياً`
    })

  // The button is disabled without a pair; this check also narrows both values for the closure.
  // `what` joins both ids, so another pair is another change. Clearing comes after the awaited
  // call: if that fails, the choices stay and the user can try again.
  function match(): void {
    if (!line || !booked) return void toast.error('اختر سطراً من كل جانب أولاً')
    void run(`${line.id} ${booked.line_id}`, async (key) => {
      await bank.match(api, line.id, booked.line_id, key)
      clear()
      return 'تمت المطابقة'
    })
  }

  function clear(): void {
    setLine(null)
    setBooked(null)
  }

  // A second click on the chosen line drops it, and matched lines can't be chosen. A ledger line
  // chosen first is kept only if its amount is the same: with one of -25.50 chosen, a click on a
  // line of 100 drops it, since `match` itself doesn't compare amounts.
  function chooseLine(next: BankStatementLine): void {
    if (isLineMatched(next)) return
    setLine(next.id === line?.id ? null : next)
    // Only equal amounts can be a pair.
    if (booked && booked.signed_amount !== next.amount) setBooked(null)
  }

  return (
    <Page>
      <PageHeader
        onBack={onBack}
        backLabel="رجوع إلى الكشوف"
        title={
          <>
            <span className="max-md:sr-only">تسوية</span>{' '}
            <span className="max-md:text-sm">
              <StatementName statement={statement} />
            </span>
          </>
        }
        subtitle={
          <span className="truncate">
            <Name shipped>{account.name}</Name>
            {statement.name?.trim() && (
              <>
                {' · '}
                <span className="num">{statementPeriodText(statement)}</span>
              </>
            )}
          </span>
        }
        actions={
          <>
            {isEditable && (
              <Button size="sm" icon="edit" onClick={() => setDialog({ kind: 'balances' })}>
                تعديل أرصدة الكشف
              </Button>
            )}
            <ExportButton
              disabled={!lines.data?.length}
              payload={() =>
                exportOf(statement, lines.data ?? [], money.format, summary.data?.difference ?? 0)
              }
            />
            <Button
              size="sm"
              icon="refresh"
              loading={lines.isRefetching || summary.isRefetching}
              onClick={() => {
                for (const queryKey of bankQueries) void queries.invalidateQueries({ queryKey })
              }}
            >
              تحديث
            </Button>
          </>
        }
      />
      {!isStatementOpen(statement) && <Notice kind="success">كشف مُسوّى — للعرض فقط</Notice>}
      {summary.data && (
        <SummaryCard
          statement={statement}
          summary={summary.data}
          isEditable={isEditable}
          isBusy={change.busy}
        />
      )}
      {isEditable && (
        <FilterBar>
          <Button size="sm" icon="add" onClick={() => setDialog({ kind: 'line' })}>
            إضافة سطر
          </Button>
          <Button size="sm" icon="upload" onClick={() => setDialog({ kind: 'import' })}>
            استيراد CSV / لصق نص
          </Button>
          <Button size="sm" icon="auto_awesome" disabled={change.busy} onClick={() => void autoMatch()}>
            مطابقة تلقائية
          </Button>
          <Button
            size="sm"
            variant="primary"
            icon="link"
            disabled={!line || !booked || change.busy}
            onClick={match}
          >
            مطابقة يدوية
          </Button>
        </FilterBar>
      )}
      {isNarrow && <SegmentedControl label="الجانب" value={pane} onChange={setPane} options={panes} />}
      <div
        ref={panesRef}
        className={classNames(
          'fills grid min-h-0 gap-3 md:grid-rows-[minmax(0,1fr)]',
          !isNarrow && 'grid-cols-[minmax(0,5fr)_minmax(0,7fr)]',
        )}
      >
        {(!isNarrow || pane === 'ledger') && (
          <LedgerPane
            statement={statement}
            line={line}
            chosen={booked}
            onChoose={
              isEditable ? (row) => setBooked(row.line_id === booked?.line_id ? null : row) : undefined
            }
          />
        )}
        {(!isNarrow || pane === 'statement') && (
          <StatementPane
            query={lines}
            chosen={line}
            isBusy={change.busy}
            edit={
              isEditable
                ? {
                    choose: chooseLine,
                    unmatch: ({ id }) =>
                      void run(`unmatch ${id}`, async (key) => {
                        await bank.unmatch(api, id, key)
                        return 'فُكّت المطابقة'
                      }),
                    post: (wanted) => setDialog({ kind: 'entry', line: wanted }),
                    remove: ({ id }) =>
                      void run(`delete ${id}`, async (key) => {
                        await bank.deleteLine(api, id, key)
                        // Without this a deleted line could stay chosen, keep feeding the ledger
                        // query and be sent to `match`. Deleting another row leaves the choice
                        // alone.
                        if (line?.id === id) setLine(null)
                        return 'حُذف السطر'
                      }),
                  }
                : undefined
            }
          />
        )}
      </div>
      {dialog?.kind === 'balances' && <BalancesDialog statement={statement} onClose={close} />}
      {dialog?.kind === 'line' && <LineDialog statement={statement} onClose={close} />}
      {dialog?.kind === 'import' && <ImportDialog statement={statement} onClose={close} />}
      {dialog?.kind === 'entry' && (
        <LineEntryDialog
          line={dialog.line}
          bankCode={statement.account_code}
          accounts={accounts}
          onClose={() => {
            // Runs on cancel as well as after posting. The posted entry is matched with its line
            // at once, so a choice made before may be out of date.
            clear()
            close()
          }}
        />
      )}
    </Page>
  )
}

interface Change {
  /** Tells one change from another, so that only the same one counts as tried again. */
  what: string
  /** Answers what is said afterwards. */
  work: (key: string) => Promise<string>
}

/**
 * Takes the formatter and the difference as arguments, so it needs no hooks and can run when the
 * export is asked for. The five columns, the cells of each row and the footer share one order and
 * must be changed together.
 */
function exportOf(
  statement: BankStatement,
  lines: readonly BankStatementLine[],
  format: (amount: number) => string,
  difference: number,
): ExportTable {
  // Sums matched and unmatched lines alike. Rounding clears the residue of binary fractions: 0.1 +
  // 0.2 gives 0.30000000000000004, which becomes 0.3.
  const total = round4(lines.reduce((sum, { amount }) => sum + amount, 0))
  return {
    title: `التسوية البنكية — ${statementTitle(statement)}`,
    fileBaseName: 'bank_reconciliation',
    subtitle: `الحساب ${statement.account_code} · الفترة ${statementPeriodText(statement)} · الفرق ${format(difference)}`,
    columns: ['التاريخ', 'البيان', 'المرجع', 'المبلغ', 'الحالة'],
    rows: lines.map((line) => [
      formatDate(line.line_date),
      line.description ?? '',
      line.reference ?? '',
      format(line.amount),
      isLineMatched(line) ? 'مطابَق' : 'غير مطابَق',
    ]),
    footerTotals: ['الإجمالي', '', '', format(total), ''],
  }
}
