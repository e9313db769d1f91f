-- Documents know whose own prices their lines have, and parked carts what they grant beside their documents.
alter table order_items add column priced_for uuid;
alter table repair_order_items add column priced_for uuid;
alter table quotations add column priced_for uuid;

update order_items i set priced_for = o.customer_id
  from orders o where o.tenant_id = i.tenant_id and o.id = i.order_id and o.customer_id is not null;
update repair_order_items i set priced_for = t.customer_id
  from repair_orders t where t.tenant_id = i.tenant_id and t.id = i.repair_id and t.customer_id is not null;
update quotations set priced_for = customer_id where customer_id is not null;

-- Whoever takes a parked bill back has the prices of its document; of what was added to it, those of the till.
update sales set meta = coalesce(meta, '{}') || jsonb_build_object('granted', jsonb_build_object('at', created_at, 'lines',
         case when coalesce(meta #>> '{handover,origin,refId}', meta #>> '{food_order,orderId}') is null then held_items else '[]' end))
 where status = 'held';
