-- What insurers owe of sales. An insurer is a customer of the type `insurer`, which only managers give, and pays for customers
-- with a policy that holds on the sale's day (`src/domain/customers/insurance-policy.ts`). The till posts its part as
-- `credit_party_amount`. A claim is no record of its own: its sum is what the sale has booked, less what came back, and how far
-- it has come stands in the sale's `meta` and moves no money.
set local role vantu_platform;
set local search_path = store, app;

create index sales_shared on sales (tenant_id, day) where credit_party_id is not null;

-- The claims of a period of local days, less what came back. What was voided, or waits for its transfer, has none.
create function app.insurance_claims(from_day date, to_day date)
  returns table (sale_id uuid, invoice_number text, created_at timestamptz, user_id uuid, insurer_id uuid, customer_id uuid,
                 total numeric, share numeric, status text, claim jsonb, patient_name text)
  language sql stable parallel safe as $$
  select s.id, s.invoice_number, s.created_at, s.user_id, s.credit_party_id, s.customer_id, s.total - back.total,
         s.credit_party_amount - back.share, coalesce(s.meta #>> '{claim,status}', 'pending'), s.meta -> 'claim', s.meta ->> 'patient_name'
    from store.sales s cross join lateral (
      select coalesce(sum(r.total), 0) as total, coalesce(sum(r.credit_party_amount), 0) as share
        from store.refunds r where r.tenant_id = s.tenant_id and r.sale_id = s.id) back
   where s.tenant_id = app.store_id() and s.day between coalesce(from_day, '-infinity') and coalesce(to_day, 'infinity')
     and s.status = 'completed' and s.credit_party_id is not null
     -- A part on the customer's own account is a deposit that is used up.
     and s.credit_party_id is distinct from s.customer_id and s.credit_party_amount > back.share
$$;
