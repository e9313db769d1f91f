-- Sales, refunds, shifts and the money that changes hands.
set local role vantu_platform;
set local search_path = store, app;

create table shifts (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  user_id uuid not null,
  user_name text,
  branch_id uuid,
  opening_balance numeric not null default 0,
  status text not null default 'open' check (status in ('open', 'closed')),
  -- Counted at the end; null when nobody counted.
  closing_balance numeric,
  -- Totals as they stood at closing; a document that arrives later corrects them.
  total_sales numeric not null default 0,
  total_refunds numeric not null default 0,
  total_expenses numeric not null default 0,
  expected_balance numeric,
  difference numeric,
  -- What is missing is taken off its cashier's pay, also when a late document changes it.
  charges_cashier boolean not null default false,
  notes text,
  opened_at timestamptz not null default app.now(),
  closed_at timestamptz,
  -- The device that closed it, by whose clock `closed_at` is.
  closed_on text,
  -- By the server's clock, when it was counted at the latest.
  counted_at timestamptz,
  counted_by uuid,
  -- Named by a document that arrived before the opening did; the opening's own posting fills it.
  is_placeholder boolean not null default false,
  primary key (tenant_id, id)
);
create index shifts_newest on shifts (tenant_id, opened_at desc);
create index shifts_open on shifts (tenant_id, user_id) where status = 'open';

-- A counted shift holds what was made before its count. That is all that names it at the till that closed it, and whatever else
-- that till has dated earlier; of everything else the server's clock decides. The last three say of a document what `tenders`
-- keeps of it.
create function app.was_in_count(shift store.shifts, device text, unnamed_at timestamptz, made_at timestamptz) returns boolean
  language sql stable parallel safe
  return case when made_at is null or device = shift.closed_on then coalesce(unnamed_at <= shift.closed_at, true)
              else made_at <= coalesce(shift.counted_at, shift.closed_at) end;

create table coupons (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  code text not null check (code = upper(code)),
  discount_type text not null default 'percentage' check (discount_type in ('percentage', 'fixed')),
  discount_value numeric not null default 0,
  min_amount numeric not null default 0,
  max_uses int not null default 0,
  used_count int not null default 0,
  is_active boolean not null default true,
  -- The store's own wall clock: "until the end of that day" means the shop's day.
  expires_at timestamp,
  created_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, code)
);

create table sales (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  -- Given at the very end of the transaction that posts the sale.
  invoice_number text,
  status text not null default 'completed' check (status in ('completed', 'pending', 'held', 'voided')),
  customer_id uuid,
  user_id uuid default app.user_id(),
  -- Who sent it, when that was somebody else: a queued sale is posted by whoever is signed in later.
  posted_by uuid default app.user_id(),
  shift_id uuid,
  branch_id uuid,
  subtotal numeric not null default 0,
  discount numeric not null default 0,
  tax numeric not null default 0,
  extra_fee numeric not null default 0,
  total numeric not null default 0,
  paid numeric not null default 0,
  change_amount numeric not null default 0,
  -- Cost of the goods, so that a profit figure need not read the lines.
  cogs numeric not null default 0,
  payment_method text not null default 'cash'
    check (payment_method in ('cash', 'card', 'bankak', 'credit', 'split', 'wallet', 'transfer')),
  payment_details jsonb,
  due_date date,
  sale_channel text,
  notes text,
  prev_balance numeric,
  coupon_id uuid,
  coupon_code text,
  -- The party that owes a share (an insurer). No foreign key: an embedded `customers` must mean the buyer.
  credit_party_id uuid,
  credit_party_amount numeric not null default 0,
  -- The quotation, order, repair or held cart that it was made from, whose prices it may have.
  source_id uuid,
  offline_ref text,
  held_items jsonb,
  meta jsonb,
  -- The store's days on which the ledger booked it and took it back.
  booked_on date,
  voided_on date,
  day date not null default app.today(),
  -- The moment that it is booked on, which somebody may have chosen.
  created_at timestamptz not null default app.now(),
  -- When the money went into the drawer.
  rung_at timestamptz not null default app.now(),
  updated_at timestamptz,
  primary key (tenant_id, id),
  unique (tenant_id, invoice_number),
  -- Tills number parked carts themselves: one must never take a number that an invoice will need.
  check (status <> 'held' or coalesce(invoice_number, '') like 'HOLD-%'),
  foreign key (tenant_id, customer_id) references customers,
  foreign key (tenant_id, branch_id) references branches
);
create index sales_by_text on sales using gin ((tenant_id::text), invoice_number gin_trgm_ops) with (gin_pending_list_limit = 1024);
select app.search_by('sales_by_text');
create index sales_newest on sales (tenant_id, created_at desc);
create index sales_by_day on sales (tenant_id, day, status);
create index sales_booked on sales (tenant_id, booked_on) where booked_on is not null;
create index sales_voided on sales (tenant_id, voided_on) where voided_on is not null;
create index sales_of_customer on sales (tenant_id, customer_id, created_at desc) where customer_id is not null;
create index sales_of_credit_party on sales (tenant_id, credit_party_id, created_at) where credit_party_id is not null;
create index sales_of_user on sales (tenant_id, user_id, created_at desc);
create index sales_of_shift on sales (tenant_id, shift_id) where shift_id is not null;
create index sales_of_source on sales (tenant_id, source_id) where source_id is not null;
create index sales_by_offline_ref on sales (tenant_id, offline_ref) where offline_ref is not null;
create index sales_of_method on sales (tenant_id, payment_method, created_at desc);
create index sales_not_completed on sales (tenant_id, status, created_at) where status in ('held', 'pending', 'voided');

