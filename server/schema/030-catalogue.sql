-- What is sold and what is in stock.
set local role vantu_platform;
set local search_path = store, app;

create table categories (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  sort_order int not null default 0,
  parent_id uuid,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, parent_id) references categories
);

create table tax_rates (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  rate numeric not null default 0 check (rate between 0 and 100),
  kind text not null default 'standard' check (kind in ('standard', 'zero', 'exempt', 'out_of_scope')),
  zatca_code text not null default 'S' check (zatca_code in ('S', 'Z', 'E', 'O')),
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  check (rate = 0 or kind = 'standard'),
  -- Products follow the default one.
  check (is_active or not is_default)
);
create trigger single_default after insert or update of is_default on tax_rates
  for each row when (new.is_default) execute function app.single_default();

create table products (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  barcode text,
  scientific_name text,
  category_id uuid,
  unit text not null default 'قطعة',
  sell_price numeric not null default 0,
  -- Moving average, renewed whenever goods come in at a price.
  cost_price numeric not null default 0,
  wholesale_price numeric,
  -- The sum of the product's stock movements, kept by the stock core alone.
  stock_qty numeric not null default 0,
  -- That quantity at `cost_price`, in whole coins. The stock account of the ledger is the sum of these.
  stock_value numeric not null default 0,
  min_stock numeric not null default 0,
  max_stock numeric not null default 0,
  -- It can be made when none is on the shelf. Kept by its recipe.
  has_recipe boolean not null default false,
  -- Sold out, or about to be: what somebody should order. Bundles live on the stock of their parts, and dishes are made when
  -- somebody wants them, unless some should always be ready.
  is_low boolean generated always as (not is_service and stock_qty <= min_stock and (not has_recipe or min_stock > 0)
    and jsonb_typeof(attrs -> 'bundle_components') is distinct from 'array') stored,
  min_order_qty numeric not null default 0,
  color text,
  size text,
  expiry_date date,
  image_path text,
  image_url text,
  description text,
  price_tiers jsonb,
  units_json jsonb,
  alternatives_json jsonb,
  warranty_months numeric not null default 0,
  tax_rate_id uuid,
  track_serial boolean not null default false,
  track_batch boolean not null default false,
  is_service boolean not null default false,
  is_active boolean not null default true,
  attrs jsonb,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz not null default app.now(),
  -- When what its shelf label says has changed: every sale renews `updated_at`.
  label_changed_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  -- A price that is no number would make every sum of the books none.
  check (sell_price between 0 and 99999999999 and cost_price between 0 and 99999999999
         and coalesce(wholesale_price, 0) between 0 and 99999999999),
  -- One product with anything else would stop every import and every look at the packs.
  check (coalesce(jsonb_typeof(price_tiers), 'null') in ('array', 'null')
         and coalesce(jsonb_typeof(units_json), 'null') in ('array', 'null')
         and coalesce(jsonb_typeof(alternatives_json), 'null') in ('array', 'null')),
  foreign key (tenant_id, category_id) references categories,
  foreign key (tenant_id, tax_rate_id) references tax_rates
)
-- Each line of a sale changes a product's stock. That costs half as much where no index holds `stock_qty` or `updated_at`
-- and the page has room for the row's next version.
with (fillfactor = 85);
create function app.relabel() returns trigger language plpgsql as $$
begin
  new.label_changed_at := app.now();
  return new;
end
$$;
-- The price on it holds the tax.
create trigger relabel before update of name, barcode, sell_price, tax_rate_id on products for each row
  when ((old.name, old.barcode, old.sell_price, old.tax_rate_id) is distinct from (new.name, new.barcode, new.sell_price, new.tax_rate_id))
  execute function app.relabel();
create trigger first_attrs before insert on products for each row when (new.attrs is not null) execute function app.merge_attrs();
create trigger merge_attrs before update of attrs on products for each row execute function app.merge_attrs();
create index products_by_name on products (tenant_id, is_active, name);
create index products_by_barcode on products (tenant_id, barcode);
create index products_by_category on products (tenant_id, category_id);
create index products_by_tax_rate on products (tenant_id, tax_rate_id) where tax_rate_id is not null;
-- One text of all that products are searched by: a till's search asks for most of it at once, and so looks once.
create function app.product_text(name text, scientific_name text, barcode text, oem_numbers text) returns text
  language sql immutable parallel safe
  return name || E'\n' || coalesce(scientific_name, '') || E'\n' || coalesce(barcode, '') || E'\n' || coalesce(oem_numbers, '');
