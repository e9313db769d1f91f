/*
 * Keeps bank statements and their lines, and pairs those lines with the entries in the books.
 * Plain reads, new statements and single lines go through table access, while importing, matching,
 * posting, deleting and closing are stored functions, so the rules on closed statements and double
 * matches are enforced in the store. A statement is created, filled with lines, matched or posted
 * line by line, and closed once its difference is zero. After that the store refuses changes.
 * Amounts are signed throughout: above zero the money came in.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { newId } from '#src/core/new-id.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round2 } from '#src/core/rounding.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { type PostedEntry, postedEntrySummary } from '#src/domain/accounting/journal.ts'
import { isUuid } from '#src/domain/is-uuid.ts'
import type { ParsedStatementLine } from './statement-file.ts'

/**
 * The two dates are ISO days and both belong to the period.
 */
const bankStatement = z.object({
  id: z.string(),
  account_code: z.string(),
  name: optionalText,
  from_date: z.string(),
  to_date: z.string(),
  opening_balance: numberOrZero,
  closing_balance: numberOrZero,
  /** `reconciled` once it is closed. */
  status: textOr('open'),
  reconciled_at: optionalText,
  notes: optionalText,
  created_at: z.string().optional(),
})
/** What the bank says of one of the store's accounts over a period. */
export type BankStatement = z.output<typeof bankStatement>

/**
 * A line is matched exactly when `matched_line_id` is set.
 */
const bankStatementLine = z.object({
  id: z.string(),
  statement_id: z.string(),
  line_date: z.string(),
  description: optionalText,
  reference: optionalText,
  /** Above zero the money came in. */
  amount: z.number(),
  /** The line of the books that says the same. */
  matched_line_id: optionalText,
  matched_at: optionalText,
  created_at: z.string().optional(),
})
export type BankStatementLine = z.output<typeof bankStatementLine>

/**
 * `signed_amount` carries the sign a bank line would have, so the two can be compared directly.
 */
const unreconciledLedgerLine = z.object({
  line_id: z.string(),
  entry_id: z.string(),
  entry_number: textOr('—'),
  entry_date: z.string(),
  description: textOr(''),
  /** Above zero the money came in. */
  signed_amount: numberOrZero,
  reconciled_at: optionalText,
  /** How many there are beyond this page; the same on every row. */
  total_count: numberOrZero,
})
/** A line of the books that no statement has confirmed yet. */
export type UnreconciledLedgerLine = z.output<typeof unreconciledLedgerLine>

/**
 * `z.custom` without a check accepts any value, which leaves the reading of the number to
 * `toNumber`.
 */
const figure = z.custom<NumberInput>().transform(toNumber)
const count = figure.transform(Math.trunc)
/**
 * The adjusted book is the book balance less the outstanding entries plus the unmatched bank
 * lines, and the difference is the closing balance less that: 895 - (950 - 50 + 45) = -50. All of
 * it is worked out in the store; here the fields are only read and renamed.
 */
const reconciliationSummary = z
  .object({
    book_balance: figure,
    outstanding_ledger: figure,
    unmatched_statement: figure,
    adjusted_book: figure,
    statement_closing: figure,
    difference: figure,
    matched_count: count,
    unmatched_count: count,
  })
  .transform((summary) => ({
    bookBalance: summary.book_balance,
    outstandingLedger: summary.outstanding_ledger,
    unmatchedStatement: summary.unmatched_statement,
    adjustedBook: summary.adjusted_book,
    statementClosing: summary.statement_closing,
    difference: summary.difference,
    matchedCount: summary.matched_count,
    unmatchedCount: summary.unmatched_count,
  }))
export type ReconciliationSummary = z.output<typeof reconciliationSummary>

/**
 * Any status but `reconciled` counts as open.
 */
export const isStatementOpen = ({ status }: Pick<BankStatement, 'status'>): boolean => status !== 'reconciled'

export const statementPeriodText = (statement: Pick<BankStatement, 'from_date' | 'to_date'>): string =>
  `${statement.from_date} → ${statement.to_date}`

/**
 * A blank name falls back to the period, such as `2026-04-01 → 2026-04-30`.
 */
export const statementTitle = (statement: Pick<BankStatement, 'name' | 'from_date' | 'to_date'>): string =>
  statement.name?.trim() || statementPeriodText(statement)

export const isLineMatched = ({ matched_line_id: pair }: Pick<BankStatementLine, 'matched_line_id'>) =>
  Boolean(pair)