-- Every movement with the product's name and the document's, as people read it.
create view stock_ledger with (security_invoker = true) as
  select m.tenant_id, m.id, m.created_at, m.sequence, m.product_id, m.branch_id, m.type, m.quantity as delta,
         m.source_id, m.user_id, p.name as product_name, p.unit,
         -- A sale gets its number after its goods have moved.
         coalesce(m.source_label, (select invoice_number from sales s where s.tenant_id = m.tenant_id and s.id = m.source_id))
           as source_label
  -- Each movement has its product; said this way, counting the rows leaves the products alone.
  from stock_movements m left join products p on p.tenant_id = m.tenant_id and p.id = m.product_id;
grant select on stock_ledger to vantu_tables, vantu_procedures;

alter table loyalty_point_entries add foreign key (tenant_id, sale_id) references sales;
create index loyalty_of_sale on loyalty_point_entries (tenant_id, sale_id) where sale_id is not null;

create function app.guard_credit_party() returns trigger language plpgsql as $$
begin
  if exists (select from store.stores where id = old.tenant_id and status <> 'closing')
     and exists (select from store.sales where tenant_id = old.tenant_id and credit_party_id = old.id) then
    raise foreign_key_violation using message = 'customer is still named by sales that it owes a share of';
  end if;
  return old;
end
$$;
create trigger guard_credit_party before delete on customers for each row execute function app.guard_credit_party();

-- Which documents a sale has paid as a whole: tickets, preorders, appointments … The first sale that stands is named on
-- the document itself.
create table paid_documents (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  sale_id uuid not null,
  kind text not null,
  document_id uuid not null,
  -- What the sale has asked for the document's own lines, before tax.
  earned numeric not null default 0,
  -- Until the sale is voided, its transfer rejected or, for some kinds, everything of it refunded.
  stands boolean not null default true,
  created_at timestamptz not null default app.clock(),
  primary key (tenant_id, id),
  foreign key (tenant_id, sale_id) references sales on delete cascade
);
create index paid_documents_of_sale on paid_documents (tenant_id, sale_id);
create index paid_documents_standing on paid_documents (tenant_id, document_id, created_at) where stands;

create table sale_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  sale_id uuid not null,
  position int not null default 0,
  product_id uuid,
  product_name text not null,
  quantity numeric not null,
  free_qty numeric not null default 0,
  unit_name text,
  unit_price numeric not null default 0,
  -- Unit cost at the moment of the sale: goods that come back come back at it.
  cost_price numeric not null default 0,
  discount numeric not null default 0,
  total numeric not null default 0,
  tax_rate_id uuid,
  tax_rate numeric not null default 0,
  tax_amount numeric not null default 0,
  serials_json jsonb,
  -- What was promised with the goods, and the last day of it: none once they are back.
  warranty_months numeric not null default 0,
  warranty_until date,
  -- The product was a controlled drug when it was sold: the register has a row for it.
  is_controlled boolean not null default false,
  meta jsonb,
  primary key (tenant_id, id),
  foreign key (tenant_id, sale_id) references sales on delete cascade,
  foreign key (tenant_id, product_id) references products
);
create index items_under_warranty on sale_items (tenant_id, warranty_until) where warranty_until is not null;
create index sold_serials on sale_items using gin ((tenant_id::text), (serials_json::text) gin_trgm_ops)
  with (gin_pending_list_limit = 1024) where serials_json is not null;
select app.search_by('sold_serials');
create index items_of_sale on sale_items (tenant_id, sale_id, position);
create index controlled_items on sale_items (tenant_id, sale_id) where is_controlled;
create index items_of_product on sale_items (tenant_id, product_id);

create table sale_item_batches (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  sale_item_id uuid not null,
  batch_id uuid not null,
  qty numeric not null,
  primary key (tenant_id, id),
  foreign key (tenant_id, sale_item_id) references sale_items on delete cascade,
  foreign key (tenant_id, batch_id) references product_batches
);
create index batches_of_sale_item on sale_item_batches (tenant_id, sale_item_id);

