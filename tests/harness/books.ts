/*
 * Reads and prepares the books of a test store directly in the database, beside the server. One
 * helper makes a posting run while the store's lock is taken, another sets the date up to which
 * the books are locked, and the third recomputes stored totals from the rows they summarise and
 * returns what disagrees. They use the harness's shared connection, though the check also accepts
 * another one, which tests need once the shared one is closed. An empty result from the check
 * means that every rule it knows holds for that store.
 */
import { database } from './store.ts'

/** Posts while another posting of the store is ending: the totals of a day then lie in more than one row. */
export const besideAnotherPosting = <Answer>(storeId: string, post: () => Promise<Answer>): Promise<Answer> =>
  database().platform(async (db) => {
    // The lock's key is the hash of the store's id together with 0, so it is the store's own and a
    // posting must use the same pair to notice it. A lock of this kind has no unlock: PostgreSQL
    // releases it when the transaction ends. Taking it must come before the posting, or the
    // posting would find the store free. The cast to text turns the function's void result into
    // something that can be read as a column.
    await db.rows`select pg_advisory_xact_lock(hashtext(${storeId}), 0)::text`
    // Called inside the callback, so that the transaction, and with it the lock, lasts until the
    // posting has settled. The posting isn't given db and must not wait for this same lock,
    // because it would then wait for a transaction that is itself waiting for the posting.
    return post()
  })

/** Locks the books up to a day, also one that the settings would refuse. */
export const lockUntil = (storeId: string, day: string) =>
  database().platform(
    (db) => db.rows`
      insert into settings (tenant_id, key, value) values (${storeId}, 'acct.lock_date', ${day})
      on conflict (tenant_id, key) do update set value = excluded.value`,
  )

