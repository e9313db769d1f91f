import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { journalQueries } from './use-journal.ts'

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

const cashBookDay = z.object({
  day: z.string(),
  opening: numberOrZero,
  receipts: numberOrZero,
  payments: numberOrZero,
  closing: numberOrZero,
})
export type CashBookDay = z.output<typeof cashBookDay>

const cashTransfer = z.object({
  entry_id: z.string(),
  transfer_id: optionalText,
  entry_number: textOr(''),
  entry_date: z.string(),
  description: textOr(''),
  from_code: textOr(''),
  from_name: textOr(''),
  to_code: textOr(''),
  to_name: textOr(''),
  amount: numberOrZero,
})
export type CashTransfer = z.output<typeof cashTransfer>

const readAccounts = rpcRows('cash_bank_accounts', cashBankAccount)
const createAccount = rpcObject('create_cash_account', z.object({ code: textOr(''), name: textOr('') }))
const postTransfer = rpcObject('post_cash_transfer', z.object({ entry_number: textOr('') }))
const readCashBook = rpcRows('cash_book_daily', cashBookDay)
const readTransfers = rpcRows('recent_transfers', cashTransfer)

export type NewCashAccount = {
  name: string
  subtype: 'cash' | 'bank'
  bankName?: string
  accountNumber?: string
  iban?: string
}

export type TransferInput = {
  fromCode: string
  toCode: string
  amount: number
  note?: string | null
  date?: string | null
}

const textOrNull = (text: string | null | undefined) => text?.trim() || null
const invalid = (message: string) => new ApiError(message, 400, 'validation')

export const cashBankService = {
  accounts: (api: ApiClient, activeOnly = true): Promise<CashBankAccount[]> =>
    readAccounts(api, { p_active_only: activeOnly }),

  async create(
    api: ApiClient,
    account: NewCashAccount,
    idempotencyKey?: string,
  ): Promise<{ code: string; name: string }> {
    const name = account.name.trim()
    if (!name) throw invalid('اسم الحساب مطلوب')
    const p_account = {
      name,
      subtype: account.subtype,
      bank_name: textOrNull(account.bankName),
      account_number: textOrNull(account.accountNumber),
      iban: textOrNull(account.iban),
    }
    const opened = await createAccount(api, { p_account }, idempotencyKey ? { idempotencyKey } : {})
    return { code: opened.code, name: opened.name || name }
  },

  async transfer(
    api: ApiClient,
    { fromCode, toCode, amount, note, date }: TransferInput,
    idempotencyKey?: string,
  ): Promise<{ entryNumber: string }> {
    if (!(amount > 0)) throw invalid('مبلغ التحويل يجب أن يكون موجباً')
    if (fromCode === toCode) throw invalid('لا يمكن التحويل من الحساب إلى نفسه')
    const p_transfer = {
      from_code: fromCode,
      to_code: toCode,
      amount,
      note: textOrNull(note),
      posting_date: date || null,
    }
    const posted = await postTransfer(api, { p_transfer }, idempotencyKey ? { idempotencyKey } : {})
    return { entryNumber: posted.entry_number }
  },

  dailyCashBook: (api: ApiClient, code: string, from: string, to: string): Promise<CashBookDay[]> =>
    readCashBook(api, { p_account_code: code, p_from: from, p_to: to }),

  recentTransfers: (api: ApiClient, limit = 100): Promise<CashTransfer[]> =>
    readTransfers(api, { p_limit: limit }),
}

/** What speaks against a transfer; nothing when it may go. */
export function validateTransfer(
  amount: number,
  from: Pick<CashBankAccount, 'code' | 'name' | 'balance'> | undefined,
  to: Pick<CashBankAccount, 'code'> | undefined,
  money: Pick<MoneyFormatter, 'format'>,
): string | null {
  if (!(amount > 0)) return 'أدخل مبلغاً موجباً'
  if (from && to && from.code === to.code) return 'لا يمكن التحويل من الحساب إلى نفسه'
  if (from && amount > from.balance + 0.005) {
    return `المبلغ يتجاوز رصيد ${from.name} (${money.format(from.balance)})`
  }
  return null
}

/** Every other one is a bank account. */
export const isCashAccount = ({
  account_subtype: subtype,
}: Pick<CashBankAccount, 'account_subtype'>): boolean => subtype === 'cash'

export const cashAccountKindLabel = (account: Pick<CashBankAccount, 'account_subtype'>): string =>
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

export function useDailyCashBook(code: string | undefined, from: string, to: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('cash_book_daily', { code, from, to }),
    queryFn: () => cashBankService.dailyCashBook(api, code ?? '', from, to),
    enabled: Boolean(code && from && to),
  })
}

export function useRecentTransfers(limit = 100) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('recent_transfers', limit),
    queryFn: () => cashBankService.recentTransfers(api, limit),
  })
}

/** What is read again after a new account or a transfer. */
export const cashBankQueries = [['accounts'], ...journalQueries]