create index products_by_text on products using gin
  ((tenant_id::text), app.product_text(name, scientific_name, barcode, attrs ->> 'oem_numbers') gin_trgm_ops)
  with (gin_pending_list_limit = 256);
select app.search_by('products_by_text');
-- Without the identifier: in a store that was just filled the planner would look products up by it here.
create index products_newest on products (tenant_id, created_at desc);

create table price_lists (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  description text,
  is_default boolean not null default false,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id)
);
create trigger single_default after insert or update of is_default on price_lists
  for each row when (new.is_default) execute function app.single_default();

create table price_list_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  price_list_id uuid not null,
  product_id uuid not null,
  price numeric not null default 0,
  min_qty numeric not null default 0,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, price_list_id) references price_lists on delete cascade,
  foreign key (tenant_id, product_id) references products on delete cascade
);
-- Of two prices from the same quantity on nobody could say which one the till takes.
create unique index price_list_items_by_list on price_list_items (tenant_id, price_list_id, product_id, min_qty);
create index price_list_items_by_product on price_list_items (tenant_id, product_id);

-- Goods on hand by place. Written by the stock core alone; a place may fall below zero, a product never.
create table branch_stock (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  product_id uuid not null,
  branch_id uuid not null,
  qty numeric not null default 0,
  primary key (tenant_id, id),
  unique (tenant_id, product_id, branch_id),
  foreign key (tenant_id, product_id) references products on delete cascade,
  foreign key (tenant_id, branch_id) references branches
);
create index branch_stock_by_branch on branch_stock (tenant_id, branch_id);

create table product_batches (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  product_id uuid not null,
  batch_number text not null,
  expiry_date date,
  qty numeric not null default 0 check (qty >= 0),
  cost_price numeric not null default 0,
  purchase_order_id uuid,
  branch_id uuid,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, product_id, batch_number),
  foreign key (tenant_id, product_id) references products on delete cascade,
  foreign key (tenant_id, branch_id) references branches
);
-- First to expire first.
create index batches_in_order on product_batches (tenant_id, product_id, expiry_date, created_at);
create index batches_expiring on product_batches (tenant_id, expiry_date) where qty > 0;

create table serial_numbers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  product_id uuid not null,
  serial text not null,
  status text not null default 'in_stock' check (status in ('in_stock', 'sold', 'returned', 'defective', 'transferred')),
  purchase_order_id uuid,
  sale_id uuid,
  refund_id uuid,
  branch_id uuid,
  warranty_until date,
  notes text,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, product_id, serial),
  foreign key (tenant_id, product_id) references products on delete cascade,
  foreign key (tenant_id, branch_id) references branches
);
create index serials_by_text on serial_numbers (tenant_id, serial);
create index serials_of_sale on serial_numbers (tenant_id, sale_id) where sale_id is not null;

-- Every change of stock, of every kind. A product's stock is the sum of its rows.
create table stock_movements (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  -- Movements of one moment keep the order in which they were made.
  sequence bigint generated always as identity,
  product_id uuid not null,
  branch_id uuid not null,
  batch_id uuid,
  type text not null check (type in ('opening', 'change', 'sale', 'refund', 'purchase', 'adjustment', 'count', 'transfer',
    'production', 'supplier_return', 'inventory_count', 'void', 'branch_reconcile')),
  quantity numeric not null check (quantity <> 0),
  -- The unit cost at which the goods moved.
  unit_cost numeric not null default 0,
  -- What they were worth altogether, in whole coins: goods worth less than one add up over their movements.
  value numeric not null default 0,
  source_id uuid,
  -- The document's line that moved the goods, so that exactly they can come back.
  line_id uuid,
  -- Number or text of the document, for people.
  source_label text,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  -- The day on which the ledger has them, where that is another than their own.
  booked_on date,
  primary key (tenant_id, id),
  foreign key (tenant_id, product_id) references products on delete cascade,
  foreign key (tenant_id, branch_id) references branches
);
create index movements_booked on stock_movements (tenant_id, booked_on) where booked_on is not null;
create index movements_of_product on stock_movements (tenant_id, product_id, created_at, sequence);
create index movements_newest on stock_movements (tenant_id, created_at desc, sequence desc);
create index movements_of_source on stock_movements (tenant_id, source_id);

