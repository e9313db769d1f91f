alter table stores add column small_change numeric not null default 1;
update stores set small_change = case currency
    when 'KWD' then 0.1 when 'BHD' then 0.1 when 'OMR' then 0.1 when 'EGP' then 10 when 'JOD' then 0.25 when 'YER' then 100
    when 'SDG' then 500 when 'IQD' then 250 when 'USD' then 0.25 else 1 end;

create or replace function app.small_change() returns numeric language sql stable parallel safe
  return (select small_change from store.stores where id = app.store_id());

-- Lines of an account whose entry was taken back, with those that took it back, while the bank has confirmed neither: it may
-- never have heard of them.
create or replace function app.withdrawn_lines(account text) returns table (line_id uuid, on_day date)
  language sql stable parallel safe as $$
  select id, posting_date
    from (select l.*, bool_or(l.reconciled_at is not null) over (partition by r.id) as is_confirmed
            from store.journal_entries r cross join lateral (
              select id, posting_date, reconciled_at from store.journal_entry_lines
               where tenant_id = r.tenant_id and entry_id in (r.id, r.reversal_of) and account_code = account offset 0) l
           where r.tenant_id = app.store_id() and r.reversal_of is not null) pairs
   where not is_confirmed
$$;

alter table fixed_assets add column depreciated_before numeric not null default 0 check (depreciated_before >= 0);

create or replace function app.cash_differences(from_day date, to_day date)
  returns table (shift_id uuid, user_id uuid, opened_at timestamptz, closed_at timestamptz, expected_balance numeric,
                 actual_balance numeric, difference numeric, shortage numeric, notes text, ledger_id uuid)
  language sql stable parallel safe as $$
  select s.id, s.user_id, s.opened_at, s.closed_at, s.expected_balance, s.closing_balance, s.difference,
         case when s.difference < -(select app.small_change() / 2) then -s.difference else 0 end, s.notes, l.id
    from store.shifts s left join store.employee_ledger l on l.tenant_id = s.tenant_id and l.shift_id = s.id
   where s.tenant_id = app.store_id() and s.status = 'closed' and s.difference <> 0
     -- Worked out once, and not for every shift that there ever was.
     and s.opened_at >= (select coalesce(app.day_start(from_day), '-infinity'))
     and s.opened_at < (select coalesce(app.day_start(to_day + 1), 'infinity'))
$$;
