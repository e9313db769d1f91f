import { hasPermission } from '#src/access/roles.ts'
import { round4, roundMoney } from '#src/core/rounding.ts'
import type { CouponTerms } from '#src/domain/cart/coupon.ts'
import { expiryRefusal } from '#src/domain/catalogue/expiry.ts'
import { rxBlockReason, rxRequirementMode } from '#src/domain/catalogue/medical.ts'
import { isTransfer, saleTenders } from '#src/domain/sales/sale-tenders.ts'
import { type Activity, recordActivity } from '../activity.ts'
import { type Caller, isAdmin, momentOf } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { correctCounts } from './counts.ts'
import { tellOfClock } from './device-clock.ts'
import { payExchange } from './exchange.ts'
import { type FoodOrderLine, saveFoodOrder } from './food-order.ts'
import { firstOpenDay } from './ledger.ts'
import { looseCashOfSale } from './loose-cash.ts'
import { movePoints } from './loyalty.ts'
import { countWarranties, invoiceMark, invoiceNumber, type LateNumber } from './numbers.ts'
import { nameInvoiceOnOrder, orderOfSale, payOrder } from './order-payment.ts'
import { closeDocuments, documentsOfSale } from './paid-documents.ts'
import { spendDiscountApproval } from './price-rights.ts'
import { assertNotRefused } from './refused.ts'
import { bookedSale, otherThanBooked } from './repeated-sale.ts'
import { bookDeposit, bookSale } from './sale-booking.ts'
import { type Goods, moveSold, type Objection, sellSerials, takeGoods, unitCost } from './sale-goods.ts'
import type { SaleInput, SaleItemInput } from './sale-input.ts'
import { measureSale, missingApproval } from './sale-measure.ts'
import { leftOpen } from './sale-payers.ts'
import { featuresOf, knownPrices, type PricingStore, priceListOf } from './sale-pricing.ts'
import { promotionsOfSale, withFeature } from './sale-promotions.ts'
import { earnedPoints, type SaleFacts, saleObjections } from './sale-rules.ts'
import { correctClosedShift, shiftFor } from './shifts.ts'
import { sourceDocument } from './source-documents.ts'
import { type Tender, takeTender } from './tenders.ts'
import { type Warranties, warrantiesOf, withWarranties } from './warranties.ts'

export interface PostedSale {
  id: string
  sale_id: string
  invoice_number: string | LateNumber
  status: string
  reconciliation_status: string | null
  trx_last4: string | null
  total: number
  paid: number
  change_amount: number
  warnings: string[]
  duplicate: boolean
  offline_ref: string | null
  /** Where its cash counts. A till whose shift was closed elsewhere learns it from here. */
  shift_id: string | null
}

/**
 * Posts one sale with everything that follows from it. Made online it is refused when something speaks against it; from
 * a device's queue it has already happened, and the same objections become warnings.
 */
