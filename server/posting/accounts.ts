/** The accounts that postings name. */
export { defaultAccountCodes as account } from '#src/domain/accounting/account-codes.ts'
