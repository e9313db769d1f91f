-- What each day brought, so that a dashboard of three years does not add up a million sales. Kept by the postings, on the
-- day on which the ledger books a document; a void counts on its own day, and finished days stay as they were. A day has
-- a row for each slot that its postings wrote into (`app.day_slot`).
set local role vantu_platform;
set local search_path = store, app;

-- All amounts without VAT, but for what was paid.
create table trade_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  day date not null,
  slot int not null default 0,
  -- Exchanges included; a void takes one away.
  invoices int not null default 0,
  exchange_count int not null default 0,
  sales numeric not null default 0,
  -- Goods given out in exchanges, and what came back for them.
  exchange_sales numeric not null default 0,
  exchanges numeric not null default 0,
  -- What the goods given out had cost.
  exchange_cogs numeric not null default 0,
  refunds numeric not null default 0,
  tax numeric not null default 0,
  refunds_tax numeric not null default 0,
  refunds_cogs numeric not null default 0,
  -- Of lines and invoices together.
  discounts numeric not null default 0,
  -- What was paid with VAT: in cash, and through the bank in any way. The rest went on an account.
  cash numeric not null default 0,
  bank numeric not null default 0,
  primary key (tenant_id, day, slot)
);

create table product_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  day date not null,
  -- Zeros for lines without a product. No foreign key: it would cost every sale a look at every product.
  product_id uuid not null,
  slot int not null default 0,
  quantity numeric not null,
  -- After all discounts, without VAT.
  amount numeric not null,
  primary key (tenant_id, day, product_id, slot)
);
create index last_day_of_product on product_days (tenant_id, product_id, day desc) include (quantity);

-- What promotions have given, by the identifier and the name that stand on the sales: some are gone by now.
create table promotion_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  day date not null,
  rule_id text not null,
  slot int not null default 0,
  name text not null,
  -- On one promotion of each sale, so that their sum counts the sales with promotions.
  invoices int not null,
  applications int not null,
  discount numeric not null,
  -- The pieces that it was for, and the totals of their invoices.
  quantity numeric not null,
  revenue numeric not null,
  primary key (tenant_id, day, rule_id, slot)
);

-- The completed sales as the sales list adds them up: with VAT, on the day that stands on the receipt. Sales that nobody
-- is known for have zeros for their seller.
create table seller_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  day date not null,
  user_id uuid not null,
  payment_method text not null,
  slot int not null default 0,
  invoices int not null,
  total numeric not null,
  discount numeric not null,
  tax numeric not null,
  -- Apart from these, what commission is earned on: without VAT, less what was voided, refunded and exchanged of the
  -- person's sales, each on the day on which the ledger books it, as in `trade_days`.
  net numeric not null default 0,
  primary key (tenant_id, day, user_id, payment_method, slot)
);

-- What each person sold in each month (its first day) up to a day. Years of it are added up for a single month's pay, so
-- the owner of the tables reads it: row-level security would ask for the store again on every row.
create function app.net_sales_by_month(until date) returns table (user_id uuid, month date, net numeric)
  language plpgsql stable security definer set search_path = '' as $$
declare
  store uuid := app.store_id();
begin
  return query select d.user_id, d.day - extract(day from d.day)::int + 1, sum(d.net)
                 from store.seller_days d where d.tenant_id = store and d.day <= until group by 1, 2;
end
$$;
-- What each sales representative has sold, as `sales.meta` names them: without VAT, less what was voided and what came back.
create table rep_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  day date not null,
  rep_user_id uuid not null,
  slot int not null default 0,
  invoices int not null default 0,
  total numeric not null default 0,
  discount numeric not null default 0,
  cogs numeric not null default 0,
  primary key (tenant_id, day, rep_user_id, slot)
);

-- For which vehicles parts were sold, as `sales.meta` names them: the parts alone, without VAT, less what came back.
create table vehicle_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  day date not null,
  make text not null,
  model text not null,
  slot int not null default 0,
  invoices int not null,
  quantity numeric not null,
  total numeric not null,
  primary key (tenant_id, day, make, model, slot)
);

