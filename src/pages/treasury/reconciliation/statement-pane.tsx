/*
 * Shows the lines of one bank statement with their match state and lets the user narrow them to
 * those still open. The parent owns the query, the chosen line and the actions; the filter switch
 * is the sole state kept here. Lines go from the query through the filter to ListBody, which
 * receives them both as columns and as a card built from the same small parts. Clicks travel back
 * up through `edit`, and without it the rows have neither a click handler nor buttons.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { useState } from 'react'
import { formatDate } from '#src/core/dates.ts'
import { IconButton } from '#src/ui/button.tsx'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { type BankStatementLine, isLineMatched } from './bank-statements.ts'
import { MovementText, PaneHead, SignedAmount, widest } from './pane-parts.tsx'

/**
 * Each handler receives the whole line, so the parent need not look it up again by id.
 */
type Act = (line: BankStatementLine) => void

interface StatementPaneProps {
  query: UseQueryResult<BankStatementLine[]>
  /**
   * Its id marks the selected row; null marks none.
   */
  chosen: BankStatementLine | null
  isBusy: boolean
  /** Absent where the statement is only to be read. */
  edit: { choose: Act; unmatch: Act; post: Act; remove: Act } | undefined
}

/** What the bank says, day by day. */
export function StatementPane({ query, chosen, isBusy, edit }: StatementPaneProps) {
  const [onlyOpen, setOnlyOpen] = useState(false)
  const lines = query.data
  // Before the data arrives this is an empty array, so the counts below read 0 and the filter
  // button stays hidden.
  const open = lines?.filter((line) => !isLineMatched(line)) ?? []
  // The filter holds just while something is open. With 5 lines and 1 open it shows 1 row; once
  // that one is matched, `open` is empty and all 5 return, although `onlyOpen` is still true.
  // Without this the list would end up empty and the button to leave the filter would be gone.
  const isFiltered = onlyOpen && open.length > 0
  // Used by the table column and by the card alike, so both offer the same actions. Gives
  // undefined when `edit` is absent.
  const buttons = (line: BankStatementLine) => edit && <LineButtons line={line} edit={edit} isBusy={isBusy} />
  const columns: DataTableColumn<BankStatementLine>[] = [
    {
      key: 'what',
      header: 'البيان',
      ...widest,
      cell: (line) => (
        <MovementText
          what={<Description line={line} />}
          notes={[formatDate(line.line_date), line.reference]}
        />
      ),
    },
    {
      key: 'amount',
      header: 'المبلغ',
      align: 'figure',
      cell: (line) => <SignedAmount amount={line.amount} />,
    },
    { key: 'state', header: 'الحالة', cell: (line) => <LineBadge line={line} /> },
  ]
  // Added last and just for an editable statement, so a read-only table has no empty column at its
  // end.
  if (edit) columns.push({ key: 'act', cell: buttons })
  return (
    <section className="flex min-h-0 min-w-0 flex-col gap-1.5 [&>.fills]:min-h-0">
      <div className="flex items-center justify-between gap-2">
        <PaneHead>{`أسطر كشف البنك (${lines?.length ?? 0})`}</PaneHead>
        {open.length > 0 && open.length < (lines?.length ?? 0) && (
          <button
            type="button"
            onClick={() => setOnlyOpen(!onlyOpen)}
            className="touch-target font-bold text-accent-ink text-xs hover:underline"
          >
            {isFiltered ? 'عرض كل الأسطر' : `عرض غير المطابَق فقط (${open.length})`}
          </button>
        )}
      </div>
      <ListBody
        dense
        query={query}
        rows={isFiltered ? open : lines}
        rowKey={({ id }) => id}
        selectedKey={chosen?.id ?? null}
        onRowClick={edit?.choose}
        columns={columns}
        card={(line) => (
          <RowCard
            title={<Description line={line} />}
            notes={
              <>
                <span className="num">{formatDate(line.line_date)}</span>
                {line.reference && (
                  <span>
                    • <Name>{line.reference}</Name>
                  </span>
                )}
              </>
            }
            end={
              <span className="flex flex-col items-end gap-1">
                <SignedAmount amount={line.amount} />
                <LineBadge line={line} />
              </span>
            }
            actions={buttons(line)}
          />
        )}
        empty={{ icon: 'statement', title: 'لا توجد أسطر — استورد كشفاً' }}
      />
    </section>
  )
}

const Description = ({ line: { description } }: { line: BankStatementLine }) =>
  description ? <Name>{description}</Name> : <span className="text-hint">بلا بيان</span>

const LineBadge = ({ line }: { line: BankStatementLine }) =>
  isLineMatched(line) ? (
    <ToneBadge tone="success">مطابَق</ToneBadge>
  ) : (
    <ToneBadge tone="warning">غير مطابَق</ToneBadge>
  )

interface LineButtonsProps {
  line: BankStatementLine
  edit: NonNullable<StatementPaneProps['edit']>
  isBusy: boolean
}

/**
 * A matched line can be unmatched and an open one can be posted, never both at once; deletion is
 * offered in either state. `isBusy` disables every button here, so no second change starts from
 * them while one is running.
 */
const LineButtons = ({ line, edit, isBusy }: LineButtonsProps) => (
  <span className="flex justify-end">
    {isLineMatched(line) ? (
      <IconButton icon="undo" title="فكّ المطابقة" disabled={isBusy} onClick={() => edit.unmatch(line)} />
    ) : (
      <IconButton
        icon="edit_note"
        tone="primary"
        title="إنشاء قيد"
        disabled={isBusy}
        onClick={() => edit.post(line)}
      />
    )}
    <IconButton icon="delete" tone="danger" title="حذف" disabled={isBusy} onClick={() => edit.remove(line)} />
  </span>
)
