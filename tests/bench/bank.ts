/*
 * Times how a year's bank statement is paired with the books, and how long a page of unconfirmed
 * ledger lines takes. `fill` writes the books once, directly into the tables. Then each of five
 * rounds creates a statement, imports its lines, times `autoMatch` alone and deletes the statement
 * again. The page is read last, when the rounds have removed their statements.
 */
import { callerOf } from '#server/seed/history.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { bankReconciliationService as bank } from '#src/pages/treasury/reconciliation/bank-statements.ts'
import { median } from '#tests/harness/median.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'

const booked = 50_000
const lines = 2000
/**
 * Read once, so that books and statements cover the same days even when the run passes midnight.
 */
const today = todayIso()
/**
 * With both ends counted this makes 365 days, and the offsets `% 365` used below, 0 to 364, never
 * go past today.
 */
const from = todayIso(addDays(today, -364))

/** A statement of a whole year, in a shop that takes most of its money by card. */
export async function bench() {
  const shop = await newStore({ type: 'grocery' })
  await fill(shop)
  const paired = []
  for (let turn = 0; turn < 5; turn++) paired.push(await pairYear(shop))
  const middle = paired.sort((a, b) => a - b)[2] ?? 0
  const page = await median(9, () => bank.unreconciledLedger(shop.owner, '1102', today, { limit: 200 }))
  return [
    {
      name: `pairing ${lines} lines of a bank with ${booked} of the books`,
      value: `${middle.toFixed(0)} ms`,
      aim: 'under 1000 ms',
    },
    { name: 'what no statement has confirmed, a page', value: `${page.toFixed(0)} ms` },
  ]
}

async function pairYear({ owner }: TestStore): Promise<number> {
  const statement = await bank.createStatement(owner, {
    accountCode: '1102',
    name: null,
    from,
    to: today,
    opening: 0,
    closing: 0,
    notes: null,
  })
  // Amounts run from 10 to 909, as in the books. There `n * 7 % 900` meets every remainder, so
  // each amount occurs in 55 or 56 of the 50,000 entries and a line has many candidates to be told
  // apart.
  const year = Array.from({ length: lines }, (_, index) => ({
    date: todayIso(addDays(from, index % 365)),
    description: `TRX ${index}`,
    reference: null,
    amount: (index % 900) + 10,
  }))
  await bank.importLines(owner, statement.id, year)
  const start = performance.now()
  const pairs = await bank.autoMatch(owner, statement.id)
  const time = performance.now() - start
  // A run that pairs fewer than 1000 of the 2000 lines fails, since its time would say little
  // about pairing.
  if (pairs < lines * 0.5) throw new Error(`Only ${pairs} pairs were made.`)
  await bank.deleteStatement(owner, statement.id)
  return time
}

/** One entry a sale, as its posting would have left it. */
async function fill(shop: TestStore): Promise<void> {
  const [owner] = (await shop.owner.select('staff', {})) as unknown as Parameters<typeof callerOf>[1][]
  if (!owner) throw new Error('The shop has nobody.')
  // Each entry gets two balanced lines, the sign choosing the side: for n = 1 the amount is 7 + 10
  // = 17, a debit of 17 on 1102 and a credit of 17 on 4101.
  await database().as(callerOf(shop.id, owner, new Date()), 'procedures', async (db) => {
    await db.rows`
      with made as (
        select gen_random_uuid() as id, n, ${from}::date + n % 365 as day, (n * 7 % 900 + 10)::numeric as amount
          from generate_series(1, ${booked}::int) n
      ), entries as (
        insert into journal_entries (id, entry_number, description, posting_date, total_debit, total_credit, source_type)
        select id, 'JE-' || lpad(n::text, 6, '0'), 'فاتورة مبيعات', day, amount, amount, 'sale' from made
      )
      insert into journal_entry_lines (entry_id, account_code, posting_date, debit, credit)
      select id, account, day, greatest(sum, 0), greatest(-sum, 0)
        from made cross join lateral (values ('1102', amount), ('4101', -amount)) l (account, sum)`
    // The daily totals are summed from the lines just written, because the direct insert is not a
    // posting; both must agree.
    await db.rows`
      insert into account_days (account_code, day, debit, credit, lines)
      select account_code, posting_date, sum(debit), sum(credit), count(*) from journal_entry_lines group by 1, 2`
  })
  await database().platform((db) => db.query('analyze'))
}
