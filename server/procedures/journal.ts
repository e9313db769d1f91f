import { z } from 'zod'
import { isIndexed, partExpression } from '#src/core/search-filter.ts'
import { isReversible } from '#src/domain/accounting/reversible.ts'
import { amount, text } from '../arguments.ts'
import { Conditions } from '../conditions.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { type EntryLine, postEntry, reverseEntry, settle } from '../posting/books/ledger.ts'
import { assertTypedAccounts } from '../posting/books/typed-accounts.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'

/** Where more entries than this hold the text, the newest of them are found sooner by reading on. */
const most = 10_000

/** A page of the journal, newest first, with how many entries match in all and what they come to. */
export const list_journal_entries = procedure({
  may: ['journal_entries', 'general_ledger', 'accounting_dashboard', 'audit_trail'],
  args: z.object({
    ...period,
    p_source_type: text,
    p_is_manual: z.boolean().nullish(),
    p_party_id: z.guid().nullish(),
    p_source_id: z.guid().nullish(),
    p_search: text,
    p_limit: z.number().int().min(1).max(5000).default(50),
    p_offset: z.number().int().min(0).default(0),
  }),
  run: async (db, args) => {
    const asked = new Conditions()
    if (args.p_from) asked.add('posting_date >= ?::date', args.p_from)
    if (args.p_to) asked.add('posting_date <= ?::date', args.p_to)
    if (args.p_source_type) asked.add('source_type = ?', args.p_source_type)
    // The index of manual entries is asked for in these words.
    if (args.p_is_manual != null) asked.add(`is_manual is ${args.p_is_manual}`)
    if (args.p_party_id) asked.add('party_id = ?::uuid', args.p_party_id)
    if (args.p_source_id) asked.add('source_id = ?::uuid', args.p_source_id)
    const entries = await searchedEntries(db, asked, args.p_search)
    const [[found], rows] = await Promise.all([
      db.query<{ count: number }>(
        // Entries are numbered without gaps and stay for ever: all of them are as many as the last number says.
        args.p_search || asked.where
          ? `select count(*) from ${entries} ${asked.where}`
          : `select coalesce(sum(value), 0) as count from counters where kind = 'journal'`,
        [...asked.values],
      ),
      db.query(
        `select e.*, (select entry_number from journal_entries o where o.id = e.reversal_of) as reversed_number
           from (select id, entry_number, user_id, description, total_debit, total_credit, source_type, source_id, is_manual,
                        posting_date, journal_type, status, party_type, party_id, reversal_of, created_at
                   from ${entries} ${asked.where} order by posting_date desc, created_at desc, id desc
                  limit ${args.p_limit} offset ${args.p_offset}) e
          order by posting_date desc, created_at desc, id desc`,
        asked.values,
      ),
    ])
    return { total: found?.count ?? 0, rows }
  },
})

/** The entries that have the text in their number or description, as what a statement selects from. */
async function searchedEntries(db: Db, asked: Conditions, search: string | null): Promise<string> {
  if (!search) return 'journal_entries'
  const found = await entriesWithText(db, search)
  // Read whole before they are sorted: rare hits may all be old.
  if (found) return `(select * from journal_entries where id = any(${asked.value(found)}::uuid[]) offset 0) e`
  const expression = asked.value(partExpression(search))
  return `(select * from journal_entries where entry_number ~* ${expression} or description ~* ${expression}) e`
}

/** Their identifiers, as the database writes lists; null when they are too many, or the index has no use for the text. */
export async function entriesWithText(db: Db, search: string): Promise<string | null> {
  if (!isIndexed(search)) return null
  const expression = partExpression(search)
  const found = await db.value<string | null>`
    select app.search_entries_by_text('{2,3}', ${[expression, expression]}, ${most})::text`
  return found ?? null
}

const typedLine = z.object({
  account_code: z.string().trim().min(1),
  debit: amount.default(0),
  credit: amount.default(0),
  party_type: z.enum(['customer', 'supplier']).nullish(),
  party_id: z.guid().nullish(),
  cost_center_id: z.guid().nullish(),
  notes: text,
})

/** An entry that somebody has written by hand. */
export const post_journal_entry = procedure({
  may: 'journal_entries',
  args: z.object({
    p_entry: z.object({
      description: z.string().trim().min(1),
      posting_date: z.iso.date().nullish(),
      journal_type: z.enum(['general', 'cash', 'bank']).default('general'),
    }),
    p_lines: z.array(typedLine).min(2).max(1000),
  }),
  run: async (db, { p_entry: entry, p_lines: typed }) => {
    await assertNotAhead(db, entry.posting_date)
    await assertTypedAccounts(
      db,
      typed.map((line) => line.account_code),
    )
    const posted = await postEntry(db, {
      sourceType: 'manual',
      isManual: true,
      description: entry.description,
      date: entry.posting_date,
      journalType: entry.journal_type,
      lines: await inWholeCoins(db, typed),
    })
    if (!posted) throw new Refusal('القيد يحتاج سطرين على الأقل بحساب ومبلغ', { code: 'empty_entry' })
    await settle(db, posted.id)
    return posted
  },
})

/** Rounded before they are added up, so that balanced means equal. */
async function inWholeCoins(db: Db, typed: readonly z.output<typeof typedLine>[]): Promise<EntryLine[]> {
  const rounded = await db.rows<{ debit: number; credit: number }>`
    select app.money(debit) as debit, app.money(credit) as credit
      from unnest(${typed.map(({ debit }) => debit)}::numeric[], ${typed.map(({ credit }) => credit)}::numeric[])
           with ordinality as line (debit, credit, place) order by place`
  return typed.map((line, place) => ({
    account: line.account_code,
    partyType: line.party_id ? line.party_type : null,
    partyId: line.party_id,
    costCenterId: line.cost_center_id,
    notes: line.notes,
    ...rounded[place],
  }))
}

/** The books hold what has happened: an entry of a later day would be missing in every statement until then. */
export async function assertNotAhead(db: Db, day: string | null | undefined): Promise<void> {
  const isAhead = day && (await db.value<boolean>`select ${day}::date > app.today()`)
  if (isAhead) throw new Refusal('لا يمكن الترحيل بتاريخ لاحق لتاريخ اليوم', { code: 'future_date' })
}

/** Undoes an entry that no document has posted. What a document has booked is undone with the document. */
export const reverse_journal_entry = procedure({
  may: 'journal_entries',
  args: z.object({
    p_entry_id: z.guid(),
    p_description: text,
    p_posting_date: z.iso.date().nullish(),
  }),
  run: async (db, { p_entry_id: id, p_description, p_posting_date }) => {
    await assertNotAhead(db, p_posting_date)
    const entry = await db.row<{
      is_manual: boolean
      source_type: string
      entry_number: string
      open_day: string | null
    }>`
      select is_manual, source_type, entry_number,
             case when app.first_open_day(posting_date) = posting_date then posting_date end as open_day
        from journal_entries where id = ${id} for no key update`
    if (!entry) throw notFound('القيد غير موجود')
    if (!isReversible(entry)) {
      throw new Refusal('هذا القيد رحّله مستند — ألغِ المستند نفسه ليُعكس قيده', {
        status: 409,
        code: 'not_manual',
      })
    }
    return reverseEntry(db, id, {
      sourceType: 'reversal',
      sourceId: id,
      // On its own day, so that no balance in between holds what never was; today once that day is closed.
      date: p_posting_date ?? entry.open_day,
      description: p_description ?? `عكس قيد ${entry.entry_number}`,
    })
  },
})

declare module './contract.ts' {
  interface Areas {
    journal: typeof import('./journal.ts')
  }
}
