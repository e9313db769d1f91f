-- Who entered a quantity into a stock count, and which entry it is: nobody takes back what somebody else has counted.
alter table inventory_count_items add column counted_by uuid, add column entry_id uuid;

create or replace function app.sign_count() returns trigger language plpgsql as $$
begin
  new.counted_by := app.user_id();
  if new.entry_id is not distinct from old.entry_id then
    new.entry_id := gen_random_uuid();
  end if;
  return new;
end
$$;
create trigger sign_count before update of actual_qty on inventory_count_items for each row execute function app.sign_count();

create trigger log_change after update of actual_qty on inventory_count_items
  for each row when (old.actual_qty is not null and old.counted_by is distinct from new.counted_by and current_user = 'vantu_tables')
  execute function app.log_change('count_replaced', 'count_replaced', 'inventory_count', 'product_name', 'actual_qty', 'الكمية الفعلية');
