import type { CouponTerms } from '#src/domain/cart/coupon.ts'
import { roundMoney } from '#src/domain/cart/rounding.ts'
import { recordActivity } from '../activity.ts'
import { type Caller, can, isAdmin } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { account, type EntryLine, firstOpenDay, postEntry, settle } from './ledger.ts'
import { nextInvoiceNumber } from './numbers.ts'
import { bundleComponents, modifierComponents, type SaleInput, type SaleItemInput } from './sale-input.ts'
import {
  type Batch,
  drawBatches,
  earnedPoints,
  goodsLeaving,
  hasManualDiscount,
  type SaleFacts,
  type SaleProduct,
  saleObjections,
} from './sale-rules.ts'
import { correctClosedShift, shiftFor } from './shifts.ts'
import { moveStock } from './stock.ts'
import { type Tender, type TenderMethod, takeTender } from './tenders.ts'

export interface PostedSale {
  id: string
  sale_id: string
  invoice_number: string
  status: string
  reconciliation_status: string | null
  trx_last4: string | null
  total: number
  paid: number
  change_amount: number
  warnings: string[]
  duplicate: boolean
  offline_ref: string | null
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
  // Two windows may send the same sale at the same moment.
  await db.row`select pg_advisory_xact_lock(hashtextextended(${input.id}, 0))`
  const before = await postedBefore(db, input)
  if (before) return before
  if (items.length === 0) throw new Refusal('السلة فارغة — لا يوجد ما يُباع', { code: 'empty_cart' })

  const late = input.offline_synced
  const warnings: Warning[] = []
  const object = (reason: string, code = 'sale_refused') => {
    if (!late) throw new Refusal(reason, { code })
    warnings.push({ reason, action: warningActions[code] ?? 'sync' })
  }
  const context = await saleContext(db, caller, input)
  const { sale, userId, at, day, isPending } = context
  if (!context.isStaff) throw new Refusal('هذه الفاتورة تخص متجراً آخر', { status: 403, code: 'other_store' })
  if (sale.customer_id && !context.facts.customer) {
    if (!late) throw new Refusal('العميل غير موجود', { status: 409, code: '23503' })
    await db.query(
      `insert into customers (id, name, is_placeholder) values ($1, $2, true) on conflict (tenant_id, id) do nothing`,
      [sale.customer_id, 'عميل بانتظار المزامنة'],
    )
    context.facts.customer = { name: '', balance: 0, credit_limit: 0, loyalty_points: 0 }
  }
  for (const reason of saleObjections(sale, items, context.facts)) object(reason)

  const goods = await takeGoods(db, items, late, object)
  const bookingDay = await firstOpenDay(db, day)
  if (bookingDay !== day) object('الفترة المالية مقفلة — لا يمكن الترحيل بهذا التاريخ', 'period_locked')
  const shiftId = await shiftFor(db, { shiftId: sale.shift_id, userId, at })