export async function postSale(
  db: Db,
  caller: Caller,
  input: SaleInput,
  items: readonly SaleItemInput[],
): Promise<PostedSale> {
  // The whole shop waits for the invoice counter, and need not wait for the disk as well.
  db.unlockEarly()
  // Two windows may send the same sale at the same moment.
  // Every statement of a sale finds its rows by their keys: planning each of them anew costs more than running it.
  await db.row`select pg_advisory_xact_lock(hashtextextended(${input.id}, 0)),
                      set_config('plan_cache_mode', 'force_generic_plan', true)`
  const before = await postedBefore(db, input, items)
  if (before) return before
  // Sales of the till are sent again until they are booked; the other half of an exchange never is.
  if (input.exchange_refund_id) await assertNotRefused(db, input.id)
  if (items.length === 0) throw new Refusal('السلة فارغة — لا يوجد ما يُباع', { code: 'empty_cart' })

  const late = input.offline_synced
  const warnings: Warning[] = []
  const warn: Objection = (reason, code = '') => {
    warnings.push({ reason, action: warningActions[code] ?? 'sync' })
  }
  const object: Objection = (reason, code = 'sale_refused', details) => {
    if (!late) throw new Refusal(reason, { code, details })
    warn(reason, code)
  }
  const documents = await documentsOfSale(db, input, object)
  const dishes = await orderOfSale(db, input, items, object)
  const context = await saleContext(db, caller, input, items)
  const { userId, at, day, isPending } = context
  // A preorder is handed over as it was baked, whoever has counted the shelf.
  const isDelivered = input.source_document?.kind === 'preorder' && context.facts.source !== null
  const isServed = context.isServed || isDelivered
  if (context.cashier === null)
    throw new Refusal('هذه الفاتورة تخص متجراً آخر', { status: 403, code: 'other_store' })
  for (const id of context.missingParties) {
    if (!late) throw new Refusal('العميل غير موجود', { status: 409, code: '23503' })
    await db.query(
      `insert into customers (id, name, is_placeholder) values ($1, $2, true) on conflict (tenant_id, id) do nothing`,
      [id, 'عميل بانتظار المزامنة'],
    )
  }
  for (const { reason, details } of saleObjections(context.sale, items, context.facts)) {
    object(reason, undefined, details)
  }
  const measured = measureSale(context.sale, items, context.facts)
  if (measured.objection) {
    const { reason, fault, code, details, due } = measured.objection
    if (!late) throw new Refusal(reason, { code, details })
    warn(
      due > context.sale.total ? `الإجمالي ${context.sale.total} بدل ${due} — ${fault}` : fault,
      'underpriced',
    )
  }
  const { prices, source } = context.facts
  for (const { product_id: id, product_name: name } of items) {
    if (id && prices.products.has(id)) continue
    const isOrdered = isServed && source?.lines.some((line) => line.product_id === id)
    const complain = isOrdered ? warn : object
    complain(`المنتج «${name}» لم يعد موجوداً`)
  }

  if (late && context.facts.daysOff > 1) {
    const text = `${context.cashier}: وصلت اليوم فواتير مؤرخة ${day} — إن لم يكن الجهاز بلا اتصال منذ ذلك اليوم فساعته خاطئة`
    await tellOfClock(db, 'فواتير بتاريخ قديم', text)
  }

  const asPaid = saleTenders(context.sale, context.decimals)
  const { sale, tenders } = await payExchange(db, context, asPaid, object)
  const goods = await takeGoods(db, items, prices, late || isServed, isServed ? warn : object)
  if (context.asksPrescription && !documents.some(({ kind }) => kind === 'prescription')) {
    const unprescribed = items.filter(
      ({ product_id: id }) => id && goods.products.get(id)?.needs_prescription,
    )
    const names = new Set(unprescribed.map((item) => item.product_name))
    if (names.size > 0) object(rxBlockReason([...names]), 'needs_prescription')
  }
  if (context.checksExpiry) {
    // What was sold without a line was good or not on that day.
    const soldAt = new Date(late ? context.rungAt : momentOf(caller))
    for (const id of new Set(items.map((item) => item.product_id ?? ''))) {
      const product = goods.products.get(id)
      const expired = product && expiryRefusal(product, soldAt)
      const complain = isServed ? warn : object
      if (expired) complain(expired, 'expired_product')
    }
  }
  const bookingDay = await firstOpenDay(db, day)
  if (bookingDay !== day) object('الفترة المالية مقفلة — لا يمكن الترحيل بهذا التاريخ', 'period_locked')
  const { rungAt, isClaimed } = context
  const shiftId = isClaimed
    ? null
    : await shiftFor(db, { shiftId: input.shift_id, userId, at: rungAt, waited: late })
  if (context.isAhead) warnings.push({ reason: clockAhead, action: 'sync' })
  if (isClaimed) warnings.push({ reason: unsigned, action: 'sync' })
  else if (input.shift_id && shiftId !== input.shift_id) {
    warnings.push({ reason: shiftId ? closedShift : noShift, action: 'sync' })
  }

  const status = isPending ? 'pending' : 'completed'
  const written = {
    ...sale,
    status,
    user_id: userId,
    posted_by: caller.userId,
    shift_id: shiftId,
    branch_id: context.branchId,
    coupon_id: context.facts.coupon?.id ?? null,
    source_id: sale.source_document?.id ?? null,
    day,
    booked_on: isPending ? null : bookingDay,
    created_at: at,
    rung_at: rungAt,
  }
  if (late) await correctCounts(db, at, context.branchId, goods.draws)
  const stock = await moveSold(
    db,
    { type: 'sale', sourceId: sale.id, userId, at, alreadyHappened: late || isServed, isLocked: true },
    context.branchId,
    goods.draws,
  )
  // What left the stock account, in whole coins.
  const cogs = -stock.reduce((sum, product) => sum + product.value, 0)
  const warranties = warrantiesOf(sale, items, goods.products, day)
  const meta = withWarranties(sale, items, warranties)
  await writeSale(db, { ...written, cogs, meta }, items, goods, warranties)
  const ends = [...warranties.values()].map(({ until }) => until)
  countWarranties(db, ends, 1)
  const onRecord = await closeDocuments(db, documents, sale, items, context)
  for (const product of stock) {
    if (product.stock_qty >= 0) continue
    const reason = `رصيد المنتج «${product.name}» أصبح سالباً: ${product.stock_qty}`
    warnings.push({ reason, action: 'stock_negative_offline' })
  }
  await sellSerials(db, sale, items, warranties, object)
  const given = measured.given + leftOpen(context.sale)
  if (context.facts.approved !== null && given > 0 && (await spendDiscountApproval(db, [sale.id])) === null) {
    object(missingApproval)
  }
  await countCouponAndPoints(db, sale, context.facts)

  await takeTender(
    db,
    { sourceType: 'sale', sourceId: sale.id, userId, shiftId, day, at },
    // The bank transfer counts when somebody has found it on the account; cash is in the drawer at once.
    tenders.filter((tender) => !isPending || tender.method === 'cash'),
  )
  if (isPending) {
    await awaitTransfer(db, sale, tenders, day)
    await bookDeposit(db, sale.id, bookingDay)
  } else await bookSale(db, sale.id, bookingDay)
  await correctClosedShift(db, shiftId)
  const loose = await looseCashOfSale(db, {
    userId,
    isClaimed,
    shiftId,
    cash: sumOf(tenders.filter((tender) => tender.method === 'cash')),
    unpaid: sale.customer_id ? 0 : round4(sale.total - sale.credit_party_amount - sumOf(tenders)),
  })
  if (sale.held_id) await db.query(`delete from sales where id = $1 and status = 'held'`, [sale.held_id])
  if (sale.food_order) {
    const order = await saveFoodOrder(db, sale.food_order, items.map(orderLine), sale)
    if (!order) warnings.push({ reason: finishedOrder, action: 'sync' })
    else if (order.changes.length > 0) warnings.push({ reason: changedOrder, action: 'sync' })
  }
  if (dishes) await payOrder(db, dishes, sale)
  const number = invoiceNumber(db, sale.id, [...activities(sale, warnings), ...onRecord, ...loose])
  nameInvoiceOnOrder(db, sale.id)
  return answer(sale, {
    number,
    status,
    shiftId,
    warnings: warnings.map(({ reason }) => reason),
    duplicate: false,
  })
}

