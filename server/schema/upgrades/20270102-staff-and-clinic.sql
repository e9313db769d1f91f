-- Rosters hold for shifts that haven't begun, and nobody is owed months that were paid by other terms.
alter table staff_weekly_schedules alter column holds_from set default app.today();
create or replace function app.keep_terms() returns trigger language plpgsql as $$
declare
  zone text := (select time_zone from store.stores where id = new.tenant_id);
  today date := (app.now() at time zone zone)::date;
begin
  if tg_op = 'INSERT' then
    insert into store.staff_terms (tenant_id, user_id, starts_on, salary, commission_rate, is_active)
    values (new.tenant_id, new.user_id, least((new.created_at at time zone zone)::date, today), new.salary, new.commission_rate,
            new.is_active);
    return null;
  end if;
  -- What somebody is paid first holds since they joined. Who had a salary or a commission before was paid by that.
  update store.staff_terms t set salary = new.salary, commission_rate = new.commission_rate
   where tenant_id = new.tenant_id and user_id = new.user_id
     and not exists (select from store.staff_terms e
                      where e.tenant_id = t.tenant_id and e.user_id = t.user_id and (e.salary > 0 or e.commission_rate > 0));
  delete from store.staff_terms where tenant_id = new.tenant_id and user_id = new.user_id and starts_on > today;
  -- The day on which somebody leaves is still one of their own.
  insert into store.staff_terms as known (tenant_id, user_id, starts_on, salary, commission_rate, is_active)
  values (new.tenant_id, new.user_id, today, new.salary, new.commission_rate, new.is_active or old.is_active)
  on conflict (tenant_id, user_id, starts_on) do update
    set salary = excluded.salary, commission_rate = excluded.commission_rate, is_active = known.is_active or excluded.is_active;
  if not new.is_active then
    insert into store.staff_terms (tenant_id, user_id, starts_on, salary, commission_rate, is_active)
    values (new.tenant_id, new.user_id, today + 1, new.salary, new.commission_rate, false);
  end if;
  return null;
end
$$;

create or replace function app.working_day(person uuid, moment timestamptz) returns date language sql stable parallel safe as $$
  select coalesce((
    select day from app.planned_days(person, app.local_date(moment) - 1, app.local_date(moment) + 1) p
     where is_working and moment between starts_at - interval '4 hours' and ends_at + interval '4 hours'
       and (moment < ends_at or exists (select from store.employee_attendance a
                                         where a.tenant_id = app.store_id() and a.user_id = person and a.date = p.day))
     order by moment >= starts_at - interval '1 hour' and moment < ends_at desc, abs(extract(epoch from moment - starts_at))
     limit 1), app.local_date(moment))
$$;

-- Doctors keep for each month what their commission was; until today nobody knows another than the present one.
create or replace function app.months_apart(earlier date, later date) returns int language sql immutable parallel safe
  return greatest(0, (extract(year from later) - extract(year from earlier)) * 12 + extract(month from later) - extract(month from earlier))::int;

create table doctor_terms (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  doctor_id uuid not null,
  starts_on date not null,
  commission_pct numeric not null,
  commission_base text not null,
  commission_scope text not null,
  primary key (tenant_id, doctor_id, starts_on),
  foreign key (tenant_id, doctor_id) references doctors on delete cascade
);

create or replace function app.keep_doctor_terms() returns trigger language plpgsql as $$
declare
  today date := (app.now() at time zone (select time_zone from store.stores where id = new.tenant_id))::date;
begin
  -- A first rate holds for all that was sold before it.
  if not exists (select from store.doctor_terms
                  where tenant_id = new.tenant_id and doctor_id = new.id and commission_pct > 0) then
    delete from store.doctor_terms where tenant_id = new.tenant_id and doctor_id = new.id;
    today := '-infinity';
  end if;
  insert into store.doctor_terms (tenant_id, doctor_id, starts_on, commission_pct, commission_base, commission_scope)
  values (new.tenant_id, new.id, today, new.commission_pct, new.commission_base, new.commission_scope)
  on conflict (tenant_id, doctor_id, starts_on) do update
    set commission_pct = excluded.commission_pct, commission_base = excluded.commission_base,
        commission_scope = excluded.commission_scope;
  return null;
