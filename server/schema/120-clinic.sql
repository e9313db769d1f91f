-- Patients, doctors, appointments, prescriptions.
set local role vantu_platform;
set local search_path = store, app;

create table doctors (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  name text not null,
  specialty text,
  phone text,
  commission_pct numeric not null default 0 check (commission_pct between 0 and 100),
  commission_base text not null default 'net' check (commission_base in ('net', 'gross')),
  commission_scope text not null default 'all' check (commission_scope in ('all', 'services')),
  is_active boolean not null default true,
  notes text,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id)
);

-- What a doctor's commission was, each rule from its day on: the sales of a month go by what held at its end. Kept by the
-- database, whoever changes the doctor's record.
create table doctor_terms (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  doctor_id uuid not null,
  starts_on date not null,
  commission_pct numeric not null,
  commission_base text not null,
  commission_scope text not null,
  -- The day on which somebody typed them.
  entered_on date not null default '-infinity',
  primary key (tenant_id, doctor_id, starts_on),
  foreign key (tenant_id, doctor_id) references doctors on delete cascade
);

create function app.keep_doctor_terms() returns trigger language plpgsql as $$
declare
  today date := (app.now() at time zone (select time_zone from store.stores where id = new.tenant_id))::date;
  holds_from date := today;
begin
  -- A first rate holds for all that was sold before it, and so does what corrects it on the same day.
  if not exists (select from store.doctor_terms
                  where tenant_id = new.tenant_id and doctor_id = new.id and commission_pct > 0 and entered_on < today) then
    delete from store.doctor_terms where tenant_id = new.tenant_id and doctor_id = new.id;
    holds_from := '-infinity';
  end if;
  insert into store.doctor_terms (tenant_id, doctor_id, starts_on, commission_pct, commission_base, commission_scope, entered_on)
  values (new.tenant_id, new.id, holds_from, new.commission_pct, new.commission_base, new.commission_scope, today)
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

create table patients (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  code text,
  name text not null,
  phone text,
  gender text check (gender in ('male', 'female')),
  birth_date date,
  blood_type text check (blood_type in ('A+', 'A-', 'B+', 'B-', 'AB+', 'AB-', 'O+', 'O-')),
  allergies text,
  notes text,
  customer_id uuid,
  is_active boolean not null default true,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, code),
  foreign key (tenant_id, customer_id) references customers on delete set null (customer_id)
);
create index patients_by_text on patients using gin ((tenant_id::text), name gin_trgm_ops, phone gin_trgm_ops, code gin_trgm_ops)
  with (gin_pending_list_limit = 1024);
select app.search_by('patients_by_text');
create index patients_by_name on patients (tenant_id, name);
create index patients_of_customer on patients (tenant_id, customer_id, created_at desc) where customer_id is not null;

create table appointments (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  patient_id uuid not null,
  patient_name text,
  doctor text,
  doctor_id uuid,
  service text,
  service_product_id uuid,
  scheduled_at timestamptz not null,
  status text not null default 'scheduled' check (status in ('scheduled', 'arrived', 'done', 'cancelled', 'no_show')),
  notes text,
  sale_id uuid,
  user_id uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, patient_id) references patients on delete cascade,
  foreign key (tenant_id, doctor_id) references doctors on delete set null (doctor_id),
  foreign key (tenant_id, service_product_id) references products on delete set null (service_product_id),
  foreign key (tenant_id, sale_id) references sales
);
create index appointments_by_time on appointments (tenant_id, scheduled_at);
create index appointments_of_sale on appointments (tenant_id, sale_id) where sale_id is not null;
create index appointments_of_patient on appointments (tenant_id, patient_id, scheduled_at);

create table prescriptions (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  rx_number text not null,
  patient_id uuid,
  patient_name text,
  doctor_id uuid,
  doctor_name text,
  diagnosis text,
  items jsonb not null default '[]',
  status text not null default 'draft' check (status in ('draft', 'dispensed', 'cancelled')),
  sale_id uuid,
  user_id uuid default app.user_id(),
  notes text,
  created_at timestamptz not null default app.now(),
  dispensed_at timestamptz,
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, rx_number),
  foreign key (tenant_id, patient_id) references patients on delete set null (patient_id),
  foreign key (tenant_id, doctor_id) references doctors on delete set null (doctor_id),
  foreign key (tenant_id, sale_id) references sales
);
create index prescriptions_by_text on prescriptions using gin ((tenant_id::text), rx_number gin_trgm_ops, patient_name gin_trgm_ops,
  doctor_name gin_trgm_ops, diagnosis gin_trgm_ops) with (gin_pending_list_limit = 1024);
