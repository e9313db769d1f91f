-- What an order's own changes take off it, they say themselves.
create or replace trigger log_delete after delete on order_items
  for each row when (old.status <> 'pending' and current_user = 'vantu_tables') execute function app.log_delete('order_item', 'صنف بدأ تحضيره', 'product_name');
