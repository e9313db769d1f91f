-- A first salary, or a doctor's first rate, that is corrected on the same day is corrected for the months before, too.
alter table staff_terms add column entered_on date not null default '-infinity';
create or replace function app.keep_terms() returns trigger language plpgsql as $$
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

alter table doctor_terms add column entered_on date not null default '-infinity';
create or replace function app.keep_doctor_terms() returns trigger language plpgsql as $$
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

-- A customer who came after their sale is named in the register once, and not by every later name.
update controlled_drug_moves m set patient_name = c.name
  from sales s join customers c on c.tenant_id = s.tenant_id and c.id = s.customer_id and not c.is_placeholder
 where m.tenant_id = s.tenant_id and m.sale_id = s.id and m.patient_name is null;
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
