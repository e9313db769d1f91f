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
create trigger log_delete after delete on doctors for each row execute function app.log_delete('doctor', 'طبيب', 'name');
create trigger log_delete after delete on patients for each row execute function app.log_delete('patient', 'مريض', 'name');
create trigger log_delete after delete on prescriptions for each row execute function app.log_delete('prescription', 'وصفة', 'rx_number');

select app.protect(array['doctors', 'patients', 'appointments', 'prescriptions']);
