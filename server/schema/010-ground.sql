-- What every other file stands on: who asks, the store's own day, the stores themselves.
set local role vantu_platform;
set local search_path = store, app;

create extension if not exists pg_trgm schema app;
create extension if not exists btree_gist schema app;
create extension if not exists btree_gin schema app;

grant usage on schema store, app to vantu_tables, vantu_procedures;
grant usage on schema platform to vantu_procedures;

create function app.store_id() returns uuid language sql stable parallel safe
  return nullif(current_setting('vantu.store', true), '')::uuid;

create function app.user_id() returns uuid language sql stable parallel safe
  return nullif(current_setting('vantu.user', true), '')::uuid;

-- The moment of what is posted: this one, unless the server posts what happened at another.
create function app.now() returns timestamptz language sql stable parallel safe
  return coalesce(nullif(current_setting('vantu.now', true), '')::timestamptz, now());

-- The same, going on within a transaction: for rows that are read in the order in which they were written.
create function app.clock() returns timestamptz language sql volatile parallel safe
  return app.now() + (clock_timestamp() - now());

-- Text from outside that should be an identifier: one that is none simply finds nothing.
create function app.as_uuid(value text) returns uuid language plpgsql immutable strict parallel safe as $$
begin
  return value::uuid;
exception when invalid_text_representation then
  return null;
end
$$;

-- Makes `app.search_<index>(positions, patterns, most)`: the rows of the caller's store that hold one of the expressions in a text
-- of this index; null when there are more than `most`. Servers of the last release call `app.find_<index>`, with patterns of `ilike`.
-- Row-level security keeps `~*` away from every index, since a comparison might tell of rows that the caller may not
-- see. So the owner of the tables looks here, in this store alone, and answers nothing but identifiers; the statement that
-- reads their rows stands under the caller's own rules. What is compared comes from the index, never from outside.
--
-- Such an index begins with `(tenant_id::text)`. No other index holds that, so whatever the planner believes of a table
-- that was filled a moment ago, it can't choose to read all of the store's rows instead, and need not be asked twice. What
-- was written last waits in a list that every search reads from end to end: its limit (kB) weighs searches against imports.
create function app.search_by(text_index regclass) returns void language plpgsql set search_path = '' as $$
declare
  way record;
  searches text;
