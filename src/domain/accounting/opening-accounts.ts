import { defaultAccountCodes } from './account-codes.ts'

/** The capital balances the opening entry; debts are entered one by one, and goods with their products. */
const enteredElsewhere: readonly string[] = [
  defaultAccountCodes.capital,
  defaultAccountCodes.receivables,
  defaultAccountCodes.payables,
  defaultAccountCodes.inventory,
]

/** These grow against the side of their type. */
const contraAccounts: readonly string[] = [
  defaultAccountCodes.accumulatedDepreciation,
  defaultAccountCodes.salesDiscounts,
]

/** Whether the opening entry takes an amount for the account; the server asks the same. */
export const takesOpeningBalance = (code: string): boolean => !enteredElsewhere.includes(code)

/** The side on which an account stands in the opening entry. */
export const opensOnDebit = ({ code, type }: { code: string; type: string }): boolean =>
  (type === 'asset' || type === 'expense') !== contraAccounts.includes(code)
