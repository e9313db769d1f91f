/*
 * Switches between the ledger of one account and a flat list of lines. Account, range and mode are
 * kept here, above both views, so going to the other view and back loses neither the account nor
 * the dates.
 */
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { allDatesRange } from '#src/core/date-presets.ts'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { Page } from '#src/ui/card.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { AccountLedgerView } from './account-ledger-view.tsx'
import { LedgerLinesView } from './ledger-lines-view.tsx'

/**
 * `as const` keeps the values as the literals 'one' and 'flat', from which the type of `mode` is
 * taken.
 */
const modes = [
  { value: 'one', label: 'حساب واحد' },
  { value: 'flat', label: 'كل الأسطر' },
] as const

/** What moved on one account, with its balance after each movement, or every line of the journal. */
export default function GeneralLedgerPage() {
  const [address] = useSearchParams()
  const [mode, setMode] = useState<(typeof modes)[number]['value']>('one')
  // The address only gives the starting account. Later choices live in this state and aren't
  // written back to it.
  const [chosen, setChosen] = useState(address.get('code'))
  const [range, setRange] = useState(allDatesRange)
  const accounts = useAccounts()
  // Without a code in the address, and until one is chosen, the cash account is shown.
  const code = chosen ?? defaultAccountCodes.cash
  const shared = {
    range,
    onRange: setRange,
    modes: <SegmentedControl label="العرض" value={mode} onChange={setMode} options={modes} />,
  }
  return (
    <Page>
      {mode === 'one' ? (
        <AccountLedgerView {...shared} accounts={accounts} code={code} onCode={setChosen} />
      ) : (
        <LedgerLinesView {...shared} />
      )}
    </Page>
  )
}
