-- A customer whose insurance is no record must not keep every till from its copy of the catalogue.
create or replace function app.without_policy_numbers(attrs jsonb) returns jsonb language sql immutable parallel safe
  return case when jsonb_typeof(attrs -> 'insurance') = 'object'
              then attrs #- '{insurance,policy_no}' #- '{insurance,member_no}' #- '{insurance,plan}' else attrs end;
