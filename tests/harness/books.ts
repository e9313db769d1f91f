import { database } from './store.ts'

/** What must hold in every store after every posting, whatever came before. Each row names something that does not. */
export async function faultsInBooks(storeId: string, from = database()) {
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
          from store.account_days where tenant_id = ${storeId} and account_code in ('4101', '4103', '4104', '5102') group by day) d
       group by day having coalesce(sum(sold), 0) <> 0 or coalesce(sum(back), 0) <> 0
      union all
      select 'a day''s goods are not its trade', t.day::text from store.trade_days t
       where tenant_id = ${storeId} and abs(sales + exchange_sales - (select coalesce(sum(amount), 0) from store.product_days p
         where p.tenant_id = t.tenant_id and p.day = t.day) - (select coalesce(sum(credit - debit), 0) from store.account_days a
         where a.tenant_id = t.tenant_id and a.day = t.day and account_code = '4104')) > 0.0005 * (invoices + 10)
      union all
      select 'a day of the sales list is not its sales', day::text from (
        select day, invoices, total from store.seller_days where tenant_id = ${storeId}
        union all
        select day, -1, -total from store.sales where tenant_id = ${storeId} and status = 'completed') d
       group by day having sum(invoices) <> 0 or sum(total) <> 0
      union all
      select 'a customer''s balance is not the open amounts', c.name from store.customers c
       where tenant_id = ${storeId} and balance <> (select coalesce(sum(amount_residual * sign(debit - credit)), 0)
         from store.journal_entry_lines l where l.tenant_id = c.tenant_id and l.party_id = c.id and account_code = '1103')
      union all
      select 'a supplier''s balance is not the open amounts', s.name from store.suppliers s
       where tenant_id = ${storeId} and balance <> (select coalesce(sum(amount_residual * sign(credit - debit)), 0)
         from store.journal_entry_lines l where l.tenant_id = s.tenant_id and l.party_id = s.id and account_code = '2101')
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
           and l.entry_id not in (select id from store.journal_entries where tenant_id = ${storeId} and source_type = 'shift_difference'))
         <> (select coalesce(sum(amount), 0) from store.tenders t where t.tenant_id = a.tenant_id and t.account_code = a.code)
      union all
      select 'the stock account is not what the goods cost', code from store.accounts a
       where tenant_id = ${storeId} and code = '1104' and abs((select coalesce(sum(debit - credit), 0)
           from store.journal_entry_lines l where l.tenant_id = a.tenant_id and l.account_code = a.code)
         + (select coalesce(sum(quantity * unit_cost), 0) from store.stock_movements m
             where m.tenant_id = a.tenant_id and type = 'opening')
         -- Goods of a sale that waits for its transfer are gone and booked later.
         - (select coalesce(sum(cogs), 0) from store.sales s where s.tenant_id = a.tenant_id and status = 'pending')
         -- Average costs have four decimals, which large stocks show.
         - (select sum(stock_qty * cost_price) from store.products p where p.tenant_id = a.tenant_id)) > 0.5`,
  )
}
