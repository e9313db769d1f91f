-- The secret that this database knows, and stores that can be deleted with all that is theirs.
create table platform.server_secret (
  only_one boolean primary key default true check (only_one),
  hash text not null
);

alter table stores drop constraint stores_status_check;
alter table stores add constraint stores_status_check check (status in ('active', 'suspended', 'closing'));

create or replace function app.log_delete() returns trigger language plpgsql as $$
declare
  record jsonb := to_jsonb(old);
begin
  insert into store.activity_log (tenant_id, action, entity_type, entity_id, details)
  select id, 'delete', tg_argv[0], record ->> 'id', 'حذف ' || tg_argv[1] || ': ' || coalesce(record ->> tg_argv[2], '—')
    from store.stores where id = old.tenant_id and status <> 'closing';
  return old;
end
$$;

create or replace function app.guard_booked_party() returns trigger language plpgsql as $$
begin
  if exists (select from store.stores where id = old.tenant_id and status <> 'closing')
     and exists (select from store.journal_entry_lines where tenant_id = old.tenant_id and party_id = old.id) then
    raise foreign_key_violation using message = 'the party is still named by journal entries';
  end if;
  return old;
end
$$;

create or replace function app.guard_credit_party() returns trigger language plpgsql as $$
begin
  if exists (select from store.stores where id = old.tenant_id and status <> 'closing')
     and exists (select from store.sales where tenant_id = old.tenant_id and credit_party_id = old.id) then
    raise foreign_key_violation using message = 'customer is still named by sales that it owes a share of';
  end if;
  return old;
end
$$;
