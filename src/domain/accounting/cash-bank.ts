import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from './account-codes.ts'

const cashBankAccount = z.object({
  id: z.string(),
  code: z.string(),
  name: z.string(),
  type: textOr('asset'),
  parent_code: optionalText,
  is_system: z.boolean().default(false),
  is_active: z.boolean().default(true),
  account_subtype: optionalText,
  reconcile: z.boolean().default(false),
  balance: numberOrZero,
  today_in: numberOrZero,
  today_out: numberOrZero,
  /** Lines that no bank statement has confirmed yet. */
  unreconciled_count: numberOrZero,
  bank_id: optionalText,
  bank_name: optionalText,
  bank_bank_name: optionalText,
  bank_account_number: optionalText,
  bank_iban: optionalText,
})
/** A cash box or bank account with what it holds. */
export type CashBankAccount = z.output<typeof cashBankAccount>

const readAccounts = rpcRows('cash_bank_accounts', cashBankAccount)

export const cashBankService = {
  accounts: (api: ApiClient, activeOnly = true): Promise<CashBankAccount[]> =>
    readAccounts(api, { p_active_only: activeOnly }),
}

/** Every other one is a bank account. */
export const isCashAccount = ({
  account_subtype: subtype,
  code,
}: Pick<CashBankAccount, 'account_subtype' | 'code'>): boolean =>
  subtype === 'cash' || (subtype === null && code === defaultAccountCodes.cash)

export const cashAccountKindLabel = (account: Pick<CashBankAccount, 'account_subtype' | 'code'>): string =>
  isCashAccount(account) ? 'صندوق' : 'بنك'

/** Bank, number and IBAN, as far as they are known. */
export const bankDetailsText = (
  account: Pick<CashBankAccount, 'bank_bank_name' | 'bank_account_number' | 'bank_iban'>,
): string =>
  [account.bank_bank_name, account.bank_account_number, account.bank_iban]
    .flatMap((text) => text?.trim() || [])
    .join(' · ')

export function useCashBankAccounts(activeOnly = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('cash_bank_accounts', activeOnly),
    queryFn: () => cashBankService.accounts(api, activeOnly),
  })
}
