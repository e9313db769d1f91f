-- Double entry. Only the ledger core writes entries, lines, day totals and settlements.
set local role vantu_platform;
set local search_path = store, app;

create table accounts (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  code text not null,
  name text not null,
  type text not null check (type in ('asset', 'liability', 'equity', 'revenue', 'expense')),
  parent_code text,
  is_system boolean not null default false,
  is_active boolean not null default true,
  -- `cash` and `bank` are what money lies in, and nothing else is.
  account_subtype text,
  report_type text,
  reconcile boolean not null default false,
  balance_must_be text,
  notes text,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, code),
  foreign key (tenant_id, parent_code) references accounts (tenant_id, code)
);

-- What is opened below a cash box or a bank account is one too.
create function app.take_subtype() returns trigger language plpgsql as $$
begin
  new.account_subtype := coalesce(new.account_subtype, (
    select account_subtype from store.accounts where tenant_id = new.tenant_id and code = new.parent_code));
  return new;
end
$$;
create trigger take_subtype before insert on accounts for each row when (new.parent_code is not null)
  execute function app.take_subtype();

create function app.is_money(code text) returns boolean language sql stable parallel safe as $$
  select exists (select from store.accounts a
                  where a.tenant_id = app.store_id() and a.code = is_money.code and a.account_subtype in ('cash', 'bank'))
$$;

create table cost_centers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  code text not null,
  name text not null,
  parent_id uuid,
  is_active boolean not null default true,
  notes text,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, code),
  foreign key (tenant_id, parent_id) references cost_centers
);

create table fiscal_periods (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  start_date date not null,
  end_date date not null,
  is_closed boolean not null default false,
  closed_at timestamptz,
  closing_entry_id uuid,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  check (end_date >= start_date),
  -- A day belongs to one period, or closing one would not say what is closed.
  exclude using gist (tenant_id with =, daterange(start_date, end_date, '[]') with &&)
);

-- The day itself, or the first one after it that is open. Closed is all up to the lock date and up to the end of the latest
-- closed period, whether it lies in a period of its own or in none.
create function app.first_open_day(wanted date) returns date language sql stable as $$
  select greatest(wanted, substring(app.setting('acct.lock_date') from '^\d{4}-\d{2}-\d{2}')::date + 1,
                  (select max(end_date) + 1 from store.fiscal_periods where tenant_id = app.store_id() and is_closed))
$$;

create table journal_entries (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  -- Given at the very end of the transaction that posts it.
  entry_number text,
  description text not null default '',
  posting_date date not null,
  journal_type text not null default 'general' check (journal_type in ('general', 'cash', 'bank')),
  status text not null default 'posted' check (status = 'posted'),
  total_debit numeric not null,
  total_credit numeric not null,
  source_type text not null,
  source_id uuid,
  is_manual boolean not null default false,
  party_type text check (party_type in ('customer', 'supplier', 'employee')),
  party_id uuid,
  reversal_of uuid,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  unique (tenant_id, entry_number),
  -- An entry is reversed once.
  unique (tenant_id, reversal_of),
  check (total_debit = total_credit),
  foreign key (tenant_id, reversal_of) references journal_entries
);
create index entries_newest on journal_entries (tenant_id, posting_date desc, created_at desc);
create index entries_by_text on journal_entries using gin ((tenant_id::text), entry_number gin_trgm_ops, description gin_trgm_ops) with (gin_pending_list_limit = 1024);
select app.search_by('entries_by_text');
create index entries_of_source on journal_entries (tenant_id, source_id, created_at);
create index entries_by_source_type on journal_entries (tenant_id, source_type, posting_date desc);
create index entries_of_party on journal_entries (tenant_id, party_id, posting_date desc) where party_id is not null;
create index entries_manual on journal_entries (tenant_id, posting_date desc, created_at desc) where is_manual is true;

