/*
 * Fills two shops that differ only in how far their past reaches, and asks each report of both, so
 * that a row shows the two medians side by side. Afterwards it measures in the larger shop how
 * much reports slow down a sale. Filling bypasses the postings: sales are written first, and the
 * day tables that summarise them are then derived from those rows, so totals and sales agree where
 * a table is summed from them.
 */
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { callerOf } from '#server/seed/history.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { median } from '#tests/harness/median.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

/** Both shops sell as much a day, so that the difference between them is what the past costs. */
const salesADay = 913
/**
 * At 913 a day, 10,000 sales touch 11 days and 1,000,000 touch 1,096.
 */
const sizes = [10_000, 1_000_000]
/**
 * Counts the owner, so fill hires 49 more.
 */
const staff = 50

/** What dashboards and reports cost a shop of eleven days and one of three years, and its tills. */
export async function bench() {
  // Both shops are filled before the first question, so no time is taken while rows are being
  // loaded.
  const shops: TestStore[] = []
  for (const size of sizes) {
    const shop = await newStore({ type: 'grocery' })
    await fill(shop, size)
    shops.push(shop)
  }
  const rows = []
  for (const [name, aim, ask] of questions()) {
    const times: string[] = []
    // The smaller shop comes first, as in the heading: "12 ms / 15 ms" means that the long past
    // costs 3 ms.
    for (const shop of shops) times.push(`${(await median(9, () => ask(shop.owner))).toFixed(0)} ms`)
    rows.push({ name, value: times.join(' / '), aim: aim ? `under ${aim} ms` : '' })
  }
  return [
    { name: `— with ${sizes.map((size) => size.toLocaleString('en')).join(' / ')} sales —`, value: '' },
    ...rows,
    await sellingMeanwhile(shops.at(-1) as TestStore),
  ]
}

/**
 * Label, aim in milliseconds, and the call itself. A null aim leaves that column empty.
 */
type Question = [name: string, aim: number | null, ask: (api: ApiClient) => Promise<unknown>]

function questions(): Question[] {
  const today = todayIso()
  // Both ends count: since(0) is today alone, since(30) covers 31 days and since(364) covers 365.
  const since = (days: number) => ({ p_from: todayIso(addDays(today, -days)), p_to: today })
  // The arguments are checked against the named procedure, so a renamed parameter fails to compile
  // instead of being sent.
  const ask = <Name extends keyof ProcedureArgs>(
    name: Name,
    args: ProcedureArgs[Name],
    period: string,
    aim: number | null,
  ): Question => [`${name}, ${period}`, aim, (api) => api.rpc(name, args)]
  return [
    ask('dashboard_summary', since(0), 'today', 100),
    ask('dashboard_summary', since(364), 'a year', 1000),
    ask('dashboard_summary', {}, 'all time', 1000),
    ask('report_overview', since(30), 'a month', 500),
    ask('report_overview', since(364), 'a year', null),
    ask('report_top_products', since(30), 'a month', 500),
    ask('report_sales', { ...since(30), p_group: 'hour' }, 'a month by hours', 500),
    ask('report_tax', since(30), 'a month', 500),
    ask('trial_balance', { p_from: since(364).p_from, p_as_of: today }, 'a year', 100),
    ask('income_statement', since(364), 'a year', 100),
    ask('balance_sheet', { p_as_of: today }, 'today', 100),
    ask('cash_flow_statement', since(364), 'a year', 100),
    ask('report_tax', since(364), 'a year', 100),
    ask('report_vat_detail', since(364), 'the first page of a year', 100),
    ask('inventory_valuation', {}, 'today', null),
    ask('report_pdf_details', since(30), 'a month', 500),
    ask('report_promotions', since(30), 'a month', 500),
    ask('report_promotions', {}, 'all time', 500),
    ask('controlled_drug_register', since(30), 'a month', 500),
    ask('report_aging', { p_as_of: today }, 'today', 500),
    ask('report_aging_buckets', { p_basis: 'due' }, 'by due date', 500),
    ask('customers_inactive', {}, '60 days', 500),
    ask('report_sales_by_rep', since(364), 'a year', 500),
    ask('doctor_commissions', since(30), 'a month', 500),
    ask('customer_credit_status', {}, 'who owes', 500),
    ask('hr_comprehensive_audit', since(30), 'a month of 50 employees', 500),
    ask('report_warranty', { p_days: 30, p_rows: 8 }, 'now', 500),
    ask('report_fitment_top', {}, 'all time', 500),
    ask('insurance_claims', since(30), 'a month', 500),
    ask('insurance_claim_totals', since(30), 'a month', 500),
    ask('insurance_claim_totals', { p_status: 'pending' }, 'all that wait', null),
  ]
}