-- How many sold lines have a warranty that ends on a day.
create table warranty_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  until date not null,
  slot int not null default 0,
  lines int not null,
  primary key (tenant_id, until, slot)
);

-- The representative of a sale; null where nobody was chosen, or where no device of ours has written the name.
create function app.rep_of(meta jsonb) returns uuid language sql immutable parallel safe
  return substring(meta ->> 'rep_user_id' from '^[0-9a-fA-F]{8}(?:-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}$')::uuid;

create function app.months_apart(earlier date, later date) returns int language sql immutable parallel safe
  return greatest(0, (extract(year from later) - extract(year from earlier)) * 12 + extract(month from later) - extract(month from earlier))::int;

-- What each doctor's invoices brought, as `sales.meta` names them, less what was voided and what came back: the ground of
-- their commissions. What comes off a sale of an earlier month has slots of its own, a hundred for each month between: it
-- takes off what that month's rate had brought.
create table doctor_days (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  day date not null,
  -- No foreign key: who is deleted keeps what was sold under their name.
  doctor_id uuid not null,
  slot int not null default 0,
  doctor_name text,
  invoices int not null default 0,
  -- With tax and fees, and without them.
  gross numeric not null default 0,
  net numeric not null default 0,
  -- The same of the services alone, which bear their part of the invoice's discount.
  services_gross numeric not null default 0,
  services_net numeric not null default 0,
  primary key (tenant_id, day, doctor_id, slot)
);
-- The vehicle that a sale's parts were for; null or empty where nobody said.
create function app.vehicle_make(meta jsonb) returns text language sql immutable parallel safe
  return left(trim(meta #>> '{vehicle,make}'), 100);
create function app.vehicle_model(meta jsonb) returns text language sql immutable parallel safe
  return left(trim(meta #>> '{vehicle,model}'), 100);

-- The sales that count in a period of local days: each once on the day that booked it, and with the sign -1 on the day
-- that voided it. Reports that need more than `trade_days` start from here.
create function app.counted_sales(from_day date, to_day date)
  returns table (sale_id uuid, day date, sign int, total numeric, tax numeric, customer_id uuid, sale_channel text, created_at timestamptz)
  language sql stable parallel safe as $$
  select id, booked_on, 1, total, tax, customer_id, sale_channel, created_at from store.sales
   where tenant_id = app.store_id() and booked_on between coalesce(from_day, '-infinity') and coalesce(to_day, 'infinity')
  union all
  select id, voided_on, -1, total, tax, customer_id, sale_channel, created_at from store.sales
   where tenant_id = app.store_id() and voided_on between coalesce(from_day, '-infinity') and coalesce(to_day, 'infinity')
$$;

-- What the business cost in a period beside its goods: expenses, salaries, shortages, write-offs and whatever else the
-- income statement holds, less what came in beside trade. With the trade's own figures it makes exactly the net profit of
-- that statement.
create function app.running_costs(from_day date, to_day date) returns numeric language sql stable parallel safe as $$
  select coalesce((
    select sum(d.debit - d.credit)
      from store.account_days d join store.accounts a on a.tenant_id = d.tenant_id and a.code = d.account_code
     where d.tenant_id = app.store_id() and a.type in ('expense', 'revenue') and a.code <> '5101' and not d.is_closing
       and d.day between coalesce(from_day, '-infinity') and coalesce(to_day, 'infinity')), 0)
    + coalesce((
    select sum(sales + exchange_sales - refunds - exchanges) from store.trade_days
     where tenant_id = app.store_id() and day between coalesce(from_day, '-infinity') and coalesce(to_day, 'infinity')), 0)
$$;

create function app.weekday(day date) returns text language sql immutable parallel safe
  return (array['الاثنين', 'الثلاثاء', 'الأربعاء', 'الخميس', 'الجمعة', 'السبت', 'الأحد'])[extract(isodow from day)::int];

select app.protect(array['trade_days', 'product_days', 'promotion_days', 'seller_days', 'rep_days', 'doctor_days',
  'vehicle_days', 'warranty_days']);
