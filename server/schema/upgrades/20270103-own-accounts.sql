-- Each store gives whom it hires an account of their own, so that nobody enters it with what another store knows. Whom one
-- had linked without their ever coming gets theirs now, and the next password is that store's to give. An owner keeps one
-- account for all stores, and whoever has their password from the store itself keeps that.
create temporary table own_accounts on commit drop as
  select m.tenant_id, m.user_id as former, gen_random_uuid() as fresh
    from staff m join platform.accounts a on a.id = m.user_id
   where m.is_shared_account and m.last_sign_in_at is null and a.password_given_by is distinct from m.tenant_id
     and not (m.role = 'owner' and exists (select from staff other
                                            where other.user_id = m.user_id and other.tenant_id <> m.tenant_id and other.role = 'owner'));
analyze own_accounts;

-- The address is still taken.
insert into platform.accounts (id, email, display_name, banned_at)
select fresh, fresh, m.display_name, a.banned_at
  from own_accounts o join staff m on m.tenant_id = o.tenant_id and m.user_id = o.former join platform.accounts a on a.id = o.former;

-- In one statement, at whose end each of them has to find its person again.
with people as (
  update staff t set user_id = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.user_id = o.former
), terms as (
  update staff_terms t set user_id = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.user_id = o.former
), attendance as (
  update employee_attendance t set user_id = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.user_id = o.former
), weeks as (
  update staff_weekly_schedules t set user_id = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.user_id = o.former
), dates as (
  update staff_date_overrides t set user_id = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.user_id = o.former
)
update employee_ledger t set user_id = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.user_id = o.former;

-- What others have written there about them: salaries and advances in the books, repairs, sales that they brought in.
do $$
declare
  place record;
begin
  for place in
    select attrelid::regclass as name, attname as person from pg_attribute join pg_class c on c.oid = attrelid
     where relnamespace = 'store'::regnamespace and relkind = 'r' and atttypid = 'uuid'::regtype
       and attname ~ '(user|employee|party|cashier|supervisor)_id$|_by$|^about$' and exists (select from own_accounts)
  loop
    execute format('update %s t set %I = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.%2$I = o.former',
                   place.name, place.person);
  end loop;
end
$$;
update sales t set meta = jsonb_set(meta, '{rep_user_id}', to_jsonb(fresh))
  from own_accounts o where t.tenant_id = o.tenant_id and app.rep_of(t.meta) = o.former;
update platform.supervisor_pins t set user_id = fresh from own_accounts o where t.tenant_id = o.tenant_id and t.user_id = o.former;

-- Only now, since nobody gets in meanwhile. Servers of the last release go on finding the first account of an address.
alter table platform.accounts drop constraint accounts_email_key, alter column email drop not null;
create index accounts_by_email on platform.accounts (email);
update platform.accounts set email = null from own_accounts where id = fresh;
alter table platform.provider_identities drop constraint provider_identities_pkey,
  add primary key (provider, subject, account_id);
alter table staff add unique (email, tenant_id);

-- Whom a single store is left with, that store may help to a new password.
update staff m set is_shared_account = not is_shared_account
 where is_shared_account <> exists (select from staff other where other.user_id = m.user_id and other.tenant_id <> m.tenant_id);
delete from platform.accounts a using own_accounts o
 where a.id = o.former and not exists (select from staff where user_id = a.id)
   and not exists (select from platform.devices where user_id = a.id)
   and not exists (select from platform.deletion_requests where account_id = a.id);
