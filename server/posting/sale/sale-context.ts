import { hasPermission } from '#src/access/roles.ts'
import type { CouponTerms } from '#src/domain/cart/coupon.ts'
import { rxRequirementMode } from '#src/domain/catalogue/medical.ts'
import { isPolicyActive, parseInsurancePolicy } from '#src/domain/customers/insurance-policy.ts'
import { isTransfer } from '#src/domain/sales/sale-tenders.ts'
import { type Caller, isAdmin, momentOf } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { paidInAdvance } from '../money/deposits.ts'
import { madeLines } from '../prices/sale-measure.ts'
import {
  featuresOf,
  type PriceRows,
  type PricingStore,
  priceRows,
  tillPricesIn,
} from '../prices/sale-pricing.ts'
import { namesPromotions, promotionsIn } from '../prices/sale-promotions.ts'
import { type SourceLine, sourceDocument } from '../prices/source-documents.ts'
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
   * The lines that the kitchen has made already: dishes of an order are eaten, whatever the shelf says, and the guests can pay
   * for them. A preorder is handed over as it was baked.
   */
  served: ReadonlySet<string>
}

export async function saleContext(
  db: Db,
  caller: Caller,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  dishes: readonly SourceLine[],
): Promise<SaleContext> {
  // Only a queue speaks for somebody else: whoever is signed in when the connection returns sends it.
  const userId = (sale.offline_synced && sale.user_id) || caller.userId
  const madeAt = sale.created_at && momentOf(caller, sale.created_at)
  const since = sale.offline_synced ? madeAt : null
  const rungAt = momentOf(caller, sale.rung_at ?? (sale.offline_synced ? sale.created_at : null))
  const withPromotions = namesPromotions(sale, items)
  const [source, row, priced, advance] = await Promise.all([
    sourceDocument(db, sale, dishes),
    // What was sold without a line was good or not on that day.
    saleFacts(db, caller, { ...sale, created_at: madeAt }, userId, sale.offline_synced ? rungAt : null),
    priceRows(db, items, { customerId: sale.customer_id, since, withPromotions }),
    paidInAdvance(db, sale),
  ])
  if (!row) throw new Refusal('المتجر غير موجود', { status: 404 })
  const termsIn = (rows: PriceRows) => ({
    prices: tillPricesIn(rows),
    promotions: withPromotions ? promotionsIn(rows, sale) : null,
  })
  const [now, ...former] = priced
  // Without a signature anybody can write any name: such a sale has nobody's rights.
  const seller = userId === caller.userId ? caller : { role: '', permissions: {} }
  const partyOf = (id: string | null) => (id ? row.parties[id] : undefined)
  const policy = parseInsurancePolicy(partyOf(sale.customer_id))
  const isInsured = partyOf(sale.credit_party_id)?.customer_type === 'insurer'
  const isCovered =
    isInsured && policy?.insurer_id === sale.credit_party_id && isPolicyActive(policy, row.day)
  const named = [sale.customer_id, sale.credit_party_id].filter((id) => id !== null)
  return {
    missingParties: [...new Set(named)].filter((id) => !partyOf(id)),
    userId,
    postedBy: caller.userId,
    cashier: row.seller,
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
    served: madeLines(items, source),
    facts: {
      settings: row.settings,
      customer: partyOf(sale.customer_id) ?? null,
      paidInAdvance: advance,
      isInsured,
      policy: isCovered ? policy : null,
      coupon: row.coupon,
      source,
      ...termsIn(now),
      former: former.map(termsIn),
      approved: row.approved === null ? null : row.approved - leftOpen(sale, row.small_change),
      smallChange: row.small_change,
      mayDiscount: hasPermission(seller, 'price_edit'),
      isAdmin: isAdmin(seller),
      daysOff: row.days_off,
      now: new Date(row.wall_clock),
    },
  }
}

/** One trip for all that the store knows of the sale's settings, customers, coupon and time. */
function saleFacts(db: Db, caller: Caller, sale: SaleInput, userId: string, soldAt: string | null) {
  type Row = Omit<PricingStore, 'tax_rates'> & {
    settings: Record<string, string>
    parties: Record<
      string,
      NonNullable<SaleFacts['customer']> & { customer_type: string; insurance: unknown }
    >
    coupon: (CouponTerms & { id: string }) | null
    approved: number | null
    small_change: number
    seller: string | null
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
           (select coalesce(jsonb_object_agg(id, to_jsonb(c)), '{}') from (
              select id, name, customer_type, balance, credit_limit, loyalty_points, attrs -> 'insurance' as insurance, (
                select app.today() - min(coalesce(due_date, posting_date)) from journal_entry_lines
                 where account_code = '1103' and party_id = customers.id and amount_residual > 0 and debit > 0) as days_late
                from customers
               where id in (${sale.customer_id}, ${sale.credit_party_id}) order by id for no key update) c) as parties,
           (select to_jsonb(c) from (select id, discount_type, discount_value, min_amount, max_uses, used_count, is_active,
                                            expires_at from coupons where code = upper(${sale.coupon_code}) for update) c) as coupon,
           (select max(amount) from approvals where cashier_id = ${caller.userId} and used_at is null
               and document_id = ${sale.id} and action in ('pos_line_discount', 'pos_invoice_discount')
               and created_at > coalesce(${waitedSince}::timestamptz, app.now()) - interval '12 hours') as approved,
           (select coalesce(display_name, '') from staff where user_id = ${userId}) as seller,
           s.country, s.decimals, s.small_change, s.business_type, s.overrides, moment.at, app.local_date(moment.at) as day,
           app.local_date(coalesce(${soldAt}::timestamptz, app.now())) as sold_on,
           app.today() - app.local_date(moment.at) as days_off,
           to_char(app.now() at time zone s.time_zone, 'YYYY-MM-DD"T"HH24:MI:SS') as wall_clock,
           coalesce((select id from branches where id = ${sale.branch_id}), app.main_branch()) as branch_id
      from stores s cross join (select coalesce(${sale.created_at ?? null}::timestamptz, app.now()) as at) moment`
}
