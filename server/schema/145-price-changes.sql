-- When something became another that prices follow from. A sale that waited on a device was made by the prices of its own
-- time: it is not measured by later ones.
set local role vantu_platform;
set local search_path = store, app;

create table price_changes (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  -- A product, an option, a promotion or a customer; the store itself where it concerns every sale.
  about uuid not null,
  changed_at timestamptz not null default app.now(),
  primary key (tenant_id, id)
);
create index price_changes_by_subject on price_changes (tenant_id, about, changed_at);

-- The argument is the column that names the subject.
create function app.note_price_change() returns trigger language plpgsql as $$
begin
  if tg_op = 'UPDATE' and to_jsonb(new) - 'updated_at' = to_jsonb(old) - 'updated_at' then
    return null;
  end if;
  insert into store.price_changes (about)
  select (case when tg_op = 'DELETE' then to_jsonb(old) else to_jsonb(new) end ->> tg_argv[0])::uuid
    -- What goes with its store leaves no trace.
    from store.stores where id = app.store_id();
  return null;
end
$$;

create trigger note_price after update of sell_price, wholesale_price, price_tiers, units_json, tax_rate_id, category_id, attrs on products
  for each row when ((old.sell_price, old.wholesale_price, old.price_tiers, old.units_json, old.tax_rate_id, old.category_id,
                      old.attrs -> 'bundle_components')
    is distinct from (new.sell_price, new.wholesale_price, new.price_tiers, new.units_json, new.tax_rate_id, new.category_id,
                      new.attrs -> 'bundle_components'))
  execute function app.note_price_change('id');
-- What goes with its product, list or store goes as the owner of all tables.
create trigger note_price after insert or update or delete on price_list_items
  for each row when (current_user <> 'vantu_platform') execute function app.note_price_change('product_id');
create trigger note_price after insert or update or delete on customer_prices
  for each row when (current_user <> 'vantu_platform') execute function app.note_price_change('product_id');
create trigger note_price after insert or delete on product_modifier_groups
  for each row when (current_user <> 'vantu_platform') execute function app.note_price_change('product_id');
create trigger note_price after update of price_delta, component_product_id, component_qty on modifier_options
  for each row execute function app.note_price_change('id');
create trigger note_price after update of price_list_id, customer_type on customers
  for each row when ((old.price_list_id, old.customer_type) is distinct from (new.price_list_id, new.customer_type))
  execute function app.note_price_change('id');
-- One that is new could not be given before.
create trigger note_price after update or delete on promotions for each row execute function app.note_price_change('id');
create trigger note_price after update of is_active, is_default or delete on price_lists
  for each row when (current_user <> 'vantu_platform') execute function app.note_price_change('tenant_id');
create trigger note_price after insert or update or delete on tax_rates
  for each row when (current_user <> 'vantu_platform') execute function app.note_price_change('tenant_id');
create trigger note_price after insert or update on settings
  for each row when (new.key in ('tax_rate', 'promotions_stacking') and current_user <> 'vantu_platform') execute function app.note_price_change('tenant_id');
create trigger note_price after update of overrides on stores
  for each row when (old.overrides is distinct from new.overrides and current_user <> 'vantu_platform')
  execute function app.note_price_change('id');

select app.protect(array['price_changes']);