const clockAhead = 'ساعة الجهاز متقدمة — سُجّلت الفاتورة بوقت وصولها إلى الخادم'
const closedShift = 'الوردية التي على هذا الجهاز أُغلقت — احتُسبت الفاتورة في ورديتك المفتوحة'
const unsigned = 'أرسل هذه الفاتورة غير من باعها، وليس عليها توقيعه — لم يُحتسب نقدها في أي درج'
const noShift = 'الوردية التي على هذا الجهاز أُغلقت — افتح وردية جديدة، فنقد هذه الفاتورة لم يُحتسب في أي درج'

const finishedOrder = 'طلب المطعم أُغلق قبل هذه الفاتورة من مكان آخر — راجعه في شاشة الطلبات'
const changedOrder = 'أصناف من طلب المطعم دُفعت أو أُلغيت من مكان آخر قبل هذه الفاتورة — راجعه في شاشة الطلبات'

const sumOf = (tenders: readonly Tender[]) => round4(tenders.reduce((sum, tender) => sum + tender.amount, 0))

const orderLine = (item: SaleItemInput): FoodOrderLine => ({
  ...item,
  // The kitchen makes what is given on top, too.
  quantity: item.quantity + item.free_qty,
  unit_price: round4((item.unit_price * item.quantity) / (item.quantity + item.free_qty)),
  notes: typeof item.meta?.note === 'string' ? item.meta.note : null,
  meta: item.meta ?? {},
})

