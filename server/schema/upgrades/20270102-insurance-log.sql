-- Who pays for a patient, and how much of it: the policy lies among the customer's attributes.
create or replace function app.policy_text(policy jsonb) returns text language sql stable parallel safe
  return nullif(concat_ws(' · ',
    (select name from store.customers where tenant_id = app.store_id() and id = app.as_uuid(policy ->> 'insurer_id')),
    'التحمّل %: ' || (policy ->> 'copay_pct'), policy ->> 'policy_no', policy ->> 'member_no',
    'ينتهي: ' || left(policy ->> 'expires_on', 10)), '');

create or replace function app.log_policy() returns trigger language plpgsql as $$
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
create or replace trigger log_policy after insert or update of attrs on customers
  for each row when (current_user = 'vantu_tables') execute function app.log_policy();
