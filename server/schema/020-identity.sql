-- Sign-in, sessions and secrets. No address reaches this schema; only server/identity works on it.
set local role vantu_platform;
set local search_path = platform, store, app;

-- Recognises the secret that servers seal with: what one of them wrote, another with its own could never read.
create table server_secret (
  only_one boolean primary key default true check (only_one),
  hash text not null
);

-- Each store gives the people whom it hires accounts of their own, so an address may have several: it stands in `staff`. Only
-- owners of several stores share one among these, and who worked in two before that.
create table accounts (
  id uuid primary key default gen_random_uuid(),
  -- For servers of the last release, which look for one account by it: null in all but the first that an address has.
  email text check (email = lower(email)),
  -- Null until the person chooses one: such an account signs in through a provider or a passkey.
  password_hash text,
  -- The store whose admin chose the password, which then opens no other; null once its person has chosen one.
  password_given_by uuid,
  display_name text not null default '',
  metadata jsonb not null default '{}',
  banned_at timestamptz,
  created_at timestamptz not null default now(),
  last_sign_in_at timestamptz
);
create index accounts_by_email on accounts (email);
alter table store.staff add foreign key (user_id) references accounts;

create table devices (
  tenant_id uuid not null references store.stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  device_key text not null,
  name text,
  label text,
  platform text,
  os text,
  browser text,
  form_factor text,
  standalone boolean not null default false,
  app_version text,
  surface text not null default 'pos',
  user_id uuid references accounts,
  first_seen_at timestamptz not null default now(),
  last_seen_at timestamptz not null default now(),
  last_login_at timestamptz,
  last_ip text,
  revoked_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, device_key)
);

create table sessions (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null references store.stores on delete cascade,
  account_id uuid not null references accounts on delete cascade,
  -- The device on which it began. It ends with this one, wherever it is used.
  device_id uuid,
  -- Another device that has renewed it since: ending that one ends it too.
  moved_to uuid,
  -- SHA-256 of the refresh token, which is random and long: it needs no slow hash.
  refresh_hash bytea not null unique,
  created_at timestamptz not null default now(),
  last_used_at timestamptz not null default now(),
  -- A link opened it, and its person proved nothing here.
  by_link boolean not null default false,
  -- Opened by a key that the store's admin may have made: so may be each key that is made in it.
  by_given_key boolean not null default false,
  -- When its person last typed the account's password into it.
  proved_at timestamptz,
  expires_at timestamptz not null,
  revoked_at timestamptz,
  foreign key (tenant_id, device_id) references devices on delete cascade,
  foreign key (tenant_id, moved_to) references devices on delete set null (moved_to)
);
create index sessions_of_account on sessions (account_id);
create index sessions_of_device on sessions (tenant_id, device_id);
create index sessions_moved on sessions (tenant_id, moved_to) where moved_to is not null;

-- Opens every request of somebody who has signed in. An access token stands for half an hour by itself: it counts only
-- while its session and its device do, and while its person has the role and the permissions that it names.
create function app.assert_session(session uuid, device uuid, role text, permissions jsonb) returns void
language plpgsql stable security definer as $$
begin
  if not exists (
    select from platform.sessions s
     where s.id = session and s.revoked_at is null
       and not exists (select from platform.devices d
                        where d.tenant_id = s.tenant_id and d.id = device and d.revoked_at is not null)
       and exists (select from store.staff m
                    where m.tenant_id = s.tenant_id and m.user_id = s.account_id and m.is_active
                      and m.role = assert_session.role and m.permissions = assert_session.permissions))
  then
    raise exception 'The session has ended' using errcode = 'VS401';
  end if;
end
$$;

-- With the other half of such a key a person signs what they make without a connection, for as long as they are signed
-- in. Whoever is there when it returns can post it then, and nothing else, in that person's name.
create table posting_keys (
  tenant_id uuid not null references store.stores on delete cascade,
  id uuid not null,
  account_id uuid not null references accounts on delete cascade,
  device_id uuid,
  public_key bytea not null,
  -- Its person was dismissed: it still proves whose a sale was, and opens nothing else, also when they come back.
  is_ended boolean not null default false,
  -- Its person has a new password since: what it signed is theirs once somebody who has signed in sends it, but for
  -- vouchers and expenses, which wait for themselves.
  is_former boolean not null default false,
  created_at timestamptz not null default now(),
  primary key (tenant_id, id),
  foreign key (tenant_id, device_id) references devices on delete cascade
);
create index posting_keys_by_id on posting_keys (id);
create index posting_keys_of_device on posting_keys (tenant_id, device_id);

create table passkeys (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references accounts on delete cascade,
  kind text not null check (kind in ('passkey', 'biometric')),
  credential_id text not null unique,
  public_key bytea not null,
  sign_count bigint not null default 0,
  name text,
  device_type text,
  backed_up boolean,
  transports text[] not null default '{}',
  relying_party text,
  -- As with a password: that store's admin may have made the key, which then opens no other.
  given_by uuid,
  created_at timestamptz not null default now(),
  last_used_at timestamptz
);
create index passkeys_of_account on passkeys (account_id);

create table totp_factors (
  id uuid primary key default gen_random_uuid(),
  account_id uuid not null references accounts on delete cascade,
  name text,
  -- Sealed with the server's key.
  secret bytea not null,
  verified_at timestamptz,
  -- The last time step that was used: a code counts once.
  last_step bigint,
  created_at timestamptz not null default now(),
  last_used_at timestamptz
);
create index totp_of_account on totp_factors (account_id);

-- Everything that is handed out once and must come back soon: passkey challenges, second-factor steps,
-- tickets of outside providers, single sign-on. The key is the SHA-256 of what was handed out.
create table tickets (
  key bytea primary key,
  kind text not null,
  content jsonb not null,
  expires_at timestamptz not null
);
create index tickets_expired on tickets (expires_at);

-- An account at an outside provider that signs in as ours.
create table provider_identities (
  provider text not null,
  subject text not null,
  account_id uuid not null references accounts on delete cascade,
  primary key (provider, subject, account_id)
);

-- Failed tries at passwords, codes and PINs, per account and per address.
create table attempts (
  subject text primary key,
  failures int not null default 0,
  last_failure_at timestamptz not null default now(),
  locked_until timestamptz
);

create table supervisor_pins (
  tenant_id uuid not null references store.stores on delete cascade,
  user_id uuid not null references accounts on delete cascade,
  -- Salted by store, since the PIN alone has to tell which supervisor it is.
  pin_hash bytea not null,
  updated_at timestamptz not null default now(),
  primary key (tenant_id, user_id),
  unique (tenant_id, pin_hash)
);

create table deletion_requests (
  id uuid primary key default gen_random_uuid(),
  tenant_id uuid not null references store.stores on delete cascade,
  account_id uuid not null references accounts,
  reason text,
  status text not null default 'open' check (status in ('open', 'closed')),
  created_at timestamptz not null default now()
);
create unique index one_open_request on deletion_requests (tenant_id) where status = 'open';

-- The look of a reseller, in the shape that the client reads.
create table brands (
  id uuid primary key default gen_random_uuid(),
  host text unique,
  record jsonb not null
);
alter table store.stores add foreign key (brand_id) references brands;

create table brand_assets (
  brand_id uuid not null references brands on delete cascade,
  name text not null,
  content_type text not null,
  bytes bytea not null,
  primary key (brand_id, name)
);
