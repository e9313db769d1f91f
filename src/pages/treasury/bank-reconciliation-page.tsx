/*
 * Page that switches between two views by state: the list of statements for one bank account, and
 * the reconciliation of one opened statement. The accounts are loaded first, cash accounts are
 * filtered out, and the chosen account's code drives the statement query. Opening a row or
 * creating a statement sets the opened statement, which swaps the list for ReconcileView until its
 * back action clears it.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { type CashBankAccount, isCashAccount, useCashBankAccounts } from '#src/domain/accounting/cash-bank.ts'
import { Button } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { shippedName } from '#src/ui/name.tsx'
import { EmptyState, LoadingBlock } from '#src/ui/states.tsx'
import type { BankStatement } from './reconciliation/bank-statements.ts'
import { NewStatementDialog } from './reconciliation/new-statement-dialog.tsx'
import { ReconcileView } from './reconciliation/reconcile-view.tsx'
import { StatementsList } from './reconciliation/statements-list.tsx'
import { useBankStatements } from './reconciliation/use-bank-statements.ts'

/** The statements of each bank account, and the view in which one of them is held against the books. */
export default function BankReconciliationPage() {
  const mayWrite = useHasPermission('bank_reconciliation')
  const accounts = useCashBankAccounts()
  const [chosen, setChosen] = useState<string | null>(null)
  const [opened, setOpened] = useState<BankStatement | null>(null)
  const [isCreating, setCreating] = useState(false)
  // Empty both while loading and when there are no bank accounts; the loading flag tells the two
  // apart further down.
  const banks = accounts.data?.filter((account) => !isCashAccount(account)) ?? []
  // Nothing is stored until the user picks, so the first bank serves as the default. The same
  // fallback applies if the picked code is no longer in the list.
  const account = banks.find(({ code }) => code === chosen) ?? banks[0]
  // Has to stay above the early return below, because React requires the same hooks in the same
  // order on each render. The code is undefined while no bank is known.
  const statements = useBankStatements(account?.code)

  if (opened && account) {
    // Prefers the row from the query, so refreshed data reaches the open view. The copy stored on
    // opening is the fallback when the list is not loaded or lacks the row, as can happen just
    // after creation.
    const statement = statements.data?.find(({ id }) => id === opened.id) ?? opened
    // Keying by statement id gives another statement a fresh view with no local state carried
    // over. The accounts passed on are the full list, cash accounts included, not just the banks.
    return (
      <ReconcileView
        key={opened.id}
        {...{ account, statement, mayWrite }}
        accounts={accounts.data ?? []}
        onBack={() => setOpened(null)}
      />
    )
  }

  return (
    <Page>
      <PageHeader
        title="التسوية البنكية"
        actions={
          <>
            <Button
              size="sm"
              variant="ghost"
              icon="refresh"
              disabled={!account}
              loading={statements.isRefetching}
              onClick={() => void statements.refetch()}
            >
              تحديث
            </Button>
            {mayWrite && account && (
              <Button size="sm" variant="primary" icon="add" onClick={() => setCreating(true)}>
                كشف جديد
              </Button>
            )}
          </>
        }
      />
      {account ? (
        <>
          <BankChoice banks={banks} shown={account.code} onChoose={setChosen} />
          <StatementsList query={statements} mayWrite={mayWrite} onOpen={setOpened} />
        </>
      ) : accounts.isLoading ? (
        <LoadingBlock />
      ) : (
        <EmptyState icon="bank" title="لا توجد حسابات بنكية بعد" />
      )}
      {isCreating && account && (
        <NewStatementDialog account={account} onClose={() => setCreating(false)} onCreated={setOpened} />
      )}
    </Page>
  )
}

interface BankChoiceProps {
  banks: readonly CashBankAccount[]
  shown: string
  onChoose: (code: string) => void
}

/**
 * Controlled by the page: shown is the account actually in use, including the default, and a pick
 * is reported by its code. The balance in each label is wrapped in the Unicode isolates U+2066 and
 * U+2069, which keep it left to right inside the Arabic text so that its sign and digits are not
 * reordered.
 */
function BankChoice({ banks, shown, onChoose }: BankChoiceProps) {
  const money = useMoney()
  return (
    <FilterBar>
      <SelectField
        aria-label="الحساب البنكي"
        className="w-full md:w-96"
        names
        value={shown}
        onChange={(event) => onChoose(event.target.value)}
        options={banks.map(({ code, name, balance }) => ({
          value: code,
          label: `${code} ${shippedName(name)} — \u2066${money.format(balance)}\u2069`,
        }))}
      />
    </FilterBar>
  )
}
