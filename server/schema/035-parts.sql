-- Spare parts as people look for them: by the vehicle that they fit, and by any of their numbers. Each product keeps its own
-- rows in small tables that are ordered as the list is, so that the first hundred of a hundred thousand cost a few milliseconds.
set local role vantu_platform;
set local search_path = store, app;

-- Names of vehicles are written in many ways: `CR-V` and `crv`, `RAV 4` and `Rav4`.
create function app.vehicle_words(name text) returns text language sql immutable parallel safe
  return trim(regexp_replace(translate(lower(name),
    'أإآةى٠١٢٣٤٥٦٧٨٩-.''ـًٌٍَُِّْ', 'اااهي0123456789'), '[^[:alnum:]]+', ' ', 'g')); -- untranslated: letters that people write for one another

-- 2: the same name; 1: the asked words are among it, the last of them perhaps only begun; null: another vehicle. A number is
-- never begun: who asks for a 3 doesn't mean a 323.
create function app.vehicle_likeness(written text, asked text) returns int language sql immutable parallel safe
  return case when replace(written, ' ', '') = replace(asked, ' ', '') then 2
              when ' ' || written || ' ' like '% ' || asked || ' %' then 1
              when asked ~ '[[:alpha:]]{3}$' and ' ' || written like '% ' || asked || '%' then 1 end;

create function app.year_of(written text) returns int language sql immutable parallel safe
  return nullif(left(regexp_replace(translate(written, '٠١٢٣٤٥٦٧٨٩', '0123456789'), '[^0-9]', '', 'g'), 4), '')::int; -- untranslated: digits

create function app.part_number(written text) returns text language sql immutable parallel safe
  return regexp_replace(upper(written), '[^A-Z0-9]', '', 'g');

-- Each vehicle that parts were ever made for, once: few enough to compare an asked name with all of them.
create table part_vehicles (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  make text not null,
  model text not null,
  primary key (tenant_id, make, model)
);

-- No foreign keys from here on: `index_part` keeps the rows, and an import would look each of its products up once more.
create table part_fitments (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  product_id uuid not null,
  place int not null,
  -- Either may be empty: the part fits all of the other one.
  make text not null,
  model text not null,
  year_from int not null,
  year_to int not null,
  in_stock boolean not null,
  name text not null,
  primary key (tenant_id, product_id, place)
);
create index parts_of_vehicle on part_fitments (tenant_id, make, model, in_stock desc, name, product_id) include (year_from, year_to);

-- Makers' numbers, and barcodes that are written with other signs than letters and digits; all others `products` finds.
create table part_numbers (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  product_id uuid not null,
  number text collate "C" not null,
  in_stock boolean not null,
  primary key (tenant_id, product_id, number)
);
create index parts_by_number on part_numbers (tenant_id, in_stock, number, product_id);

create function app.is_part(attrs jsonb, barcode text) returns boolean language sql immutable parallel safe
  return coalesce(attrs ?| array['fitment', 'oem_numbers'], false) or coalesce(barcode ~ '[^A-Z0-9]', false);

-- Thousands may be written at once, into tables that the planner believes empty: it may neither read them from end to end,
-- nor does anything here read back what was written.
create function app.index_part() returns trigger language plpgsql security definer
  set search_path = '' set enable_seqscan = off as $$
declare
  there boolean;
begin
  if tg_op <> 'INSERT' then
    delete from store.part_fitments where tenant_id = old.tenant_id and product_id = old.id;
    delete from store.part_numbers where tenant_id = old.tenant_id and product_id = old.id;
  end if;
  if tg_op = 'DELETE' or not new.is_active then return null; end if;
  there := new.is_service or new.stock_qty > 0;
  if jsonb_typeof(new.attrs -> 'fitment') = 'array' then
    with fits as (
      select place, left(app.vehicle_words(coalesce(fit ->> 'make', '')), 100) as make,
             left(app.vehicle_words(coalesce(fit ->> 'model', '')), 100) as model,
             coalesce(app.year_of(fit ->> 'year_from'), 0) as first, coalesce(app.year_of(fit ->> 'year_to'), 9999) as last
        from jsonb_array_elements(new.attrs -> 'fitment') with ordinality fits (fit, place)
    ), vehicles as (
      insert into store.part_vehicles (tenant_id, make, model)
      select distinct new.tenant_id, make, model from fits where make <> '' or model <> '' order by make, model
      on conflict do nothing
    )
    insert into store.part_fitments (tenant_id, product_id, place, make, model, year_from, year_to, in_stock, name)
    select new.tenant_id, new.id, place, make, model, least(first, last), greatest(first, last), there, new.name
      from fits where make <> '' or model <> '';
  end if;
  insert into store.part_numbers (tenant_id, product_id, number, in_stock)
  select distinct new.tenant_id, new.id, left(app.part_number(written), 100), there
    from unnest(new.barcode || case jsonb_typeof(new.attrs -> 'oem_numbers')
      when 'array' then array(select jsonb_array_elements_text(new.attrs -> 'oem_numbers'))
      -- An import may have left them as one text.
      when 'string' then regexp_split_to_array(new.attrs ->> 'oem_numbers', '[,;،؛\n]') -- untranslated: signs between numbers
      else '{}' end) written
   where app.part_number(written) <> '';
  return null;
end
$$;
create trigger index_part after insert on products for each row
  when (app.is_part(new.attrs, new.barcode)) execute function app.index_part();
create trigger index_part_again after update of name, barcode, is_active, is_service, attrs on products for each row
  when ((old.name, old.barcode, old.is_active, old.is_service, old.attrs) is distinct from (new.name, new.barcode, new.is_active, new.is_service, new.attrs)
        and (app.is_part(old.attrs, old.barcode) or app.is_part(new.attrs, new.barcode)))
  execute function app.index_part();

create trigger forget_part after delete on products for each row
  when (app.is_part(old.attrs, old.barcode)) execute function app.index_part();

-- The last piece is sold, or the first has come in.
create function app.restock_part() returns trigger language plpgsql security definer
  set search_path = '' set enable_seqscan = off as $$
declare
  there boolean := new.is_service or new.stock_qty > 0;
begin
  update store.part_fitments set in_stock = there where tenant_id = new.tenant_id and product_id = new.id;
  update store.part_numbers set in_stock = there where tenant_id = new.tenant_id and product_id = new.id;
  return null;
end
$$;
create trigger restock_part after update of stock_qty on products for each row
  when ((old.stock_qty > 0) <> (new.stock_qty > 0) and app.is_part(new.attrs, new.barcode)) execute function app.restock_part();

select app.protect(array['part_vehicles', 'part_fitments', 'part_numbers']);
