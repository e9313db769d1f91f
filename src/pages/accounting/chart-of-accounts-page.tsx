/*
 * Shows the chart of accounts as a searchable tree and lets permitted users add, edit, import and
 * delete accounts. The accounts and their balances come from separate queries and are joined by
 * code, so the tree can appear before its figures do. Opening a row leads to its ledger, and the
 * menu built by actionsOf sends its choice back to act, which opens a dialog or starts a deletion.
 * The rows of the tree also feed the export, so a search narrows both.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import type { Account, AccountType } from '#src/domain/accounting/accounts.ts'
import { chartAccountsService, chartTypeLabels } from '#src/domain/accounting/chart.ts'
import { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { useTrialBalance } from '#src/domain/accounting/use-statements.ts'
import { Button } from '#src/ui/button.tsx'
import { Card, FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name, shippedName } from '#src/ui/name.tsx'
import { ActionsMenu, type MenuAction } from '#src/ui/popover-menu.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { EmptyState, ErrorState } from '#src/ui/states.tsx'
import { sumFigure } from '#src/ui/summary.tsx'
import { type Tone, toneInk, toneTint } from '#src/ui/tones.ts'
import { TreeList, useTree } from '#src/ui/tree-list.tsx'
import type { TreeRow } from '#src/ui/tree-order.ts'
import { useAction } from '#src/ui/use-action.ts'
import { AccountDialog, chartQueries } from './account-dialog.tsx'
import { ChartImportDialog } from './chart-import-dialog.tsx'

/**
 * Tells useTree how accounts hang together: a parent is named by its code. Kept outside the
 * component, so it is the same object on each render.
 */
const shape = {
  itemKey: ({ code }: Account) => code,
  parentKey: ({ parent_code: parent }: Account) => parent,
}

/**
 * For an account dialog, account means editing and parent means adding below it; with neither, a
 * new account is begun from the button.
 */
type OpenDialog = { kind: 'account'; account?: Account; parent?: Account } | { kind: 'import' } | null