/** What must hold in every store after every posting, whatever came before. Each row names something that does not. */
export async function faultsInBooks(storeId: string, from = database()) {
  // Many rules put stored totals and their sources with opposite signs into one union and report
  // groups that don't cancel out. This also finds days missing on either side: 3 invoices stored
  // for a day with 2 completed sales leave 1. A voided sale counts 1 on the day it was booked and
  // -1 on the day it was voided. Numbers have gaps when their count differs from the highest: 4
  // entries up to 000005 are reported. Two rules allow for rounding: a tax line in a store with 2
  // decimals may be off by 0.03, and a day's goods with 90 invoices by 0.05.
  return from.platform(
    (db) =>
      db.rows`
      select 'stock is not the sum of its movements' as fault, p.name as place from store.products p
       where tenant_id = ${storeId} and stock_qty <> (select coalesce(sum(quantity), 0) from store.stock_movements m
         where m.tenant_id = p.tenant_id and m.product_id = p.id)
      union all
      select 'stock is not the sum of its places', p.name from store.products p
       where tenant_id = ${storeId} and stock_qty <> (select coalesce(sum(qty), 0) from store.branch_stock b
         where b.tenant_id = p.tenant_id and b.product_id = p.id)
      union all
      select 'the numbers of the entries have gaps', count(*) || ' of ' || max(right(entry_number, 6)) from store.journal_entries
       where tenant_id = ${storeId} having count(*) <> coalesce(max(right(entry_number, 6)::int), 0)
      union all
      select 'the numbers of the invoices have gaps', count(*) || ' of ' || max(right(invoice_number, 6)) from store.sales
       where tenant_id = ${storeId} and status <> 'held' having count(*) <> coalesce(max(right(invoice_number, 6)::int), 0)
      union all
      select 'an entry does not balance', e.entry_number from store.journal_entries e
       where tenant_id = ${storeId} and (total_debit, total_credit) <> (select sum(debit), sum(credit)
         from store.journal_entry_lines l where l.tenant_id = e.tenant_id and l.entry_id = e.id)
      union all
      select 'day totals are not the sum of the lines', a.code from store.accounts a
       where tenant_id = ${storeId} and (select coalesce(sum(debit - credit), 0) from store.account_days d
         where d.tenant_id = a.tenant_id and d.account_code = a.code) <> (select coalesce(sum(debit - credit), 0)
         from store.journal_entry_lines l where l.tenant_id = a.tenant_id and l.account_code = a.code)
      union all
      select 'a day''s trade is not what the ledger booked', day::text from (
        select day, sales + exchange_sales as sold, refunds + exchanges as back from store.trade_days where tenant_id = ${storeId}
        union all
        select day, sum(debit - credit) filter (where account_code <> '5102'), -sum(debit - credit) filter (where account_code = '5102')
          from store.account_days where tenant_id = ${storeId} and not is_closing and account_code in ('4101', '4103', '4104', '5102') group by day) d
       group by day having coalesce(sum(sold), 0) <> 0 or coalesce(sum(back), 0) <> 0
      union all
      select 'a day''s goods are not its trade', t.day::text from store.trade_days t
       where tenant_id = ${storeId} group by tenant_id, day
      having abs(sum(sales + exchange_sales) - (select coalesce(sum(amount), 0) from store.product_days p
         where p.tenant_id = t.tenant_id and p.day = t.day) - (select coalesce(sum(credit - debit), 0) from store.account_days a
         where a.tenant_id = t.tenant_id and a.day = t.day and not is_closing and account_code = '4104')) > 0.0005 * (sum(invoices) + 10)
      union all
      select 'a day of the sales list is not its sales', day::text from (
        select day, invoices, total from store.seller_days where tenant_id = ${storeId}
        union all
        select day, -1, -total from store.sales where tenant_id = ${storeId} and status = 'completed') d
       group by day having sum(invoices) <> 0 or sum(total) <> 0
      union all
      select 'what people sold is not the day''s trade', day::text from (
        select day, net from store.seller_days where tenant_id = ${storeId}
        union all
        select day, refunds + exchanges - sales - exchange_sales from store.trade_days where tenant_id = ${storeId}) d
       group by day having sum(net) <> 0
      union all
      select 'a representative''s days are not their sales', rep::text from (
        select rep_user_id as rep, invoices, total from store.rep_days where tenant_id = ${storeId}
        union all
        select app.rep_of(meta), -1, tax - total from store.sales where tenant_id = ${storeId} and status = 'completed'
        union all
        select app.rep_of(s.meta), 0, r.total - r.tax from store.refunds r join store.sales s on s.tenant_id = r.tenant_id and s.id = r.sale_id
         where r.tenant_id = ${storeId}) d
       where rep is not null group by rep having sum(invoices) <> 0 or sum(total) <> 0
      union all
      select 'a doctor''s days are not their sales', doctor::text from (
        select doctor_id as doctor, invoices, gross from store.doctor_days where tenant_id = ${storeId}
        union all
        select app.as_uuid(meta ->> 'doctor_id'), -1, -total from store.sales where tenant_id = ${storeId} and status = 'completed'
        union all
        select app.as_uuid(s.meta ->> 'doctor_id'), 0, r.total from store.refunds r join store.sales s on s.tenant_id = r.tenant_id and s.id = r.sale_id
         where r.tenant_id = ${storeId}) d
       where doctor is not null group by doctor having sum(invoices) <> 0 or sum(gross) <> 0
      union all
      select 'a day''s warranties are not those of its lines', until::text from (
        select until, lines from store.warranty_days where tenant_id = ${storeId}
        union all
        select warranty_until, -1 from store.sale_items where tenant_id = ${storeId} and warranty_until is not null) d
       group by until having sum(lines) <> 0
      union all
      select 'a customer''s balance is not the open amounts', c.name from store.customers c
       where tenant_id = ${storeId} and balance <> (select coalesce(sum(amount_residual * sign(debit - credit)), 0)
         from store.journal_entry_lines l where l.tenant_id = c.tenant_id and l.party_id = c.id and account_code = '1103')
      union all
      select 'a supplier''s balance is not the open amounts', s.name from store.suppliers s
       where tenant_id = ${storeId} and balance <> (select coalesce(sum(amount_residual * sign(credit - debit)), 0)
         from store.journal_entry_lines l where l.tenant_id = s.tenant_id and l.party_id = s.id and account_code = '2101')
      union all
      -- What is paid pays what is owed. Only who takes a payment off its bill by hand leaves both open.
      select 'a supplier has open amounts on both sides', s.name
        from store.journal_entry_lines l join store.suppliers s on s.tenant_id = l.tenant_id and s.id = l.party_id
       where l.tenant_id = ${storeId} and account_code = '2101' and amount_residual > 0
       group by s.id, s.name having min(sign(debit - credit)) <> max(sign(debit - credit))
      union all
      select 'an open amount is not what settlements left', l.id::text from store.journal_entry_lines l
       where tenant_id = ${storeId} and account_code in ('1103', '2101') and amount_residual <> debit + credit - (
         select coalesce(sum(amount), 0) from store.settlements s where s.tenant_id = l.tenant_id and l.id in (debit_line_id, credit_line_id))
      union all
      select 'a closed shift''s expected cash is not its tenders', s.id::text from store.shifts s
       where tenant_id = ${storeId} and status = 'closed' and expected_balance <> opening_balance + (
         select coalesce(sum(amount), 0) from store.tenders t where t.tenant_id = s.tenant_id and t.shift_id = s.id and method = 'cash')
      union all
      select 'the cash account is not the tenders', code from store.accounts a
       where tenant_id = ${storeId} and code = '1101' and (select coalesce(sum(debit - credit), 0) from store.journal_entry_lines l
         where l.tenant_id = a.tenant_id and l.account_code = a.code
           and l.entry_id not in (select id from store.journal_entries where tenant_id = ${storeId} and source_type in
             ('shift_difference', 'transfer', 'bank_statement', 'asset_purchase', 'asset_disposal')))
         <> (select coalesce(sum(amount), 0) from store.tenders t where t.tenant_id = a.tenant_id and t.account_code = a.code)
      union all
      select 'stock is not worth its quantity by its cost', p.name from store.products p join store.stores s on s.id = p.tenant_id
       where tenant_id = ${storeId} and stock_value <> round(stock_qty * cost_price, s.decimals)
      union all
      select 'a line of the ledger holds parts of a coin', e.source_type || ' ' || l.account_code
        from store.journal_entry_lines l join store.stores s on s.id = l.tenant_id
        join store.journal_entries e on e.tenant_id = l.tenant_id and e.id = l.entry_id
       where l.tenant_id = ${storeId} and (debit, credit) <> (round(debit, s.decimals), round(credit, s.decimals))
      union all
      select 'a day''s totals of VAT or cash are not their lines', account_code || ' ' || kind from (
        select account_code, kind, day, debit, credit, taxed, lines from store.account_days where tenant_id = ${storeId}
        union all
        select account_code, coalesce(part.kind, ''), posting_date, -greatest(part.amount, 0), least(part.amount, 0),
               case when credit > 0 then -coalesce(taxed, 0) else coalesce(taxed, 0) end, -part.lines
          from store.journal_entry_lines l cross join lateral (
            select kind, debit - credit as amount, 1 as lines where flows is null
            union all select key, value::numeric, (ordinality = 1)::int from jsonb_each_text(flows) with ordinality) part
         where tenant_id = ${storeId}) d
       group by account_code, kind, day having (sum(debit), sum(credit), sum(taxed), sum(lines)) <> (0, 0, 0, 0)
      union all
      select 'a tax is not its rate of what it was taken on', concat_ws(' ', e.entry_number, kind, taxed, tax_rate, debit + credit)
        from store.journal_entry_lines l
        join store.stores s on s.id = l.tenant_id join store.journal_entries e on e.tenant_id = l.tenant_id and e.id = l.entry_id
       where l.tenant_id = ${storeId} and kind in ('sale', 'refund', 'void') and is_manual is false and reversal_of is null
         and abs(debit + credit - taxed * tax_rate / 100) > greatest(3 * 10.0 ^ -s.decimals, 0.006)
      union all
      select 'a bank''s statement and the books do not confirm each other', coalesce(s.id, l.id)::text
        from (select id, matched_line_id, amount from store.bank_statement_lines
               where tenant_id = ${storeId} and matched_line_id is not null) s
        full join (select id, statement_line_id, debit - credit as amount from store.journal_entry_lines
                    where tenant_id = ${storeId} and (reconciled_at is not null or statement_line_id is not null)) l
          on l.id = s.matched_line_id and l.statement_line_id = s.id and l.amount = s.amount
       where s.id is null or l.id is null
      union all
      select 'the stock account is not what the goods are worth', code from store.accounts a
       where tenant_id = ${storeId} and code = '1104' and (select coalesce(sum(debit - credit), 0)
           from store.journal_entry_lines l where l.tenant_id = a.tenant_id and l.account_code = a.code)
         -- Goods of a sale that waits for its transfer belong to it until that is decided.
         - (select coalesce(sum(cogs), 0) from store.sales s where s.tenant_id = a.tenant_id and status = 'pending')
         - (select coalesce(sum(stock_value), 0) from store.products p where p.tenant_id = a.tenant_id) <> 0
      union all
      select 'a day''s figures are not its sales', day::text from (
        select day, -invoices as invoices, -tax as tax, -cash - bank as paid from store.trade_days where tenant_id = ${storeId}
        union all
        select c.day, c.sign, c.sign * s.tax, c.sign * (select coalesce(sum(amount), 0) from store.tenders t
                 where t.tenant_id = s.tenant_id and t.source_id = s.id and source_type = 'sale')
          from store.sales s cross join lateral (values (booked_on, 1), (voided_on, -1)) c (day, sign)
         where s.tenant_id = ${storeId} and c.day is not null) d
       group by day having (sum(invoices), sum(tax), sum(paid)) <> (0, 0, 0)
      union all
      select 'a day''s exchanges did not cost what their goods had', day::text from (
        select day, exchange_cogs as cost from store.trade_days where tenant_id = ${storeId}
        union all
        select c.day, -c.sign * s.cogs
          from store.refunds r join store.sales s on s.tenant_id = r.tenant_id and s.id = r.exchange_sale_id
         cross join lateral (values (booked_on, 1), (voided_on, -1)) c (day, sign)
         where r.tenant_id = ${storeId} and c.day is not null) d
       group by day having sum(cost) <> 0
      union all
      select 'a day''s goods are not what was sold', coalesce(product_id::text, '') from (
        select day, product_id, -quantity as quantity from store.product_days where tenant_id = ${storeId}
        union all
        select c.day, coalesce(i.product_id, '00000000-0000-0000-0000-000000000000'), c.sign * i.quantity
          from store.sales s join store.sale_items i on i.tenant_id = s.tenant_id and i.sale_id = s.id
         cross join lateral (values (booked_on, 1), (voided_on, -1)) c (day, sign)
         where s.tenant_id = ${storeId} and c.day is not null) d
       group by day, product_id having sum(quantity) <> 0
      union all
      select 'the tax account is not the tax of sales and refunds', code from store.accounts a
       where tenant_id = ${storeId} and code = '2103' and (select coalesce(sum(credit - debit), 0) from store.journal_entry_lines l
         where l.tenant_id = a.tenant_id and l.account_code = a.code)
         <> (select coalesce(sum(tax), 0) from store.sales s where s.tenant_id = a.tenant_id and status = 'completed')
          - (select coalesce(sum(tax), 0) from store.refunds r where r.tenant_id = a.tenant_id)
      union all
      select 'more came back than was sold', i.id::text from store.sale_items i
       where tenant_id = ${storeId} and quantity < (select sum(quantity) from store.refund_items r
         where r.tenant_id = i.tenant_id and r.sale_item_id = i.id)
      union all
      select 'points are not the sum of their entries', c.name from store.customers c
       where tenant_id = ${storeId} and loyalty_points <> (select coalesce(sum(points), 0) from store.loyalty_point_entries e
         where e.tenant_id = c.tenant_id and e.customer_id = c.id)
      union all
      select 'a coupon was not counted once a sale', c.code from store.coupons c
       where tenant_id = ${storeId} and used_count <> (select count(*) from store.sales s
         where s.tenant_id = c.tenant_id and s.coupon_id = c.id and status in ('completed', 'pending'))
      union all
      select 'a serial number is sold and no sale has it', serial from store.serial_numbers n
       where tenant_id = ${storeId} and status = 'sold' and not exists (select from store.sales s
         where s.tenant_id = n.tenant_id and s.id = n.sale_id and s.status in ('completed', 'pending'))
      union all
      select 'an order is not paid what its receipts are', o.po_number from store.purchase_orders o
       where tenant_id = ${storeId} and paid <> (select coalesce(sum(l.credit - l.amount_residual), 0)
         from store.purchase_receipts r join store.journal_entries e on e.tenant_id = r.tenant_id and e.source_id = r.id
         join store.journal_entry_lines l on l.tenant_id = e.tenant_id and l.entry_id = e.id and l.account_code = '2101' and l.credit > 0
        where r.tenant_id = o.tenant_id and r.purchase_order_id = o.id)
      union all
      select 'what was missing in drawers is not booked', s.id::text from store.shifts s
       where tenant_id = ${storeId} and status = 'closed' and coalesce(difference, 0) <> coalesce((
         select sum(l.debit - l.credit) from store.journal_entries e
           join store.journal_entry_lines l on l.tenant_id = e.tenant_id and l.entry_id = e.id and l.account_code not in ('5201', '4102')
          where e.tenant_id = s.tenant_id and e.source_id = s.id and e.source_type = 'shift_difference'), 0)
      union all
      select 'cheques under way are not what their account holds', code from (values ('1106', 'in'), ('2104', 'out')) c (code, way)
       where (select coalesce(sum(l.debit - l.credit), 0) from store.journal_entry_lines l
                join store.journal_entries e on e.tenant_id = l.tenant_id and e.id = l.entry_id and e.source_type like 'cheque%'
               where l.tenant_id = ${storeId} and l.account_code = code) <> (
         select coalesce(sum(case way when 'in' then amount else -amount end), 0) from store.cheques
          where tenant_id = ${storeId} and direction = way and status in ('pending', 'deposited'))
      union all
      select 'the chain of e-invoices is broken', icv::text from (
        select icv, pih, row_number() over chain as place, lag(invoice_hash) over chain as before
          from store.zatca_invoices where tenant_id = ${storeId} window chain as (order by icv)) z
       where icv <> place or (before is not null and pih is distinct from before)`,
  )
}
