/*
 * Defines the shape of journal entries and lines, reads them from the database, and sends new
 * entries and reversals to it. Each reply passes through a schema that fills in missing values
 * before screens see it. Paged lists and postings go through database functions; single entries,
 * their lines and simple checks are direct selects or counts. Entries change only by adding others
 * here: a reversal is posted as a new entry that points to the first. Labels for the kinds of
 * source documents close the module.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { isUuid } from '../is-uuid.ts'
import type { AccountType } from './accounts.ts'

/**
 * An entry without its id, number or creation time is refused; the other fields have fallbacks.
 * Since reversed_number does not come as a plain column from the select in byId, readEntry fills
 * it in there.
 */
export const journalEntry = z.object({
  id: z.string(),
  entry_number: z.string(),
  user_id: optionalText,
  description: textOr(''),
  total_debit: numberOrZero,
  total_credit: numberOrZero,
  /** The kind of document that posted it. */
  source_type: optionalText,
  /** The document. */
  source_id: optionalText,
  /** Written by hand. */
  is_manual: z.boolean().default(false),
  posting_date: optionalText,
  journal_type: textOr('general'),
  status: textOr('posted'),
  party_type: optionalText,
  party_id: optionalText,
  reversal_of: optionalText,
  /** The number of the entry that this one reverses. */
  reversed_number: optionalText,
  created_at: z.string(),
})
export type JournalEntry = z.output<typeof journalEntry>

/**
 * One side of an entry. Amounts that are missing read as zero, so the sums and the ordering below
 * need no null checks.
 */
const journalLine = z.object({
  id: z.string(),
  entry_id: z.string(),
  account_name: textOr(''),
  account_code: textOr(''),
  debit: numberOrZero,
  credit: numberOrZero,
  party_type: optionalText,
  party_id: optionalText,
  cost_center_id: optionalText,
  amount_residual: numberOrZero,
  notes: optionalText,
  reconciled_at: optionalText,
  statement_line_id: optionalText,
})
export type JournalLine = z.output<typeof journalLine>

/**
 * Lifts the number out of the nested record and drops that record, so callers get the same flat
 * shape as from the list. An entry that reverses nothing gets null.
 */
const readEntry = journalEntry
  .extend({ reversed: z.object({ entry_number: optionalText }).nullish() })
  .transform(({ reversed, ...entry }) => ({ ...entry, reversed_number: reversed?.entry_number ?? null }))
/**
 * Embeds the reversed entry, from the same table, under the name reversed. That name must match
 * the key that readEntry expects.
 */
const withReversed = '*,reversed:journal_entries(entry_number)'

/**
 * Uses inOrder before its declaration, which works because the transform runs only when rows are
 * parsed, after the module has loaded. A credit on 1101 and debits on 5201 and 1102 come out as
 * 1102, 5201, 1101.
 */
const entryWithLines = journalEntry
  .extend({ journal_entry_lines: z.array(journalLine).default([]) })
  .transform(({ journal_entry_lines: lines, ...entry }) => ({ ...entry, lines: inOrder(lines) }))
export type EntryWithLines = z.output<typeof entryWithLines>

/** Debits first, then by account, as accountants write an entry. */
const inOrder = (lines: readonly JournalLine[]): JournalLine[] =>
  lines.toSorted(
    (one, other) =>
      Number(other.debit > 0) - Number(one.debit > 0) || one.account_code.localeCompare(other.account_code),
  )

/**
 * A line joined with its entry and account, so a ledger row can be shown without further reads.
 * Only the two ids and the date are required.
 */
const ledgerLine = z.object({
  line_id: z.string(),
  entry_id: z.string(),
  entry_number: textOr(''),
  entry_date: z.string(),
  account_code: textOr(''),
  account_name: textOr(''),
  account_type: textOr(''),
  description: textOr(''),
  is_manual: z.boolean().default(false),
  debit: numberOrZero,
  credit: numberOrZero,
  party_id: optionalText,
  party_name: optionalText,
  notes: optionalText,
})
export type LedgerLine = z.output<typeof ledgerLine>

/**
 * Shorter than a full entry: enough to name what was posted and to show its totals and date.
 */
export const postedEntry = z.object({
  id: textOr(''),
  entry_number: textOr(''),
  total_debit: numberOrZero,
  total_credit: numberOrZero,
  posting_date: optionalText,
})
/** What a posting answers. */
export type PostedEntry = z.output<typeof postedEntry>
/**
 * A null or undefined reply is parsed as an empty object, which leaves it to the fields' fallbacks
 * instead of failing on the object itself.
 */
export const postedEntrySummary = (reply: unknown): PostedEntry => postedEntry.parse(reply ?? {})