/** The accounts of the store as a tree, each with what it and all accounts below it hold. */
export default function ChartOfAccountsPage() {
  const api = useApi()
  const money = useMoney()
  const navigate = useNavigate()
  // Decides which buttons and menu entries are shown. The ledger and the export stay available
  // without it.
  const mayWrite = useHasPermission('chart_of_accounts')
  const query = useAccounts()
  const accounts = query.data ?? []
  // Rolled up, so a parent's balance includes the accounts below it. The import also takes from
  // this the codes with a debit or a credit, which is why its button waits for these figures.
  const balances = useTrialBalance({ rollUp: true })
  // While the balances load, the map is empty and each lookup falls back to 0, which
  // AccountBalance shows as nothing.
  const balanceOf = new Map(balances.data?.map(({ code, balance }) => [code, balance]))
  const [search, setSearch] = useState('')
  const isFound = searched(search)
  // An empty search passes no filter at all. Otherwise code and name are matched, the name in the
  // form shippedName gives it.
  const tree = useTree(
    accounts,
    shape,
    search ? ({ code, name }) => isFound(code, shippedName(name)) : undefined,
  )
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  // The code is encoded, since characters such as & or # would otherwise cut the query string
  // short.
  const openLedger = ({ code }: Account) => void navigate(`/general-ledger?code=${encodeURIComponent(code)}`)

  // Asks for confirmation with code and name first. After success chartQueries are refreshed.
  const remove = useAction({
    call: (account: Account) => chartAccountsService.remove(api, account),
    confirm: ({ code, name }) => ({
      title: 'حذف حساب',
      body: `هل تريد حذف الحساب ${code} — ${name}؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: (_, { code }) => `تم حذف الحساب ${code}`,
    refresh: chartQueries,
  })

  // The keys are those of actionsOf. Anything not named in the first three branches ends in a
  // deletion, so a new menu entry needs its own branch before the last.
  function act(key: string, account: Account): void {
    if (key === 'ledger') openLedger(account)
    else if (key === 'add') setDialog({ kind: 'account', parent: account })
    else if (key === 'edit') setDialog({ kind: 'account', account })
    else void remove.run(account)
  }

  return (
    <Page>
      <PageHeader
        title="شجرة الحسابات"
        actions={
          <>
            <RefreshButton
              query={{
                isRefetching: query.isRefetching,
                // Both queries are fetched again, because new accounts beside old balances would
                // show figures that do not belong together.
                refetch: () => Promise.all([query.refetch(), balances.refetch()]),
              }}
            />
            <ExportButton
              disabled={!query.data}
              payload={() => chartExport(tree.rows, search, balanceOf, money)}
            />
            <Button size="sm" icon="book" onClick={() => void navigate('/general-ledger')}>
              دفتر الأستاذ
            </Button>
            {mayWrite && (
              <>
                <Button
                  size="sm"
                  icon="upload"
                  disabled={!query.data || !balances.data}
                  onClick={() => setDialog({ kind: 'import' })}
                >
                  استيراد شجرة CSV
                </Button>
                <Button
                  size="sm"
                  variant="primary"
                  icon="plus"
                  onClick={() => setDialog({ kind: 'account' })}
                >
                  حساب جديد
                </Button>
              </>
            )}
          </>
        }
      />
      <FilterBar>
        <SearchInput
          value={search}
          onChange={setSearch}
          delay={150}
          placeholder="بحث بالاسم أو الكود..."
          className="min-w-44 flex-1 md:max-w-96"
        />
      </FilterBar>
      <Card className="fills overflow-y-auto">
        {!query.data && <QueryLoadState q={query} full />}
        {query.error && !query.data && (
          <ErrorState error={query.error} onRetry={() => void query.refetch()} />
        )}
        {query.data && tree.rows.length === 0 && (
          <EmptyState
            icon={search ? 'search' : 'tree'}
            title={search ? 'لا توجد نتائج مطابقة' : 'لا توجد حسابات'}
          />
        )}
        <TreeList
          tree={tree}
          label="شجرة الحسابات"
          onOpen={openLedger}
          end={({ item }) => (
            <>
              <AccountBalance value={balanceOf.get(item.code) ?? 0} money={money} />
              <ActionsMenu
                title={`إجراءات ${item.code}`}
                actions={actionsOf(item, mayWrite)}
                onSelect={(key) => act(key, item)}
              />
            </>
          )}
        >
          {({ item }) => (
            <>
              <span
                className={classNames(
                  'num shrink-0 rounded-sm px-1.5 font-mono text-xs',
                  toneTint[typeTones[item.type]],
                  toneInk[typeTones[item.type]],
                )}
              >
                {item.code}
              </span>
              <Name shipped className={classNames('name-lines', !item.is_active && 'text-hint line-through')}>
                {item.name}
              </Name>
            </>
          )}
        </TreeList>
      </Card>
      {dialog?.kind === 'account' && <AccountDialog {...dialog} accounts={accounts} onClose={close} />}
      {dialog?.kind === 'import' && (
        <ChartImportDialog
          accounts={accounts}
          moved={new Set(balances.data?.flatMap(({ code, debit, credit }) => (debit || credit ? code : [])))}
          onClose={close}
        />
      )}
    </Page>
  )
}

/**
 * Without the permission one entry is left, the ledger. With it an ordinary account has four and a
 * system account three, as that one cannot be deleted from here.
 */
const actionsOf = ({ is_system: isSystem }: Account, mayWrite: boolean): MenuAction[] => [
  { key: 'ledger', label: 'دفتر الأستاذ (كشف الحساب)' },
  ...(mayWrite
    ? [
        { key: 'add', label: 'إضافة حساب فرعي' },
        { key: 'edit', label: 'تعديل' },
        ...(isSystem ? [] : [{ key: 'remove', label: 'حذف', danger: true, divider: true }]),
      ]
    : []),
]

/**
 * Colours the code badge. The Record type makes the compiler ask for a tone when an account type
 * is added.
 */
const typeTones: Readonly<Record<AccountType, Tone>> = {
  asset: 'primary',
  liability: 'danger',
  equity: 'info',
  revenue: 'success',
  expense: 'neutral',
}

/** Nothing for an empty account: the eye finds those that hold something. */
function AccountBalance({ value, money }: { value: number; money: MoneyFormatter }) {
  // Compared after rounding, so a remainder too small to be displayed counts as empty.
  if (money.round(value) === 0) return null
  return (
    <span
      className={classNames(
        sumFigure,
        'font-semibold text-sm rtl:max-md:min-w-19',
        value < 0 && 'text-danger',
      )}
    >
      {money.format(value)}
    </span>
  )
}

/** What the screen shows. Balances of different kinds, and of accounts within one another, have no sum. */
function chartExport(
  rows: readonly TreeRow<Account>[],
  search: string,
  balanceOf: ReadonlyMap<string, number>,
  money: MoneyFormatter,
): ExportTable {
  // An account missing from the balances is exported as zero, where the screen leaves the place
  // blank. The level next to it is the depth plus one, so a depth of 0 is written as level 1.
  const balance = ({ item }: TreeRow<Account>) => balanceOf.get(item.code) ?? 0
  return {
    title: 'شجرة الحسابات',
    fileBaseName: 'chart_of_accounts',
    subtitle: search ? `بحث: ${search}` : 'كل الحسابات الظاهرة',
    columns: ['الكود', 'اسم الحساب', 'النوع', 'المستوى', 'الحساب الأب', 'الحالة', 'الرصيد'],
    rows: rows.map((row) => [
      row.item.code,
      row.item.name,
      chartTypeLabels[row.item.type],
      String(row.depth + 1),
      row.item.parent_code ?? '—',
      row.item.is_active ? 'نشط' : 'غير نشط',
      money.format(balance(row)),
    ]),
  }
}
