-- What a store gave people to sign in with opened it alone: once it is closed nobody can choose a password there any more.
delete from platform.passkeys where given_by not in (select id from stores);
with left_over as (
  update platform.accounts set password_hash = null, password_given_by = null
   where password_given_by not in (select id from stores) returning id
)
update staff m set is_shared_account = false from left_over a
 where m.user_id = a.id and not exists (select from staff other where other.user_id = a.id and other.tenant_id <> m.tenant_id);