async function writeSale(
  db: Db,
  sale: object,
  items: readonly SaleItemInput[],
  goods: Goods,
  warranties: Warranties,
): Promise<void> {
  const header = JSON.stringify(sale)
  const lines = JSON.stringify(
    items.map((item, position) => ({
      ...item,
      position,
      // A product that was deleted since keeps its name on the line.
      product_id: item.product_id && goods.products.has(item.product_id) ? item.product_id : null,
      cost_price: unitCost(item, goods.costs),
      warranty_months: warranties.get(item.id)?.months ?? 0,
      warranty_until: warranties.get(item.id)?.until ?? null,
      is_controlled: goods.products.get(item.product_id ?? '')?.is_controlled ?? false,
    })),
  )
  const drawn = JSON.stringify(goods.draws.filter((draw) => draw.batchId))
  await db.rows`
  with sale as (
    insert into sales (id, status, customer_id, user_id, posted_by, shift_id, branch_id, subtotal, discount, tax,
      extra_fee, total, paid, change_amount, cogs, payment_method, payment_details, due_date, sale_channel, notes,
      prev_balance, coupon_id, coupon_code, credit_party_id, credit_party_amount, source_id, offline_ref, meta, day, booked_on, created_at, rung_at)
    select id, status, customer_id, user_id, posted_by, shift_id, branch_id, subtotal, discount, tax, extra_fee, total, paid,
      change_amount, round(cogs, 4), payment_method, payment_details, due_date, sale_channel, notes, prev_balance, coupon_id,
      coupon_code, credit_party_id, credit_party_amount, source_id, offline_ref, meta, day, booked_on, created_at, rung_at
      from jsonb_populate_record(null::sales, ${header}::jsonb)
    returning id
  ), items as (
    insert into sale_items (id, sale_id, position, product_id, product_name, quantity, free_qty, unit_name, unit_price,
      cost_price, discount, total, tax_rate_id, tax_rate, tax_amount, serials_json, warranty_months,
      warranty_until, is_controlled, meta)
    select i.id, sale.id, position, product_id, product_name, quantity, free_qty, unit_name, unit_price,
      round(cost_price, 4), discount, total, tax_rate_id, tax_rate, tax_amount, nullif(serials_json, 'null'),
      warranty_months, warranty_until, is_controlled, nullif(meta, 'null')
      from jsonb_populate_recordset(null::sale_items, ${lines}::jsonb) i cross join sale
    returning id
  )
  insert into sale_item_batches (sale_item_id, batch_id, qty)
  select d."itemId", d."batchId", d.quantity
    from jsonb_to_recordset(${drawn}::jsonb) as d ("itemId" uuid, "batchId" uuid, quantity numeric)`
}

