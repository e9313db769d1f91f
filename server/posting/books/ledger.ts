import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { account } from '../accounts.ts'
import { closingSources, entryNumber, type LateNumber } from './numbers.ts'
import { kindOf, withVat } from './vat.ts'

/*
 * The order in which every posting takes its locks, so that no two wait for each other:
 *
 *   0. the store's books, shared by all and kept by who closes days: the transaction takes them as it begins
 *   1. the document itself, by its id, and the documents that it names
 *   2. customers, then suppliers, each by id (`lockParties`)
 *   3. coupons, then products by id with their batches and serials (`lockProducts`, `moveStock`)
 *   4. the shift that the money belongs to (`shiftFor`)
 *   5. the counter of the document's own number (`nextNumber`)
 *   6. a slot of the day totals, invoice counter, journal counter: the end of the transaction takes them by itself
 *
 * Whoever posts money for somebody locks the party first, even if the entry comes much later.
 */

export { account }

export interface EntryLine {
  account: string
  debit?: number
  credit?: number
  /** Takes whatever the other lines leave open, on the side that balances the entry. One line at most. */
  balances?: boolean
  partyType?: 'customer' | 'supplier' | 'employee' | null
  partyId?: string | null
  dueDate?: string | null
  costCenterId?: string | null
  notes?: string | null
  /** Of VAT: the percentage and what it was taken on; `withVat` finds out where the document doesn't know. */
  taxRate?: number | null
  taxed?: number | null
  /**
   * What the totals of its day count it under, found out when absent. Of VAT the documents that it belongs to, where null
   * leaves it out of the return; of money the account that it came from or went to.
   */
  kind?: string | null
  /** Of money that came from or went to several accounts, by their codes. */
  flows?: Readonly<Record<string, number>> | null
}

/** What may change the stock account: documents that move goods, and what follows from them. */
const stockSources: readonly string[] = [
  'sale_cogs',
  'refund_cogs',
  'void',
  'purchase',
  'supplier_return',
  'stock_adjustment',
  'inventory_loss',
  'production',
]

export interface Entry {
  sourceType: string
  sourceId?: string | null
  /** The store's today when absent. */
  date?: string | null
  description: string
  journalType?: 'general' | 'cash' | 'bank'
  isManual?: boolean
  reversalOf?: string | null
  userId?: string | null
  lines: readonly EntryLine[]
}

export interface PostedEntry {
  id: string
  entry_number: LateNumber
  total_debit: number
  total_credit: number
  posting_date: string
}

/**
 * Posts one entry and everything that follows from it: the balances of customers and suppliers, the open amount of their
 * lines, and at the end of the transaction its number and the account totals of the day. Lines without an amount are
 * left out; an entry without lines is none.
 */