/** A sale's time while somebody reads reports without a pause, against its time in peace. */
async function sellingMeanwhile(shop: TestStore) {
  const product = await newProduct(shop, { stock_qty: 1_000_000 })
  const post = () => sell(shop.owner, saleOf([{ product, quantity: 1 }]))
  const month = { p_from: todayIso(addDays(todayIso(), -30)), p_to: todayIso() }
  const times = { alone: [] as number[], meanwhile: [] as number[] }
  // Warms up the posting; its result is not used.
  await median(20, post)
  // In turns, so that what else the machine does weighs on both.
  for (let turn = 0; turn < 5; turn++) {
    times.alone.push(await median(30, post))
    let isReading = true
    // Starts at once and is not awaited here, so it reads while the sales below are posted. Within
    // it the reports follow one another, so there is one reader and never two reports at a time.
    const reader = (async () => {
      while (isReading) {
        await shop.owner.rpc('dashboard_summary', month)
        await shop.owner.rpc('report_overview', month)
        await shop.owner.rpc('report_pdf_details', month)
      }
    })()
    times.meanwhile.push(await median(30, post))
    // The reader looks at this only between rounds of three reports. Waiting for it lets the last
    // round end, or the next turn's time alone would be taken beside it.
    isReading = false
    await reader
  }
  // The smallest of five medians on each side is the one that other work on the machine disturbed
  // least.
  const [alone, meanwhile] = [Math.min(...times.alone), Math.min(...times.meanwhile)]
  return {
    name: 'post_sale while reports of a month run one after the other',
    value: `${(meanwhile / alone).toFixed(2)} × (${alone.toFixed(1)} ms)`,
    aim: 'under 1.25 ×',
  }
}

/**
 * Sales up to today with their day totals, as the postings would have left them. Entries are written where a report
 * reads them: for what customers still owe.
 */