export type NewStatement = {
  accountCode: string
  name: string | null
  from: string
  to: string
  opening: number
  closing: number
  notes: string | null
}

/**
 * A field left out stays as it is, while null clears a name or notes.
 */
export type StatementPatch = {
  opening?: number
  closing?: number
  name?: string | null
  notes?: string | null
}

export type NewStatementLine = {
  date: string
  description: string | null
  reference: string | null
  amount: number
}

export type LedgerQuery = {
  /** Only lines of exactly this amount, the nearest to the day first. */
  like?: { amount: number; date: string } | null
  /**
   * Without a limit no paging is sent, and `offset` is then ignored.
   */
  limit?: number
  offset?: number
}

/** To the decimals of the store's currency: `useMoney().round`. */
type Round = (amount: number) => number

const statements = tableCrud('bank_statements', bankStatement)
const lines = tableCrud('bank_statement_lines', bankStatementLine)
const readLedger = rpcRows('bank_unreconciled_lines', unreconciledLedgerLine)
const readSummary = rpcObject('bank_reconciliation_summary', reconciliationSummary)

/**
 * Blank text is stored as null, so there is one way of saying that nothing was entered.
 */
const textOrNull = (text: string | null | undefined) => text?.trim() || null
const invalid = (message: string) => new ApiError(message, 400, 'validation')
/**
 * For answers that are counts, which arrive untyped.
 */
const wholeNumber = (answer: unknown) => Math.trunc(toNumber(answer as NumberInput))