begin
  for way in select * from (values ('search_', '~*'), ('find_', '~~*')) ways (prefix, operator) loop
    select string_agg(format('(select id from %s where wanted.position = %s and tenant_id::text = app.store_id()::text
                               and %s operator(pg_catalog.%s) wanted.pattern limit most + 1)',
                             i.indrelid::regclass, position, pg_get_indexdef(text_index, position, true), way.operator), ' union all ')
      into searches
      from pg_index i cross join generate_series(1, i.indnkeyatts) position join pg_opclass o on o.oid = i.indclass[position - 1]
     where i.indexrelid = text_index and o.opcname = 'gin_trgm_ops';
    execute format('create or replace function app.%I(positions int[], patterns text[], most int) returns uuid[] language plpgsql stable
                    security definer set search_path = %L set enable_seqscan = off set plan_cache_mode = force_generic_plan as %L',
                   way.prefix || (select relname from pg_class where oid = text_index), '', format('
declare
  found uuid[];
begin
  select array_agg(distinct hits.id) into found from unnest(positions, patterns) wanted (position, pattern) cross join lateral (%s) hits;
  return case when coalesce(cardinality(found), 0) <= most then coalesce(found, %L) end;
end', searches, '{}'));
  end loop;
end
$$;

-- The planner goes by what a table was like when it last looked. In one that was filled since, it may look a single record
-- up by reading all of the store's, and a foreign key does so again for each row that is written. Who adds thousands of
-- rows has it look at the tables that have doubled.
create function app.learn_growth(tables regclass[]) returns void language plpgsql security definer set search_path = '' as $$
declare
  grown regclass;
begin
  for grown in select oid from pg_class where oid = any(tables)
                and pg_relation_size(oid) > 2 * greatest(relpages, 8) * current_setting('block_size')::bigint loop
    execute format('analyze (skip_locked) %s', grown);
  end loop;
end
$$;

create table stores (
  id uuid primary key default gen_random_uuid(),
  slug text not null unique check (slug ~ '^[a-z0-9][a-z0-9-]{0,62}$'),
  host text unique check (host = lower(host)),
  name text not null,
  business_type text not null default 'general',
  country text not null default 'SA' check (country ~ '^[A-Z]{2}$'),
  currency text not null default 'SAR' check (currency ~ '^[A-Z]{3}$'),
  -- Decimals of the currency: a document's total is rounded once, to these.
  decimals int not null default 2 check (decimals between 0 and 4),
  -- What may be missing for want of change, as `currencyTable` says it.
  small_change numeric not null default 1,
  time_zone text not null default 'Asia/Riyadh',
  logo_url text,
  -- One that is closing is being deleted, with all that is its own.
  status text not null default 'active' check (status in ('active', 'suspended', 'closing')),
  -- Capability flags that the owner set against the defaults of the business type.
  overrides jsonb not null default '{}',
  brand_id uuid,
  created_at timestamptz not null default now()
);
alter table stores enable row level security;
alter table stores force row level security;
create policy own_store on stores using (id = app.store_id());
create policy platform on stores to vantu_platform using (true);
grant select on stores to vantu_tables, vantu_procedures;
grant update (business_type, overrides, logo_url, name) on stores to vantu_procedures;

create function app.time_zone() returns text language sql stable parallel safe
  return (select time_zone from store.stores where id = app.store_id());

create function app.local_date(moment timestamptz) returns date language sql stable parallel safe
  return (moment at time zone app.time_zone())::date;

create function app.today() returns date language sql stable parallel safe
  return app.local_date(app.now());

-- The moment at which a local day of the store begins.
create function app.day_start(day date) returns timestamptz language sql stable parallel safe
  return day::timestamp at time zone app.time_zone();

create function app.decimals() returns int language sql stable parallel safe
  return (select decimals from store.stores where id = app.store_id());

create function app.small_change() returns numeric language sql stable parallel safe
  return (select small_change from store.stores where id = app.store_id());

-- The one rounding of money: halves away from zero, to the decimals of the store's currency.
create function app.money(amount numeric) returns numeric language sql stable parallel safe
  return round(amount, app.decimals());

-- Attributes belong to many: each form and extension sends its own keys, and the others stay. A key sent as null goes.
create function app.merge_attrs() returns trigger language plpgsql as $$
declare
  known jsonb := '{}';
begin
  if tg_op = 'UPDATE' and jsonb_typeof(old.attrs) = 'object' then
    known := old.attrs;
  end if;
  select jsonb_object_agg(key, value) into new.attrs
    from jsonb_each(known || case when jsonb_typeof(new.attrs) = 'object' then new.attrs else '{}' end)
   where value <> 'null';
  return new;
end
$$;

create function app.touch() returns trigger language plpgsql as $$
begin
  new.updated_at := now();
  return new;
end
$$;

-- A telephone number as it is kept: in Latin digits, and without the unseen signs that come along when it is copied out of a
-- chat. Fields of the page do the same (`telephoneSigns`), so that nobody is looked for in vain.
create function app.telephone(typed text) returns text language sql immutable parallel safe
  return trim(translate(typed, U&'\0660\0661\0662\0663\0664\0665\0666\0667\0668\0669\06F0\06F1\06F2\06F3\06F4\06F5\06F6\06F7\06F8\06F9\00A0\200E\200F\202A\202B\202C\202D\202E\2066\2067\2068\2069\FEFF',
                        '01234567890123456789 '));

create function app.clean_phone() returns trigger language plpgsql as $$
begin
  return jsonb_populate_record(new, jsonb_build_object(tg_argv[0], app.telephone(to_jsonb(new) ->> tg_argv[0])));
end
$$;

create function app.keep_phones_clean(name text) returns void language plpgsql as $$
declare
  phone text;
begin
  for phone in select column_name from information_schema.columns
                where table_schema = 'store' and table_name = name and column_name in ('phone', 'customer_phone') loop
    execute format('create trigger clean_phone before insert or update of %1$I on store.%2$I for each row
                    when (new.%1$I <> app.telephone(new.%1$I)) execute function app.clean_phone(%1$L)', phone, name);
  end loop;
end
$$;

-- Closes a table to every store but its own, lets both roles work on it, and keeps `updated_at` and telephone numbers.
-- Who may do what with a table is decided by the server's access list.
create function app.protect(tables text[]) returns void language plpgsql as $$
declare
  name text;
begin
  foreach name in array tables loop
    execute format('alter table store.%I enable row level security', name);
    execute format('alter table store.%I force row level security', name);
    execute format('create policy own_store on store.%I using (tenant_id = app.store_id()) with check (tenant_id = app.store_id())', name);
    execute format('create policy platform on store.%I to vantu_platform using (true) with check (true)', name);
    execute format('grant select, insert, update, delete on store.%I to vantu_tables, vantu_procedures', name);
    if exists (select from information_schema.columns
               where table_schema = 'store' and table_name = name and column_name = 'updated_at') then
      execute format('create trigger touch before update on store.%I for each row execute function app.touch()', name);
    end if;
    perform app.keep_phones_clean(name);
  end loop;
end
$$;

-- Settings that the login screen and every store's fall-back read before anybody has signed in.
create table public_platform_settings (
  key text primary key,
  value text
);
alter table public_platform_settings enable row level security;
alter table public_platform_settings force row level security;
create policy readable on public_platform_settings for select using (true);
create policy platform on public_platform_settings to vantu_platform using (true) with check (true);
grant select on public_platform_settings to vantu_tables, vantu_procedures;

create table settings (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  key text not null,
  value text,
  updated_at timestamptz not null default app.now(),
  primary key (tenant_id, key)
);

create function app.setting(name text, fallback text default null) returns text language sql stable parallel safe
  return coalesce((select nullif(value, '') from store.settings where tenant_id = app.store_id() and key = name), fallback);

-- People who work in a store, each with the account that they sign in with.
create table staff (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  display_name text not null,
  email text,
  role text not null default 'cashier' check (role in ('owner', 'admin', 'manager', 'accountant', 'warehouse', 'cashier')),
  permissions jsonb not null default '{}',
  is_active boolean not null default true,
  is_shared_account boolean not null default false,
  phone text,
  salary numeric not null default 0 check (salary >= 0),
  commission_rate numeric not null default 0 check (commission_rate between 0 and 100),
  last_sign_in_at timestamptz,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, user_id),
  -- People sign in by it.
  unique (email, tenant_id)
);
create index staff_of_account on staff (user_id);

create table branches (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  code text,
  kind text not null default 'branch' check (kind in ('branch', 'warehouse')),
  is_main boolean not null default false,
  is_active boolean not null default true,
  address text,
  phone text,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, code),
  -- Two people at once could stop the branch that has just become the main one.
  check (is_active or not is_main)
);
create unique index one_main_branch on branches (tenant_id) where is_main;

create function app.main_branch() returns uuid language sql stable parallel safe
  return (select id from store.branches where tenant_id = app.store_id() and is_main);

-- One row per store, kind and prefix. Never a setting.
create table counters (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  kind text not null,
  prefix text not null default '',
  value bigint not null default 0,
  primary key (tenant_id, kind, prefix)
);

create function app.document_number(prefix text, value bigint) returns text language sql immutable parallel safe
  return prefix || '-' || lpad(value::text, greatest(6, length(value::text)), '0');

-- What a posting without an identifier of its own answered, so that a second press pays once. Every client makes its own
-- keys, so they say nothing without the store and the person.
create table idempotent_answers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  user_id uuid not null default app.user_id(),
  key text not null,
  procedure text not null,
  -- A keyed hash: arguments may hold a password.
  arguments text not null,
  answer jsonb,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, user_id, key)
);