export async function postEntry(db: Db, entry: Entry): Promise<PostedEntry | null> {
  const isClosing = closingSources.includes(entry.sourceType)
  const isOpening = entry.sourceType === 'opening'
  assertFits(entry)
  const named = partiesIn(entry.lines)
  const lines = JSON.stringify(await withVat(db, entry))
  const posted = await db.row<Omit<PostedEntry, 'entry_number'>>`
    with given as (
      select ordinality, l.account, l."partyType", l."partyId", l."dueDate", l."costCenterId", l.notes, l.balances,
             l."taxRate", round(l.taxed, coin.decimals) as taxed, l.kind, l.flows, coin.decimals,
             round(coalesce(debit, 0) - coalesce(credit, 0), coin.decimals) as amount
        from (select app.decimals() as decimals offset 0) coin cross join rows from (jsonb_to_recordset(${lines}::jsonb)
          as (account text, debit numeric, credit numeric, balances boolean, "partyType" text, "partyId" uuid,
              "dueDate" date, "costCenterId" uuid, notes text, "taxRate" numeric, taxed numeric, kind text, flows jsonb)) with ordinality l
    ), lines as (
      select g.*, a.name, coalesce(a.account_subtype in ('cash', 'bank'), false) as is_money,
             g.amount - case when g.balances then (select sum(amount) from given) else 0 end as signed
        from given g left join accounts a on a.code = g.account
    ), others as (
      -- Where money came from or went to: the other side of the entry, on which VAT goes with what it was taken on. Tax that is
      -- settled with the authority stands for itself.
      select account, worth, sum(worth) over (order by account) as upto, sum(worth) over () as total from (
        select account, worth, is_vat, bool_and(is_vat) over () as is_all_vat from (
          select account, sum(abs(signed)) as worth, bool_or(account in ('1105', '2103') and kind is not null) as is_vat
            from lines cross join (select sum(signed) as moved from lines where is_money) money
           where not is_money and signed * moved < 0 and not ${isOpening}::boolean group by account) a) o
       where not is_vat or is_all_vat
    ), buyers as (
      select id from customers where id = any (array(select "partyId" from lines)) order by id for no key update
    ), sellers as (
      select id from suppliers where id = any (array(select "partyId" from lines)) and (select count(*) from buyers) >= 0
       order by id for no key update
    ), sound as (
      select coalesce(${entry.date ?? null}::date, app.today()) as day, sum(greatest(signed, 0)) as total
        from lines where signed <> 0
      having sum(signed) = 0 and bool_and(name is not null)
    ), entry as (
      insert into journal_entries (description, posting_date, journal_type, total_debit, total_credit,
        source_type, source_id, is_manual, party_type, party_id, reversal_of, user_id)
      select ${entry.description}, day, ${entry.journalType ?? 'general'}, total, total, ${entry.sourceType},
        ${entry.sourceId ?? null}::uuid, ${entry.isManual ?? false}, party."partyType", party."partyId",
        ${entry.reversalOf ?? null}::uuid, coalesce(${entry.userId ?? null}::uuid, app.user_id())
        from sound
        left join (select "partyType", "partyId" from lines where "partyId" is not null and signed <> 0
                    order by ordinality limit 1) party on true
       where (${isClosing} or app.first_open_day(day) = day)
         and (select count(*) from buyers) = ${named.customer.size} and (select count(*) from sellers) = ${named.supplier.size}
      returning id, total_debit, total_credit, posting_date
    ), written as (
      insert into journal_entry_lines (entry_id, account_code, account_name, posting_date, debit, credit, party_type,
        party_id, due_date, cost_center_id, notes, amount_residual, kind, flows, tax_rate, taxed)
      select entry.id, l.account, l.name, entry.posting_date, greatest(l.signed, 0), greatest(-l.signed, 0), l."partyType",
        l."partyId", l."dueDate", l."costCenterId", l.notes,
        case when l.account in ('1103', '2101') then abs(l.signed) else 0 end, coalesce(l.kind, flow.kind),
        coalesce(l.flows, flow.shares), l."taxRate", l.taxed
        from lines l cross join entry left join lateral (
          select case when ${isOpening} then 'opening' else (array_agg(account order by worth desc, account))[1] end as kind,
                 case when count(*) > 1 then jsonb_object_agg(account,
                   round(l.signed * upto / total, l.decimals) - round(l.signed * (upto - worth) / total, l.decimals)) end as shares
            from others) flow on l.is_money and l.kind is null
       where l.signed <> 0 order by l.ordinality
      returning account_code, debit, credit, party_type, party_id
    ), owed as (
      select party_type, party_id, sum(debit - credit) as amount from written
       where (account_code, party_type) in (('1103', 'customer'), ('2101', 'supplier')) and party_id is not null
       group by party_type, party_id
    ), customer_balances as (
      update customers c set balance = c.balance + owed.amount
        from owed where owed.party_type = 'customer' and c.tenant_id = app.store_id() and c.id = owed.party_id
    ), supplier_balances as (
      update suppliers s set balance = s.balance - owed.amount
        from owed where owed.party_type = 'supplier' and s.tenant_id = app.store_id() and s.id = owed.party_id
    )
    select * from entry`
  if (!posted) {
    await explainRefusal(db, entry, isClosing)
    return null
  }
  // A reversal pays what it reverses, both sides of it.
  if (!entry.reversalOf && namesPartyTwice(entry.lines)) await settle(db, posted.id, { within: true })
  return { ...posted, entry_number: entryNumber(db, posted.id, isClosing) }
}