end
$$;
create trigger first_terms after insert on doctors for each row execute function app.keep_doctor_terms();
create trigger changed_terms after update on doctors for each row
  when ((old.commission_pct, old.commission_base, old.commission_scope)
        is distinct from (new.commission_pct, new.commission_base, new.commission_scope))
  execute function app.keep_doctor_terms();

insert into doctor_terms (tenant_id, doctor_id, starts_on, commission_pct, commission_base, commission_scope)
select tenant_id, id, '-infinity', commission_pct, commission_base, commission_scope from doctors;

-- The register of controlled drugs: what has left the shop and what came back, with the names of that moment. No row ever
-- changes, whatever becomes of the prescription, the customer or the drug.
create table controlled_drug_moves (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  sale_id uuid not null,
  sale_item_id uuid not null,
  -- No foreign key: a drug that was deleted stays in the register.
  product_id uuid,
  product_name text not null,
  -- Below zero for what came back.
  quantity numeric not null,
  dosage text,
  patient_name text,
  doctor_name text,
  rx_number text,
  -- Who handed it out or took it back.
  cashier text,
  day date not null,
  created_at timestamptz not null,
  primary key (tenant_id, id),
  foreign key (tenant_id, sale_id) references sales,
  foreign key (tenant_id, sale_item_id) references sale_items
);
create index controlled_moves_by_day on controlled_drug_moves (tenant_id, day);
create index controlled_moves_of_sale on controlled_drug_moves (tenant_id, sale_id);

create or replace function app.is_marked(attrs jsonb, mark text) returns boolean language sql immutable parallel safe
  return coalesce(attrs ->> mark, '') in ('true', '1');

-- A mark that goes for an hour would keep a drug out of the register: whoever changes one is on record.
create or replace function app.log_drug_marks() returns trigger language plpgsql as $$
begin
  insert into store.activity_log (action, entity_type, entity_id, details)
  select 'product_updated', 'product', new.id, new.name || ' — ' || string_agg(
           concat(label, ': ', app.spoken(to_jsonb(app.is_marked(old.attrs, mark))), ' ← ',
                  app.spoken(to_jsonb(app.is_marked(new.attrs, mark)))), '، ')
    from (values ('controlled', 'دواء مراقَب'), ('rx_required', 'يحتاج وصفة طبية')) m (mark, label)
   where app.is_marked(old.attrs, mark) <> app.is_marked(new.attrs, mark)
  having count(*) > 0;
  return null;
end
$$;
create trigger log_drug_marks after update of attrs on products for each row
  when (old.attrs is distinct from new.attrs) execute function app.log_drug_marks();

create or replace function app.prescription_status(status text) returns text language sql immutable parallel safe
  return case status when 'draft' then 'مسودة' when 'cancelled' then 'ملغاة' when 'dispensed' then 'مصروفة' else status end;

-- Medicines as people read them: `ترامادول × 2 (حبة)`.
create or replace function app.prescribed_text(items jsonb) returns text language sql immutable parallel safe
  return (select string_agg(concat(item ->> 'product_name', ' × ', coalesce(item ->> 'qty', '1'),
                                   ' (' || nullif(concat_ws(' — ', item ->> 'dosage', item ->> 'frequency', item ->> 'duration'), '') || ')'),
                            '، ' order by place)
            from jsonb_array_elements(case when jsonb_typeof(items) = 'array' then items else '[]' end) with ordinality i (item, place));

-- What people write on prescriptions. That one was dispensed, its sale says. What ails somebody is nothing for a log.
create or replace function app.log_prescription() returns trigger language plpgsql as $$
declare
  changes text;
