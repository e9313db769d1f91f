/*
 * Lays out a year's budget as one row per account, with a figure for each month, a total and, when
 * editing is allowed, a button. It fetches nothing itself: the parent passes the accounts and a
 * lookup from account to budget, and the month cells, the total and the button label all go
 * through that lookup. The total and edit pieces are shared by the table and the card, so both
 * show the same content. The filter for accounts that take a budget is exported for the parent,
 * which applies it before passing the rows in.
 */
import { useMoney } from '#src/core/app-store.ts'
import { type Account, leafAccounts } from '#src/domain/accounting/accounts.ts'
import { type Budget, budgetMonthShortNames, takesBudget } from '#src/domain/accounting/budgets.ts'
import { Button } from '#src/ui/button.tsx'
import { ListBody, type ListBodyProps } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'

/** Income and costs that no other account divides further. */
export const budgetedAccounts = (accounts: readonly Account[]): Account[] =>
  leafAccounts(accounts).filter(takesBudget)

interface BudgetSetupProps {
  query: ListBodyProps<Account>['query']
  accounts: readonly Account[] | undefined
  /**
   * Undefined means the account has no budget yet: its figures become dashes and its button offers
   * to add instead of edit.
   */
  budgetOf: (account: Account) => Budget | undefined
  /** Absent for those who only read. */
  onEdit: ((account: Account) => void) | undefined
}

/** The year's plan, a line for each account and a column for each month. */
export function BudgetSetup({ query, accounts, budgetOf, onEdit }: BudgetSetupProps) {
  const money = useMoney()
  const nothing = <span className="text-hint">-</span>
  const total = (account: Account) => {
    const budget = budgetOf(account)
    // Only a missing budget gives the dash here; a budget that adds up to 0 is still formatted as
    // money.
    return budget ? <b className="num">{money.format(budget.total)}</b> : nothing
  }
  const edit = (account: Account) => (
    <Button size="sm" variant="ghost" onClick={() => onEdit?.(account)}>
      {budgetOf(account) ? 'تعديل' : 'إضافة'}
    </Button>
  )
  return (
    <ListBody
      dense
      query={query}
      rows={accounts}
      rowKey={({ code }) => code}
      onRowClick={onEdit}
      columns={[
        {
          key: 'account',
          header: 'الحساب',
          minWidth: '11rem',
          pinned: true,
          cell: (account) => <AccountLabel {...account} />,
        },
        ...budgetMonthShortNames.map((header, month) => ({
          key: header,
          header,
          align: 'figure' as const,
          // The column's index picks the amount, so amounts_json must follow the order of
          // budgetMonthShortNames, with index 0 for the first name. An amount of 0 is falsy and
          // shows the same dash as a missing budget.
          cell: (account: Account) => {
            const amount = budgetOf(account)?.amounts_json[month]
            return amount ? <span className="num text-xs">{money.number(amount)}</span> : nothing
          },
        })),
        { key: 'total', header: 'الإجمالي', align: 'figure', cell: total },
        ...(onEdit ? [{ key: 'edit', align: 'end' as const, cell: edit }] : []),
      ]}
      card={(account) => (
        <RowCard
          title={<AccountLabel {...account} />}
          end={total(account)}
          actions={onEdit && edit(account)}
        />
      )}
      empty={{ icon: 'budget', title: 'لا توجد حسابات إيرادات أو مصروفات ورقية' }}
    />
  )
}

export const AccountLabel = ({ code, name }: Pick<Account, 'code' | 'name'>) => (
  <span className="flex min-w-0 items-baseline gap-2">
    <span className="num font-mono text-secondary text-xs">{code}</span>
    <Name shipped className="font-semibold">
      {name}
    </Name>
  </span>
)