/** One party may stand on both sides of an entry, which then has paid itself. */
function namesPartyTwice(lines: readonly EntryLine[]): boolean {
  const sides = new Map<string, number>()
  return lines.some((line) => {
    const amount = signed(line)
    const owes = line.account === account.receivables || line.account === account.payables
    if (!owes || (isNothing(amount) && !line.balances)) return false
    const key = `${line.account} ${line.partyId ?? ''}`
    const before = sides.get(key)
    const side = line.balances ? Number.NaN : Math.sign(amount)
    sides.set(key, side)
    return before !== undefined && before !== side
  })
}

const signed = (line: EntryLine): number => (line.debit ?? 0) - (line.credit ?? 0)
const isNothing = (amount: number): boolean => Math.abs(amount) < 0.000_05

/** Who owes the store is a customer, whom it owes a supplier; goods are booked by what moves them. */
function assertFits({ lines, sourceType }: Entry): void {
  for (const line of lines) {
    if (isNothing(signed(line)) && !line.balances) continue
    if (line.account === account.inventory && !stockSources.includes(sourceType)) {
      throw new Refusal('حساب المخزون تحرّكه مستندات المخزون وحدها — اختر حساباً آخر', {
        code: 'stock_account',
      })
    }
    if (line.account === account.receivables && line.partyId && line.partyType !== 'customer') {
      throw new Refusal('حساب العملاء (1103) لا يقبل إلا عميلاً', { code: 'wrong_party' })
    }
    if (line.account === account.payables && line.partyId && line.partyType !== 'supplier') {
      throw new Refusal('حساب الموردين (2101) لا يقبل إلا مورداً', { code: 'wrong_party' })
    }
  }
}

function partiesIn(lines: readonly EntryLine[]) {
  const of = (type: string) =>
    new Set(lines.flatMap((line) => (line.partyType === type && line.partyId) || []))
  return { customer: of('customer'), supplier: of('supplier') }
}

/** Locks customers and suppliers, in the one order in which everybody takes them. */
export async function lockParties(db: Db, ids: readonly (string | null | undefined)[]): Promise<void> {
  const named = ids.filter((id) => id != null)
  if (named.length === 0) return
  await Promise.all([
    db.rows`select id from customers where id = any(${named}::uuid[]) order by id for no key update`,
    db.rows`select id from suppliers where id = any(${named}::uuid[]) order by id for no key update`,
  ])
}

/** Says why an entry was not written. Without a reason it had no amounts, and there was nothing to write. */
async function explainRefusal(db: Db, entry: Entry, isClosing: boolean): Promise<void> {
  const unknown = await db.value<string>`
    select code from unnest(${entry.lines.map((line) => line.account)}::text[]) as code
     where code not in (select code from accounts) limit 1`
  if (unknown) throw new Refusal(`الحساب ${unknown} غير موجود في شجرة الحسابات`, { code: 'unknown_account' })
  const hasAmounts = entry.lines.some((line) => (line.debit ?? 0) !== (line.credit ?? 0))
  if (!hasAmounts) return
  await assertPartiesExist(db, entry.lines)
  if (!isClosing)
    await assertOpenDay(db, entry.date ?? ((await db.value<string>`select app.today()`) as string))
  const open = entry.lines.reduce((sum, line) => sum + (line.debit ?? 0) - (line.credit ?? 0), 0)
  if (Math.abs(open) >= 0.00005 && !entry.lines.some((line) => line.balances)) {
    throw new Refusal('القيد غير متوازن — يجب أن يتساوى المدين والدائن', { code: 'unbalanced' })
  }
}