function answer(
  sale: SaleInput,
  posted: {
    number: string | LateNumber
    status: string
    shiftId: string | null
    warnings: string[]
    duplicate: boolean
  },
): PostedSale {
  return {
    id: sale.id,
    sale_id: sale.id,
    invoice_number: posted.number,
    status: posted.status,
    reconciliation_status: posted.status === 'pending' ? 'pending' : null,
    trx_last4: transferDigits(sale),
    total: sale.total,
    paid: sale.paid,
    change_amount: sale.change_amount,
    warnings: posted.warnings,
    duplicate: posted.duplicate,
    offline_ref: sale.offline_ref,
    shift_id: posted.shiftId,
  }
}

const transferDigits = (sale: SaleInput): string | null => {
  const digits = sale.meta?.trx_last4 ?? sale.payment_details?.trx_last4
  return typeof digits === 'string' ? digits : null
}

/**
 * The first number again, and nothing changes but a missing provisional number. Another sale under the same identifier is
 * none that is booked: its money would be in no book, so it is told what is.
 */
async function postedBefore(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
): Promise<PostedSale | null> {
  const booked = await bookedSale(db, sale.id)
  if (!booked) return null
  const other = await otherThanBooked(db, sale, items, booked)
  if (other && !sale.offline_synced) {
    const reason = `هذه السلة مسجَّلة بالرقم ${other} — وتغيّرت بعد ذلك، فافتح فاتورة جديدة لما أُضيف بعدها وحده`
    throw new Refusal(reason, { status: 409, code: 'sale_changed' })
  }
  if (sale.offline_ref) {
    await db.query('update sales set offline_ref = $2 where id = $1 and offline_ref is null', [
      sale.id,
      sale.offline_ref,
    ])
  }
  const warnings = other ? [`وصلت الفاتورة مرة أخرى بمبلغ ${sale.total}، والمسجَّل ${other}`] : []
  for (const details of warnings) {
    await recordActivity(db, { action: 'sync', entityType: 'sale', entityId: sale.id, details })
  }
  const { invoice_number: number, status, shift_id: shiftId } = booked
  return {
    ...answer(sale, { number, status, shiftId, warnings, duplicate: true }),
    total: booked.total,
    paid: booked.paid,
    change_amount: booked.change_amount,
    offline_ref: booked.offline_ref ?? sale.offline_ref,
  }
}

interface SaleContext {
  /** The sale with its total rounded, once, to the currency's decimals. */
  sale: SaleInput
  facts: SaleFacts
  /** Customers whom the sale names and the store does not know. */
  missingParties: string[]
  userId: string
  /** Their name; nobody's when they are not of this store. */
  cashier: string | null
  /** The moment that it is booked on. */
  at: string
  /** The moment at which the drawer took the money. */
  rungAt: string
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
  /** The kitchen has had the order: its dishes are eaten, whatever the shelf says, and the guests can pay for them. */
  isServed: boolean
}