export type JournalFilter = {
  /** Both days included. */
  from?: string | null
  to?: string | null
  sourceType?: string | null
  /**
   * Passed on as it is, so false remains different from null or leaving it out.
   */
  isManual?: boolean | null
  partyId?: string | null
  sourceId?: string | null
  search?: string
}

/**
 * An amount belongs on one side with zero on the other. The party says whose balance the line
 * moves, as with a customer's debt.
 */
export type ManualEntryLine = {
  account_code: string
  debit: number
  credit: number
  party_type?: 'customer' | 'supplier' | null
  party_id?: string | null
  cost_center_id?: string | null
  notes?: string | null
}

export type ManualEntryInput = {
  description: string
  /** The store's today without one. */
  postingDate: string | null
  journalType?: 'general' | 'cash' | 'bank'
  /**
   * The debits and credits must balance; an entry that is out by 0.01 is refused by the database
   * as unbalanced.
   */
  lines: readonly ManualEntryLine[]
}

export type LedgerLinesQuery = {
  from: string | null
  to: string | null
  /**
   * An empty list does not narrow the result to nothing: lines of all types come back.
   */
  types: readonly AccountType[]
  search: string
  limit: number
  offset: number
}

/**
 * The rows stay unknown here because list checks them one by one with validateRows. The ledger
 * page below checks its rows as part of the page instead.
 */
const journalPage = z.object({ total: numberOrZero, rows: z.array(z.unknown()).default([]) })
const readJournal = rpcObject('list_journal_entries', journalPage)

const ledgerPage = z.object({
  total_count: numberOrZero,
  debit: numberOrZero,
  credit: numberOrZero,
  rows: z.array(ledgerLine).default([]),
})
const readLedgerLines = rpcObject('ledger_lines', ledgerPage)

const postEntry = rpcObject('post_journal_entry', postedEntry)
const reverseEntry = rpcObject('reverse_journal_entry', postedEntry)

const table = 'journal_entries'

export const journalEntriesApi = {
  table,

  /** Newest first, with how many match in all. */
  async list(
    api: ApiClient,
    query: { filter?: JournalFilter; limit?: number; offset?: number } = {},
  ): Promise<{ rows: JournalEntry[]; total: number }> {
    // Without a query this gives the first 50 entries. The total covers all matches and not just
    // the page, so a pager can work from it.
    const { filter = {}, limit = 50, offset = 0 } = query
    const { rows, total } = await readJournal(api, {
      p_from: filter.from,
      p_to: filter.to,
      p_source_type: filter.sourceType,
      p_is_manual: filter.isManual,
      p_party_id: filter.partyId,
      p_source_id: filter.sourceId,
      p_search: filter.search,
      p_limit: limit,
      p_offset: offset,
    })
    return { rows: validateRows(journalEntry, rows), total }
  },

  async byId(api: ApiClient, id: string): Promise<JournalEntry | null> {
    // An id that is not a UUID cannot belong to an entry, so it answers null without a request,
    // the same as one that is not found.
    if (!isUuid(id)) return null
    const rows = await api.select(table, { select: withReversed, filters: { id: `eq.${id}` }, limit: 1 })
    return validateRows(readEntry, rows)[0] ?? null
  },

  /** All entries of one document with their lines, the oldest first. */
  async bySource(api: ApiClient, sourceId: string): Promise<EntryWithLines[]> {
    if (!isUuid(sourceId)) return []
    // The lines come embedded in each entry, in one request. Their order is set afterwards by the
    // transform in entryWithLines; the order given here is that of the entries.
    const rows = await api.select(table, {
      select: '*,journal_entry_lines(*)',
      filters: { source_id: `eq.${sourceId}` },
      order: 'created_at.asc',
    })
    return validateRows(entryWithLines, rows)
  },

  /** The number of the sale, or the beginning of an identifier that belongs to something else. */
  async sourceTitle(api: ApiClient, sourceId: string): Promise<string> {
    const filters = { id: `eq.${sourceId}` }
    const [sale] = (await api.select('sales', { select: 'invoice_number', filters, limit: 1 })) as {
      invoice_number?: string | null
    }[]
    // An empty invoice number falls back as well as a missing one. The fallback is the first eight
    // characters of the id.
    return sale?.invoice_number || sourceId.slice(0, 8)
  },

  async lines(api: ApiClient, entryId: string): Promise<JournalLine[]> {
    if (!isUuid(entryId)) return []
    // No order is asked of the database, since inOrder sorts the lines here.
    const rows = await api.select('journal_entry_lines', { filters: { entry_id: `eq.${entryId}` } })
    return inOrder(validateRows(journalLine, rows))
  },

  async hasReversal(api: ApiClient, entryId: string): Promise<boolean> {
    // A reversal is found from its own side: it is the entry whose reversal_of holds this id. A
    // malformed id answers false without being counted.
    return isUuid(entryId) && (await api.count(table, { reversal_of: `eq.${entryId}` })) > 0
  },

  /** Whether a period that has been closed ends on the day or after it. */
  async isDateLocked(api: ApiClient, date: string): Promise<boolean> {
    // Only the end is compared, so days before the closed period count as locked too. With a
    // closed period ending on 2027-03-31, both 2027-03-31 and 2027-01-10 are locked, and
    // 2027-04-01 is not.
    return (await api.count('fiscal_periods', { is_closed: 'is.true', end_date: `gte.${date}` })) > 0
  },

  /** The key is the dialog's own: pressed again after a lost answer, nothing is posted twice. */
  createManual: (api: ApiClient, input: ManualEntryInput, idempotencyKey: string): Promise<PostedEntry> =>
    postEntry(
      api,
      {
        p_entry: {
          description: input.description,
          posting_date: input.postingDate,
          journal_type: input.journalType,
        },
        p_lines: [...input.lines],
      },
      { idempotencyKey },
    ),

  /** Only what was written by hand; what a document has posted is undone with the document. */
  reverse: (
    api: ApiClient,
    entry: { id: string; description: string; postingDate?: string | null },
    idempotencyKey: string,
  ): Promise<PostedEntry> =>
    reverseEntry(
      api,
      { p_entry_id: entry.id, p_description: entry.description, p_posting_date: entry.postingDate },
      { idempotencyKey },
    ),

  /** Lines of all accounts, newest first, with the sums of all that match. */
  ledgerLines: (api: ApiClient, { from, to, types, search, limit, offset }: LedgerLinesQuery) =>
    readLedgerLines(api, {
      p_from: from,
      p_to: to,
      p_types: [...types],
      p_search: search,
      p_limit: limit,
      p_offset: offset,
    }),
}

