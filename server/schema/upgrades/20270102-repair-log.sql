-- What leaves a workshop without an invoice is in no book: its worth stands in the log. A deleted ticket still has its lines
-- before it goes; what goes with a ticket or a store goes as the owner of all tables.
create or replace function app.log_repair() returns trigger language plpgsql as $$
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
create or replace trigger log_delete before delete on repair_orders for each row when (current_user = 'vantu_tables')
  execute function app.log_repair();
create or replace trigger log_unbilled after update of status on repair_orders
  for each row when (new.status in ('delivered', 'cancelled') and new.status <> old.status and new.sale_id is null)
  execute function app.log_repair();

create or replace function app.log_repair_item() returns trigger language plpgsql as $$
begin
  insert into store.activity_log (action, entity_type, entity_id, details)
  select 'repair_item_deleted', 'repair_order', id,
         concat_ws(' — ', ticket_number, old.product_name || ' × ' || trim_scale(old.qty), app.money(old.qty * old.unit_price))
    from store.repair_orders where tenant_id = old.tenant_id and id = old.repair_id;
  return null;
end
$$;
create or replace trigger log_delete after delete on repair_order_items for each row when (current_user = 'vantu_tables')
  execute function app.log_repair_item();
