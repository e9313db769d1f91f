/*
 * Lists bank statements as cards with their state, balances and number of lines, and offers
 * deletion to those who may write. The statements come in through `query`; their ids feed a second
 * query for the line counts, so the cards can appear before the counts do. Opening a statement is
 * left to the parent, while deletion runs here and then refreshes the shared bank queries.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { IconButton } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  type BankStatement,
  bankReconciliationService,
  isStatementOpen,
  statementPeriodText,
  statementTitle,
} from './bank-statements.ts'
import { bankQueries, useStatementCounts } from './use-bank-statements.ts'

interface StatementsListProps {
  query: UseQueryResult<BankStatement[]>
  mayWrite: boolean
  onOpen: (statement: BankStatement) => void
}

/** The newest period first. */
export function StatementsList({ query, mayWrite, onOpen }: StatementsListProps) {
  const api = useApi()
  // While there are no ids the count query stays disabled. Until a first answer `counts` is
  // undefined and the card leaves the number out; afterwards an id without an entry counts as 0.
  // With counts of { a: 12 }, statement a shows 12 and statement b shows 0.
  const { data: counts } = useStatementCounts(query.data?.map(({ id }) => id) ?? [])
  // One action serves all cards: the statement is passed to `run`, so both the question and the
  // call know which one is meant. The refresh covers statements, lines and the journal queries,
  // since `bankQueries` joins all three.
  const remove = useAction({
    call: ({ id }: BankStatement, key) => bankReconciliationService.deleteStatement(api, id, key),
    confirm: (statement) => ({
      title: 'حذف الكشف',
      body: `حذف «${statementTitle(statement)}» وكل أسطره؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'حُذف الكشف',
    failure: 'تعذّر حذف الكشف',
    refresh: bankQueries,
  })
  return (
    <ListBody
      query={query}
      rows={query.data}
      rowKey={({ id }) => id}
      onRowClick={onOpen}
      cardsClassName="lg:grid-cols-2"
      card={(statement) => (
        <StatementCard
          statement={statement}
          count={counts && (counts[statement.id] ?? 0)}
          onDelete={mayWrite ? () => void remove.run(statement) : undefined}
        />
      )}
      empty={{ icon: 'statement', title: 'لا توجد كشوف لهذا الحساب' }}
    />
  )
}

interface StatementCardProps {
  statement: BankStatement
  /**
   * Undefined means not known yet and hides the number; 0 is a real count and is shown.
   */
  count: number | undefined
  /**
   * Undefined removes the delete button from the card.
   */
  onDelete: (() => void) | undefined
}

/**
 * The period stands in the notes just when the statement has a name that is more than blanks.
 * Otherwise StatementName already uses the period as the title, and it would appear twice.
 */
function StatementCard({ statement, count, onDelete }: StatementCardProps) {
  const money = useMoney()
  // Drives icon, colour and badge together, so the three cannot disagree.
  const isOpen = isStatementOpen(statement)
  return (
    <RowCard
      title={
        <span className="flex min-w-0 items-center gap-2">
          <Icon
            name={isOpen ? 'pending' : 'check_circle'}
            className={isOpen ? 'text-primary' : 'text-success'}
          />
          <StatementName statement={statement} />
          <ToneBadge tone={isOpen ? 'primary' : 'success'}>{isOpen ? 'مفتوح' : 'مُسوّى'}</ToneBadge>
        </span>
      }
      notes={
        <>
          {statement.name?.trim() && (
            <>
              <span className="num">{statementPeriodText(statement)}</span> ·
            </>
          )}
          <span>افتتاحي {money.format(statement.opening_balance)}</span> ·
          <span>ختامي {money.format(statement.closing_balance)}</span>
          {count !== undefined && (
            <>
              · <span>{count} سطراً</span>
            </>
          )}
        </>
      }
      actions={onDelete && <IconButton icon="delete" tone="danger" title="حذف" onClick={onDelete} />}
    />
  )
}

/** Its name, or else its period, which is read from the left in every language. */
export const StatementName = ({ statement }: { statement: BankStatement }) =>
  statement.name?.trim() ? (
    <Name>{statementTitle(statement)}</Name>
  ) : (
    <span className="num">{statementPeriodText(statement)}</span>
  )
