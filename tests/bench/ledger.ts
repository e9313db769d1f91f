/*
 * Writes a million sales' journal entries, lines and day totals straight into a new shop's tables,
 * then asks the journal and ledger procedures as its owner and reports a median for each question.
 * The questions and the filling depend on each other: search texts, the account and the page
 * offset are chosen to fit the rows that fill makes.
 */
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { callerOf } from '#server/seed/history.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { median } from '#tests/harness/median.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'

const sales = 1_000_000
/**
 * A million sales at this pace reach back 1,095 days, about three years.
 */
const salesADay = 913

/** What journal and ledgers cost the accountant of a shop with a million sales. */
export async function bench() {
  const shop = await newStore({ type: 'grocery' })
  await fill(shop)
  const rows = []
  for (const [name, aim, ask] of questions()) {
    const time = await median(9, () => ask(shop.owner))
    rows.push({ name, value: `${time.toFixed(0)} ms`, aim: aim ? `under ${aim} ms` : '' })
  }
  return [{ name: `— the journal of ${sales.toLocaleString('en')} sales —`, value: '' }, ...rows]
}

/**
 * The aim is in milliseconds; null means that the time is shown without one.
 */
type Question = [name: string, aim: number | null, ask: (api: ApiClient) => Promise<unknown>]

function questions(): Question[] {
  const today = todayIso()
  // 364 days back and today itself make 365 days.
  const year = { p_from: todayIso(addDays(today, -364)), p_to: today }
  // The type parameter ties the arguments to the procedure's name, so a wrong pair does not
  // compile.
  const ask = <Name extends keyof ProcedureArgs>(
    what: string,
    aim: number | null,
    name: Name,
    args: ProcedureArgs[Name],
  ): Question => [`${name}, ${what}`, aim, (api) => api.rpc(name, args)]
  const cash = { p_account_code: '1101', ...year }
  // BENCH-042 begins the numbers 0420000 to 0429999, hence 10,000 sales; the longer text is one of
  // them. Six sales in ten go to 1101, which makes about 200,000 lines in a year of 365 × 913
  // sales, so an offset of 190,000 lies near the end.
  return [
    ask('all', 300, 'list_journal_entries', {}),
    ask('a year', 300, 'list_journal_entries', year),
    ask('sales', 300, 'list_journal_entries', { p_source_type: 'sale' }),
    ask('expenses', 300, 'list_journal_entries', { p_source_type: 'expense' }),
    ask('by hand', 300, 'list_journal_entries', { p_is_manual: true }),
    ask('a text that 10,000 hold', 300, 'list_journal_entries', { p_search: 'BENCH-042' }),
    ask('a text that one holds', 300, 'list_journal_entries', { p_search: 'BENCH-0420001' }),
    ask('the cash box, a year', 300, 'general_ledger_by_code', cash),
    ask('the cash box, its last page', null, 'general_ledger_by_code', { ...cash, p_offset: 190_000 }),
    ask('a year', null, 'ledger_lines', year),
    ask('a text that 10,000 hold', null, 'ledger_lines', { p_search: 'BENCH-042' }),
    ask('today', null, 'cash_bank_accounts', {}),
  ]
}

/** Two entries a sale and their day totals, as the postings would have left them. */
async function fill(shop: TestStore): Promise<void> {
  const [owner] = (await shop.owner.select('staff', {})) as unknown as Parameters<typeof callerOf>[1][]
  if (!owner) throw new Error('The shop has nobody.')
  await database().as(callerOf(shop.id, owner, new Date()), 'procedures', async (db) => {
    // The id is worked out from shop, kind and n, so the second insert finds the entries of the
    // first without reading them back. Both must use the same kinds.
    const entryId = (kind: string) => `md5('${shop.id}' || '${kind}' || n)::uuid`
    // Both inserts read this same series, so day, price and money account of a sale agree between
    // entry and lines.
    const made = `(select n, app.today() - ((${sales} - n) / ${salesADay})::int as day, (n % 90 + 10)::numeric as price,
                          case when n % 10 < 6 then '1101' else '1102' end as money from generate_series(1, ${sales}) n) made`
    await db.query(
      `insert into journal_entries (id, entry_number, description, posting_date, total_debit, total_credit, source_type, created_at)
       select id, number, what || lpad(n::text, 7, '0'), day, total, total, source, app.day_start(day) + n % ${salesADay} * interval '50 seconds'
         from ${made} cross join lateral (values
           (${entryId('sale')}, 'JE-' || 2 * n, 'فاتورة مبيعات BENCH-', price * 1.15, 'sale'),
           (${entryId('cost')}, 'JE-' || 2 * n + 1, 'تكلفة فاتورة ', price * 0.6, 'sale_cogs')) e (id, number, what, total, source)`,
    )
    // Positive amounts become debits and negative ones credits, and each entry balances. At a
    // price of 20 the sale debits 23 and credits 20 and 3; its cost debits and credits 12.
    await db.query(
      `insert into journal_entry_lines (entry_id, account_code, posting_date, debit, credit)
       select id, account, day, greatest(amount, 0), greatest(-amount, 0)
         from ${made} cross join lateral (values
           (${entryId('sale')}, money, price * 1.15), (${entryId('sale')}, '4101', -price), (${entryId('sale')}, '2103', -price * 0.15),
           (${entryId('cost')}, '5101', price * 0.6), (${entryId('cost')}, '1104', -price * 0.6)) l (id, account, amount)`,
    )
    await db.rows`insert into counters (kind, prefix, value) values ('journal', 'JE', ${2 * sales})`
    // Summed from the lines just written, so this has to come after them.
    await db.rows`
      insert into account_days (account_code, day, debit, credit, lines)
      select account_code, posting_date, sum(debit), sum(credit), count(*) from journal_entry_lines group by 1, 2`
  })
  await database().platform((db) => db.query('analyze'))
}