async function fill(shop: TestStore, sales: number): Promise<void> {
  const [owner] = (await shop.owner.select('staff', {})) as unknown as Parameters<typeof callerOf>[1][]
  if (!owner) throw new Error('The shop has nobody.')
  // Accounts belong to no single shop, so this runs on the platform and names the shop itself. The
  // e-mail addresses hold the shop's slug, which keeps those of the two shops apart. All are hired
  // four years ago, before the oldest sale.
  await database().platform(
    (db) => db.rows`
      with hired as (
        insert into platform.accounts (email, display_name)
        select n || ${`@${shop.slug}.test`}, 'موظف رقم ' || n from generate_series(2, ${staff}::int) n returning id, display_name
      )
      insert into staff (tenant_id, user_id, display_name, salary, commission_rate, created_at)
      select ${shop.id}, id, display_name, 3000, 1.5, now() - interval '4 years' from hired`,
  )
  await database().as(callerOf(shop.id, owner, new Date()), 'procedures', async (db) => {
    // Prices run from 10 to 99 and costs are 60% of them. The minimum stock goes from 0 to 1,170
    // in steps of 30 against a stock of 1,000, so 6 products in 40, or 450, are below their
    // minimum.
    await db.rows`
      insert into products (name, sell_price, cost_price, stock_qty, min_stock, created_at)
      select 'منتج رقم ' || n, n % 90 + 10, (n % 90 + 10) * 0.6, 1000, n % 40 * 30, now() - interval '4 years'
        from generate_series(1, 3000) n`
    await db.rows`
      insert into customers (name, created_at) select 'عميل رقم ' || n, now() - interval '4 years' from generate_series(1, 5000) n`
    // One row for each member of staff and day, so the staff must be hired by now. The days are
    // rounded up to cover the oldest sales: 11 for the small shop, 1,096 for the large one.
    await db.rows`
      insert into employee_attendance (user_id, date, check_in, check_out)
      select user_id, day, app.day_start(day) + interval '8 hours', app.day_start(day) + interval '17 hours'
        from staff cross join (select app.today() - n as day from generate_series(1, ${Math.ceil(sales / salesADay)}::int) n) d`
    // Each day of attendance becomes a closed shift of the same hours, short by 0 to 4 depending
    // on the day of the month.
    await db.rows`
      insert into shifts (user_id, status, closing_balance, expected_balance, difference, opened_at, closed_at)
      select user_id, 'closed', 1000 - day, 1000, -day, check_in, check_out
        from (select user_id, check_in, check_out, extract(day from date)::int % 5 as day from employee_attendance) a`
    // Of ten sales one is on credit, three are by card and six in cash. Sale 1 takes product
    // 1,920, so its price is 40, tax 6, total 46 and cost 24. The factors share no divisor with
    // 3,000 and 5,000, so 3,000 sales in a row take 3,000 different products; bigint is needed as
    // 1,000,000 × 7,919 exceeds an integer. Meta carries the product to the second insert, since
    // returning yields only columns of the new row. Warranties end between 310 days ago and 491
    // days ahead.
    await db.query(
      `with places as (
         select array(select id from products order by name) as products, array(select id from customers order by name) as customers,
                array(select user_id from staff order by user_id) as sellers, app.main_branch() as branch
       ), made as (
         select n, app.today() - ((($1::int - n) / ${salesADay})::int) as day, (n * 7919::bigint % 3000 + 1)::int as product,
                (n * 104729::bigint % 5000 + 1)::int as customer, n % 10 as kind
           from generate_series(1, $1::int) n
       ), sold as (
         insert into sales (invoice_number, customer_id, user_id, branch_id, subtotal, tax, total, paid, cogs, payment_method,
           sale_channel, credit_party_id, credit_party_amount, day, booked_on, created_at, meta)
         select 'BENCH-' || lpad(n::text, 7, '0'), case when kind in (0, 5) then customers[customer] end,
                sellers[n % cardinality(sellers) + 1], branch, price,
                price * 0.15, price * 1.15, case when kind = 0 then 0 else price * 1.15 end, price * 0.6,
                case when kind = 0 then 'credit' when kind < 4 then 'card' else 'cash' end,
                case when n % 50 = 0 then 'wholesale' else 'pos' end,
                case when kind = 5 then customers[1] end, case when kind = 5 then price * 0.9 else 0 end, day, day,
                app.day_start(day) + interval '8 hours' + n % ${salesADay} * interval '50 seconds',
                jsonb_build_object('product', products[product])
           from (select *, (product % 90 + 10)::numeric as price from made) m cross join places
         returning id, subtotal, tax, meta
       )
       insert into sale_items (sale_id, product_id, product_name, quantity, unit_price, cost_price, total, tax_rate, tax_amount,
         warranty_months, warranty_until, is_controlled)
       select id, (meta ->> 'product')::uuid, 'منتج', 1, subtotal, subtotal * 0.6, subtotal, 15, tax, 12,
              app.today() + (subtotal * 9)::int - 400, subtotal = 20 from sold`,
      [sales],
    )
    // Counted from the sale lines, which therefore have to exist.
    await db.rows`
      insert into warranty_days (until, lines) select warranty_until, count(*) from sale_items group by 1`
    // A hundred models for each day with sales. The figures are fixed and do not come from the
    // sales.
    await db.rows`
      insert into vehicle_days (day, make, model, invoices, quantity, total)
      select day, 'Make ' || n % 20, 'Model ' || n, 1, 2, 100
        from (select distinct day from sales) d cross join generate_series(1, 100) n`
    // What is sold on credit counts in sales and tax, but in neither cash nor bank.
    await db.rows`
      insert into trade_days (day, invoices, sales, tax, cash, bank)
      select day, count(*), sum(subtotal), sum(tax), coalesce(sum(total) filter (where payment_method = 'cash'), 0),
             coalesce(sum(total) filter (where payment_method = 'card'), 0)
        from sales group by day`
    await db.rows`
      insert into seller_days (day, user_id, payment_method, invoices, total, discount, tax, net)
      select day, coalesce(user_id, '00000000-0000-0000-0000-000000000000'), payment_method, count(*), sum(total), sum(discount), sum(tax),
             sum(total - tax)
        from sales group by 1, 2, 3`
    // Here total is the amount before tax, unlike in the table above, which sums the total with
    // tax.
    await db.rows`
      insert into rep_days (day, rep_user_id, invoices, total, discount, cogs)
      select day, user_id, count(*), sum(subtotal), sum(discount), sum(cogs) from sales group by day, user_id`
    // The product's id stands in as the doctor's. As no product repeats within a day, this makes
    // one row for each sale, a million in the large shop.
    await db.rows`
      insert into doctor_days (day, doctor_id, doctor_name, invoices, gross, net)
      select day, (meta ->> 'product')::uuid, 'طبيب', count(*), sum(total), sum(subtotal) from sales group by 1, 2`
    // For the same reason this table is as long as the sales, and each quantity is 1.
    await db.rows`
      insert into product_days (day, product_id, quantity, amount)
      select day, (meta ->> 'product')::uuid, count(*), sum(subtotal) from sales group by 1, 2`
    // Twenty offers at a time, on every third sale.
    await db.rows`
      insert into promotion_days (day, rule_id, name, invoices, applications, discount, quantity, revenue)
      select day, 'offer ' || n, 'عرض ' || n, invoices / 60, invoices / 60, sales / 600, invoices / 30, sales / 60
        from trade_days cross join generate_series(1, 20) n`
    // Amounts carry a sign here: positive ones become debits, negative ones credits. Each day
    // balances, because cash, card and owed together are net plus tax, and cost stands on both
    // sides. Only the row of kind sale, the tax, also holds the net amount it was charged on.
    await db.rows`
      insert into account_days (account_code, day, kind, debit, credit, taxed)
      select code, day, kind, greatest(amount, 0), greatest(-amount, 0), case when kind = 'sale' then net else 0 end from (
        select day, sum(subtotal) as net, sum(tax) as tax, sum(cogs) as cost,
               coalesce(sum(total) filter (where payment_method = 'cash'), 0) as cash,
               coalesce(sum(total) filter (where payment_method = 'card'), 0) as card,
               coalesce(sum(total) filter (where payment_method = 'credit'), 0) as owed
          from sales group by day) d
       cross join lateral (values ('4101', '', -net), ('2103', 'sale', -tax), ('5101', '', cost), ('1104', '', -cost),
         ('1101', '4101', cash), ('1102', '4101', card), ('1103', '', owed)) as booked (code, kind, amount)`
    // Only credit sales of the last 120 days get entries, so due dates lie between 89 days ago and
    // 30 days ahead. For a total of 46 the customer's line is a debit of 46, open in full, against
    // credits of 40 and 6. The credit lines have nothing open, since their debit is 0.
    await db.rows`
      with entry as (
        insert into journal_entries (entry_number, posting_date, total_debit, total_credit, source_type, source_id, party_id)
        select invoice_number, day, total, total, 'sale', id, customer_id from sales
         where payment_method = 'credit' and day > app.today() - 120
        returning id, posting_date, total_debit, party_id
      )
      insert into journal_entry_lines (entry_id, account_code, posting_date, debit, credit, kind, party_type, party_id, due_date, amount_residual)
      select id, code, posting_date, debit, credit, kind, 'customer', party_id, posting_date + 30, debit
        from entry cross join lateral (values ('1103', total_debit, 0, null), ('4101', 0, total_debit / 1.15, null),
          ('2103', 0, total_debit - total_debit / 1.15, 'sale')) as l (code, debit, credit, kind)`
  })
  // After loading this much, the planner needs new statistics before the reports are timed.
  await database().platform((db) => db.query('analyze'))
}
