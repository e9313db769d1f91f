-- Vouchers, expenses, cheques, bank reconciliation and fixed assets.
set local role vantu_platform;
set local search_path = store, app;

create table vouchers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  voucher_number text not null,
  type text not null check (type in ('receipt', 'payment')),
  voucher_date date not null,
  party_type text check (party_type in ('customer', 'supplier')),
  party_id uuid,
  party_name text,
  account_code text not null,
  counter_account_code text not null,
  amount numeric not null check (amount > 0),
  method text not null default 'cash' check (method in ('cash', 'bank')),
  cost_center_id uuid,
  entry_id uuid,
  notes text,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, voucher_number),
  foreign key (tenant_id, cost_center_id) references cost_centers,
  foreign key (tenant_id, entry_id) references journal_entries
);
create index vouchers_newest on vouchers (tenant_id, voucher_date desc, voucher_number desc);

-- What `post_voucher` and `post_expense` answered for documents that were deleted since: a device's queue may still send a
-- copy, and that must not post it anew.
create table deleted_documents (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null,
  answer jsonb not null,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id)
);

create table expenses (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  title text not null,
  amount numeric not null check (amount >= 0),
  category text,
  cost_center text,
  cost_center_id uuid,
  payment_method text not null default 'cash' check (payment_method in ('cash', 'bank', 'card')),
  expense_date date not null default app.today(),
  user_id uuid default app.user_id(),
  employee_id uuid,
  shift_id uuid,
  entry_id uuid,
  notes text,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, cost_center_id) references cost_centers,
  foreign key (tenant_id, entry_id) references journal_entries
);
create index expenses_newest on expenses (tenant_id, created_at desc);
create index expenses_by_day on expenses (tenant_id, expense_date);

create table cheques (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  cheque_number text not null,
  direction text not null check (direction in ('in', 'out')),
  party_type text check (party_type in ('customer', 'supplier')),
  party_id uuid,
  party_name text,
  bank_name text,
  amount numeric not null check (amount > 0),
  cheque_date date not null,
  received_date date not null,
  bank_account_code text,
  status text not null default 'pending' check (status in ('pending', 'deposited', 'cleared', 'bounced', 'cancelled')),
  status_date date,
  received_entry_id uuid,
  deposit_entry_id uuid,
  clear_entry_id uuid,
  bounce_entry_id uuid,
  cost_center_id uuid,
  notes text,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, bank_account_code) references accounts (tenant_id, code),
  foreign key (tenant_id, cost_center_id) references cost_centers
);
create index cheques_by_date on cheques (tenant_id, direction, cheque_date desc);

-- Where a cash or bank account of the chart is held; its transfer details are printed on receipts.
create table bank_details (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  account_code text not null,
  name text not null,
  bank_name text,
  account_number text,
  iban text,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, account_code),
  foreign key (tenant_id, account_code) references accounts (tenant_id, code)
);

create table bank_statements (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  account_code text not null,
  name text,
  from_date date not null,
  to_date date not null,
  opening_balance numeric not null default 0,
  closing_balance numeric not null default 0,
  status text not null default 'open' check (status in ('open', 'reconciled')),
  reconciled_at timestamptz,
  notes text,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, account_code) references accounts (tenant_id, code)
);

create table bank_statement_lines (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  statement_id uuid not null,
  line_date date not null,
  description text,
  reference text,
  -- Above zero the money came in.
  amount numeric not null,
  matched_line_id uuid,
  matched_at timestamptz,
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  unique (tenant_id, matched_line_id),
  foreign key (tenant_id, statement_id) references bank_statements on delete cascade,
  foreign key (tenant_id, matched_line_id) references journal_entry_lines
);
create index lines_of_statement on bank_statement_lines (tenant_id, statement_id, line_date);

-- Lines of an account that wait for no statement, though the bank may show them. Those of the opening entry stand for all
-- that went before; and of an entry that was taken back, while neither its lines nor those of its return are confirmed, the
-- bank may never have heard.
create function app.withdrawn_lines(account text) returns table (line_id uuid, on_day date)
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

create table fixed_assets (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  code text not null,
  name text not null,
  category text,
  purchase_date date not null,
  cost numeric not null default 0 check (cost >= 0),
  salvage_value numeric not null default 0 check (salvage_value >= 0),
  life_months int not null default 12 check (life_months > 0),
  method text not null default 'straight_line' check (method = 'straight_line'),
  accumulated_depreciation numeric not null default 0,
  -- The part of it that the opening entry holds: it covers the first months.
  depreciated_before numeric not null default 0 check (depreciated_before >= 0),
  status text not null default 'active' check (status in ('active', 'fully_depreciated', 'disposed')),
  disposed_at date,
  disposal_amount numeric,
  disposal_method text check (disposal_method in ('cash', 'bank')),
  disposal_entry_id uuid,
  purchase_entry_id uuid,
  notes text,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, code)
);

create table asset_depreciation (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  asset_id uuid not null,
  period text not null check (period ~ '^\d{4}-\d{2}$'),
  amount numeric not null default 0,
  entry_id uuid,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, asset_id, period),
  foreign key (tenant_id, asset_id) references fixed_assets on delete cascade
);

-- All money that came in or went out through the treasury, one row a movement.
create view payments_register with (security_invoker = true) as
  with movements as (
    select tenant_id, id, created_at as paid_at, day as paid_day,
           case type when 'deposit' then 'customer_deposit' else 'customer_payment' end as kind, 'in' as direction,
           customer_id as party_id, null::text as party_name, payment_method as method, amount, notes as reference,
           user_id, id as source_id, null::text as status
      from customer_payments
    union all
    select tenant_id, id, created_at, day, 'supplier_payment', 'out', supplier_id, null, payment_method, amount, notes,
           user_id, id, null
      from supplier_payments
    union all
    select tenant_id, id, created_at, voucher_date, 'voucher_' || type, case type when 'receipt' then 'in' else 'out' end,
           party_id, party_name, method, amount, voucher_number, user_id, id, null
      from vouchers
    union all
    select tenant_id, id, created_at, received_date, 'cheque_' || direction, direction,
           party_id, party_name, 'cheque', amount, cheque_number, user_id, id, status
      from cheques
  )
  select m.tenant_id, m.id, m.paid_at, m.paid_day, m.kind, m.direction, m.party_id,
         coalesce(m.party_name, c.name, s.name, '—') as party_name, m.method, m.amount, m.reference,
         u.display_name as user_name, m.source_id, m.status
    from movements m
    left join customers c on c.tenant_id = m.tenant_id and c.id = m.party_id
    left join suppliers s on s.tenant_id = m.tenant_id and s.id = m.party_id
    left join staff u on u.tenant_id = m.tenant_id and u.user_id = m.user_id;
grant select on payments_register to vantu_tables, vantu_procedures;

select app.protect(array['vouchers', 'deleted_documents', 'expenses', 'cheques', 'bank_details', 'bank_statements', 'bank_statement_lines',
  'fixed_assets', 'asset_depreciation']);
