-- Customers (insurers among them) and suppliers.
set local role vantu_platform;
set local search_path = store, app;

create table customers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  phone text,
  email text,
  address text,
  vat_number text,
  notes text,
  credit_limit numeric not null default 0,
  -- Above zero the customer owes the store, below it the store holds a deposit. Equals the ledger's open amounts.
  balance numeric not null default 0,
  -- Reaching the limit counts, as `isOverCreditLimit` says at the till.
  is_over_limit boolean not null generated always as (credit_limit > 0 and balance >= credit_limit) stored,
  loyalty_points numeric not null default 0,
  customer_type text not null default 'retail' check (customer_type in ('retail', 'wholesale', 'insurer')),
  price_list_id uuid,
  is_active boolean not null default true,
  attrs jsonb,
  -- Named by a document that arrived before the customer did; the customer's own posting fills it.
  is_placeholder boolean not null default false,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, price_list_id) references price_lists on delete set null (price_list_id)
);
create function app.fill_placeholder() returns trigger language plpgsql as $$
begin
  new.is_placeholder := false;
  return new;
end
$$;
create trigger fill_placeholder before update of name on customers
  for each row when (old.is_placeholder) execute function app.fill_placeholder();
-- What a customer's insurer calls them by is for those who treat, serve or bill them; the terms tell nobody anything.
create function app.without_policy_numbers(attrs jsonb) returns jsonb language sql immutable parallel safe
  return case when jsonb_typeof(attrs -> 'insurance') = 'object'
              then attrs #- '{insurance,policy_no}' #- '{insurance,member_no}' #- '{insurance,plan}' else attrs end;
create trigger first_attrs before insert on customers for each row when (new.attrs is not null) execute function app.merge_attrs();
create trigger merge_attrs before update of attrs on customers for each row execute function app.merge_attrs();
create index customers_newest on customers (tenant_id, created_at desc);
create index customers_by_name on customers (tenant_id, name);
create index customers_by_text on customers using gin ((tenant_id::text), name gin_trgm_ops, phone gin_trgm_ops,
  (attrs ->> 'vehicles') gin_trgm_ops) with (gin_pending_list_limit = 1024);
select app.search_by('customers_by_text');
create index customers_with_debt on customers (tenant_id, balance desc) where balance > 0;

create table customer_prices (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  customer_id uuid not null,
  product_id uuid not null,
  price numeric not null check (price >= 0),
  created_at timestamptz not null default app.now(),
  updated_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, customer_id, product_id),
  foreign key (tenant_id, customer_id) references customers on delete cascade,
  foreign key (tenant_id, product_id) references products on delete cascade
);
create index customer_prices_by_product on customer_prices (tenant_id, product_id);

create table customer_payments (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  customer_id uuid not null,
  user_id uuid,
  amount numeric not null check (amount > 0),
  payment_method text not null default 'cash',
  type text not null default 'payment' check (type in ('payment', 'deposit')),
  notes text,
  -- The repair ticket or preorder that a deposit is for, on which it counts.
  document_id uuid,
  entry_id uuid,
  day date not null default app.today(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, customer_id) references customers
);
create index deposits_of_document on customer_payments (tenant_id, document_id) where document_id is not null;
create index customer_payments_by_day on customer_payments (tenant_id, day);
create index customer_payments_newest on customer_payments (tenant_id, customer_id, created_at desc);

create table loyalty_point_entries (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  customer_id uuid not null,
  sale_id uuid,
  kind text not null default 'earn' check (kind in ('earn', 'redeem', 'adjust', 'expire')),
  points numeric not null,
  balance_after numeric not null,
  note text,
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  foreign key (tenant_id, customer_id) references customers on delete cascade
);
create index loyalty_newest on loyalty_point_entries (tenant_id, created_at desc);
create index loyalty_of_customer on loyalty_point_entries (tenant_id, customer_id, created_at desc);

create table leads (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  phone text,
  email text,
  company text,
  source text,
  status text not null default 'new' check (status in ('new', 'contacted', 'qualified', 'won', 'lost')),
  expected_value numeric not null default 0,
  notes text,
  assigned_to text,
  next_follow_up timestamptz,
  converted_customer_id uuid,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, converted_customer_id) references customers on delete set null (converted_customer_id)
);

create table suppliers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  phone text,
  email text,
  address text,
  notes text,
  -- Above zero the store owes the supplier.
  balance numeric not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id)
);
create index suppliers_by_name on suppliers (tenant_id, name);

create table supplier_payments (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  supplier_id uuid not null,
  user_id uuid,
  amount numeric not null check (amount > 0),
  payment_method text not null default 'cash',
  notes text,
  entry_id uuid,
  day date not null default app.today(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, supplier_id) references suppliers
);
create index supplier_payments_by_day on supplier_payments (tenant_id, day);
create index supplier_payments_newest on supplier_payments (tenant_id, supplier_id, created_at desc);

create trigger log_delete after delete on customers for each row execute function app.log_delete('customer', 'عميل', 'name');
create trigger log_delete after delete on suppliers for each row execute function app.log_delete('supplier', 'مورد', 'name');
create trigger log_delete after delete on leads for each row execute function app.log_delete('lead', 'عميل محتمل', 'name');

select app.protect(array['customers', 'customer_prices', 'customer_payments', 'loyalty_point_entries', 'leads',
  'suppliers', 'supplier_payments']);
