-- A product that takes the name or the code of another is on record, and whatever an import changes of prices.
-- The value of one of a record's columns, as people read it.
create or replace function app.spoken_in(record jsonb, name text) returns text language sql stable parallel safe
  return case when name = 'category_id'
              then coalesce((select c.name from store.categories c where tenant_id = app.store_id() and id = (record ->> 'category_id')::uuid), '—')
              else app.spoken(record -> name) end;

-- The arguments are the keys of an addition and of a change, the entity's type, the column that names the record, and
-- then the columns that matter, each followed by its Arabic name. What a new record leaves at its default is no news.
create or replace function app.log_change() returns trigger language plpgsql as $$
declare
  before jsonb := case when tg_op <> 'INSERT' then to_jsonb(old) else '{}' end;
  after jsonb := case when tg_op <> 'DELETE' then to_jsonb(new) else '{}' end;
  record jsonb := before || after;
  changes text;
begin
  select string_agg(label || coalesce(': ' || case when tg_op = 'UPDATE' then app.spoken_in(before, name) || ' ← ' else '' end
                                      || app.spoken_in(record, name), ''), '، ' order by place)
    into changes
    from (select place, tg_argv[place] as name, tg_argv[place + 1] as label from generate_series(4, tg_nargs - 2, 2) place) watched
   where case when tg_op = 'UPDATE' then before -> name is distinct from after -> name
              else name <> tg_argv[3] and coalesce(record ->> name, '') not in ('', '0', 'true', '{}') end;
  if changes is not null or tg_op <> 'UPDATE' then
    insert into store.activity_log (action, entity_type, entity_id, details)
    values (case tg_op when 'INSERT' then tg_argv[0] when 'UPDATE' then tg_argv[1] else 'delete' end, tg_argv[2], record ->> 'id',
            concat_ws(' — ', coalesce(app.record_name(record, tg_argv[3]), '—'), changes));
  end if;
  return null;
end
$$;

-- An import has its changes written as if they were made by hand: a price among thousands of rows must not change unseen.
create or replace trigger log_change after insert or update on products
  for each row when (current_user = 'vantu_tables' or current_setting('vantu.logs_products', true) = 'each')
  execute function app.log_change('product_added', 'product_updated', 'product', 'name', 'name', 'الاسم', 'barcode', 'الباركود',
    'category_id', 'القسم', 'sell_price', 'سعر البيع',
    'cost_price', 'سعر التكلفة', 'wholesale_price', 'سعر الجملة', 'price_tiers', 'أسعار الكميات', 'units_json', 'الوحدات',
    'tax_rate_id', 'قالب الضريبة', 'is_active', 'نشط');
