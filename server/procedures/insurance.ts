/*
 * Lists and totals insurance claims, records how far each has come, and gives an insurer's
 * account. The claims come from the database function app.insurance_claims, which the list, the
 * totals and the status change all query, each limited to the caller's own sales unless they may
 * view all. A status is kept in the sale's meta under claim, where the list also finds the policy
 * number and the note. The statement goes another way and reads the journal lines, so a change of
 * status does not show in it.
 */
import { z } from 'zod'
import { claimStatuses } from '#src/domain/customers/claim-statuses.ts'
import { managesClinic } from '../access.ts'
import { recordActivity } from '../activity.ts'
import { type Caller, can } from '../caller.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'
import { beginReport } from '../reporting.ts'

const status = z.enum(claimStatuses.rows.map(({ key }) => key))
/**
 * Shared by the list and the totals, so that both can be asked for the same selection. A filter
 * that is left out reaches the SQL as null, which switches its condition off.
 */
const asked = { ...period, p_status: status.nullish() }

/** Whose sales the caller may see; null is everybody's. */
const sellerOf = (caller: Caller) => (can(caller, 'view_all_sales') ? null : caller.userId)

/** The newest first; of a single sale, or page by page. */
export const insurance_claims = procedure({
  may: 'customers',
  args: z.object({
    ...asked,
    p_sale_id: z.guid().nullish(),
    p_limit: z.int().min(1).nullish(),
    p_offset: z.int().min(0).default(0),
  }),
  reads: true,
  // Filters, sorts and cuts the page in the inner select, so that names are joined to the rows of
  // that page alone. The sort is repeated outside because a join need not keep the order, and
  // sale_id settles ties so that pages neither overlap nor skip. A null limit returns everything.
  // The insurer's present name wins over the one written in the claim.
  run: async (db, { p_from, p_to, p_status, p_sale_id, p_limit, p_offset }, caller) => {
    await beginReport(db)
    const seller = sellerOf(caller)
    return db.rows`
    select c.sale_id, c.invoice_number, c.created_at, c.insurer_id, coalesce(i.name, claim ->> 'insurer_name') as insurer_name,
           c.customer_id, buyer.name as customer_name, c.patient_name, claim ->> 'policy_no' as policy_no,
           claim ->> 'member_no' as member_no, c.total, c.share, c.total - c.share as copay, c.status,
           claim ->> 'note' as note, claim ->> 'status_at' as status_at
      from (select * from app.insurance_claims(${p_from}, ${p_to})
             where (${p_status ?? null}::text is null or status = ${p_status ?? null})
               and (${p_sale_id ?? null}::uuid is null or sale_id = ${p_sale_id ?? null})
               and (${seller}::uuid is null or user_id = ${seller})
             order by created_at desc, sale_id limit ${p_limit ?? null} offset ${p_offset}) c
      left join customers i on i.id = c.insurer_id left join customers buyer on buyer.id = c.customer_id
     order by c.created_at desc, c.sale_id`
  },
})

/** What all claims of a selection come to, by insurer and by how far they have come. */
export const insurance_claim_totals = procedure({
  may: 'customers',
  args: z.object(asked),
  reads: true,
  // Groups the claims once by insurer and status, then adds those groups up three ways. An insurer
  // with 92 approved and 50 pending has two groups and appears once in by_insurer with 142. With
  // no claims the sums are 0 and the lists empty, not null.
  run: async (db, { p_from, p_to, p_status }, caller) => {
    await beginReport(db)
    const seller = sellerOf(caller)
    return db.row`
    with groups as materialized (
      select insurer_id, status, count(*) as claims, sum(share) as share, sum(total) as total
        from app.insurance_claims(${p_from}, ${p_to})
       where (${p_status ?? null}::text is null or status = ${p_status ?? null})
         and (${seller}::uuid is null or user_id = ${seller})
       group by insurer_id, status
    )
    select coalesce(sum(claims), 0) as claims, coalesce(sum(total), 0) as total, coalesce(sum(share), 0) as share,
           coalesce(sum(total - share), 0) as copay,
           (select coalesce(jsonb_agg(g order by g.share desc, g.insurer_name), '[]') from (
              select insurer_id, coalesce(max(c.name), '—') as insurer_name, sum(claims) as claims, sum(share) as share
                from groups left join customers c on c.id = insurer_id group by insurer_id) g) as by_insurer,
           (select coalesce(jsonb_agg(g), '[]') from (
              select status, sum(claims) as claims, sum(share) as share from groups group by status) g) as by_status
      from groups`
  },
})

