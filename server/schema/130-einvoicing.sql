-- The tax authority's e-invoicing: one unit per store, one signed document per sale or refund.
set local role vantu_platform;
set local search_path = store, app;

create table platform.einvoicing_units (
  tenant_id uuid primary key default app.store_id() references stores on delete cascade,
  organization_name text not null default '',
  organization_unit text not null default '',
  vat_number text not null default '',
  cr_number text not null default '',
  invoice_type_flag text not null default '1100' check (invoice_type_flag in ('1100', '0100', '1000')),
  environment text not null default 'mock' check (environment in ('mock', 'sandbox', 'simulation', 'production')),
  national_address jsonb not null default '{}',
  egs_serial text not null,
  -- What documents are signed with; none until the unit is registered with the authority.
  certificate_id uuid,
  onboarded_at timestamptz,
  -- The counter and the chain of hashes never start again, also after a new onboarding. Whoever signs locks this row.
  last_icv bigint not null default 0,
  last_pih text
);

create table platform.einvoicing_certificates (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  environment text not null,
  common_name text not null,
  -- Private key, certificate and the authority's password for it, sealed with the server's key.
  secrets bytea not null,
  created_at timestamptz not null default now(),
  primary key (tenant_id, id)
);
alter table platform.einvoicing_units
  add foreign key (tenant_id, certificate_id) references platform.einvoicing_certificates;

-- Sales and refunds whose document is still to be signed, or to be taken by the authority.
create table platform.einvoicing_queue (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  kind text not null check (kind in ('sale', 'refund')),
  source_id uuid not null,
  -- Set once signed: a document goes to the authority under the certificate that signed it, also after a change.
  certificate_id uuid,
  -- The till asks for the document at once; the server begins by itself when nobody did.
  due_at timestamptz not null default now() + interval '3 seconds',
  tries int not null default 0,
  -- Somebody is sending it until then, unless that server died.
  held_until timestamptz,
  created_at timestamptz not null default clock_timestamp(),
  primary key (tenant_id, kind, source_id),
  foreign key (tenant_id, certificate_id) references platform.einvoicing_certificates
);
create index einvoicing_due on platform.einvoicing_queue (due_at);

create table zatca_invoices (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  icv bigint not null,
  doc_type text not null check (doc_type in ('388', '381')),
  subtype text not null,
  status text not null default 'pending' check (status in ('cleared', 'reported', 'warning', 'pending', 'rejected')),
  uuid uuid not null,
  invoice_number text not null,
  sale_id uuid,
  refund_id uuid,
  signed_xml text,
  -- What a receipt may show: the buyer's invoice of a business has none until the authority has cleared it.
  qr text,
  invoice_hash text not null,
  pih text,
  errors jsonb not null default '[]',
  warnings jsonb not null default '[]',
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, icv),
  foreign key (tenant_id, sale_id) references sales,
  foreign key (tenant_id, refund_id) references refunds
);
-- One document at a time: another can only follow those that were refused.
create unique index zatca_of_sale on zatca_invoices (tenant_id, sale_id, (case status when 'rejected' then icv else 0 end))
  where sale_id is not null;
create unique index zatca_of_refund on zatca_invoices (tenant_id, refund_id, (case status when 'rejected' then icv else 0 end))
  where refund_id is not null;
create index zatca_by_number on zatca_invoices (tenant_id, invoice_number);
create index zatca_unreported on zatca_invoices (tenant_id, status) where status <> 'reported';

-- Whoever completes a sale or takes goods back, and however: the document that the authority wants follows by itself.
create function app.await_document() returns trigger language plpgsql security definer set search_path = store, app as $$
begin
  insert into platform.einvoicing_queue (tenant_id, kind, source_id)
  select tenant_id, tg_argv[0], new.id from platform.einvoicing_units
   where tenant_id = new.tenant_id and certificate_id is not null
  on conflict do nothing;
  return null;
end
$$;
create trigger await_document after insert or update of status on sales
  for each row when (new.status = 'completed') execute function app.await_document('sale');
create trigger await_document after insert on refunds for each row execute function app.await_document('refund');

select app.protect(array['zatca_invoices']);

-- No address reaches these, but what signs and sends works as one store like every other posting.
do $$
declare
  name text;
begin
  foreach name in array array['einvoicing_units', 'einvoicing_certificates', 'einvoicing_queue'] loop
    execute format('alter table platform.%I enable row level security', name);
    execute format('alter table platform.%I force row level security', name);
    execute format('create policy own_store on platform.%I to vantu_procedures using (tenant_id = app.store_id()) with check (tenant_id = app.store_id())', name);
    execute format('create policy platform on platform.%I to vantu_platform using (true) with check (true)', name);
    execute format('grant select, insert, update, delete on platform.%I to vantu_procedures', name);
  end loop;
end
$$;
