import { hasPermission } from '#src/access/roles.ts'
import type { CouponTerms } from '#src/domain/cart/coupon.ts'
import { rxRequirementMode } from '#src/domain/catalogue/medical.ts'
import { isTransfer } from '#src/domain/sales/sale-tenders.ts'
import { type Caller, isAdmin, momentOf } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { featuresOf, knownPrices, type PricingStore, priceListOf } from '../prices/sale-pricing.ts'
import { promotionsOfSale, withFeature } from '../prices/sale-promotions.ts'
import { sourceDocument } from '../prices/source-documents.ts'
import { leftOpen, type SaleInput, type SaleItemInput } from '../sale-input.ts'
import type { SaleFacts } from './sale-rules.ts'

/** What a sale meets in its store. */
export interface SaleContext {
  facts: SaleFacts
  /** Customers whom the sale names and the store does not know. */
  missingParties: string[]
  userId: string
  /** Their name; nobody's when they are not of this store. */
  cashier: string | null
  /** Who has sent it. */
  postedBy: string
  /** The moment that it is booked on. */
  at: string
  /** The moment at which the drawer took the money. */
  rungAt: string
  /** The store's day on which the goods had to be good. */
  soldOn: string
  /** Somebody else has sent it, and only the sale itself says whose it was. */
  isClaimed: boolean
  /** The sale says that it was made at a time that has not come yet. */
  isAhead: boolean
  day: string
  branchId: string
  decimals: number
  isPending: boolean
  /** What needs a prescription is sold with one, or not at all. */
  asksPrescription: boolean
  /** Goods are sold up to their date. */
  checksExpiry: boolean
  /**
   * The kitchen has had the order: its dishes are eaten, whatever the shelf says, and the guests can pay for them. A preorder
   * is handed over as it was baked.
   */
  isServed: boolean
}

export async function saleContext(
  db: Db,
  caller: Caller,
  sale: SaleInput,
  items: readonly SaleItemInput[],
): Promise<SaleContext> {
  // Only a queue speaks for somebody else: whoever is signed in when the connection returns sends it.
  const userId = (sale.offline_synced && sale.user_id) || caller.userId
  const madeAt = sale.created_at && momentOf(caller, sale.created_at)
  const { food_order: order, source_document: cart } = sale
  const orderId = order ? order.order_id : cart?.kind === 'order' && cart.id
  const since = sale.offline_synced ? madeAt : null
  const rungAt = momentOf(caller, sale.rung_at ?? (sale.offline_synced ? sale.created_at : null))
  const [source, row, known, promotions, isServed] = await Promise.all([
    sourceDocument(db, sale),
    // What was sold without a line was good or not on that day.
    saleFacts(db, caller, { ...sale, created_at: madeAt }, userId, sale.offline_synced ? rungAt : null),
    knownPrices(db, items, { customerId: sale.customer_id, since }),
    promotionsOfSale(db, sale, items, since ?? null),
    orderId ? db.value<boolean>`select exists (select from orders where id = ${orderId})` : false,
  ])
  if (!row) throw new Refusal('المتجر غير موجود', { status: 404 })
  // What a queue brings was sold by its cashier's rights, whoever sends it.
  const seller = userId === caller.userId ? caller : (row.seller ?? { role: '', permissions: {} })
  const partyOf = (id: string | null) => (id ? row.parties[id] : undefined)
  const named = [sale.customer_id, sale.credit_party_id].filter((id) => id !== null)
  return {
    missingParties: [...new Set(named)].filter((id) => !partyOf(id)),
    userId,
    postedBy: caller.userId,
    cashier: row.seller?.name ?? null,
    at: row.at,
    rungAt,
    soldOn: row.sold_on,
    isClaimed: userId !== caller.userId,
    isAhead: madeAt !== sale.created_at,
    day: row.day,
    branchId: row.branch_id,
    decimals: row.decimals,
    isPending: isTransfer(sale, row.country),
    asksPrescription: featuresOf(row).prescriptions === true && rxRequirementMode(row.settings) === 'block',
    checksExpiry: featuresOf(row).expiry === true,
    isServed: isServed === true || (cart?.kind === 'preorder' && source !== null),
    facts: {
      settings: row.settings,
      customer: partyOf(sale.customer_id) ?? null,
      isInsured: partyOf(sale.credit_party_id)?.customer_type === 'insurer',
      coupon: row.coupon,
      promotions: withFeature(promotions, row),
      source,
      prices: priceListOf(row, row.settings, known),
      approved: row.approved === null ? null : row.approved - leftOpen(sale),
      mayDiscount: hasPermission(seller, 'price_edit'),
      isAdmin: isAdmin(seller),
      daysOff: row.days_off,
      now: new Date(row.wall_clock),
    },
  }
}