create table journal_entry_lines (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  sequence bigint generated always as identity,
  entry_id uuid not null,
  account_code text not null,
  account_name text not null default '',
  posting_date date not null,
  debit numeric not null default 0 check (debit >= 0),
  credit numeric not null default 0 check (credit >= 0),
  party_type text,
  party_id uuid,
  cost_center_id uuid,
  reference_type text,
  reference_id text,
  due_date date,
  -- What is still open of a receivable or payable line; changed by settlements alone.
  amount_residual numeric not null default 0,
  notes text,
  -- What the totals of a day count the line under. Of money it is the account on the other side, which tells where cash
  -- came from; of VAT the kind of document, and nothing where the return leaves it out.
  kind text,
  -- Of money that came from or went to several accounts: how much of the line each of them has, above zero on the debit side.
  flows jsonb,
  -- Of VAT: the percentage, and the net amount that it was taken on.
  tax_rate numeric,
  taxed numeric,
  reconciled_at timestamptz,
  statement_line_id uuid,
  primary key (tenant_id, id),
  check (debit = 0 or credit = 0),
  foreign key (tenant_id, entry_id) references journal_entries on delete cascade,
  foreign key (tenant_id, account_code) references accounts (tenant_id, code),
  foreign key (tenant_id, cost_center_id) references cost_centers
);
create index lines_of_entry on journal_entry_lines (tenant_id, entry_id, sequence);
create index lines_of_account on journal_entry_lines (tenant_id, account_code, posting_date, sequence);
create index lines_open on journal_entry_lines (tenant_id, account_code, party_id, posting_date) where amount_residual > 0;
create index lines_of_party on journal_entry_lines (tenant_id, party_id, account_code) where party_id is not null;
create index lines_reconciled on journal_entry_lines (tenant_id, account_code) where reconciled_at is not null;
create index lines_of_vat on journal_entry_lines (tenant_id, kind, posting_date, sequence)
  where account_code in ('1105', '2103') and kind is not null;
create index lines_of_cost_center on journal_entry_lines (tenant_id, cost_center_id, posting_date) where cost_center_id is not null;

-- A customer or supplier whom the books name stays as long as they do: what is owed must have somebody who owes it.
create function app.guard_booked_party() returns trigger language plpgsql as $$
begin
  if exists (select from store.stores where id = old.tenant_id and status <> 'closing')
     and exists (select from store.journal_entry_lines where tenant_id = old.tenant_id and party_id = old.id) then
    raise foreign_key_violation using message = 'the party is still named by journal entries';
  end if;
  return old;
end
$$;
create trigger guard_booked_party before delete on customers for each row execute function app.guard_booked_party();
create trigger guard_booked_party before delete on suppliers for each row execute function app.guard_booked_party();

-- Day totals are kept in several rows, one a slot: who reads them adds the slots up. A posting writes into the first slot
-- that no other posting of the store holds, so that tills don't wait for each other's totals, and has it until it ends.
create function app.day_slot() returns int language sql volatile as $$
  select coalesce(
    (select slot from generate_series(0, 31) slot where pg_try_advisory_xact_lock(hashtext(app.store_id()::text), slot) limit 1),
    (select 0 from pg_advisory_xact_lock(hashtext(app.store_id()::text), 0)))
$$;

-- What each account moved on each day, so that a trial balance does not add up millions of lines.
-- Closing entries are kept apart: statements of a period leave them out.
create table account_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  account_code text not null,
  day date not null,
  is_closing boolean not null default false,
  -- As on the lines.
  kind text not null default '',
  slot int not null default 0,
  debit numeric not null default 0,
  credit numeric not null default 0,
  -- How many lines these are: a ledger finds its pages by them.
  lines int not null default 0,
  -- What VAT was taken on: of its credits, less that of its debits.
  taxed numeric not null default 0,
  primary key (tenant_id, account_code, day, is_closing, kind, slot),
  foreign key (tenant_id, account_code) references accounts (tenant_id, code)
);

-- The only way that open amounts change: so much of one side of a party's account pays so much of the other.
create table settlements (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  debit_line_id uuid not null,
  credit_line_id uuid not null,
  amount numeric not null check (amount > 0),
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, debit_line_id) references journal_entry_lines,
  foreign key (tenant_id, credit_line_id) references journal_entry_lines
);
create index settlements_of_debit on settlements (tenant_id, debit_line_id);
create index settlements_of_credit on settlements (tenant_id, credit_line_id);

create table recurring_entries (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  description text not null default '',
  frequency text not null default 'monthly' check (frequency in ('daily', 'weekly', 'monthly', 'quarterly', 'yearly')),
  interval_count int not null default 1 check (interval_count > 0),
  start_date date not null,
  next_run_date date not null,
  last_run_date date,
  end_date date,
  lines_json jsonb not null default '[]',
  journal_type text not null default 'general' check (journal_type in ('general', 'cash', 'bank')),
  auto_post boolean not null default false,
  is_active boolean not null default true,
  runs_count int not null default 0,
  user_id uuid default app.user_id(),
  notes text,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id)
);

create index recurring_due on recurring_entries (next_run_date) where is_active and auto_post;

