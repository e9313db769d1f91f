-- Promotions, quotations, delivery notes, repairs.
set local role vantu_platform;
set local search_path = store, app;

create table promotions (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  discount_type text not null default 'percentage'
    check (discount_type in ('percentage', 'fixed', 'bogo', 'bundle_price', 'mix_match', 'qty_break')),
  discount_value numeric not null default 0,
  min_amount numeric not null default 0,
  apply_to text not null default 'all' check (apply_to in ('all', 'category', 'product')),
  category_id uuid,
  product_id uuid,
  -- Texts, because the editor may leave them empty: no limit on that side.
  start_date text not null default '' check (start_date ~ '^(\d{4}-\d{2}-\d{2})?$'),
  end_date text not null default '' check (end_date ~ '^(\d{4}-\d{2}-\d{2})?$'),
  is_active boolean not null default true,
  rules jsonb not null default '{}',
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, category_id) references categories on delete set null (category_id),
  foreign key (tenant_id, product_id) references products on delete set null (product_id)
);

create table quotations (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  quote_number text not null,
  customer_id uuid,
  customer_name text,
  items_json jsonb not null default '[]',
  -- The customer whose own prices the lines may have: what they cost less because of them is for him alone.
  priced_for uuid,
  subtotal numeric not null default 0,
  discount numeric not null default 0,
  tax numeric not null default 0,
  total numeric not null default 0,
  notes text,
  status text not null default 'draft' check (status in ('draft', 'accepted', 'converted', 'expired')),
  valid_until date,
  sale_id uuid,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, customer_id) references customers on delete set null (customer_id),
  foreign key (tenant_id, sale_id) references sales
);
create index quotations_newest on quotations (tenant_id, created_at desc);
create index quotations_of_sale on quotations (tenant_id, sale_id) where sale_id is not null;
-- Those that the customer has not answered yet.
create index quotations_open on quotations (tenant_id, valid_until) where status in ('draft', 'accepted');

create table delivery_notes (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  note_number text not null,
  customer_id uuid,
  customer_name text,
  sale_id uuid,
  address text,
  driver_name text,
  vehicle_no text,
  items_json jsonb not null default '[]',
  notes text,
  status text not null default 'pending' check (status in ('pending', 'delivered', 'cancelled')),
  total numeric not null default 0,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  delivered_at timestamptz,
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, customer_id) references customers on delete set null (customer_id),
  foreign key (tenant_id, sale_id) references sales
);
create index delivery_notes_newest on delivery_notes (tenant_id, created_at desc);
create index delivery_notes_of_sale on delivery_notes (tenant_id, sale_id) where sale_id is not null;
create index delivery_notes_by_status on delivery_notes (tenant_id, status, created_at desc);

create table repair_orders (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  ticket_number text not null,
  customer_id uuid,
  customer_name text,
  customer_phone text,
  device text not null,
  serial text,
  problem text,
  accessories text,
  diagnosis text,
  status text not null default 'received'
    check (status in ('received', 'diagnosing', 'waiting_parts', 'ready', 'delivered', 'cancelled')),
  technician_user_id uuid,
  estimate numeric not null default 0,
  deposit numeric not null default 0,
  promised_at timestamptz,
  received_at timestamptz default app.now(),
  delivered_at timestamptz,
  sale_id uuid,
  is_warranty boolean not null default false,
  source_sale_id uuid,
  source_invoice text,
  notes text,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, customer_id) references customers on delete set null (customer_id),
  foreign key (tenant_id, sale_id) references sales
);
create index repairs_newest on repair_orders (tenant_id, created_at desc);
create index repairs_of_sale on repair_orders (tenant_id, sale_id) where sale_id is not null;
create index repairs_of_customer on repair_orders (tenant_id, customer_id, created_at desc) where customer_id is not null;
create index repairs_open on repair_orders (tenant_id, status, promised_at)
  where status in ('received', 'diagnosing', 'waiting_parts', 'ready');
create index repairs_delivered on repair_orders (tenant_id, delivered_at) where delivered_at is not null;

-- Tickets as people look for them: a linked customer goes by the name and number that they have today.
create view repair_tickets with (security_invoker = true) as
  select t.tenant_id, t.id, t.ticket_number, t.customer_id, coalesce(c.name, t.customer_name) as customer_name,
         coalesce(c.phone, t.customer_phone) as customer_phone, t.device, t.serial, t.problem, t.accessories, t.diagnosis,
         t.status, t.technician_user_id, t.estimate, t.deposit, t.promised_at, t.received_at, t.delivered_at, t.sale_id,
         t.is_warranty, t.source_sale_id, t.source_invoice, t.notes, t.user_id, t.created_at, t.updated_at
    from repair_orders t left join customers c on c.tenant_id = t.tenant_id and c.id = t.customer_id;
grant select on repair_tickets to vantu_tables, vantu_procedures;

create table repair_order_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  repair_id uuid not null,
  product_id uuid,
  product_name text not null,
  qty numeric not null default 1,
  unit_price numeric not null default 0,
  -- As of a quotation.
  priced_for uuid,
  is_service boolean not null default false,
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  foreign key (tenant_id, repair_id) references repair_orders on delete cascade,
  foreign key (tenant_id, product_id) references products on delete set null (product_id)
);
create index items_of_repair on repair_order_items (tenant_id, repair_id, created_at);

create trigger log_delete after delete on promotions for each row execute function app.log_delete('promotion', 'عرض', 'name');
create trigger log_delete after delete on quotations for each row execute function app.log_delete('quotation', 'عرض سعر', 'quote_number');
create trigger log_delete after delete on delivery_notes for each row execute function app.log_delete('delivery_note', 'سند توصيل', 'note_number');

-- What leaves a workshop without an invoice is in no book: its worth stands in the log. A deleted ticket still has its lines
-- before it goes; what goes with a ticket or a store goes as the owner of all tables.
create function app.log_repair() returns trigger language plpgsql as $$
declare
  worth numeric := (select coalesce(sum(qty * unit_price), 0) from store.repair_order_items
                     where tenant_id = old.tenant_id and repair_id = old.id);
begin
  insert into store.activity_log (action, entity_type, entity_id, details)
  values (case when tg_op = 'DELETE' then 'delete' else 'repair_' || new.status end, 'repair_order', old.id,
          concat_ws(' — ', case when tg_op = 'DELETE' then 'حذف تذكرة صيانة: ' else '' end || old.ticket_number, old.device, app.money(worth)));
  return case when tg_op = 'DELETE' then old else new end;
end
$$;
create trigger log_delete before delete on repair_orders for each row when (current_user = 'vantu_tables')
  execute function app.log_repair();
create trigger log_unbilled after update of status on repair_orders
  for each row when (new.status in ('delivered', 'cancelled') and new.status <> old.status and new.sale_id is null)
  execute function app.log_repair();

create function app.log_repair_item() returns trigger language plpgsql as $$
begin
  insert into store.activity_log (action, entity_type, entity_id, details)
  select 'repair_item_deleted', 'repair_order', id,
         concat_ws(' — ', ticket_number, old.product_name || ' × ' || trim_scale(old.qty), app.money(old.qty * old.unit_price))
    from store.repair_orders where tenant_id = old.tenant_id and id = old.repair_id;
  return null;
end
$$;
create trigger log_delete after delete on repair_order_items for each row when (current_user = 'vantu_tables')
  execute function app.log_repair_item();

select app.protect(array['promotions', 'quotations', 'delivery_notes', 'repair_orders', 'repair_order_items']);
