/*
 * Lays out the ledger of one account: filters on top, then the figures and the list of movements.
 * The account code and date range belong to the caller and change through its callbacks, while
 * useLedgerOf turns them into the list, its query and what the export takes.
 */
import type { ReactNode } from 'react'
import type { DateRange } from '#src/core/date-presets.ts'
import { LedgerFigures, LedgerList, useLedgerOf } from '#src/domain/accounting/account-ledger.tsx'
import type { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { AccountPicker } from '#src/ui/account-picker.tsx'
import { FilterBar, PageHeader } from '#src/ui/card.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'

export interface AccountLedgerViewProps {
  accounts: ReturnType<typeof useAccounts>
  code: string
  onCode: (code: string) => void
  range: DateRange
  onRange: (range: DateRange) => void
  /** Switches to the other way of reading the ledger. */
  modes: ReactNode
}

/** One account's movements, with its balance after each. */
export function AccountLedgerView(props: AccountLedgerViewProps) {
  const { accounts, code, onCode, range, onRange, modes } = props
  // Undefined while the accounts are being read, and also when the code matches none. The list
  // below then follows the accounts query instead, and its empty text says that the code isn't in
  // the chart.
  const account = accounts.data?.find((one) => one.code === code)
  const { list, query, ledger, from, whole } = useLedgerOf(account, range)
  return (
    <>
      <PageHeader
        title="دفتر الأستاذ"
        actions={<ExportButton disabled={!ledger} payload={() => whole()} />}
      />
      <FilterBar>
        {modes}
        <AccountPicker
          label=""
          aria-label="الحساب"
          className="min-w-56 flex-1 md:max-w-96"
          accounts={accounts.data ?? []}
          value={code}
          onChange={(next) => {
            // Clearing the picker gives no code, so the current account stays.
            if (next) onCode(next)
            // The page number belonged to the former selection; kept, it could point past the end
            // of a shorter list.
            list.setPage(0)
          }}
        />
        <DateRangePicker
          dense
          value={range}
          onChange={(next) => {
            onRange(next)
            list.setPage(0)
          }}
        />
      </FilterBar>
      <LedgerFigures ledger={ledger} from={from} />
      <LedgerList
        list={list}
        query={account ? query : accounts}
        ledger={ledger}
        empty={account ? undefined : `الحساب ${code} غير موجود في شجرة الحسابات`}
      />
    </>
  )
}
