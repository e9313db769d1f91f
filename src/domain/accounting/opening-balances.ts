import type { ApiClient } from '#src/core/api-client.ts'
import { parseImportNumber, writesDecimalCommas } from '#src/core/import-numbers.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { parseCsvText } from '#src/ui/read-csv.ts'
import { defaultAccountCodes } from './account-codes.ts'
import { type Account, postableAccounts } from './accounts.ts'
import { type PostedEntry, postedEntry } from './journal.ts'
import { opensOnDebit, takesOpeningBalance } from './opening-accounts.ts'

/** Amounts by the code of their account, each on the account's own side. */
export type OpeningAmounts = Readonly<Record<string, number>>

export type OpeningCsvRow = {
  /** Its place in the file. */
  line: number
  code: string
  name: string
  debitNature: boolean
  /** On the account's own side; below zero it stands on the other one. */
  amount: number
  /** Why the balance stays out. */
  problem: string | null
}

type Round = (amount: number) => number
type Known = Pick<Account, 'code' | 'name' | 'type'>

const entries = 'journal_entries'
const ofOpening = { source_type: 'eq.opening' }
const postOpening = rpcObject('post_opening_entry', postedEntry)

export const openingBalancesService = {
  /** The key is the page's own: pressed again after a lost answer, nothing is posted twice. */
  post(
    api: ApiClient,
    balances: OpeningAmounts,
    postingDate: string | null,
    idempotencyKey?: string,
  ): Promise<PostedEntry> {
    const p_balances = Object.fromEntries(Object.entries(balances).filter(([, amount]) => amount > 0))
    return postOpening(api, { p_balances, p_posting_date: postingDate }, { idempotencyKey })
  },

  /** Whether the store has one that still stands. */
  hasOpeningEntry: async (api: ApiClient): Promise<boolean> =>
    (await openingBalancesService.openingDay(api)) !== null,

  /** The day of the first one that still stands. */
  async openingDay(api: ApiClient): Promise<string | null> {
    const query = { select: 'id,posting_date', filters: ofOpening, order: 'posting_date.asc' }
    const rows = (await api.select(entries, query)) as { id: string; posting_date: string }[]
    if (rows.length === 0) return null
    const filters = { reversal_of: `in.(${rows.map(({ id }) => id).join(',')})` }
    const reversals = await api.select(entries, { select: 'reversal_of', filters })
    const reversed = new Set(reversals.map((row) => (row as { reversal_of: string }).reversal_of))
    return rows.find(({ id }) => !reversed.has(id))?.posting_date ?? null
  },
}

/** The accounts that take an opening amount: those that people may book to, less those that are entered elsewhere. */
export const openingEligibleAccounts = (accounts: readonly Account[]): Account[] =>
  postableAccounts(accounts).filter(({ code }) => takesOpeningBalance(code))

/** What stands on each side, and what the capital takes: it is credited with a difference above zero. */
export function openingTotals(
  amounts: OpeningAmounts,
  accounts: readonly Known[],
  round: Round = (amount) => amount,
): { debit: number; credit: number; diff: number } {
  const sides = new Map(accounts.map((account) => [account.code, opensOnDebit(account)]))
  const sum = (isDebit: boolean) =>
    round(
      Object.entries(amounts).reduce(
        (total, [code, amount]) =>
          amount > 0 && (sides.get(code) ?? false) === isDebit ? total + amount : total,
        0,
      ),
    )
  const [debit, credit] = [sum(true), sum(false)]
  return { debit, credit, diff: round(debit - credit) }
}

// untranslated: the heads of columns that files may have
const columnNames = {
  code: ['الكود', 'code', 'رمز', 'account', 'الحساب'],
  debit: ['مدين', 'debit', 'debit_amount'],
  credit: ['دائن', 'credit', 'credit_amount'],
  balance: ['الرصيد', 'amount', 'balance', 'المبلغ'],
}

// untranslated: letters that people write for one another
const normalizeOpeningHeader = (text: string): string =>
  text.trim().toLowerCase().replace(/[أإآ]/g, 'ا').replaceAll('ة', 'ه')

/** Reads balances from the text of a spreadsheet; every line that can't be taken says why. */
export function parseOpeningCsv(
  text: string,
  accounts: readonly Known[],
  round: Round = (amount) => amount,
): { rows: OpeningCsvRow[]; error: string | null } {
  const refused = (error: string) => ({ rows: [], error })
  const [head, ...records] = parseCsvText(text)
  if (!head || records.length === 0) return refused('الملف فارغ أو بلا صفوف بيانات')
  const heads = head.map(normalizeOpeningHeader)
  const columnOf = (names: readonly string[]) => {
    const wanted = names.map(normalizeOpeningHeader)
    return heads.findIndex((name) => wanted.includes(name))
  }
  const at = {
    code: columnOf(columnNames.code),
    debit: columnOf(columnNames.debit),
    credit: columnOf(columnNames.credit),
    balance: columnOf(columnNames.balance),
  }
  const hasSides = at.debit >= 0 || at.credit >= 0
  if (at.code < 0 || !(hasSides || at.balance >= 0)) {
    return refused('رأس الأعمدة غير مفهوم — المطلوب: الكود ثم مدين/دائن (أو الرصيد)')
  }
  const amountColumns = (hasSides ? [at.debit, at.credit] : [at.balance]).filter((column) => column >= 0)
  const decimalCommas = writesDecimalCommas(
    records.flatMap((record) => amountColumns.map((column) => record[column] ?? '')),
  )

  const known = new Map(accounts.map((account) => [account.code, account]))
  const met = new Set<string>()
  const rows = records.flatMap((record, index): OpeningCsvRow | [] => {
    const code = normalizeDigits(record[at.code] ?? '').trim()
    if (!code) return []
    const isCapital = code === defaultAccountCodes.capital
    const account = known.get(code)
    const debitNature = !isCapital && (!account || opensOnDebit(account))
    const unread = amountColumns.map((column) => record[column]?.trim() ?? '').find((cell) => isUnread(cell))
    const read = (column: number) => parseImportNumber(record[column] ?? '', decimalCommas) ?? 0
    const [debit, credit] = [read(at.debit), read(at.credit)]
    const amount = round(hasSides ? (debitNature ? debit - credit : credit - debit) : read(at.balance))
    const problem =
      (isCapital && 'رأس المال يُوازَن تلقائياً — يُتخطى') ||
      (!takesOpeningBalance(code) && 'لا يُدخل رصيده هنا — يُتخطى') ||
      (!account && 'غير موجود') ||
      (met.has(code) && 'مكرر — سيُتخطى') ||
      (unread !== undefined && `مبلغ غير مقروء: ${unread}`) ||
      (amount < 0 && 'رصيد عكسي غير مدعوم') ||
      null
    met.add(code)
    const name = isCapital ? 'رأس المال' : (account?.name ?? '—')
    return { line: index + 2, code, name, debitNature, amount: unread === undefined ? amount : 0, problem }
  })
  return rows.length > 0 ? { rows, error: null } : refused('لا توجد صفوف صالحة في الملف')
}

const isUnread = (cell: string): boolean => /[^\s\-–—]/.test(cell) && parseImportNumber(cell) === null

/** A line without an amount has no problem, and nothing to bring. */
export const isImportableOpeningRow = ({ problem, amount }: OpeningCsvRow): boolean =>
  problem === null && amount > 0
