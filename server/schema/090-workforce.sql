-- Attendance, rosters and pay.
set local role vantu_platform;
set local search_path = store, app;

-- What a person earns and whether they work here, each state from its day on: pay goes by what held in its month. Kept by
-- the database, whoever changes the person's record.
create table staff_terms (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  user_id uuid not null,
  starts_on date not null,
  salary numeric not null,
  commission_rate numeric not null,
  is_active boolean not null,
  -- The day on which somebody typed these figures.
  entered_on date not null default '-infinity',
  primary key (tenant_id, user_id, starts_on),
  foreign key (tenant_id, user_id) references staff (tenant_id, user_id) on delete cascade
);

create function app.keep_terms() returns trigger language plpgsql as $$
declare
  zone text := (select time_zone from store.stores where id = new.tenant_id);
  today date := (app.now() at time zone zone)::date;
begin
  if tg_op = 'INSERT' then
    insert into store.staff_terms (tenant_id, user_id, starts_on, salary, commission_rate, is_active, entered_on)
    values (new.tenant_id, new.user_id, least((new.created_at at time zone zone)::date, today), new.salary, new.commission_rate,
            new.is_active, today);
    return null;
  end if;
  -- What somebody is paid first holds since they joined, and so does what corrects it on the same day. Who had a salary or a
  -- commission before was paid by that.
  update store.staff_terms t set salary = new.salary, commission_rate = new.commission_rate, entered_on = today
   where tenant_id = new.tenant_id and user_id = new.user_id
     and not exists (select from store.staff_terms e
                      where e.tenant_id = t.tenant_id and e.user_id = t.user_id and (e.salary > 0 or e.commission_rate > 0)
                        and e.entered_on < today);
  delete from store.staff_terms where tenant_id = new.tenant_id and user_id = new.user_id and starts_on > today;
  -- The day on which somebody leaves is still one of their own.
  insert into store.staff_terms as known (tenant_id, user_id, starts_on, salary, commission_rate, is_active, entered_on)
  values (new.tenant_id, new.user_id, today, new.salary, new.commission_rate, new.is_active or old.is_active, today)
  on conflict (tenant_id, user_id, starts_on) do update
    set salary = excluded.salary, commission_rate = excluded.commission_rate, is_active = known.is_active or excluded.is_active;
  if not new.is_active then
    insert into store.staff_terms (tenant_id, user_id, starts_on, salary, commission_rate, is_active, entered_on)
    values (new.tenant_id, new.user_id, today + 1, new.salary, new.commission_rate, false, today);
  end if;
  return null;
end
$$;
create trigger first_terms after insert on staff for each row execute function app.keep_terms();
create trigger changed_terms after update on staff for each row
  when ((old.salary, old.commission_rate, old.is_active) is distinct from (new.salary, new.commission_rate, new.is_active))
  execute function app.keep_terms();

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
create index attendance_of_person on employee_attendance (tenant_id, user_id, check_in);

-- Beyond so many hours a check-out was forgotten: the person is not at work, and it must not keep them from starting the
-- next day.
create function app.is_forgotten(check_in timestamptz, check_out timestamptz) returns boolean language sql stable parallel safe
  return check_out is null and check_in is not null and check_in <= app.now() - interval '18 hours';

-- The presence that somebody is in the middle of, also past midnight.
create function app.presence_under_way(person uuid) returns uuid language sql stable as $$
  select id from store.employee_attendance
   where tenant_id = app.store_id() and user_id = person and check_out is null and check_in is not null
     and not app.is_forgotten(check_in, check_out)
   order by check_in desc limit 1
$$;

-- A week of rosters begins on Sunday.
create function app.week_start(day date) returns date language sql immutable parallel safe
  return day - extract(dow from day)::int;