create table activity_log (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  sequence bigint generated always as identity,
  user_id uuid default app.user_id(),
  user_name text default nullif(current_setting('vantu.user_name', true), ''),
  action text not null,
  entity_type text,
  entity_id text,
  details text,
  device_id text default nullif(current_setting('vantu.device', true), ''),
  ip text default nullif(current_setting('vantu.address', true), ''),
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id)
);
create index activity_newest on activity_log (tenant_id, created_at desc, sequence desc);
create index activity_by_action on activity_log (tenant_id, action, created_at desc);
-- Whether it happened to the books themselves, and not only to what they tell of. Deletions have one name for all records.
create function app.of_books(action text, entity_type text) returns boolean language sql immutable parallel safe
  return action ~ '^(journal|period|fiscal|voucher|cheque|bank|recurring|budget|allocation|opening|asset)_'
      or action = 'delete' and entity_type in ('account', 'cost_center', 'fiscal_period', 'recurring_entry', 'budget', 'bank_statement');
create index activity_of_books on activity_log (tenant_id, created_at desc, sequence desc) where app.of_books(action, entity_type);
-- What people search the log by; the line breaks keep a text from matching across two of them.
create function app.activity_text(details text, user_name text, ip text) returns text language sql immutable parallel safe
  return coalesce(details, '') || E'\n' || coalesce(user_name, '') || E'\n' || coalesce(ip, '');
