-- Tables, orders, kitchen, modifiers, recipes, production, timed sessions.
set local role vantu_platform;
set local search_path = store, app;

create table dining_tables (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  zone text,
  seats int not null default 4,
  sort_order int not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id)
);

create table orders (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  order_number text not null,
  order_type text not null default 'dine_in' check (order_type in ('dine_in', 'takeaway', 'delivery', 'preorder')),
  table_id uuid,
  customer_id uuid,
  customer_name text,
  phone text,
  address text,
  guests int not null default 0,
  notes text,
  status text not null default 'open' check (status in ('open', 'preparing', 'ready', 'served', 'closed', 'cancelled',
    'merged', 'new', 'in_production', 'delivered')),
  total numeric not null default 0,
  delivery_fee numeric not null default 0,
  driver_name text,
  deposit numeric not null default 0,
  due_at timestamptz,
  sale_id uuid,
  user_id uuid default app.user_id(),
  meta jsonb not null default '{}',
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  closed_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, table_id) references dining_tables on delete set null (table_id),
  foreign key (tenant_id, customer_id) references customers on delete set null (customer_id),
  foreign key (tenant_id, sale_id) references sales
);
create index orders_newest on orders (tenant_id, created_at desc);
create index orders_of_sale on orders (tenant_id, sale_id) where sale_id is not null;
create index orders_on_table on orders (tenant_id, table_id, created_at)
  where status not in ('closed', 'cancelled', 'merged', 'delivered');
create index orders_under_way on orders (tenant_id, created_at)
  where status not in ('closed', 'cancelled', 'merged', 'delivered');
create index orders_due on orders (tenant_id, due_at) where order_type = 'preorder';
create index orders_ended on orders (tenant_id, closed_at) where closed_at is not null;

create table order_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  order_id uuid not null,
  product_id uuid,
  product_name text not null,
  quantity numeric not null default 1,
  unit_price numeric not null default 0,
  -- The customer whose own prices it may have: what it costs less because of them is for him alone.
  priced_for uuid,
  notes text,
  status text not null default 'pending' check (status in ('pending', 'preparing', 'ready')),
  course int not null default 1 check (course between 1 and 4),
  -- The till's cart that sent it: sent again after a lost answer, it is the same dish.
  cart_id uuid,
  meta jsonb default '{}',
  -- So many pieces have been paid, as `paid_dishes` says in detail.
  paid_qty numeric not null default 0,
  -- So many are divided by the equal split that is under way: what came since stays out of its parts.
  split_qty numeric,
  -- So many stood on a printed ticket: the kitchen may cook them before they are sent.
  ticket_qty numeric not null default 0,
  created_at timestamptz not null default app.clock(),
  updated_at timestamptz,
  -- When the kitchen got it: its guests wait from then on.
  sent_at timestamptz,
  ready_at timestamptz,
  primary key (tenant_id, id),
  check (paid_qty between 0 and quantity),
  foreign key (tenant_id, order_id) references orders on delete cascade,
  foreign key (tenant_id, product_id) references products
);
create index items_of_order on order_items (tenant_id, order_id, created_at);
create index items_of_cart on order_items (tenant_id, cart_id);
create index items_made on order_items (tenant_id, ready_at) where ready_at is not null;
create index items_cooking on order_items (tenant_id, sent_at) where status = 'preparing';

-- Which sale has paid how many pieces of which dish. A void takes its rows away.
create table paid_dishes (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  sale_id uuid not null,
  item_id uuid not null,
  quantity numeric not null check (quantity > 0),
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, sale_id, item_id),
  foreign key (tenant_id, sale_id) references sales,
  foreign key (tenant_id, item_id) references order_items on delete cascade
);
create index payments_of_dish on paid_dishes (tenant_id, item_id);

create table modifier_groups (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  min_select int not null default 0,
  max_select int not null default 1,
  sort_order int not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id)
);

create table modifier_options (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  group_id uuid not null,
  name text not null,
  price_delta numeric not null default 0,
  component_product_id uuid,
  component_qty numeric not null default 1 check (component_qty > 0),
  sort_order int not null default 0,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, group_id) references modifier_groups on delete cascade,
  foreign key (tenant_id, component_product_id) references products
);
create index options_of_group on modifier_options (tenant_id, group_id, sort_order);

create table product_modifier_groups (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  product_id uuid not null,
  group_id uuid not null,
  sort_order int not null default 0,
  primary key (tenant_id, id),
  unique (tenant_id, product_id, group_id),
  foreign key (tenant_id, product_id) references products on delete cascade,
  foreign key (tenant_id, group_id) references modifier_groups on delete cascade
);

create table product_components (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  parent_product_id uuid not null,
  component_product_id uuid not null,
  qty numeric not null check (qty > 0),
  kind text not null check (kind in ('recipe', 'bundle')),
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  unique (tenant_id, parent_product_id, component_product_id, kind),
  check (parent_product_id <> component_product_id),
  foreign key (tenant_id, parent_product_id) references products on delete cascade,
  foreign key (tenant_id, component_product_id) references products
);

create function app.note_recipe() returns trigger language plpgsql as $$
declare
  dish uuid := case tg_op when 'DELETE' then old.parent_product_id else new.parent_product_id end;
  is_made boolean := exists (select from store.product_components
    where tenant_id = app.store_id() and parent_product_id = dish and kind = 'recipe');
begin
  update store.products set has_recipe = is_made where tenant_id = app.store_id() and id = dish and has_recipe <> is_made;
  return null;
end
$$;
create trigger note_recipe after insert or delete on product_components for each row execute function app.note_recipe();

create table production_batches (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  batch_date date not null default app.today(),
  product_id uuid,
  product_name text not null,
  unit text not null default 'قطعة',
  planned_qty numeric not null default 0,
  produced_qty numeric not null default 0,
  waste_qty numeric not null default 0,
  notes text,
  status text not null default 'planned' check (status in ('planned', 'in_progress', 'done')),
  user_id uuid default app.user_id(),
  cost numeric not null default 0,
  -- What was taken out of stock for it, so that exactly that can come back.
  components_applied jsonb,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, product_id) references products on delete set null (product_id)
);
create index batches_by_date on production_batches (tenant_id, batch_date desc);

create table table_sessions (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  session_number text not null,
  table_id uuid,
  order_id uuid,
  started_at timestamptz not null default app.now(),
  ended_at timestamptz,
  rate_per_hour numeric not null default 0,
  min_minutes int not null default 0,
  per_head boolean not null default false,
  guests int not null default 1,
  minutes int not null default 0,
  amount numeric not null default 0,
  status text not null default 'active' check (status in ('active', 'ended', 'cancelled')),
  notes text,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, table_id) references dining_tables on delete set null (table_id),
  foreign key (tenant_id, order_id) references orders on delete set null (order_id)
);
create unique index one_running_session on table_sessions (tenant_id, table_id) where status = 'active';

create trigger log_delete after delete on dining_tables for each row execute function app.log_delete('dining_table', 'طاولة', 'name');
create trigger log_delete after delete on modifier_groups for each row execute function app.log_delete('modifier_group', 'مجموعة إضافات', 'name');

select app.protect(array['dining_tables', 'orders', 'order_items', 'paid_dishes', 'modifier_groups', 'modifier_options',
  'product_modifier_groups', 'product_components', 'production_batches', 'table_sessions']);
