-- What money lies in is said by `account_subtype` alone, closed is all before the end of a closed period, and a payment is
-- shared out among the accounts that it came from or went to.
alter table journal_entry_lines add column flows jsonb;
alter table stock_movements add column booked_on date;
create index movements_booked on stock_movements (tenant_id, booked_on) where booked_on is not null;

create or replace function app.first_open_day(wanted date) returns date language sql stable as $$
  select greatest(wanted, substring(app.setting('acct.lock_date') from '^\d{4}-\d{2}-\d{2}')::date + 1,
                  (select max(end_date) + 1 from store.fiscal_periods where tenant_id = app.store_id() and is_closed))
$$;

create or replace function app.take_subtype() returns trigger language plpgsql as $$
begin
  new.account_subtype := coalesce(new.account_subtype, (
    select account_subtype from store.accounts where tenant_id = new.tenant_id and code = new.parent_code));
  return new;
end
$$;
create trigger take_subtype before insert on accounts for each row when (new.parent_code is not null)
  execute function app.take_subtype();

create or replace function app.is_money(code text) returns boolean language sql stable parallel safe as $$
  select exists (select from store.accounts a
                  where a.tenant_id = app.store_id() and a.code = is_money.code and a.account_subtype in ('cash', 'bank'))
$$;

-- Until now the code of an account said it. What a store has used as a cash box or a bank account stays one.
create temporary table money_before on commit drop as
  select tenant_id, code from accounts where code in ('1101', '1102') or code between '1110' and '1199' and length(code) = 4;

update accounts a set account_subtype = case
    when a.code = '1101' then 'cash'
    when a.code = '1102' or used.by_bank or not used.has_cash then 'bank'
    else 'cash' end
  from money_before m cross join lateral (
    select exists (select from bank_statements where tenant_id = m.tenant_id and account_code = m.code)
             or exists (select from cheques where tenant_id = m.tenant_id and bank_account_code = m.code)
             or exists (select from bank_details where tenant_id = m.tenant_id and account_code = m.code) as by_bank,
           exists (select from tenders where tenant_id = m.tenant_id and account_code = m.code and method = 'cash')
             or exists (select from settings where tenant_id = m.tenant_id and key = 'acct.method.cash' and value = m.code) as has_cash,
           exists (select from settings where tenant_id = m.tenant_id and key like 'acct.%' and value = m.code)
             or exists (select from tenders where tenant_id = m.tenant_id and account_code = m.code)
             or exists (select from journal_entry_lines l join journal_entries e on e.tenant_id = l.tenant_id and e.id = l.entry_id
                         where l.tenant_id = m.tenant_id and l.account_code = m.code and e.source_type = 'transfer') as by_others) used
 where a.tenant_id = m.tenant_id and a.code = m.code and a.type = 'asset' and a.account_subtype is null
   and (a.code in ('1101', '1102') or used.by_bank or used.by_others);

with recursive below as (
  select tenant_id, code, account_subtype from accounts where account_subtype in ('cash', 'bank')
  union
  select a.tenant_id, a.code, b.account_subtype
    from below b join accounts a on a.tenant_id = b.tenant_id and a.parent_code = b.code and a.account_subtype is null and a.type = 'asset'
)
update accounts a set account_subtype = b.account_subtype
  from below b where a.tenant_id = b.tenant_id and a.code = b.code and a.account_subtype is null;

-- Where that makes another thing of an account, its entries say anew what money came from or went to.
create temporary table recounted on commit drop as
  with changed as (
    select a.tenant_id, a.code from accounts a left join money_before m on m.tenant_id = a.tenant_id and m.code = a.code
     where (m.code is not null) <> coalesce(a.account_subtype in ('cash', 'bank'), false)
  ), lines as (
    select l.tenant_id, l.id, l.entry_id, l.account_code, l.kind, l.debit - l.credit as amount,
           coalesce(a.account_subtype in ('cash', 'bank'), false) as is_money, l.account_code in ('1105', '2103') as is_vat
      from (select distinct l.tenant_id, l.entry_id from changed c
              join journal_entry_lines l on l.tenant_id = c.tenant_id and l.account_code = c.code) e
      join journal_entry_lines l on l.tenant_id = e.tenant_id and l.entry_id = e.entry_id
      join accounts a on a.tenant_id = l.tenant_id and a.code = l.account_code
  ), moved as (
    select tenant_id, entry_id, sum(amount) filter (where is_money) as amount, bool_or(kind = 'opening') as is_opening
      from lines group by tenant_id, entry_id
  ), flows as (
    select distinct on (o.tenant_id, o.entry_id) o.tenant_id, o.entry_id, o.account_code as kind
      from moved m join lines o on o.tenant_id = m.tenant_id and o.entry_id = m.entry_id and not o.is_money and o.amount * m.amount < 0
     order by o.tenant_id, o.entry_id, o.is_vat, abs(o.amount) desc
  )
  select l.tenant_id, l.id, l.kind as old_kind,
         case when not l.is_money then null when m.is_opening then 'opening' else f.kind end as new_kind
    from lines l join moved m on m.tenant_id = l.tenant_id and m.entry_id = l.entry_id
    left join flows f on f.tenant_id = l.tenant_id and f.entry_id = l.entry_id
   where not l.is_vat;
delete from recounted where new_kind is not distinct from old_kind;

update journal_entry_lines l set kind = r.new_kind from recounted r where l.tenant_id = r.tenant_id and l.id = r.id;
insert into account_days as d (tenant_id, account_code, day, kind, debit, credit, lines)
select l.tenant_id, l.account_code, l.posting_date, coalesce(part.kind, ''), sum(part.sign * l.debit), sum(part.sign * l.credit), sum(part.sign)
  from recounted r join journal_entry_lines l on l.tenant_id = r.tenant_id and l.id = r.id
 cross join lateral (values (r.old_kind, -1), (r.new_kind, 1)) part (kind, sign)
 group by 1, 2, 3, 4
on conflict (tenant_id, account_code, day, is_closing, kind, slot) do update
  set debit = d.debit + excluded.debit, credit = d.credit + excluded.credit, lines = d.lines + excluded.lines;

-- Goods whose entry has another day than they.
update stock_movements m set booked_on = s.booked_on
  from sales s where m.tenant_id = s.tenant_id and m.source_id = s.id and m.type in ('sale', 'production') and s.booked_on <> s.day;
update stock_movements m set booked_on = (r.matched_at at time zone t.time_zone)::date
  from transfer_reconciliations r join stores t on t.id = r.tenant_id
 where r.status = 'rejected' and m.tenant_id = r.tenant_id and m.source_id = r.sale_id;
update stock_movements m set booked_on = e.posting_date
  from journal_entries e join stores t on t.id = e.tenant_id
 where e.source_type in ('stock_adjustment', 'inventory_loss', 'supplier_return') and m.tenant_id = e.tenant_id
   and m.source_id = e.source_id and m.type in ('adjustment', 'supplier_return')
   and e.posting_date <> (m.created_at at time zone t.time_zone)::date;
