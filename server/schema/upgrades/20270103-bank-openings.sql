-- Lines of an account that wait for no statement, though the bank may show them. Those of the opening entry stand for all
-- that went before; and of an entry that was taken back, while neither its lines nor those of its return are confirmed, the
-- bank may never have heard.
create or replace function app.withdrawn_lines(account text) returns table (line_id uuid, on_day date)
  language sql stable parallel safe as $$
  select id, posting_date
    from (select l.*, bool_or(l.reconciled_at is not null) over (partition by r.id) as is_confirmed
            from store.journal_entries r cross join lateral (
              select id, posting_date, reconciled_at from store.journal_entry_lines
               where tenant_id = r.tenant_id and entry_id in (r.id, r.reversal_of) and account_code = account offset 0) l
           where r.tenant_id = app.store_id() and r.reversal_of is not null) pairs
   where not is_confirmed
   union
  select l.id, l.posting_date
    from store.journal_entries e join store.journal_entry_lines l on l.tenant_id = e.tenant_id and l.entry_id = e.id
   where e.tenant_id = app.store_id() and e.source_type = 'opening' and l.account_code = account and l.reconciled_at is null
$$;