/** The day on which the books hold it. */
export const entryPostingDate = (entry: Pick<JournalEntry, 'posting_date' | 'created_at'>): string =>
  entry.posting_date ?? entry.created_at

/**
 * Keys are the source_type values of entries. All cheque stages share one label on purpose of
 * display, as their steps are not told apart here. The lookup goes through Object.hasOwn, so a
 * word such as constructor does not find an inherited member and reads as manual.
 */
const sourceLabels: Readonly<Record<string, string>> = {
  sale: 'مبيعات',
  sale_cogs: 'تكلفة مبيعات',
  refund: 'مرتجع',
  refund_cogs: 'عكس تكلفة',
  void: 'إلغاء فاتورة',
  purchase: 'مشتريات',
  supplier_return: 'مرتجع مورد',
  expense: 'مصروفات',
  expense_delete: 'حذف مصروف',
  customer_payment: 'سداد عميل',
  supplier_payment: 'دفعة مورد',
  receipt_voucher: 'سند قبض',
  payment_voucher: 'سند صرف',
  voucher: 'سند',
  transfer: 'تحويل نقدي',
  stock_adjustment: 'تعديل مخزون',
  inventory_loss: 'هدر مخزون',
  shift_difference: 'فرق وردية',
  asset_purchase: 'شراء أصل',
  asset_disposal: 'استبعاد أصل',
  depreciation: 'إهلاك',
  recurring: 'قيد متكرر',
  employee_advance: 'سلفة موظف',
  employee_advance_settlement: 'تسوية سلفة',
  salary: 'رواتب',
  cheque_received: 'شيكات',
  cheque_issued: 'شيكات',
  cheque_deposited: 'شيكات',
  cheque_cleared: 'شيكات',
  cheque_bounced: 'شيكات',
  cheque_cancelled: 'شيكات',
  closing: 'إقفال',
  reopen: 'إعادة فتح',
  reversal: 'عكس قيد',
  opening: 'افتتاحي',
  bank_statement: 'كشف بنكي',
}

/** On buttons the same words tell people what to do. */
const sourceEnglish: Readonly<Record<string, string>> = {
  stock_adjustment: 'Stock adjustment',
  expense_delete: 'Deleted expense',
  void: 'Voided invoice',
  closing: 'Closing',
  reopen: 'Reopening',
  reversal: 'Reversal',
}

/** What kind of document posted an entry; whatever no document did is called manual. */
export const journalSourceLabel = (sourceType: string | null | undefined): string =>
  (sourceType && Object.hasOwn(sourceLabels, sourceType) && sourceLabels[sourceType]) || 'يدوي'

/** The same for screens, which may be English. */
export function shownJournalSource(sourceType: string | null | undefined): string {
  // Only the kinds listed in sourceEnglish have wording of their own; an absent type looks up an
  // empty key and finds none.
  const english = sourceEnglish[sourceType ?? '']
  const label = journalSourceLabel(sourceType)
  // With an English wording, both texts go to withEnglish. Otherwise the label is returned by
  // itself, including the one for manual entries.
  return english ? withEnglish(label, english) : label
}