begin
  if tg_op = 'INSERT' then
    changes := concat_ws(' — ', new.patient_name, app.prescribed_text(new.items));
  else
    select string_agg(case when is_told then concat(label, ': ', coalesce(before, '—'), ' ← ', coalesce(after, '—')) else label end, '، ')
      into changes
      from (values
        ('المريض', old.patient_name, new.patient_name, true),
        ('الطبيب', old.doctor_name, new.doctor_name, true),
        ('الأدوية', app.prescribed_text(old.items), app.prescribed_text(new.items), true),
        ('التشخيص', old.diagnosis, new.diagnosis, false),
        ('ملاحظات', old.notes, new.notes, false),
        ('الحالة', app.prescription_status(old.status), app.prescription_status(new.status), true)
      ) c (label, before, after, is_told)
     where before is distinct from after;
  end if;
  if changes is not null then
    insert into store.activity_log (action, entity_type, entity_id, details)
    values (case when tg_op = 'INSERT' then 'prescription_added' when old.status <> new.status then 'prescription_status_changed'
                 else 'prescription_updated' end, 'prescription', new.id, new.rx_number || ' — ' || changes);
  end if;
  return null;
end
$$;
create trigger log_change after insert or update on prescriptions
  for each row when (current_user = 'vantu_tables') execute function app.log_prescription();

-- What was sold before stands there as its prescription is today.
with moved as (
  select s.tenant_id, s.id as sale_id, i.id as item_id, i.quantity + i.free_qty as quantity, s.user_id, s.day, s.created_at
    from sales s join sale_items i on i.tenant_id = s.tenant_id and i.sale_id = s.id and i.is_controlled
   where s.status in ('completed', 'pending', 'voided')
  union all
  select r.tenant_id, r.sale_id, i.id, -back.quantity, r.user_id, r.day, r.created_at
    from refunds r join refund_items back on back.tenant_id = r.tenant_id and back.refund_id = r.id
    join sale_items i on i.tenant_id = r.tenant_id and i.id = back.sale_item_id and i.is_controlled
  union all
  select s.tenant_id, s.id, i.id, -(i.quantity + i.free_qty), back.user_id, (back.created_at at time zone st.time_zone)::date, back.created_at
    from sales s join stores st on st.id = s.tenant_id
    join sale_items i on i.tenant_id = s.tenant_id and i.sale_id = s.id and i.is_controlled
   cross join lateral (
     select created_at, user_id from stock_movements
      where tenant_id = s.tenant_id and source_id = s.id and line_id = i.id and type = 'void' order by sequence limit 1) back
   where s.status = 'voided'
)
insert into controlled_drug_moves (tenant_id, sale_id, sale_item_id, product_id, product_name, quantity, dosage, patient_name,
  doctor_name, rx_number, cashier, day, created_at)
select m.tenant_id, m.sale_id, i.id, i.product_id, i.product_name, m.quantity, i.meta ->> 'dosage',
       case when p.id is null then coalesce(s.meta ->> 'patient_name', c.name) else p.patient_name end,
       case when p.id is null then s.meta ->> 'doctor_name' else p.doctor_name end, p.rx_number, u.display_name, m.day, m.created_at
  from moved m join sales s on s.tenant_id = m.tenant_id and s.id = m.sale_id
  join sale_items i on i.tenant_id = m.tenant_id and i.id = m.item_id
  left join prescriptions p on p.tenant_id = m.tenant_id and p.id = app.as_uuid(s.meta ->> 'prescription_id')
  left join customers c on c.tenant_id = m.tenant_id and c.id = s.customer_id
  left join staff u on u.tenant_id = m.tenant_id and u.user_id = m.user_id;

select app.protect(array['doctor_terms', 'controlled_drug_moves']);
revoke update, delete on controlled_drug_moves from vantu_tables, vantu_procedures;