-- A moment written as text; without an offset it is read off the store's own clock.
create function app.moment(written text) returns timestamptz language sql stable parallel safe
  return case when written ~ '(Z|[+-]\d\d:\d\d)$' then written::timestamptz
              else written::timestamp at time zone app.time_zone() end;

create table stock_adjustments (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  product_id uuid not null,
  branch_id uuid,
  type text not null check (type in ('add', 'remove', 'damage', 'inventory_over', 'inventory_short', 'supplier_return')),
  quantity numeric not null check (quantity > 0),
  reason text,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, product_id) references products on delete cascade,
  foreign key (tenant_id, branch_id) references branches
);
create index adjustments_newest on stock_adjustments (tenant_id, created_at desc);

create table stock_transfers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  transfer_number text not null,
  from_branch_id uuid not null,
  to_branch_id uuid not null,
  status text not null default 'draft' check (status in ('draft', 'in_transit', 'completed', 'cancelled')),
  notes text,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, transfer_number),
  check (from_branch_id <> to_branch_id),
  foreign key (tenant_id, from_branch_id) references branches,
  foreign key (tenant_id, to_branch_id) references branches
);

create table stock_transfer_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  transfer_id uuid not null,
  product_id uuid not null,
  qty numeric not null check (qty > 0),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, transfer_id) references stock_transfers on delete cascade,
  foreign key (tenant_id, product_id) references products
);
create index transfer_items_of_transfer on stock_transfer_items (tenant_id, transfer_id);

create table inventory_counts (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  status text not null default 'in_progress' check (status in ('draft', 'in_progress', 'completed')),
  branch_id uuid,
  notes text,
  user_id uuid default app.user_id(),
  total_items int not null default 0,
  matched int not null default 0,
  "over" int not null default 0,
  short int not null default 0,
  created_at timestamptz not null default app.now(),
  completed_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, branch_id) references branches
);

create table inventory_count_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  count_id uuid not null,
  product_id uuid not null,
  product_name text not null,
  -- What the place held when the count began; once counted, at that moment.
  expected_qty numeric not null default 0,
  actual_qty numeric check (actual_qty >= 0),
  difference numeric not null default 0,
  counted_at timestamptz,
  updated_at timestamptz,
  -- Who entered the quantity.
  counted_by uuid,
  -- Which entry it is: a sheet finds out by it whether somebody else has counted there since.
  entry_id uuid,
  primary key (tenant_id, id),
  unique (tenant_id, count_id, product_id),
  foreign key (tenant_id, count_id) references inventory_counts on delete cascade,
  foreign key (tenant_id, product_id) references products
);
create index counted_items_of_product on inventory_count_items (tenant_id, product_id, counted_at) where counted_at is not null;

-- Pages of the last release name no entry: theirs must not pass for the one before.
create function app.sign_count() returns trigger language plpgsql as $$
begin
  new.counted_by := app.user_id();
  if new.entry_id is not distinct from old.entry_id then
    new.entry_id := gen_random_uuid();
  end if;
  return new;
end
$$;
create trigger sign_count before update of actual_qty on inventory_count_items for each row execute function app.sign_count();

create table item_enquiries (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  product_id uuid,
  barcode text,
  price_shown numeric,
  stock_shown numeric,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id)
);

create trigger log_delete after delete on categories for each row execute function app.log_delete('category', 'قسم', 'name');
create trigger log_delete after delete on tax_rates for each row execute function app.log_delete('tax_rate', 'قالب ضريبة', 'name');
create trigger log_delete after delete on products for each row execute function app.log_delete('product', 'منتج', 'name');
create trigger log_delete after delete on price_lists for each row execute function app.log_delete('price_list', 'قائمة أسعار', 'name');
create trigger log_delete after delete on product_batches for each row execute function app.log_delete('batch', 'دفعة', 'batch_number');
create trigger log_delete after delete on inventory_counts for each row execute function app.log_delete('inventory_count', 'جرد', 'notes');
create trigger log_delete after delete on branches for each row execute function app.log_delete('branch', 'فرع', 'name');
create trigger log_delete after delete on print_templates for each row execute function app.log_delete('print_template', 'قالب طباعة', 'name');

select app.protect(array['categories', 'tax_rates', 'products', 'price_lists', 'price_list_items', 'branch_stock',
  'product_batches', 'serial_numbers', 'stock_movements', 'stock_adjustments', 'stock_transfers', 'stock_transfer_items',
  'inventory_counts', 'inventory_count_items', 'item_enquiries']);