async function assertPartiesExist(db: Db, lines: readonly EntryLine[]): Promise<void> {
  const { customer, supplier } = partiesIn(lines)
  const found = await db.value<number>`
    select (select count(*) from customers where id = any(${[...customer]}::uuid[]))
         + (select count(*) from suppliers where id = any(${[...supplier]}::uuid[]))`
  if (found === customer.size + supplier.size) return
  throw new Refusal('الطرف غير موجود', { status: 409, code: '23503' })
}

/**
 * Posts the same entry with its sides swapped. An entry is reversed once. What it had paid is open again, under the dates it
 * had; what had paid it pays the next oldest.
 */
export async function reverseEntry(
  db: Db,
  entryId: string,
  reversal: Pick<Entry, 'description' | 'date' | 'sourceType' | 'sourceId'>,
): Promise<PostedEntry & { reversed_entry_number: string }> {
  const original = await db.row<{ entry_number: string; journal_type: 'general'; reversed: boolean }>`
    select entry_number, journal_type,
           exists (select from journal_entries r where r.reversal_of = e.id) as reversed
      from journal_entries e where id = ${entryId}`
  if (!original) throw notFound('القيد غير موجود')
  if (original.reversed) throw new Refusal('سبق عكس هذا القيد', { status: 409, code: 'already_reversed' })
  const before = await db.rows<EntryLine>`
    select account_code as account, credit as debit, debit as credit, party_type as "partyType", party_id as "partyId",
           cost_center_id as "costCenterId", notes, kind, tax_rate as "taxRate", taxed,
           (select jsonb_object_agg(key, -value::numeric) from jsonb_each_text(flows)) as flows
      from journal_entry_lines where entry_id = ${entryId} order by sequence`
  const lines = before.map((line) => ({
    ...line,
    kind: isCountedVat(line)
      ? kindOf(line.account, (line.debit ?? 0) - (line.credit ?? 0), reversal.sourceType)
      : (line.kind ?? null),
  }))
  await lockParties(
    db,
    lines.map((line) => line.partyId),
  )
  const released = await unsettle(db, entryId)
  const posted = await postEntry(db, {
    ...reversal,
    journalType: original.journal_type,
    reversalOf: entryId,
    lines,
  })
  if (!posted) throw notFound('القيد غير موجود')
  await settle(db, posted.id, { first: entryId })
  for (const id of released) await settle(db, id)
  return { ...posted, reversed_entry_number: original.entry_number }
}

const isCountedVat = ({ account: code, kind }: EntryLine) =>
  kind != null && (code === account.vatPayable || code === account.vatInput)

/**
 * Undoes what an entry has paid and what has paid it, and answers the other entries, oldest first. A deposit is none of
 * them: it waits for its document again.
 */
export async function unsettle(db: Db, entryId: string): Promise<string[]> {
  const opened = await db.rows<{
    entry_id: string
    posting_date: string
    sequence: number
    is_deposit: boolean
  }>`
    with own as (
      select id from journal_entry_lines where entry_id = ${entryId} and account_code in ('1103', '2101')
    ), undone as (
      delete from settlements s using own cross join lateral (
        select id from settlements where debit_line_id = own.id union all select id from settlements where credit_line_id = own.id) mine
       where s.tenant_id = app.store_id() and s.id = mine.id
      returning s.debit_line_id, s.credit_line_id, s.amount
    ), opened as (
      select line, sum(amount) as amount
        from (select debit_line_id as line, amount from undone union all select credit_line_id, amount from undone) s group by line
    )
    update journal_entry_lines l set amount_residual = l.amount_residual + opened.amount
      from opened where l.tenant_id = app.store_id() and l.id = opened.line
    returning l.entry_id, l.posting_date, l.sequence,
              exists (select from customer_payments p
                       where p.customer_id = l.party_id and p.entry_id = l.entry_id and p.document_id is not null) as is_deposit`
  const others = opened
    .filter((line) => line.entry_id !== entryId && !line.is_deposit)
    .sort((a, b) => a.posting_date.localeCompare(b.posting_date) || a.sequence - b.sequence)
  return [...new Set(others.map((line) => line.entry_id))]
}

