-- The tax authority's e-invoicing: one unit per store, one signed document per sale or refund.
set local role vantu_platform;
set local search_path = store, app;

create table platform.einvoicing_units (
  tenant_id uuid primary key references stores on delete cascade,
  organization_name text not null default '',
  organization_unit text not null default '',
  vat_number text not null default '',
  cr_number text not null default '',
  invoice_type_flag text not null default '1100' check (invoice_type_flag in ('1100', '0100', '1000')),
  environment text not null default 'mock' check (environment in ('mock', 'sandbox', 'simulation', 'production')),
  national_address jsonb not null default '{}',
  egs_serial text not null,
  common_name text,
  onboarded_at timestamptz,
  -- Private key and certificates, sealed with the server's key.
  secrets bytea,
  -- The counter and the chain of hashes never start again, also after a new onboarding.
  last_icv bigint not null default 0,
  last_pih text
);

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
  qr text,
  invoice_hash text not null,
  pih text,
  errors jsonb not null default '[]',
  warnings jsonb not null default '[]',
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, icv),
  unique (tenant_id, sale_id),
  unique (tenant_id, refund_id),
  foreign key (tenant_id, sale_id) references sales,
  foreign key (tenant_id, refund_id) references refunds
);
create index zatca_by_number on zatca_invoices (tenant_id, invoice_number);

select app.protect(array['zatca_invoices']);
