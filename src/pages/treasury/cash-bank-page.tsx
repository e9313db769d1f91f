/*
 * Shows the cash and bank accounts as a row of selectable cards, with a statement, a daily cash
 * book or the list of transfers below. The page owns the chosen account, the view and the date
 * range, so switching views keeps the other choices. Each view receives a function that draws the
 * shared toolbar and fills its end with the view's own content, such as an export button. Opening
 * an account or making a transfer happens in dialogs that are offered only with write permission.
 */
import { type ReactNode, useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { dateRangePreset } from '#src/core/date-presets.ts'
import {
  bankDetailsText,
  type CashBankAccount,
  cashAccountKindLabel,
  isCashAccount,
  useCashBankAccounts,
} from '#src/domain/accounting/cash-bank.ts'
import { arrowChoice } from '#src/ui/arrow-choice.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { toast } from '#src/ui/toast.tsx'
import { CashBookView } from './cash-book-view.tsx'
import { CashStatementView } from './cash-statement-view.tsx'
import { NewCashAccountDialog } from './new-cash-account-dialog.tsx'
import { TransferDialog } from './transfer-dialog.tsx'
import { TransfersView } from './transfers-view.tsx'

/**
 * These values are also the type of the view state, and each one needs its own branch in the
 * page's markup.
 */
const views = [
  { value: 'statement', label: 'كشف الحساب' },
  { value: 'cashbook', label: 'يومية الصندوق' },
  { value: 'transfers', label: 'التحويلات' },
] as const

/**
 * The subtype of the account to create doubles as the name of its dialog, so it can be passed
 * straight on to NewCashAccountDialog.
 */
type OpenDialog = 'transfer' | CashBankAccount['account_subtype'] | null

/** Where the store's money lies, what moved it, and the way from one place to another. */
export default function CashBankPage() {
  const mayWrite = useHasPermission('cash_bank')
  const query = useCashBankAccounts()
  // Null until a card is pressed. It holds a code and not the account itself, so a refetch brings
  // the new balances without choosing again.
  const [chosen, setChosen] = useState<string | null>(null)
  const [view, setView] = useState<(typeof views)[number]['value']>('statement')
  const [range, setRange] = useState(() => dateRangePreset('month'))
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const accounts = query.data ?? []
  // Falls back to the first account when nothing is chosen, or when the chosen code is no longer
  // in the list. It is undefined only when there are no accounts at all, which includes the time
  // before the first load.
  const account = accounts.find(({ code }) => code === chosen) ?? accounts[0]
  const close = () => setDialog(null)

  // A transfer needs a source and a different destination, so with fewer than two accounts a
  // message appears in place of the dialog. The button stays enabled, which lets the user read the
  // reason.
  function openTransfer(): void {
    if (accounts.length < 2) toast.error('يلزم حسابان نقديان على الأقل لإجراء تحويل')
    else setDialog('transfer')
  }

  // A function, not a finished element, because the end slot depends on data that only the view
  // has. The date range is left out for transfers, since that view is not given one.
  const bar = (end: ReactNode) => (
    <div className="flex flex-wrap items-center gap-2">
      <SegmentedControl label="العرض" value={view} onChange={setView} options={views} />
      {view !== 'transfers' && <DateRangePicker dense value={range} onChange={setRange} />}
      <span className="ms-auto">{end}</span>
    </div>
  )

  // The statement is keyed by account code, so choosing another account mounts it anew and drops
  // the state kept for the previous one. The cash book has no key and simply receives the new
  // account. With no account to show, QueryBody takes over and presents the state of the query or
  // the empty message. The refresh button spins only for a refetch, not for the first load.
  return (
    <Page>
      <PageHeader
        title="الصناديق والبنوك"
        actions={
          <>
            <Button
              size="sm"
              variant="ghost"
              icon="refresh"
              loading={query.isFetching && !query.isPending}
              onClick={() => void query.refetch()}
            >
              تحديث
            </Button>
            {mayWrite && (
              <>
                <Button size="sm" icon="wallet" onClick={() => setDialog('cash')}>
                  صندوق جديد
                </Button>
                <Button size="sm" icon="bank" onClick={() => setDialog('bank')}>
                  حساب بنكي جديد
                </Button>
                <Button size="sm" variant="primary" icon="swap_horiz" onClick={openTransfer}>
                  تحويل بين الحسابات
                </Button>
              </>
            )}
          </>
        }
      />
      {account ? (
        <>
          <AccountCards accounts={accounts} shown={account.code} onChoose={setChosen} />
          {view === 'statement' && <CashStatementView key={account.code} {...{ account, range, bar }} />}
          {view === 'cashbook' && <CashBookView {...{ account, range, bar }} />}
          {view === 'transfers' && <TransfersView bar={bar} />}
        </>
      ) : (
        <QueryBody query={query} empty={() => ({ icon: 'wallet', title: 'لا توجد حسابات نقدية بعد' })}>
          {() => null}
        </QueryBody>
      )}
      {dialog === 'transfer' && account && (
        <TransferDialog accounts={accounts} from={account.code} onClose={close} />
      )}
      {(dialog === 'cash' || dialog === 'bank') && <NewCashAccountDialog subtype={dialog} onClose={close} />}
    </Page>
  )
}

interface AccountCardsProps {
  accounts: readonly CashBankAccount[]
  shown: string
  /**
   * Receives the account's code, which the page keeps as its choice.
   */
  onChoose: (code: string) => void
}

/**
 * Forms a radio group out of buttons, with the arrow keys handled once on the container by
 * arrowChoice. The negative margin and equal padding leave room for the ring around the selected
 * card, which the scrolling container would otherwise clip, without shifting the layout.
 */
function AccountCards({ accounts, shown, onChoose }: AccountCardsProps) {
  return (
    <div
      role="radiogroup"
      aria-label="الحسابات"
      onKeyDown={arrowChoice}
      className="-m-1 flex shrink-0 gap-3 overflow-x-auto p-1"
    >
      {accounts.map((account) => (
        <AccountCard
          key={account.code}
          account={account}
          isShown={account.code === shown}
          onChoose={() => onChoose(account.code)}
        />
      ))}
    </div>
  )
}

interface AccountCardProps {
  account: CashBankAccount
  isShown: boolean
  onChoose: () => void
}

/**
 * One card of the group, acting as a radio button. Only the shown card has tabIndex 0, so Tab
 * enters the group at the current choice and the others are left to the arrow keys.
 */
function AccountCard({ account, isShown, onChoose }: AccountCardProps) {
  const money = useMoney()
  // The fields are renamed for reading: open is the number of unreconciled lines, shown only when
  // above zero. A negative balance turns red, while a balance of exactly 0 keeps the normal color.
  const { balance, today_in: received, today_out: paid, unreconciled_count: open } = account
  // An empty result leaves the details out of the card's last line, so accounts without bank
  // details show just their code and any open lines.
  const details = bankDetailsText(account)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native radio button holds no card
    <button
      type="button"
      role="radio"
      data-choice
      aria-checked={isShown}
      tabIndex={isShown ? 0 : -1}
      onClick={onChoose}
      className={classNames(
        'card flex w-64 shrink-0 flex-col gap-1 px-4 py-3 text-start transition-colors',
        isShown ? 'border-primary ring-1 ring-primary' : 'hover:border-border-strong',
      )}
    >
      <span className="flex items-center gap-2">
        <Icon name={isCashAccount(account) ? 'wallet' : 'bank'} className="text-primary" />
        <Name shipped className="min-w-0 flex-1 font-bold">
          {account.name}
        </Name>
        <ToneBadge tone="muted">{cashAccountKindLabel(account)}</ToneBadge>
      </span>
      <span className={classNames('num font-extrabold text-xl', balance < 0 && 'text-danger')}>
        {money.format(balance)}
      </span>
      <span className="flex flex-wrap gap-x-3 text-secondary text-xs">
        <span>{`وارد اليوم ${money.format(received)}`}</span>
        <span>{`صادر اليوم ${money.format(paid)}`}</span>
      </span>
      <span className="flex flex-wrap gap-x-3 text-hint text-xs">
        <span>{`كود ${account.code}`}</span>
        {details && <Name className="max-w-full">{details}</Name>}
        {open > 0 && <span>{`${open} سطر غير مسوّى`}</span>}
      </span>
    </button>
  )
}