/** A `key` is that of `useAction`: what is tried again after a lost answer then answers as it did at first. */
export const bankReconciliationService = {
  statements: statements.table,
  lines: lines.table,

  /** The newest period first. */
  listStatements: (api: ApiClient, accountCode: string): Promise<BankStatement[]> =>
    statements.list(api, {
      filters: { account_code: `eq.${accountCode}` },
      order: 'from_date.desc,created_at.desc',
    }),

  // Sends one count request per statement, all at once. If one of them fails, the whole map fails.
  async lineCounts(api: ApiClient, ids: readonly string[]): Promise<Map<string, number>> {
    const counts = ids.map(
      async (id) => [id, await api.count(lines.table, { statement_id: `eq.${id}` })] as const,
    )
    return new Map(await Promise.all(counts))
  },

  // A caller may bring its own `id` and the rounding of its currency; otherwise a new id is made
  // and amounts are rounded by `round2`.
  async createStatement(
    api: ApiClient,
    { accountCode, name, from, to, opening, closing, notes }: NewStatement,
    { id = newId(), round = round2 }: { id?: string; round?: Round } = {},
  ): Promise<BankStatement> {
    // ISO days compare correctly as text. A period of a single day is allowed.
    if (to < from) throw invalid('تاريخ نهاية الكشف قبل بدايته')
    return statements.create(api, {
      id,
      account_code: accountCode,
      name: textOrNull(name),
      from_date: from,
      to_date: to,
      opening_balance: round(opening),
      closing_balance: round(closing),
      status: 'open',
      notes: textOrNull(notes),
    })
  },

  // Checks the status that the caller holds, which saves a request. The store has its own check
  // and answers 409 where this one answers 400.
  async updateStatement(
    api: ApiClient,
    statement: Pick<BankStatement, 'id' | 'status'>,
    { opening, closing, name, notes }: StatementPatch,
    round: Round = round2,
  ): Promise<void> {
    if (!isStatementOpen(statement)) throw new ApiError('الكشف مُقفَل — لا يقبل التعديل', 400, 'closed')
    // Compared with undefined and not by truth, so that a balance of 0 is saved.
    const patch = {
      ...(opening !== undefined && { opening_balance: round(opening) }),
      ...(closing !== undefined && { closing_balance: round(closing) }),
      ...(name !== undefined && { name: textOrNull(name) }),
      ...(notes !== undefined && { notes: textOrNull(notes) }),
    }
    // An empty patch sends no request.
    if (Object.keys(patch).length > 0) await statements.update(api, statement.id, patch)
  },

  // The entries that its lines were matched to stay in the books and wait for a statement again.
  async deleteStatement(api: ApiClient, id: string, key?: string): Promise<void> {
    await api.rpc('bank_delete_statement', { p_statement_id: id }, undefined, key)
  },

  /** In the order of their days. */
  statementLines: async (api: ApiClient, statementId: string): Promise<BankStatementLine[]> =>
    isUuid(statementId)
      ? lines.list(api, {
          filters: { statement_id: `eq.${statementId}` },
          order: 'line_date.asc,created_at.asc',
        })
      : [],

  async addLine(
    api: ApiClient,
    statementId: string,
    { date, description, reference, amount }: NewStatementLine,
    { id = newId(), round = round2 }: { id?: string; round?: Round } = {},
  ): Promise<BankStatementLine> {
    // Rounded before the test for zero: by default 0.004 becomes 0 and is refused instead of being
    // stored as an empty movement.
    const whole = round(amount)
    if (whole === 0) throw invalid('المبلغ لا يكون صفراً')
    return lines.create(api, {
      id,
      statement_id: statementId,
      line_date: date,
      description: textOrNull(description),
      reference: textOrNull(reference),
      amount: whole,
    })
  },

  /** Answers how many were new: what the account's statements hold already is not added again. */
  async importLines(
    api: ApiClient,
    statementId: string,
    parsed: readonly ParsedStatementLine[],
  ): Promise<number> {
    // Nothing to add, so the store is not asked.
    if (parsed.length === 0) return 0
    // Only the date changes its name; the other fields go out as they were parsed.
    const p_lines = parsed.map(({ date, ...line }) => ({ line_date: date, ...line }))
    return wholeNumber(await api.rpc('bank_import_lines', { p_statement_id: statementId, p_lines }))
  },

  async deleteLine(api: ApiClient, lineId: string, key?: string): Promise<void> {
    await api.rpc('bank_delete_line', { p_line_id: lineId }, undefined, key)
  },

  // Lists the unconfirmed lines of an account up to the day `to`. Entries that were reversed and
  // opening balances are left out unless `like` asks for their amount.
  unreconciledLedger: (
    api: ApiClient,
    accountCode: string,
    to: string,
    { like, limit, offset }: LedgerQuery = {},
  ): Promise<UnreconciledLedgerLine[]> =>
    readLedger(api, {
      p_account_code: accountCode,
      p_to: to,
      ...(like && { p_amount: like.amount, p_near: like.date }),
      ...(limit && { p_limit: limit, p_offset: offset ?? 0 }),
    }),

  /** Answers how many pairs were made. */
  async autoMatch(api: ApiClient, statementId: string, dayWindow = 3, key?: string): Promise<number> {
    // The window is how many days a bank line and its entry may lie apart. It binds automatic
    // pairs only.
    const args = { p_statement_id: statementId, p_day_window: dayWindow }
    return wholeNumber(await api.rpc('bank_auto_match', args, undefined, key))
  },

  // The store refuses a pair whose amounts differ, and an entry or line that is already matched.
  // When two users try at once, one gets `already_matched`.
  async match(api: ApiClient, lineId: string, ledgerLineId: string, key?: string): Promise<void> {
    const args = { p_line_id: lineId, p_ledger_line_id: ledgerLineId }
    await api.rpc('bank_match_line', args, undefined, key)
  },

  // Frees both sides but deletes neither, so an entry made by `postEntryForLine` remains in the
  // books until it is reversed there.
  async unmatch(api: ApiClient, lineId: string, key?: string): Promise<void> {
    await api.rpc('bank_unmatch_line', { p_line_id: lineId }, undefined, key)
  },

  // Books a bank line that the books lack, against the counter account, and matches it to the new
  // entry in the same call. The entry takes the line's day, or the first open day if that one is
  // locked.
  async postEntryForLine(
    api: ApiClient,
    lineId: string,
    counterAccountCode: string,
    description: string | null,
    key?: string,
  ): Promise<PostedEntry> {
    const args = {
      p_line_id: lineId,
      p_counter_account_code: counterAccountCode,
      p_description: textOrNull(description),
    }
    return postedEntrySummary(await api.rpc('bank_line_post_entry', args, undefined, key))
  },

  summary: (api: ApiClient, statementId: string): Promise<ReconciliationSummary> =>
    readSummary(api, { p_statement_id: statementId }),

  // Refused with `not_balanced` while the difference is not zero.
  async close(api: ApiClient, statementId: string, key?: string): Promise<void> {
    await api.rpc('close_bank_statement', { p_statement_id: statementId }, undefined, key)
  },

  /** What the books held before a day. */
  async bookBalanceBefore(api: ApiClient, accountCode: string, asOf: string): Promise<number> {
    // Not inclusive, so entries of the day `asOf` itself are left out.
    const args = { p_account_code: accountCode, p_as_of: asOf, p_inclusive: false }
    return toNumber((await api.rpc('account_balance_as_of', args)) as NumberInput)
  },
}