  const number = await nextInvoiceNumber(db)
  const status = isPending ? 'pending' : 'completed'
  const cogs = goods.costs.reduce((sum, line) => sum + line.cost, 0)
  const header = JSON.stringify({
    ...sale,
    invoice_number: number,
    status,
    user_id: userId,
    posted_by: caller.userId,
    shift_id: shiftId,
    branch_id: context.branchId,
    coupon_id: context.facts.coupon?.id ?? null,
    cogs,
    day,
    created_at: at,
  })
  const lines = JSON.stringify(
    items.map((item, position) => ({
      ...item,
      position,
      // A product that was deleted since keeps its name on the line.
      product_id: item.product_id && goods.products.has(item.product_id) ? item.product_id : null,
      cost_price: unitCost(item, goods.costs),
    })),
  )
  const drawn = JSON.stringify(goods.draws.filter((draw) => draw.batchId))
  await db.rows`
  with sale as (
    insert into sales (id, invoice_number, status, customer_id, user_id, posted_by, shift_id, branch_id, subtotal, discount,
      tax, extra_fee, total, paid, change_amount, cogs, payment_method, payment_details, due_date, sale_channel, notes,
      prev_balance, coupon_id, coupon_code, credit_party_id, credit_party_amount, offline_ref, meta, day, created_at)
    select id, invoice_number, status, customer_id, user_id, posted_by, shift_id, branch_id, subtotal, discount, tax,
      extra_fee, app.money(total), paid, change_amount, round(cogs, 4), payment_method, payment_details, due_date, sale_channel,
      notes, prev_balance, coupon_id, coupon_code, credit_party_id, credit_party_amount, offline_ref, meta, day, created_at
      from jsonb_populate_record(null::sales, ${header}::jsonb)
    returning id
  ), items as (
    insert into sale_items (id, sale_id, position, product_id, product_name, quantity, free_qty, unit_name, unit_price,
      cost_price, discount, total, tax_rate_id, tax_rate, tax_amount, serials_json, meta)
    select i.id, sale.id, position, product_id, product_name, quantity, free_qty, unit_name, unit_price,
      round(cost_price, 4), discount, total, tax_rate_id, tax_rate, tax_amount, nullif(serials_json, 'null'), nullif(meta, 'null')
      from jsonb_populate_recordset(null::sale_items, ${lines}::jsonb) i cross join sale
    returning id
  )
  insert into sale_item_batches (sale_item_id, batch_id, qty)
  select d."itemId", d."batchId", d.quantity
    from jsonb_to_recordset(${drawn}::jsonb) as d ("itemId" uuid, "batchId" uuid, quantity numeric)`
  const stock = await moveStock(
    db,
    { type: 'sale', sourceId: sale.id, sourceLabel: number, userId, at, alreadyHappened: late },
    goods.draws.map((draw) => ({
      productId: draw.productId,
      branchId: context.branchId,
      batchId: draw.batchId,
      lineId: draw.itemId,
      quantity: -draw.quantity,
    })),
  )
  for (const product of stock) {
    if (product.stock_qty >= 0) continue
    const reason = `رصيد المنتج «${product.name}» أصبح سالباً: ${product.stock_qty}`
    warnings.push({ reason, action: 'stock_negative_offline' })
  }
  await sellSerials(db, sale, items, goods.products, day, object)
  await countCouponAndPoints(db, sale, items, context.facts)

  await takeTender(
    db,
    { sourceType: 'sale', sourceId: sale.id, userId, shiftId, day, at },
    // The bank transfer counts when somebody has found it on the account; cash is in the drawer at once.
    saleTenders(sale, context.decimals).filter((tender) => !isPending || tender.method === 'cash'),
  )
  if (isPending) await awaitTransfer(db, sale, day)
  else await bookSale(db, sale.id, bookingDay)
  await correctClosedShift(db, shiftId)
  if (sale.held_id) await db.query(`delete from sales where id = $1 and status = 'held'`, [sale.held_id])
  await recordWarnings(db, sale.id, number, warnings)
  return answer(sale, { number, status, warnings: warnings.map(({ reason }) => reason), duplicate: false })
}

function answer(
  sale: SaleInput,
  posted: { number: string; status: string; warnings: string[]; duplicate: boolean },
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
  }
}

const transferDigits = (sale: SaleInput): string | null => {
  const digits = sale.meta?.trx_last4 ?? sale.payment_details?.trx_last4
  return typeof digits === 'string' ? digits : null
}

/** The first number again, and nothing changes but a missing provisional number. */
async function postedBefore(db: Db, sale: SaleInput): Promise<PostedSale | null> {
  const row = await db.row<{ invoice_number: string; status: string }>`
    select invoice_number, status from sales where id = ${sale.id}`
  if (!row) return null
  if (sale.offline_ref) {
    await db.query('update sales set offline_ref = $2 where id = $1 and offline_ref is null', [
      sale.id,
      sale.offline_ref,
    ])
  }
  return answer(sale, { number: row.invoice_number, status: row.status, warnings: [], duplicate: true })
}

interface SaleContext {
  /** The sale with its total rounded, once, to the currency's decimals. */
  sale: SaleInput
  facts: SaleFacts
  userId: string
  isStaff: boolean
  at: string
  day: string
  branchId: string
  decimals: number
  isPending: boolean
}