/**
 * Pays open amounts of the other side with what this entry's own receivable and payable lines still hold, oldest first;
 * `first` names entries that come before all others, `only` the one that alone is paid, with `upTo` at most; `within` settles
 * the two sides of this one. What finds nothing to pay stays open, as an advance.
 */
export async function settle(
  db: Db,
  entryId: string,
  options: { first?: string | readonly string[]; only?: string; upTo?: number; within?: boolean } = {},
): Promise<number> {
  const isWithin = options.within === true
  const first = [options.first ?? []].flat()
  const settled = await db.value<number>`
    with mine as (
      select id, account_code, party_id, debit > 0 as is_debit, amount_residual,
             sum(amount_residual) over side - amount_residual as before
        from journal_entry_lines
       where entry_id = ${entryId} and amount_residual > 0 and account_code in ('1103', '2101')
         and (not ${isWithin}::boolean or debit > 0)
      window side as (partition by account_code, party_id, debit > 0 order by sequence)
    ), theirs as (
      select l.id, l.account_code, l.party_id, l.debit > 0 as is_debit, l.amount_residual,
             sum(l.amount_residual) over side - l.amount_residual as before
        from (select distinct account_code, party_id, is_debit from mine) m
        -- Two searches, because no index finds what is "not distinct from" a party.
        cross join lateral (
          select * from journal_entry_lines
           where account_code = m.account_code and party_id = m.party_id and amount_residual > 0
          union all
          select * from journal_entry_lines
           where m.party_id is null and account_code = m.account_code and party_id is null and amount_residual > 0
        ) l
       where (l.debit > 0) <> m.is_debit and (l.entry_id = ${entryId}) = ${isWithin}::boolean
         and (${options.only ?? null}::uuid is null or l.entry_id = ${options.only ?? null}::uuid)
      window side as (partition by l.account_code, l.party_id, l.debit > 0
                      order by (l.entry_id = any(${first}::uuid[])) desc, l.posting_date, l.sequence)
    ), pairs as (
      select m.id as mine, t.id as theirs, m.is_debit,
             least(m.before + m.amount_residual, t.before + t.amount_residual, ${options.upTo ?? null}::numeric)
               - greatest(m.before, t.before) as amount
        from mine m join theirs t on t.account_code = m.account_code and t.party_id is not distinct from m.party_id
         and t.is_debit <> m.is_debit
       where least(m.before + m.amount_residual, t.before + t.amount_residual, ${options.upTo ?? null}::numeric)
             > greatest(m.before, t.before)
    ), written as (
      insert into settlements (debit_line_id, credit_line_id, amount)
      select case when is_debit then mine else theirs end, case when is_debit then theirs else mine end, amount from pairs
    ), paid as (
      select line, sum(amount) as amount
        from (select mine as line, amount from pairs union all select theirs, amount from pairs) both_sides group by line
    ), lowered as (
      update journal_entry_lines l set amount_residual = l.amount_residual - paid.amount
        from paid where l.tenant_id = app.store_id() and l.id = paid.line
    )
    select coalesce(sum(amount), 0) from pairs`
  return settled ?? 0
}

/** No entry is dated inside a closed period, nor on or before the lock date. */
export async function assertOpenDay(db: Db, date: string): Promise<void> {
  if ((await firstOpenDay(db, date)) !== date) {
    throw new Refusal('الفترة المالية مقفلة — لا يمكن الترحيل بهذا التاريخ', { code: 'period_locked' })
  }
}

/** The day on which the books take what happened at a moment; lists and reports of a period go by it too. */
export const bookingDayOf = async (db: Db, at: string): Promise<string> =>
  firstOpenDay(db, await db.value<string>`select app.local_date(${at})`)

/** The day itself, the store's today when absent, or the first one after it that still takes entries. */
export async function firstOpenDay(db: Db, date: string | null = null): Promise<string> {
  return (await db.value<string>`select app.first_open_day(coalesce(${date}::date, app.today()))`) as string
}