create index activity_by_text on activity_log using gin
  ((tenant_id::text), app.activity_text(details, user_name, ip) gin_trgm_ops, user_id, device_id, action)
  with (gin_pending_list_limit = 1024);
select app.search_by('activity_by_text');

-- A deletion is recorded by the database itself, whoever deletes; what goes with its store leaves no trace. The arguments
-- are the entity's type, its Arabic name, and the column that names the record to a person.
create function app.log_delete() returns trigger language plpgsql as $$
declare
  record jsonb := to_jsonb(old);
begin
  insert into store.activity_log (tenant_id, action, entity_type, entity_id, details)
  select id, 'delete', tg_argv[0], record ->> 'id', 'حذف ' || tg_argv[1] || ': ' || coalesce(record ->> tg_argv[2], '—')
    from store.stores where id = old.tenant_id and status <> 'closing';
  return old;
end
$$;

create table merchant_notifications (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  kind text not null default 'general',
  source text not null default 'system',
  severity text not null default 'info' check (severity in ('info', 'success', 'warning', 'danger')),
  title text not null,
  body text not null default '',
  is_read boolean not null default false,
  -- Of a notice that grows with what one person does in a day, instead of coming again each time.
  about uuid,
  day date,
  amount numeric,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id)
);
create index notifications_unread on merchant_notifications (tenant_id, created_at desc) where not is_read;
create unique index notification_of_day on merchant_notifications (tenant_id, kind, about, day) where about is not null;

-- Pictures, stored once each and served by their address. The hash is the SHA-256 of the bytes.
create table media (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  hash text not null,
  content_type text not null,
  bytes bytea not null,
  created_at timestamptz not null default now(),
  primary key (tenant_id, hash)
);

create table print_templates (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  kind text not null default 'receipt',
  base text not null default 'classic' check (base in ('classic', 'modern', 'compact')),
  options_json jsonb not null default '{}',
  is_default boolean not null default false,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id)
);

-- Of the rows that share the columns named in the arguments only one is the default: the newest one to say so.
create function app.single_default() returns trigger language plpgsql as $$
declare
  alike text := '';
  name text;
begin
  foreach name in array coalesce(tg_argv::text[], '{}') loop
    alike := alike || format(' and %I is not distinct from ($1).%I', name, name);
  end loop;
  execute format('update store.%I set is_default = false where tenant_id = ($1).tenant_id and is_default and id <> ($1).id%s', tg_table_name, alike)
    using new;
  return new;
end
$$;
create trigger single_default after insert or update of is_default on print_templates
  for each row when (new.is_default) execute function app.single_default('kind');

select app.protect(array['settings', 'staff', 'branches', 'counters', 'idempotent_answers', 'activity_log',
  'merchant_notifications', 'media', 'print_templates']);
