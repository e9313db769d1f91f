-- Buying from suppliers.
set local role vantu_platform;
set local search_path = store, app;

create table purchase_orders (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  po_number text not null,
  supplier_id uuid,
  user_id uuid default app.user_id(),
  branch_id uuid,
  total numeric not null default 0,
  tax_amount numeric not null default 0,
  tax_inclusive boolean not null default false,
  -- What settlements have paid of its receipts.
  paid numeric not null default 0,
  status text not null default 'pending' check (status in ('pending', 'partial', 'received', 'cancelled')),
  notes text,
  day date not null default app.today(),
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, po_number),
  foreign key (tenant_id, supplier_id) references suppliers,
  foreign key (tenant_id, branch_id) references branches
);
create index orders_of_supplier on purchase_orders (tenant_id, supplier_id, created_at desc);
create index purchase_orders_newest on purchase_orders (tenant_id, created_at desc);

create table purchase_order_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  purchase_order_id uuid not null,
  product_id uuid not null,
  product_name text not null,
  -- Base units; the price of one keeps all its decimals (a pack's price divided by its content).
  quantity numeric not null check (quantity >= 0),
  unit_price numeric not null default 0,
  total numeric not null default 0,
  received_qty numeric not null default 0,
  free_qty numeric not null default 0,
  batch_number text,
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  foreign key (tenant_id, purchase_order_id) references purchase_orders on delete cascade,
  foreign key (tenant_id, product_id) references products
);
create index items_of_purchase_order on purchase_order_items (tenant_id, purchase_order_id, created_at);
create index purchases_of_product on purchase_order_items (tenant_id, product_id);

-- One row each time goods arrive: what was received, at which cost, and the entry that booked it.
create table purchase_receipts (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  purchase_order_id uuid not null,
  branch_id uuid not null,
  net numeric not null default 0,
  tax numeric not null default 0,
  total numeric not null default 0,
  user_id uuid default app.user_id(),
  day date not null default app.today(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, purchase_order_id) references purchase_orders,
  foreign key (tenant_id, branch_id) references branches
);
create index receipts_by_day on purchase_receipts (tenant_id, day);
create index receipts_of_order on purchase_receipts (tenant_id, purchase_order_id);

create function app.pay_order() returns trigger language plpgsql as $$
begin
  update store.purchase_orders o set paid = o.paid + old.amount_residual - new.amount_residual
    from store.journal_entries e join store.purchase_receipts r on r.tenant_id = e.tenant_id and r.id = e.source_id
   where e.tenant_id = new.tenant_id and e.id = new.entry_id and o.tenant_id = r.tenant_id and o.id = r.purchase_order_id;
  return null;
end
$$;
create trigger pay_order after update of amount_residual on journal_entry_lines
  for each row when (new.account_code = '2101' and new.credit > 0) execute function app.pay_order();

create table supplier_returns (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  return_number text not null,
  supplier_id uuid not null,
  user_id uuid default app.user_id(),
  branch_id uuid,
  total numeric not null default 0,
  tax_amount numeric not null default 0,
  status text not null default 'completed' check (status in ('completed', 'pending')),
  notes text,
  day date not null default app.today(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, return_number),
  foreign key (tenant_id, supplier_id) references suppliers,
  foreign key (tenant_id, branch_id) references branches
);
create index supplier_returns_by_day on supplier_returns (tenant_id, day);
create index supplier_returns_newest on supplier_returns (tenant_id, created_at desc);

create table supplier_return_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  return_id uuid not null,
  product_id uuid not null,
  product_name text not null,
  quantity numeric not null check (quantity > 0),
  unit_price numeric not null default 0,
  total numeric not null default 0,
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  foreign key (tenant_id, return_id) references supplier_returns on delete cascade,
  foreign key (tenant_id, product_id) references products
);
create index items_of_supplier_return on supplier_return_items (tenant_id, return_id);

create trigger log_delete after delete on purchase_orders for each row execute function app.log_delete('purchase_order', 'أمر شراء', 'po_number');

select app.protect(array['purchase_orders', 'purchase_order_items', 'purchase_receipts', 'supplier_returns',
  'supplier_return_items']);
