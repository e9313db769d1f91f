/*
 * Shows one page of the ledger lines still unreconciled for a statement, as table columns or as
 * cards, with a pager when there are more than a page holds. The chosen statement line and the
 * page number feed the query. The choice of a ledger line belongs to the parent: it comes in as
 * `chosen` and goes out through `onChoose`, while the page is the pane's only state of its own.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import type { BankStatement, BankStatementLine, UnreconciledLedgerLine } from './bank-statements.ts'
import { MovementText, PaneHead, SignedAmount, widest } from './pane-parts.tsx'
import { ledgerPageSize, useUnreconciledLedger } from './use-bank-statements.ts'

interface LedgerPaneProps {
  statement: BankStatement
  /** Chosen in the statement: what may be its pair is shown alone. */
  line: BankStatementLine | null
  chosen: UnreconciledLedgerLine | null
  /**
   * Undefined where the view may not be edited; the rows then have no click handler and nothing
   * can be chosen.
   */
  onChoose: ((row: UnreconciledLedgerLine) => void) | undefined
}

/** What the books know and no statement has confirmed yet. */
export function LedgerPane({ statement, line, chosen, onChoose }: LedgerPaneProps) {
  const money = useMoney()
  const of = line?.id ?? ''
  // The page is kept with the id of the line it was turned for, '' standing for no line. With page
  // 2 stored for line A, choosing line B gives page 0 in that same render, so no query goes out
  // for page 2 of B.
  const [turned, setTurned] = useState({ of, page: 0 })
  // Another choice begins on its first page.
  const page = turned.of === of ? turned.page : 0
  const query = useUnreconciledLedger(statement, line, page)
  // The count of the whole result is read off the first row; without rows it is 0 and the pager
  // stays away.
  const total = query.data?.[0]?.total_count ?? 0
  return (
    <section className="flex min-h-0 min-w-0 flex-col gap-1.5 [&>.fills]:min-h-0">
      <PaneHead note={line && `بمبلغ ${money.format(line.amount)}`}>
        {`أسطر الأستاذ غير المسوّاة (${total})`}
      </PaneHead>
      <ListBody
        dense
        query={query}
        rows={query.data}
        rowKey={({ line_id }) => line_id}
        selectedKey={chosen?.line_id ?? null}
        onRowClick={onChoose}
        columns={[
          {
            key: 'what',
            header: 'البيان',
            ...widest,
            cell: (row) => (
              <MovementText
                what={<Name written>{row.description}</Name>}
                notes={[row.entry_number, formatDate(row.entry_date)]}
              />
            ),
          },
          {
            key: 'amount',
            header: 'المبلغ',
            align: 'figure',
            cell: (row) => <SignedAmount amount={row.signed_amount} />,
          },
        ]}
        card={(row) => (
          <RowCard
            title={<Name written>{row.description}</Name>}
            notes={
              <span className="num">
                {row.entry_number} • {formatDate(row.entry_date)}
              </span>
            }
            end={<SignedAmount amount={row.signed_amount} />}
          />
        )}
        pager={
          total > ledgerPageSize
            ? { page, pageSize: ledgerPageSize, total, setPage: (next) => setTurned({ of, page: next }) }
            : undefined
        }
        empty={{
          icon: 'check_circle',
          title: 'لا توجد أسطر غير مسوّاة',
          hint:
            line &&
            'ليس في الدفاتر سطر بهذا المبلغ — إن كان فيها على سطرين فاستبدل سطر الكشف بسطرين، وإلا فأنشئ له قيداً',
        }}
      />
    </section>
  )
}
