-- Attendance, rosters and pay.
set local role vantu_platform;
set local search_path = store, app;

create table employee_attendance (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  -- The working day it counts for: a night shift ends on the next date.
  date date not null,
  check_in timestamptz,
  check_out timestamptz,
  source text not null default 'manual' check (source in ('manual', 'shift', 'other')),
  note text,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  check (check_out is null or check_in is null or check_out >= check_in),
  foreign key (tenant_id, user_id) references staff (tenant_id, user_id)
);
create index attendance_by_day on employee_attendance (tenant_id, date, user_id);

-- The presence that somebody is in the middle of, also past midnight. Beyond so many hours a check-out was forgotten: it
-- must not keep anybody from starting the next day.
create function app.presence_under_way(person uuid) returns uuid language sql stable as $$
  select id from store.employee_attendance
   where tenant_id = app.store_id() and user_id = person and check_out is null and check_in > app.now() - interval '18 hours'
   order by check_in desc limit 1
$$;

create table staff_weekly_schedules (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  -- 0 is Sunday.
  day_of_week int not null check (day_of_week between 0 and 6),
  is_working boolean not null default true,
  shift_label text not null default '',
  start_time time not null default '09:00',
  end_time time not null default '17:00',
  grace_minutes int not null default 15 check (grace_minutes between 0 and 180),
  note text,
  primary key (tenant_id, id),
  unique (tenant_id, user_id, day_of_week),
  foreign key (tenant_id, user_id) references staff (tenant_id, user_id)
);

create table staff_date_overrides (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  date date not null,
  is_working boolean not null default true,
  shift_label text not null default '',
  start_time time not null default '09:00',
  end_time time not null default '17:00',
  grace_minutes int not null default 15 check (grace_minutes between 0 and 180),
  note text,
  primary key (tenant_id, id),
  unique (tenant_id, user_id, date),
  foreign key (tenant_id, user_id) references staff (tenant_id, user_id)
);

create table employee_ledger (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  type text not null check (type in ('salary', 'bonus', 'deduction', 'advance')),
  amount numeric not null check (amount > 0),
  period text check (period ~ '^\d{4}-\d{2}$'),
  note text,
  -- The shift whose shortage this charges.
  shift_id uuid,
  expense_id uuid,
  entry_id uuid,
  created_by uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, user_id) references staff (tenant_id, user_id),
  foreign key (tenant_id, shift_id) references shifts
);
create unique index one_charge_per_shift on employee_ledger (tenant_id, shift_id) where shift_id is not null;
create index ledger_of_employee on employee_ledger (tenant_id, user_id, created_at desc);

select app.protect(array['employee_attendance', 'staff_weekly_schedules', 'staff_date_overrides', 'employee_ledger']);