/** One trip for all that the store knows of the sale's settings, customers, coupon and time. */
function saleFacts(db: Db, caller: Caller, sale: SaleInput, userId: string, soldAt: string | null) {
  type Row = PricingStore & {
    settings: Record<string, string>
    parties: Record<string, NonNullable<SaleFacts['customer']> & { customer_type: string }>
    coupon: (CouponTerms & { id: string }) | null
    approved: number | null
    seller: { name: string; role: string; permissions: Record<string, boolean> } | null
    branch_id: string
    at: string
    day: string
    sold_on: string
    days_off: number
    wall_clock: string
  }
  // Of a sale that has waited in a queue, it was given before that.
  const waitedSince = (sale.offline_synced && sale.created_at) || null
  return db.row<Row>`
    select (select coalesce(jsonb_object_agg(key, value), '{}') from settings
             where key in ('require_supervisor_pin', 'credit_limit_mode', 'credit_hold_days', 'loyalty_enabled', 'loyalty_earn_rate',
                           'loyalty_redeem_value', 'loyalty_redeem_rate', 'backdate_sales_enabled', 'tax_rate', 'country', 'require_rx')) as settings,
           (select coalesce(jsonb_agg(to_jsonb(t)), '[]') from (
              select id, rate, is_default, is_active from tax_rates) t) as tax_rates,
           (select coalesce(jsonb_object_agg(id, to_jsonb(c)), '{}') from (
              select id, name, customer_type, balance, credit_limit, loyalty_points, (
                select app.today() - min(coalesce(due_date, posting_date)) from journal_entry_lines
                 where account_code = '1103' and party_id = customers.id and amount_residual > 0 and debit > 0) as days_late
                from customers
               where id in (${sale.customer_id}, ${sale.credit_party_id}) order by id for no key update) c) as parties,
           (select to_jsonb(c) from (select id, discount_type, discount_value, min_amount, max_uses, used_count, is_active,
                                            expires_at from coupons where code = upper(${sale.coupon_code}) for update) c) as coupon,
           (select max(amount) from approvals where cashier_id = ${caller.userId} and used_at is null
               and document_id = ${sale.id} and action in ('pos_line_discount', 'pos_invoice_discount')
               and created_at > coalesce(${waitedSince}::timestamptz, app.now()) - interval '12 hours') as approved,
           (select to_jsonb(p) from (select coalesce(display_name, '') as name, role, permissions
                                       from staff where user_id = ${userId}) p) as seller,
           s.country, s.decimals, s.business_type, s.overrides, moment.at, app.local_date(moment.at) as day,
           app.local_date(coalesce(${soldAt}::timestamptz, app.now())) as sold_on,
           app.today() - app.local_date(moment.at) as days_off,
           to_char(app.now() at time zone s.time_zone, 'YYYY-MM-DD"T"HH24:MI:SS') as wall_clock,
           coalesce((select id from branches where id = ${sale.branch_id}), app.main_branch()) as branch_id
      from stores s cross join (select coalesce(${sale.created_at ?? null}::timestamptz, app.now()) as at) moment`
}