-- The first run is due on the first day. Once a template has run, another schedule moves no day that is due already.
create function app.plan_first_run() returns trigger language plpgsql as $$
begin
  if tg_op = 'INSERT' or new.runs_count = 0
     and (old.start_date, old.frequency, old.interval_count) is distinct from (new.start_date, new.frequency, new.interval_count) then
    new.next_run_date := new.start_date;
  end if;
  return new;
end
$$;
create trigger plan_first_run before insert or update of start_date, frequency, interval_count on recurring_entries
  for each row execute function app.plan_first_run();

-- Which due day of a template each entry was for, and the day that it was run on.
create table recurring_runs (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  template_id uuid not null,
  due_date date not null,
  run_date date not null,
  entry_id uuid not null,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, template_id, due_date),
  foreign key (tenant_id, template_id) references recurring_entries on delete cascade,
  foreign key (tenant_id, entry_id) references journal_entries
);

create table budgets (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  fiscal_year int not null,
  account_code text not null,
  cost_center_id uuid,
  amounts_json jsonb not null default '[0,0,0,0,0,0,0,0,0,0,0,0]',
  total numeric not null default 0,
  notes text,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique nulls not distinct (tenant_id, fiscal_year, account_code, cost_center_id),
  foreign key (tenant_id, account_code) references accounts (tenant_id, code),
  foreign key (tenant_id, cost_center_id) references cost_centers
);

-- The 24 accounts that postings name by their codes, and the loss account that stock corrections need.
create function app.seed_accounts(store uuid) returns void language sql as $$
  insert into store.accounts (tenant_id, code, name, type, is_system, account_subtype, reconcile) values
    (store, '1101', 'الصندوق', 'asset', true, 'cash', true),
    (store, '1102', 'البنك', 'asset', true, 'bank', true),
    (store, '1103', 'العملاء (ذمم مدينة)', 'asset', true, null, true),
    (store, '1104', 'المخزون', 'asset', true, null, false),
    (store, '1105', 'ضريبة القيمة المضافة — مدخلات', 'asset', true, null, false),
    (store, '1106', 'شيكات تحت التحصيل', 'asset', true, null, false),
    (store, '1107', 'سلف وعهد الموظفين', 'asset', true, null, false),
    (store, '1200', 'الأصول الثابتة', 'asset', true, null, false),
    (store, '1202', 'مجمع الإهلاك', 'asset', true, null, false),
    (store, '2101', 'الموردون (ذمم دائنة)', 'liability', true, null, true),
    (store, '2102', 'أمانات العملاء', 'liability', true, null, false),
    (store, '2103', 'ضريبة القيمة المضافة المستحقة', 'liability', true, null, false),
    (store, '2104', 'شيكات مستحقة الدفع', 'liability', true, null, false),
    (store, '3101', 'رأس المال', 'equity', true, null, false),
    (store, '3102', 'الأرباح المحتجزة', 'equity', true, null, false),
    (store, '4101', 'إيرادات المبيعات', 'revenue', true, null, false),
    (store, '4102', 'إيرادات أخرى', 'revenue', true, null, false),
    (store, '4103', 'خصومات مسموح بها', 'revenue', true, null, false),
    (store, '4104', 'رسوم الخدمة', 'revenue', true, null, false),
    (store, '5101', 'تكلفة البضاعة المباعة', 'expense', true, null, false),
    (store, '5102', 'مردودات المبيعات', 'expense', true, null, false),
    (store, '5201', 'مصروفات تشغيلية', 'expense', true, null, false),
    (store, '5202', 'الرواتب والأجور', 'expense', true, null, false),
    (store, '5205', 'مصروف الإهلاك', 'expense', true, null, false),
    (store, '5206', 'خسائر وتلف المخزون', 'expense', true, null, false)
$$;

create trigger log_delete after delete on accounts for each row execute function app.log_delete('account', 'حساب', 'name');
create trigger log_delete after delete on cost_centers for each row execute function app.log_delete('cost_center', 'مركز تكلفة', 'name');
create trigger log_delete after delete on fiscal_periods for each row execute function app.log_delete('fiscal_period', 'فترة مالية', 'name');
create trigger log_delete after delete on recurring_entries for each row execute function app.log_delete('recurring_entry', 'قيد متكرر', 'name');
create trigger log_delete after delete on budgets for each row execute function app.log_delete('budget', 'موازنة', 'account_code');

select app.protect(array['accounts', 'cost_centers', 'fiscal_periods', 'journal_entries', 'journal_entry_lines',
  'account_days', 'settlements', 'recurring_entries', 'recurring_runs', 'budgets']);