async function saleContext(db: Db, caller: Caller, sale: SaleInput): Promise<SaleContext> {
  // Only a queue speaks for somebody else: whoever is signed in when the connection returns sends it.
  const userId = (sale.offline_synced && sale.user_id) || caller.userId
  const row = await db.row<{
    settings: Record<string, string>
    customer: SaleFacts['customer']
    coupon: (CouponTerms & { id: string }) | null
    has_approval: boolean
    is_staff: boolean
    country: string
    decimals: number
    branch_id: string
    at: string
    day: string
    days_off: number
    wall_clock: string
    total: number
    share: number
  }>`
    select (select coalesce(jsonb_object_agg(key, value), '{}') from settings
             where key in ('require_supervisor_pin', 'credit_limit_mode', 'loyalty_enabled', 'loyalty_earn_rate',
                           'loyalty_redeem_value', 'loyalty_redeem_rate', 'backdate_sales_enabled')) as settings,
           (select to_jsonb(c) from (select name, balance, credit_limit, loyalty_points from customers
                                      where id = ${sale.customer_id} for update) c) as customer,
           (select to_jsonb(c) from (select id, discount_type, discount_value, min_amount, max_uses, used_count, is_active,
                                            expires_at from coupons where code = upper(${sale.coupon_code}) for update) c) as coupon,
           exists (select from approvals where cashier_id = ${caller.userId} and used_at is null
                    and action in ('pos_line_discount', 'pos_invoice_discount')
                    and created_at > now() - interval '12 hours') as has_approval,
           exists (select from staff where user_id = ${userId}) as is_staff,
           s.country, s.decimals, moment.at, app.local_date(moment.at) as day,
           app.today() - app.local_date(moment.at) as days_off, app.money(${sale.total}::numeric) as total,
           app.money(${sale.credit_party_amount}::numeric) as share,
           to_char(now() at time zone s.time_zone, 'YYYY-MM-DD"T"HH24:MI:SS') as wall_clock,
           coalesce((select id from branches where id = ${sale.branch_id}), app.main_branch()) as branch_id
      from stores s cross join (select coalesce(${sale.created_at ?? null}::timestamptz, now()) as at) moment`
  if (!row) throw new Refusal('المتجر غير موجود', { status: 404 })
  return {
    sale: { ...sale, total: row.total, credit_party_amount: row.share },
    userId,
    isStaff: row.is_staff,
    at: row.at,
    day: row.day,
    branchId: row.branch_id,
    decimals: row.decimals,
    isPending: isTransfer(sale, row.country),
    facts: {
      settings: row.settings,
      customer: row.customer,
      coupon: row.coupon,
      hasApproval: row.has_approval,
      mayDiscount: can(caller, 'price_edit'),
      isAdmin: isAdmin(caller),
      daysOff: row.days_off,
      now: new Date(row.wall_clock),
    },
  }
}

/** A bank transfer that the cashier has only seen on a phone. Where it is usual, the rest of a split sale is one too. */
const isTransfer = (sale: SaleInput, country: string): boolean =>
  sale.payment_method === 'bankak' ||
  (sale.payment_method === 'split' && country === 'SD' && Number(sale.payment_details?.bankak ?? 0) > 0)

/** What the customer handed over, without the change that went back. */
export function saleTenders(sale: SaleInput, decimals: number): Tender[] {
  const rounded = (amount: number) => roundMoney(amount, decimals)
  const due = rounded(sale.total - sale.credit_party_amount)
  if (sale.payment_method === 'split') {
    const details = sale.payment_details ?? {}
    const part = (key: string) => Math.max(0, Number(details[key] ?? 0) || 0)
    const cash = Math.min(part('cash'), due)
    const other: TenderMethod = part('bankak') > 0 ? 'bankak' : 'card'
    return [
      { method: 'cash', amount: rounded(cash) },
      { method: other, amount: rounded(due - cash) },
    ]
  }
  const method = sale.payment_method === 'credit' ? 'cash' : sale.payment_method
  // Paid and total travel with four decimals: less than the smallest coin is nothing owed.
  const isPaid = due - sale.paid < 0.9 / 10 ** decimals
  return [{ method, amount: isPaid ? due : rounded(sale.paid) }]
}

interface Goods {
  products: Map<string, SaleProduct>
  draws: ReturnType<typeof drawBatches>['draws']
  costs: { itemId: string; cost: number }[]
}