create table refunds (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  refund_number text not null,
  sale_id uuid not null,
  user_id uuid default app.user_id(),
  shift_id uuid,
  branch_id uuid,
  subtotal numeric not null default 0,
  tax numeric not null default 0,
  -- What the goods were worth: the other party's share and the customer's debt came down by these parts of it, and the
  -- rest was paid out in cash.
  total numeric not null default 0,
  credit_party_amount numeric not null default 0,
  debt_amount numeric not null default 0,
  cogs numeric not null default 0,
  reason text,
  is_exchange boolean generated always as (coalesce(reason like '%استبدال%', false)) stored,
  -- The sale of what was taken instead. No foreign key: an embedded `sales` must mean the refunded one.
  exchange_sale_id uuid,
  day date not null default app.today(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, refund_number),
  foreign key (tenant_id, sale_id) references sales,
  foreign key (tenant_id, branch_id) references branches
);
create index refunds_newest on refunds (tenant_id, created_at desc);
create index refunds_by_day on refunds (tenant_id, day);
create index refunds_of_sale on refunds (tenant_id, sale_id);
create unique index refunds_exchanged on refunds (tenant_id, exchange_sale_id) where exchange_sale_id is not null;
create index refunds_of_shift on refunds (tenant_id, shift_id) where shift_id is not null;

create table refund_items (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  refund_id uuid not null,
  -- Tax, discount, cost, batch and serial go back as they went.
  sale_item_id uuid not null,
  product_id uuid,
  product_name text not null,
  quantity numeric not null check (quantity > 0),
  unit_price numeric not null default 0,
  tax_amount numeric not null default 0,
  cost_price numeric not null default 0,
  total numeric not null default 0,
  -- Those that came back; the others of the line are still with the customer.
  serials_json jsonb,
  primary key (tenant_id, id),
  foreign key (tenant_id, refund_id) references refunds on delete cascade,
  foreign key (tenant_id, sale_item_id) references sale_items,
  foreign key (tenant_id, product_id) references products
);
create index items_of_refund on refund_items (tenant_id, refund_id);
create index refunds_of_sale_item on refund_items (tenant_id, sale_item_id);

-- Money in hand: one row each time it changes hands, above zero when it comes in. Shift cash, split sales, the
-- payments register and the dashboards read nothing else.
create table tenders (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  source_type text not null check (source_type in ('sale', 'refund', 'void', 'customer_payment', 'supplier_payment',
    'receipt_voucher', 'payment_voucher', 'expense', 'salary', 'employee_advance', 'other')),
  source_id uuid not null,
  shift_id uuid,
  user_id uuid,
  method text not null check (method in ('cash', 'card', 'bankak', 'wallet', 'transfer', 'bank', 'cheque')),
  account_code text not null,
  amount numeric not null check (amount <> 0),
  day date not null,
  created_at timestamptz not null default app.now(),
  -- The next three say whether a count has found it in the drawer: see `app.was_in_count`. The till that named the shift, or dated
  -- the document; null where the server has dated it.
  device text,
  -- When it changed hands, by that till's clock, if its document didn't name the shift.
  unnamed_at timestamptz,
  -- By the server's clock, when it changed hands at the earliest: what came at once, as it arrived. Null where nobody can say.
  made_at timestamptz,
  primary key (tenant_id, id),
  foreign key (tenant_id, account_code) references accounts (tenant_id, code)
);
create index tenders_of_shift on tenders (tenant_id, shift_id) include (source_type, method, amount) where shift_id is not null;
create index tenders_of_source on tenders (tenant_id, source_id);
create index tenders_by_day on tenders (tenant_id, day);

-- Bank transfers that somebody must find on the account before the sale counts.
create table transfer_reconciliations (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  sale_id uuid not null,
  payment_method text not null check (payment_method in ('bankak', 'split_bankak')),
  amount numeric not null,
  trx_last4 text not null default '',
  status text not null default 'pending' check (status in ('pending', 'matched', 'rejected')),
  matched_by uuid,
  matched_by_name text,
  matched_at timestamptz,
  decision_note text,
  day date not null,
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id),
  unique (tenant_id, sale_id),
  foreign key (tenant_id, sale_id) references sales on delete cascade
);
create index reconciliations_newest on transfer_reconciliations (tenant_id, status, created_at desc);

-- A supervisor's word for one sensitive step of one cashier; a posting that needs it uses it up. A discount is allowed for
-- one cart or stored document, and up to the sum that the supervisor was shown.
create table approvals (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null default gen_random_uuid(),
  action text not null,
  cashier_id uuid not null default app.user_id(),
  supervisor_id uuid not null,
  document_id uuid,
  amount numeric,
  details text,
  created_at timestamptz not null default app.now(),
  used_at timestamptz,
  primary key (tenant_id, id)
);
create index approvals_of_cashier on approvals (tenant_id, cashier_id, created_at desc);

-- Refunds and exchanges that a device has asked for after a lost answer, and that were not there: they never come, however
-- late their request arrives. Whoever stands at the till has been told so, and may have done them again.
create table refused_postings (
  tenant_id uuid not null default app.store_id() references stores on delete cascade,
  id uuid not null,
  user_id uuid not null default app.user_id(),
  created_at timestamptz not null default app.now(),
  primary key (tenant_id, id)
);

create trigger log_delete after delete on coupons for each row execute function app.log_delete('coupon', 'كوبون', 'code');

select app.protect(array['shifts', 'coupons', 'sales', 'paid_documents', 'sale_items', 'sale_item_batches', 'refunds',
  'refund_items', 'tenders', 'transfer_reconciliations', 'approvals', 'refused_postings']);
