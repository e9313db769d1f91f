-- What changed before this day knows no prices: a sale that has waited over it gets a warning at most.
delete from price_changes;
alter table price_changes
  add sequence bigint generated always as identity,
  add customer_id uuid,
  add source text not null,
  add row_id text not null,
  add before jsonb;

-- Of a product's attributes only the parts of a bundle have a price.
create or replace function app.price_facts(record jsonb, columns text[]) returns jsonb language sql immutable parallel safe
  return (select jsonb_object_agg(name, case name when 'bundle_components' then record #> '{attrs,bundle_components}' else record -> name end)
            from unnest(columns) name);

-- The arguments are the columns that name the subject and the row, and then those that prices follow from.
create or replace function app.note_price_change() returns trigger language plpgsql as $$
declare
  record jsonb := case when tg_op = 'DELETE' then to_jsonb(old) else to_jsonb(new) end;
  former jsonb := case when tg_op <> 'INSERT' then app.price_facts(to_jsonb(old), tg_argv[2:]) end;
begin
  if tg_op = 'UPDATE' and former = app.price_facts(record, tg_argv[2:]) then
    return null;
  end if;
  insert into store.price_changes (about, customer_id, source, row_id, before)
  select (record ->> tg_argv[0])::uuid, (record ->> 'customer_id')::uuid, tg_table_name, record ->> tg_argv[1], former
    -- What goes with its store leaves no trace.
    from store.stores where id = app.store_id();
  return null;
end
$$;

create or replace trigger note_price after update of sell_price, wholesale_price, price_tiers, units_json, tax_rate_id, category_id, attrs on products
  for each row when ((old.sell_price, old.wholesale_price, old.price_tiers, old.units_json, old.tax_rate_id, old.category_id,
                      old.attrs -> 'bundle_components')
    is distinct from (new.sell_price, new.wholesale_price, new.price_tiers, new.units_json, new.tax_rate_id, new.category_id,
                      new.attrs -> 'bundle_components'))
  execute function app.note_price_change('id', 'id', 'sell_price', 'wholesale_price', 'price_tiers', 'units_json', 'tax_rate_id',
    'category_id', 'bundle_components');
create or replace trigger note_price after insert or update or delete on price_list_items for each row
  execute function app.note_price_change('product_id', 'id', 'price_list_id', 'product_id', 'min_qty', 'price');
create or replace trigger note_price after insert or update or delete on customer_prices for each row
  execute function app.note_price_change('product_id', 'id', 'product_id', 'price');
create or replace trigger note_price after insert or delete on product_modifier_groups for each row
  execute function app.note_price_change('product_id', 'id', 'product_id', 'group_id');
create or replace trigger note_price after update or delete on modifier_options for each row
  execute function app.note_price_change('id', 'id', 'group_id', 'name', 'price_delta', 'component_product_id', 'component_qty');
create or replace trigger note_price after update of price_list_id, customer_type on customers for each row
  execute function app.note_price_change('id', 'id', 'price_list_id', 'customer_type');
create or replace trigger note_price after insert or update or delete on promotions for each row
  execute function app.note_price_change('tenant_id', 'id', 'name', 'discount_type', 'discount_value', 'min_amount', 'apply_to',
    'category_id', 'product_id', 'start_date', 'end_date', 'is_active', 'rules');
create or replace trigger note_price after insert or update or delete on price_lists for each row
  execute function app.note_price_change('tenant_id', 'id', 'is_default', 'is_active');
create or replace trigger note_price after insert or update or delete on tax_rates for each row
  execute function app.note_price_change('tenant_id', 'id', 'rate', 'is_default', 'is_active');
create or replace trigger note_price after insert or update on settings for each row when (new.key in ('tax_rate', 'promotions_stacking'))
  execute function app.note_price_change('tenant_id', 'key', 'value');
create or replace trigger note_price after update of business_type, overrides on stores for each row
  execute function app.note_price_change('id', 'id', 'business_type', 'overrides');