create table staff_weekly_schedules (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  -- 0 is Sunday.
  day_of_week int not null check (day_of_week between 0 and 6),
  -- The first such weekday on which it holds: days before it keep the roster that they had.
  holds_from date not null default app.today(),
  is_working boolean not null default true,
  shift_label text not null default '',
  start_time time not null default '09:00',
  end_time time not null default '17:00',
  grace_minutes int not null default 15 check (grace_minutes between 0 and 180),
  note text,
  primary key (tenant_id, id),
  unique (tenant_id, user_id, day_of_week, holds_from),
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

-- What the rosters say of a person's days, or of everybody's (null), for days that they say something of: the entry of the
-- date, or else of its weekday as it stood on that day. A night shift ends on the next date, and one through a change of
-- clocks is as long as it really is.
create function app.planned_days(person uuid, from_day date, to_day date)
  returns table (user_id uuid, day date, is_override boolean, is_working boolean, shift_label text, start_time time, end_time time,
                 grace_minutes int, note text, starts_at timestamptz, ends_at timestamptz)
  language sql stable parallel safe as $$
  select s.user_id, d.day, p.is_override, p.is_working, p.shift_label, p.start_time, p.end_time, p.grace_minutes, p.note,
         (d.day + p.start_time) at time zone zone.name,
         (d.day + (p.end_time <= p.start_time)::int + p.end_time) at time zone zone.name
    from (select app.time_zone() as name offset 0) zone
   cross join (select from_day + n as day from generate_series(0, to_day - from_day) n) d
   cross join store.staff s
   cross join lateral (
     select * from (
       select true as is_override, o.is_working, o.shift_label, o.start_time, o.end_time, o.grace_minutes, o.note, null::date as holds_from
         from store.staff_date_overrides o where o.tenant_id = s.tenant_id and o.user_id = s.user_id and o.date = d.day
       union all
       select false, w.is_working, w.shift_label, w.start_time, w.end_time, w.grace_minutes, w.note, w.holds_from
         from store.staff_weekly_schedules w
        where w.tenant_id = s.tenant_id and w.user_id = s.user_id and w.day_of_week = extract(dow from d.day) and w.holds_from <= d.day
     ) entries order by is_override desc, holds_from desc limit 1) p
   where s.tenant_id = app.store_id() and (person is null or s.user_id = person)
$$;

-- The working day to which the moment of a person's coming belongs: 00:30 is yesterday's for a shift that began at 22:00,
-- 23:50 is tomorrow's for one that begins at midnight. Hours away from every shift it is the store's own date. Where two
-- shifts are near, the one under way wins, or the one about to begin. To a shift that is over only those come back who
-- had come for it.
create function app.working_day(person uuid, moment timestamptz) returns date language sql stable parallel safe as $$
  select coalesce((
    select day from app.planned_days(person, app.local_date(moment) - 1, app.local_date(moment) + 1) p
     where is_working and moment between starts_at - interval '4 hours' and ends_at + interval '4 hours'
       and (moment < ends_at or exists (select from store.employee_attendance a
                                         where a.tenant_id = app.store_id() and a.user_id = person and a.date = p.day))
     order by moment >= starts_at - interval '1 hour' and moment < ends_at desc, abs(extract(epoch from moment - starts_at))
     limit 1), app.local_date(moment))
$$;

create table employee_ledger (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  type text not null check (type in ('salary', 'bonus', 'deduction', 'advance')),
  amount numeric not null check (amount > 0),
  -- The month whose pay it belongs to, on whatever day it was made.
  period text not null default to_char(app.today(), 'YYYY-MM') check (period ~ '^\d{4}-(0[1-9]|1[0-2])$'),
  note text,
  -- The shift whose shortage this charges.
  shift_id uuid,
  expense_id uuid,
  entry_id uuid,
  -- Of an advance that is no longer owed: the salary that covered it, where one did, and the entry that made it a cost.
  settled_by uuid,
  settled_entry_id uuid,
  created_by uuid default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, user_id) references staff (tenant_id, user_id),
  foreign key (tenant_id, shift_id) references shifts
);
create unique index one_charge_per_shift on employee_ledger (tenant_id, shift_id) where shift_id is not null;
create index ledger_of_employee on employee_ledger (tenant_id, user_id, created_at desc);
create index ledger_of_month on employee_ledger (tenant_id, period);
create index open_advances on employee_ledger (tenant_id, period) where type = 'advance' and settled_entry_id is null;

-- The counted drawers of a period in which cash was missing or over, on the day on which each was opened. Up to half
-- of the small change is no shortage; one that its cashier was charged for names the movement.
create function app.cash_differences(from_day date, to_day date)
  returns table (shift_id uuid, user_id uuid, opened_at timestamptz, closed_at timestamptz, expected_balance numeric,
                 actual_balance numeric, difference numeric, shortage numeric, notes text, ledger_id uuid)
  language sql stable parallel safe as $$
  select s.id, s.user_id, s.opened_at, s.closed_at, s.expected_balance, s.closing_balance, s.difference,
         case when s.difference < -(select app.small_change() / 2) then -s.difference else 0 end, s.notes, l.id
    from store.shifts s left join store.employee_ledger l on l.tenant_id = s.tenant_id and l.shift_id = s.id
   where s.tenant_id = app.store_id() and s.status = 'closed' and s.difference <> 0
     -- Worked out once, and not for every shift that there ever was.
     and s.opened_at >= (select coalesce(app.day_start(from_day), '-infinity'))
     and s.opened_at < (select coalesce(app.day_start(to_day + 1), 'infinity'))
$$;

select app.protect(array['staff_terms', 'employee_attendance', 'staff_weekly_schedules', 'staff_date_overrides', 'employee_ledger']);
