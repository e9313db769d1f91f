-- What the activity log keeps beside the words of the procedures: prices, discounts and terms that are written through
-- their tables, and what is deleted there. A procedure says in one line what it did, so its own rows are left out.
set local role vantu_platform;
set local search_path = store, app;

-- How people call a record: by one of its columns, or by the product that it is a price of.
create function app.record_name(record jsonb, name_column text) returns text language sql stable parallel safe
  return case when name_column = 'product_id'
              then (select name from store.products where tenant_id = app.store_id() and id = (record ->> 'product_id')::uuid)
              else record ->> name_column end;

-- A value as people read it; nothing for lists and identifiers, which say nothing to them.
create function app.spoken(value jsonb) returns text language sql immutable parallel safe
  return case when jsonb_typeof(value) in ('array', 'object') or value #>> '{}' ~ '^[0-9a-f]{8}-[0-9a-f-]{27}$' then null
              else case coalesce(value #>> '{}', '') when 'true' then 'نعم' when 'false' then 'لا' when 'percentage' then '%'
                                                     when 'fixed' then 'مبلغ ثابت' when 'bogo' then 'اشترِ X واحصل Y'
                                                     when 'bundle_price' then 'سعر حزمة' when 'mix_match' then 'أي N بسعر'
                                                     when 'qty_break' then 'شرائح كمية' when '' then '—'
                                                     when 'daily' then 'يومي' when 'weekly' then 'أسبوعي' when 'monthly' then 'شهري'
                                                     when 'quarterly' then 'ربع سنوي' when 'yearly' then 'سنوي' else value #>> '{}' end end;

-- The value of one of a record's columns, as people read it.
create function app.spoken_in(record jsonb, name text) returns text language sql stable parallel safe
  return case when name = 'category_id'
              then coalesce((select c.name from store.categories c where tenant_id = app.store_id() and id = (record ->> 'category_id')::uuid), '—')
              else app.spoken(record -> name) end;

-- The arguments are the keys of an addition and of a change, the entity's type, the column that names the record, and
-- then the columns that matter, each followed by its Arabic name. What a new record leaves at its default is no news.
create function app.log_change() returns trigger language plpgsql as $$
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
create trigger log_change after insert or update on products
  for each row when (current_user = 'vantu_tables' or current_setting('vantu.logs_products', true) = 'each')
  execute function app.log_change('product_added', 'product_updated', 'product', 'name', 'name', 'الاسم', 'barcode', 'الباركود',
    'category_id', 'القسم', 'sell_price', 'سعر البيع',
    'cost_price', 'سعر التكلفة', 'wholesale_price', 'سعر الجملة', 'price_tiers', 'أسعار الكميات', 'units_json', 'الوحدات',
    'tax_rate_id', 'قالب الضريبة', 'is_active', 'نشط');
create trigger log_change after insert or update or delete on price_list_items
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('price_changed', 'price_changed', 'price_list', 'product_id', 'price', 'السعر', 'min_qty', 'من كمية');
create trigger log_change after insert or update or delete on customer_prices
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('price_changed', 'price_changed', 'customer', 'product_id', 'price', 'سعر خاص');
create trigger log_change after insert or update or delete on modifier_options
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('price_changed', 'price_changed', 'modifier_group', 'name', 'price_delta', 'فرق السعر', 'is_active', 'نشط');
create trigger log_change after insert or update on promotions
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('price_changed', 'price_changed', 'promotion', 'name', 'discount_value', 'الخصم',
    'discount_type', 'نوع الخصم', 'rules', 'القاعدة', 'min_amount', 'الحد الأدنى', 'start_date', 'من', 'end_date', 'إلى',
    'is_active', 'نشط');
create trigger log_change after insert or update on coupons
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('price_changed', 'price_changed', 'coupon', 'code', 'discount_value', 'الخصم',
    'discount_type', 'نوع الخصم', 'max_uses', 'مرات الاستخدام', 'expires_at', 'ينتهي', 'is_active', 'نشط');
create trigger log_change after insert or update on tax_rates
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('price_changed', 'price_changed', 'tax_rate', 'name', 'rate', 'النسبة', 'kind', 'النوع', 'is_active', 'نشط');
create trigger log_change after update on customers
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('customer_terms', 'customer_terms', 'customer', 'name', 'credit_limit', 'حد الائتمان',
    'customer_type', 'نوع العميل', 'price_list_id', 'قائمة أسعار');
create trigger log_terms after insert on customers
  for each row when (current_user = 'vantu_tables'
    and (new.credit_limit <> 0 or new.customer_type = 'wholesale' or new.price_list_id is not null))
  execute function app.log_change('customer_terms', 'customer_terms', 'customer', 'name', 'credit_limit', 'حد الائتمان',
    'customer_type', 'نوع العميل', 'price_list_id', 'قائمة أسعار');
create trigger log_change after insert or update on branches
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('branch_created', 'branch_updated', 'branch', 'name', 'name', 'الاسم', 'code', 'الرمز', 'is_active', 'نشط');
create trigger log_change after insert or update on recurring_entries
  for each row when (current_user = 'vantu_tables')
  execute function app.log_change('recurring_created', 'recurring_updated', 'recurring_entry', 'name', 'lines_json', 'أسطر القيد',
    'frequency', 'الدورة', 'start_date', 'تاريخ البداية', 'end_date', 'تاريخ الانتهاء', 'auto_post', 'ترحيل تلقائي', 'is_active', 'نشط');
create trigger log_change after update of actual_qty on inventory_count_items
  for each row when (old.actual_qty is not null and old.counted_by is distinct from new.counted_by and current_user = 'vantu_tables')
  execute function app.log_change('count_replaced', 'count_replaced', 'inventory_count', 'product_name', 'actual_qty', 'الكمية الفعلية');

-- Who pays for a patient, and how much of it: the policy lies among the customer's attributes.
create function app.policy_text(policy jsonb) returns text language sql stable parallel safe
  return nullif(concat_ws(' · ',
    (select name from store.customers where tenant_id = app.store_id() and id = app.as_uuid(policy ->> 'insurer_id')),
    'التحمّل %: ' || (policy ->> 'copay_pct'), policy ->> 'policy_no', policy ->> 'member_no',
    'ينتهي: ' || left(policy ->> 'expires_on', 10)), '');

create function app.log_policy() returns trigger language plpgsql as $$
declare
  policy jsonb := new.attrs -> 'insurance';
  former jsonb := case when tg_op = 'UPDATE' then old.attrs -> 'insurance' end;
begin
  if policy is distinct from former then
    insert into store.activity_log (action, entity_type, entity_id, details)
    values ('insurance_policy', 'insurance_policy', new.id,
            concat_ws(' — ', new.name, concat_ws(' ← ', app.policy_text(former), coalesce(app.policy_text(policy), 'بلا تأمين'))));
  end if;
  return null;
end
$$;
create trigger log_policy after insert or update of attrs on customers
  for each row when (current_user = 'vantu_tables') execute function app.log_policy();

-- What leaves without a trace of money: parked carts that nobody paid, dishes that the kitchen had begun, hours of work.
-- What an order's own changes take off it, they say themselves.
create trigger log_delete after delete on sales
  for each row when (old.status = 'held' and current_user = 'vantu_tables') execute function app.log_delete('sale', 'فاتورة معلّقة', 'invoice_number');
create trigger log_delete after delete on order_items
  for each row when (old.status <> 'pending' and current_user = 'vantu_tables') execute function app.log_delete('order_item', 'صنف بدأ تحضيره', 'product_name');
create trigger log_delete after delete on employee_attendance
  for each row when (current_user = 'vantu_tables') execute function app.log_delete('attendance', 'سجل حضور', 'date');