/** Says how far a claim has come. Any state may follow any other, and none of them moves money. */
export const insurance_claim_set_status = procedure({
  may: 'customers',
  args: z.object({ p_sale_id: z.guid(), p_status: status, p_note: z.string().nullish() }),
  run: async (db, { p_sale_id, p_status, p_note }, caller) => {
    // Locks the sale before the claim is looked up, so that two changes to one sale follow each
    // other and neither works from a stale claim.
    await db.row`select id from sales where id = ${p_sale_id} for update`
    const seller = sellerOf(caller)
    const claim = await db.row<{ invoice_number: string | null }>`
      select invoice_number from app.insurance_claims(null, null)
       where sale_id = ${p_sale_id} and (${seller}::uuid is null or user_id = ${seller})`
    // A sale without a claim and a claim on somebody else's sale get the same answer, so a cashier
    // does not learn which it was.
    if (!claim) throw new Refusal('لا مطالبة تأمين على هذه الفاتورة', { status: 409, code: 'no_claim' })
    // A missing or blank note becomes null and replaces the former one in the merge below: a new
    // status does not keep the old note.
    const change = { status: p_status, note: p_note?.trim() || null }
    // The || operator merges top-level keys only, so the new claim is built on the old one:
    // {policy_no: 'P-7', status: 'pending'} set to approved keeps its policy_no. The coalesce
    // calls matter because null || anything is null.
    await db.rows`
      update sales set updated_at = app.now(), meta = coalesce(meta, '{}') || jsonb_build_object('claim',
               coalesce(meta -> 'claim', '{}') || ${JSON.stringify(change)}::jsonb || jsonb_build_object('status_at', app.now()))
       where id = ${p_sale_id}`
    await recordActivity(db, {
      action: 'insurance_claim_status',
      entityType: 'sale',
      entityId: p_sale_id,
      details: `${claim.invoice_number} — ${claimStatuses.label(p_status)}`,
    })
  },
})

/** An insurer's account as the ledger has it, with the invoice and the patient of whatever comes from a sale. */
export const insurer_statement = procedure({
  may: managesClinic,
  args: z.object({ p_insurer_id: z.guid() }),
  reads: true,
  // Left joins keep every line of the party on this account, also payments and others without a
  // sale. A sale or void entry points to its sale directly, a refund through its refund row. The
  // sale is attached only if this party is its credit party and not its customer, so no patient is
  // shown where the insurer bought for itself.
  run: (db, { p_insurer_id: insurer }) => db.rows`
    select l.posting_date as entry_date, e.source_type, e.description, l.debit, l.credit, p.type as payment_type,
           s.invoice_number, case when s.id is not null then coalesce(s.meta ->> 'patient_name', c.name) end as patient_name
      from journal_entry_lines l join journal_entries e on e.id = l.entry_id
      left join refunds r on e.source_type = 'refund' and r.id = e.source_id
      left join customer_payments p on e.source_type = 'customer_payment' and p.id = e.source_id
      left join sales s on s.id = case when e.source_type in ('sale', 'void') then e.source_id else r.sale_id end
                       and s.credit_party_id = l.party_id and s.customer_id is distinct from l.party_id
      left join customers c on c.id = s.customer_id
     where l.account_code = '1103' and l.party_id = ${insurer}
     order by l.posting_date, l.sequence`,
})

/**
 * Adds the types of these procedures to the shared contract; it has no effect at run time.
 */
declare module './contract.ts' {
  interface Areas {
    insurance: typeof import('./insurance.ts')
  }
}