/** Locks what the sale touches and says what leaves the shelf, from which batches and at which cost. */
async function takeGoods(
  db: Db,
  items: readonly SaleItemInput[],
  late: boolean,
  object: (reason: string, code?: string) => void,
): Promise<Goods> {
  const sold = items.flatMap((item) => item.product_id ?? [])
  const ingredients = await db.rows<{ parent: string; product_id: string; qty: number }>`
    select parent_product_id as parent, component_product_id as product_id, qty
      from product_components where kind = 'recipe' and parent_product_id = any(${sold}::uuid[])`
  const recipes = Map.groupBy(ingredients, (row) => row.parent)
  const parts = items.flatMap((item) => [
    ...bundleComponents(item.meta?.bundle_components).map((part) => part.product_id),
    ...modifierComponents(item.meta?.modifiers).map((part) => part.component_product_id),
  ])
  const ids = [...new Set([...sold, ...parts, ...ingredients.map((row) => row.product_id)])]
  const rows = await db.rows<SaleProduct>`
    select id, name, cost_price, is_service, is_active, track_batch, warranty_months
      from products where id = any(${ids}::uuid[]) order by id for update`
  const products = new Map(rows.map((product) => [product.id, product]))
  for (const item of items) {
    if (!item.product_id || !products.has(item.product_id))
      object(`المنتج «${item.product_name}» لم يعد موجوداً`)
  }

  const goods = goodsLeaving(items, products, recipes)
  const tracked = [...new Set(goods.map((part) => part.productId))].filter(
    (id) => products.get(id)?.track_batch,
  )
  const batches =
    tracked.length === 0
      ? []
      : await db.rows<Batch>`
          select id, product_id, qty, coalesce(expiry_date < app.today(), false) as is_expired
            from product_batches where product_id = any(${tracked}::uuid[]) and qty > 0
           order by product_id, expiry_date nulls last, created_at for update`
  const picks = new Map(items.map((item) => [item.id, item.batch_picks ?? []]))
  const { draws, short, expired } = drawBatches(goods, picks, (id) => tracked.includes(id), batches, late)
  const nameOf = (id: string) => products.get(id)?.name ?? ''
  for (const id of short) object(`كمية الدفعات الصالحة غير كافية للصنف «${nameOf(id)}»`, 'out_of_stock')
  for (const id of expired) object(`الصنف «${nameOf(id)}» منتهي الصلاحية`, 'expired')
  return {
    products,
    draws,
    costs: draws.map((draw) => ({
      itemId: draw.itemId,
      cost: draw.quantity * (products.get(draw.productId)?.cost_price ?? 0),
    })),
  }
}

function unitCost(item: SaleItemInput, costs: Goods['costs']): number {
  const units = item.quantity + item.free_qty
  const cost = costs.reduce((sum, line) => (line.itemId === item.id ? sum + line.cost : sum), 0)
  return units > 0 ? cost / units : 0
}

async function sellSerials(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  products: Goods['products'],
  day: string,
  object: (reason: string, code?: string) => void,
): Promise<void> {
  const wanted = items.flatMap((item) =>
    (item.serials_json ?? []).map((serial) => ({
      serial,
      product_id: item.product_id,
      months: Math.ceil(products.get(item.product_id ?? '')?.warranty_months ?? 0),
    })),
  )
  if (wanted.length === 0) return
  const sold = await db.rows<{ serial: string }>`
    update serial_numbers s
       set status = 'sold', sale_id = ${sale.id}, refund_id = null,
           warranty_until = case when w.months > 0 then (${day}::date + make_interval(months => w.months))::date end
      from jsonb_to_recordset(${JSON.stringify(wanted)}::jsonb) as w (serial text, product_id uuid, months int)
     where s.product_id = w.product_id and s.serial = w.serial and s.status = 'in_stock'
    returning s.serial`
  const found = new Set(sold.map((row) => row.serial))
  const tracked = await db.rows<{ serial: string }>`
    select serial from serial_numbers s where (product_id, serial) in
      (select product_id, serial from jsonb_to_recordset(${JSON.stringify(wanted)}::jsonb) as w (serial text, product_id uuid))`
  // A serial that nobody ever received is only a note on the line; one that is known must be in stock.
  for (const { serial } of tracked) {
    if (!found.has(serial)) object(`الرقم التسلسلي ${serial} غير متاح للبيع`, 'serial_taken')
  }
}

async function countCouponAndPoints(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  facts: SaleFacts,
): Promise<void> {
  if (facts.coupon)
    await db.query('update coupons set used_count = used_count + 1 where id = $1', [facts.coupon.id])
  if (facts.hasApproval && hasManualDiscount(sale, items, facts)) {
    await db.query(
      `update approvals set used_at = now() where cashier_id = app.user_id() and used_at is null
          and action in ('pos_line_discount', 'pos_invoice_discount')`,
    )
  }
  if (!sale.customer_id) return
  const points = [
    { kind: 'redeem', points: -sale.loyalty_redeem },
    { kind: 'earn', points: earnedPoints(sale, facts) },
  ]
  for (const entry of points) {
    if (entry.points !== 0) await movePoints(db, { ...entry, customerId: sale.customer_id, saleId: sale.id })
  }
}