select app.search_by('prescriptions_by_text');
create index prescriptions_newest on prescriptions (tenant_id, created_at desc);
create index prescriptions_of_sale on prescriptions (tenant_id, sale_id) where sale_id is not null;

-- What people do with an appointment: a sale that pays it stands in the log by itself, and so does a patient who is deleted.
create function app.log_appointment() returns trigger language plpgsql as $$
begin
  insert into store.activity_log (action, entity_type, entity_id, details)
  select case tg_op when 'DELETE' then 'appointment_deleted' else 'appointment_status_changed' end, 'appointments', old.id::text,
         case tg_op when 'DELETE' then 'حذف موعد: ' || coalesce(old.patient_name, '')
                    else 'تغيير حالة موعد ' || coalesce(old.patient_name, '') || ' إلى ' ||
                         case new.status when 'scheduled' then 'مجدول' when 'arrived' then 'حضر' -- untranslated: kept in the log
                                         when 'done' then 'تم' when 'cancelled' then 'ملغي'
                                         else 'لم يحضر' end end; -- untranslated: kept in the log
  return null;
end
$$;
create trigger log_status after update of status on appointments
  for each row when (old.status <> new.status and current_user = 'vantu_tables') execute function app.log_appointment();
create trigger log_delete after delete on appointments
  for each row when (current_user = 'vantu_tables') execute function app.log_appointment();
-- The register of controlled drugs: what has left the shop and what came back, with the names of that moment. No row ever
-- changes, whatever becomes of the prescription, the customer or the drug; only a customer who comes after their sale is named.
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

create function app.name_in_register() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update store.controlled_drug_moves m set patient_name = new.name
    from store.sales s
   where s.tenant_id = new.tenant_id and s.customer_id = new.id and m.tenant_id = s.tenant_id and m.sale_id = s.id
     and m.patient_name is null;
  return null;
end
$$;
create trigger name_in_register after update of name on customers
  for each row when (old.is_placeholder) execute function app.name_in_register();

create function app.is_marked(attrs jsonb, mark text) returns boolean language sql immutable parallel safe
  return coalesce(attrs ->> mark, '') in ('true', '1');

-- A mark that goes for an hour would keep a drug out of the register: whoever changes one is on record.
create function app.log_drug_marks() returns trigger language plpgsql as $$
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

create function app.prescription_status(status text) returns text language sql immutable parallel safe
  return case status when 'draft' then 'مسودة' when 'cancelled' then 'ملغاة' when 'dispensed' then 'مصروفة' else status end;

-- Medicines as people read them: `ترامادول × 2 (حبة)`.
create function app.prescribed_text(items jsonb) returns text language sql immutable parallel safe
  return (select string_agg(concat(item ->> 'product_name', ' × ', coalesce(item ->> 'qty', '1'),
                                   ' (' || nullif(concat_ws(' — ', item ->> 'dosage', item ->> 'frequency', item ->> 'duration'), '') || ')'),
                            '، ' order by place)
            from jsonb_array_elements(case when jsonb_typeof(items) = 'array' then items else '[]' end) with ordinality i (item, place));

-- What people write on prescriptions. That one was dispensed, its sale says. What ails somebody is nothing for a log.
create function app.log_prescription() returns trigger language plpgsql as $$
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

create trigger log_delete after delete on doctors for each row execute function app.log_delete('doctor', 'طبيب', 'name');
create trigger log_delete after delete on patients for each row execute function app.log_delete('patient', 'مريض', 'name');
create trigger log_delete after delete on prescriptions for each row execute function app.log_delete('prescription', 'وصفة', 'rx_number');

select app.protect(array['doctors', 'doctor_terms', 'patients', 'appointments', 'prescriptions', 'controlled_drug_moves']);
revoke update, delete on controlled_drug_moves from vantu_tables, vantu_procedures;
