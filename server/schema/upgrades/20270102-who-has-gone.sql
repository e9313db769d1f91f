-- What those who have gone leave behind, and who hears of customers' insurance and of appointments.
alter table platform.posting_keys add column is_former boolean not null default false;
-- Ending a device ends its keys; those of no device would outlive them all.
update platform.posting_keys set is_former = true where device_id is null;

create or replace function app.without_policy_numbers(attrs jsonb) returns jsonb language sql immutable parallel safe
  return case when attrs ? 'insurance'
              then attrs #- '{insurance,policy_no}' #- '{insurance,member_no}' #- '{insurance,plan}' else attrs end;

create or replace function app.log_appointment() returns trigger language plpgsql as $$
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
create or replace trigger log_status after update of status on appointments
  for each row when (old.status <> new.status and current_user = 'vantu_tables') execute function app.log_appointment();
create or replace trigger log_delete after delete on appointments
  for each row when (current_user = 'vantu_tables') execute function app.log_appointment();