/** The only way that loyalty points change. */
export async function movePoints(
  db: Db,
  entry: { customerId: string; saleId?: string | null; kind: string; points: number; note?: string | null },
): Promise<number> {
  const balance = await db.value<number>`
    with moved as (
      update customers set loyalty_points = loyalty_points + round(${entry.points}::numeric, 4) where id = ${entry.customerId}
      returning loyalty_points
    )
    insert into loyalty_point_entries (customer_id, sale_id, kind, points, balance_after, note)
    select ${entry.customerId}, ${entry.saleId ?? null}, ${entry.kind}, round(${entry.points}::numeric, 4), loyalty_points,
           ${entry.note ?? null} from moved
    returning balance_after`
  return balance ?? 0
}

async function awaitTransfer(db: Db, sale: SaleInput, day: string): Promise<void> {
  const cash = sale.payment_method === 'split' ? Number(sale.payment_details?.cash ?? 0) : 0
  await db.query(
    `insert into transfer_reconciliations (sale_id, payment_method, amount, trx_last4, day)
     values ($1, $2, round($3::numeric, 4), $4, $5)`,
    [
      sale.id,
      sale.payment_method === 'split' ? 'split_bankak' : 'bankak',
      sale.total - sale.credit_party_amount - cash,
      transferDigits(sale) ?? '',
      day,
    ],
  )
}

/** The entries of a completed sale: what it brought in, and what its goods had cost. */
export async function bookSale(db: Db, saleId: string, date: string): Promise<void> {
  const sale = await db.row<{
    invoice_number: string
    user_id: string | null
    customer_id: string | null
    total: number
    discounts: number
    tax: number
    extra_fee: number
    cogs: number
    credit_party_id: string | null
    credit_party_amount: number
    due_date: string
    tenders: { account: string; amount: number }[]
  }>`
    select invoice_number, user_id, customer_id, total, tax, extra_fee, cogs, credit_party_id, credit_party_amount,
           discount + (select coalesce(sum(discount), 0) from sale_items where sale_id = s.id) as discounts,
           coalesce(due_date, day + coalesce(substring(app.setting('acct.default_due_days') from '^\d{1,3}')::int, 30)) as due_date,
           (select coalesce(jsonb_agg(jsonb_build_object('account', account_code, 'amount', amount)), '[]')
              from tenders where source_id = s.id and source_type = 'sale') as tenders
      from sales s where id = ${saleId}`
  if (!sale) return
  const receivable = (partyId: string | null, debit: number): EntryLine => ({
    account: account.receivables,
    debit,
    partyType: partyId ? 'customer' : null,
    partyId,
    dueDate: sale.due_date,
  })
  const paid = sale.tenders.reduce((sum, tender) => sum + tender.amount, 0)
  const entry = await postEntry(db, {
    sourceType: 'sale',
    sourceId: saleId,
    date,
    userId: sale.user_id,
    description: `فاتورة مبيعات ${sale.invoice_number}`,
    lines: [
      ...sale.tenders.map((tender) => ({ account: tender.account, debit: tender.amount })),
      receivable(sale.credit_party_id, sale.credit_party_amount),
      // What nobody paid is owed, by the customer when there is one.
      receivable(sale.customer_id, sale.total - sale.credit_party_amount - paid),
      { account: account.salesDiscounts, debit: sale.discounts },
      { account: account.vatPayable, credit: sale.tax },
      { account: account.serviceFees, credit: sale.extra_fee },
      { account: account.salesRevenue, balances: true },
    ],
  })
  if (entry && sale.total > paid) await settle(db, entry.id)
  await postEntry(db, {
    sourceType: 'sale_cogs',
    sourceId: saleId,
    date,
    userId: sale.user_id,
    description: `تكلفة فاتورة ${sale.invoice_number}`,
    lines: [
      { account: account.cogs, debit: sale.cogs },
      { account: account.inventory, credit: sale.cogs },
    ],
  })
}

/** What a sale from the queue would have been refused for, and the key under which the activity log keeps it. */
interface Warning {
  reason: string
  action: string
}

const warningActions: Readonly<Record<string, string>> = {
  out_of_stock: 'stock_negative_offline',
  expired: 'expired_batch_offline',
}

async function recordWarnings(
  db: Db,
  saleId: string,
  number: string,
  warnings: readonly Warning[],
): Promise<void> {
  for (const [action, alike] of Map.groupBy(warnings, (warning) => warning.action)) {
    const details = `${number}: ${alike.map(({ reason }) => reason).join(' · ')}`
    await recordActivity(db, { action, entityType: 'sale', entityId: saleId, details })
  }
}