async function saleContext(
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
  const [source, row, known, promotions, isServed] = await Promise.all([
    sourceDocument(db, sale),
    saleFacts(db, caller, { ...sale, created_at: madeAt }, userId),
    knownPrices(db, items, { customerId: sale.customer_id, since }),
    promotionsOfSale(db, sale, items, since ?? null),
    orderId ? db.value<boolean>`select exists (select from orders where id = ${orderId})` : false,
  ])
  if (!row) throw new Refusal('المتجر غير موجود', { status: 404 })
  // What a queue brings was sold by its cashier's rights, whoever sends it.
  const seller = userId === caller.userId ? caller : (row.seller ?? { role: '', permissions: {} })
  const partyOf = (id: string | null) => (id ? row.parties[id] : undefined)
  const named = [sale.customer_id, sale.credit_party_id].filter((id) => id !== null)
  // The till's own function: rounded in another way, a sum that lies on the half would differ from the receipt.
  const money = (amount: number) => roundMoney(amount, row.decimals)
  return {
    sale: {
      ...sale,
      total: money(sale.total),
      tax: money(sale.tax),
      extra_fee: money(sale.extra_fee),
      credit_party_amount: money(sale.credit_party_amount),
    },
    missingParties: [...new Set(named)].filter((id) => !partyOf(id)),
    userId,
    cashier: row.seller?.name ?? null,
    at: row.at,
    rungAt: momentOf(caller, sale.rung_at ?? (sale.offline_synced ? sale.created_at : null)),
    isClaimed: userId !== caller.userId,
    isAhead: madeAt !== sale.created_at,
    day: row.day,
    branchId: row.branch_id,
    decimals: row.decimals,
    isPending: isTransfer(sale, row.country),
    asksPrescription: featuresOf(row).prescriptions === true && rxRequirementMode(row.settings) === 'block',
    checksExpiry: featuresOf(row).expiry === true,
    isServed: isServed === true,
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
function saleFacts(db: Db, caller: Caller, sale: SaleInput, userId: string) {
  type Row = PricingStore & {
    settings: Record<string, string>
    parties: Record<string, NonNullable<SaleFacts['customer']> & { customer_type: string }>
    coupon: (CouponTerms & { id: string }) | null
    approved: number | null
    seller: { name: string; role: string; permissions: Record<string, boolean> } | null
    branch_id: string
    at: string
    day: string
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
           app.today() - app.local_date(moment.at) as days_off,
           to_char(app.now() at time zone s.time_zone, 'YYYY-MM-DD"T"HH24:MI:SS') as wall_clock,
           coalesce((select id from branches where id = ${sale.branch_id}), app.main_branch()) as branch_id
      from stores s cross join (select coalesce(${sale.created_at ?? null}::timestamptz, app.now()) as at) moment`
}

async function countCouponAndPoints(db: Db, sale: SaleInput, facts: SaleFacts): Promise<void> {
  if (facts.coupon)
    await db.query('update coupons set used_count = used_count + 1 where id = $1', [facts.coupon.id])
  if (!sale.customer_id) return
  const points = [
    { kind: 'redeem', points: -sale.loyalty_redeem },
    { kind: 'earn', points: earnedPoints(sale, facts) },
  ]
  for (const entry of points) {
    if (entry.points !== 0) await movePoints(db, { ...entry, customerId: sale.customer_id, saleId: sale.id })
  }
}

async function awaitTransfer(
  db: Db,
  sale: SaleInput,
  tenders: readonly Tender[],
  day: string,
): Promise<void> {
  const awaited = tenders.filter((tender) => tender.method !== 'cash')
  await db.query(
    `insert into transfer_reconciliations (sale_id, payment_method, amount, trx_last4, day)
     values ($1, $2, round($3::numeric, 4), $4, $5)`,
    [
      sale.id,
      sale.payment_method === 'split' ? 'split_bankak' : 'bankak',
      awaited.reduce((sum, tender) => sum + tender.amount, 0),
      transferDigits(sale) ?? '',
      day,
    ],
  )
}

/** What a sale from the queue would have been refused for, and the key under which the activity log keeps it. */
interface Warning {
  reason: string
  action: string
}

const warningActions: Readonly<Record<string, string>> = {
  out_of_stock: 'stock_negative_offline',
  expired: 'expired_batch_offline',
  expired_product: 'expired_sale_offline',
  underpriced: 'sale_underpriced',
}

/** What the log keeps of the sale. A queued one passes rules that hold for all others, so the log tells it apart. */
function activities(sale: SaleInput, warnings: readonly Warning[]): Activity[] {
  const facts = [invoiceMark, sale.total, sale.offline_synced && 'بيع بلا اتصال', sale.offline_ref]
  return [
    { action: 'sale_completed', details: facts.filter(Boolean).join(' — ') },
    ...[...Map.groupBy(sale.offline_synced ? warnings : [], (warning) => warning.action)].map(
      ([action, alike]) => ({
        action,
        details: `${invoiceMark}: ${alike.map(({ reason }) => reason).join(' · ')}`,
      }),
    ),
  ]
}
