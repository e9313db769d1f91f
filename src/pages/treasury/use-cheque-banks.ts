/*
 * Supplies the cheque screens with the bank accounts to choose from, the one to propose, and the
 * query keys to refresh after a cheque moves.
 */
import { useMoney, useSetting } from '#src/core/app-store.ts'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { isCashAccount, useCashBankAccounts } from '#src/domain/accounting/cash-bank.ts'
import { journalQueries } from '#src/domain/accounting/use-journal.ts'
import type { SelectOption } from '#src/ui/fields.tsx'
import { shippedName } from '#src/ui/name.tsx'

/** What is read again after a cheque has moved. */
export const chequeQueries = [
  ['cheques'],
  ['payments_register'],
  ['customers'],
  ['suppliers'],
  ...journalQueries,
]

/** Where cheques are deposited and drawn on, and which account is proposed. */
export function useBankAccountOptions() {
  const money = useMoney()
  const { data, isPending } = useCashBankAccounts()
  // An empty setting also falls back to the default code, which is why this is || and not ??.
  const wanted = useSetting('acct.default_bank_account') || defaultAccountCodes.bank
  const banks = (data ?? []).filter((account) => !isCashAccount(account))
  const options: SelectOption[] = banks.map(({ code, name, balance }) => ({
    value: code,
    label: `${code} ${shippedName(name)} — ${money.format(balance)}`,
  }))
  // The wanted code is proposed only if it is among the banks: while accounts load, or if it names
  // a cash account, the proposal is ''.
  return { options, isPending, proposed: banks.find(({ code }) => code === wanted)?.code ?? '' }
}
