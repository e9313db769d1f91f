-- What stood on a printed ticket may be cooked before it is sent.
alter table order_items add column ticket_qty numeric not null default 0;

-- A bill of single dishes has left it behind, and an equal split of the rest passed the other dishes over.
update order_items i set split_qty = null
  from orders o
 where o.tenant_id = i.tenant_id and o.id = i.order_id and i.split_qty is not null and not o.meta ? 'split_parts';
