/*
 * Turns one sale into its lasting records: stock movements, the invoice row, payments, book
 * entries, points and a number. postSale first locks the sale and looks for an earlier posting,
 * then gathers the documents, the order and the context, checks people, prices and goods, and only
 * then hands over and takes the money. The sale is replaced by an enriched copy several times on
 * the way, so each step has to be given the latest one. Objections are collected in one object
 * shared by the steps, and its warnings end up in both the log and the reply.
 */
import { round4, roundMoney } from '#src/core/rounding.ts'
import { expiryRefusal } from '#src/domain/catalogue/expiry.ts'
import { rxBlockReason } from '#src/domain/catalogue/medical.ts'
import type { Activity } from '../../activity.ts'
import type { Caller } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { firstOpenDay } from '../books/ledger.ts'
import { countWarranties, invoiceNumber } from '../books/numbers.ts'
import { correctCounts } from '../goods/counts.ts'
import { lockDocument } from '../lock-document.ts'
import { tellOfDeposits } from '../money/deposits.ts'
import { looseCashOfSale } from '../money/loose-cash.ts'
import { correctClosedShift, madeAtTill, shiftFor } from '../money/shifts.ts'
import { type Made, type Tender, takeTender } from '../money/tenders.ts'
import { orderOfSale, payOrder, withPresentTable } from '../orders/order-of-sale.ts'
import { nameInvoiceOnOrder } from '../orders/order-payment.ts'
import { runningClock } from '../orders/table-sessions.ts'
import { spendDiscountApproval } from '../prices/price-rights.ts'
import { measureSale, missingApproval } from '../prices/sale-measure.ts'
import { isOwnAccount, leftOpen, type SaleInput, type SaleItemInput } from '../sale-input.ts'
import { registerDrugs } from './controlled-drugs.ts'
import { tellOfClock } from './device-clock.ts'
import { payExchange } from './exchange.ts'
import { withPolicyNumbers } from './insured-claim.ts'
import { movePoints } from './loyalty.ts'
import { activitiesOfSale, type Objections, objectionsTo } from './objections.ts'
import { closeDocuments, documentsOfSale, type NamedDocument } from './paid-documents.ts'
import { forgetParked } from './parked-carts.ts'
import { type PostedSale, saleReply, transferDigits } from './posted-sale.ts'
import { assertNotRefused } from './refused.ts'
import { postedBefore } from './repeated-sale.ts'
import { bookDeposit, bookSale } from './sale-booking.ts'
import { type SaleContext, saleContext } from './sale-context.ts'
import { type Goods, moveSold, sellSerials, takeGoods } from './sale-goods.ts'
import { raisedShare, waivedService } from './sale-payers.ts'
import { earnedPoints, saleObjections } from './sale-rules.ts'
import { warrantiesOf, withWarranties } from './warranties.ts'
import { writeSale } from './write-sale.ts'

/**
 * Posts one sale with everything that follows from it. Made online it is refused when something speaks against it; from
 * a device's queue it has already happened, and the same objections become warnings.
 */
export async function postSale(
  db: Db,
  caller: Caller,
  sale: SaleInput,
  items: readonly SaleItemInput[],
): Promise<PostedSale> {
  // The lock comes before the search for an earlier posting. Two copies of the same sale could
  // otherwise both find nothing and both be posted; this way the second waits and gets the first
  // one's answer.
  await lockSale(db, sale)
  const before = await postedBefore(db, sale, items)
  if (before) return before
  await assertPostable(db, sale, items)

  const objections = objectionsTo(sale)
  const documents = await documentsOfSale(db, sale, objections.object)
  const order = await orderOfSale(db, sale, items, objections.object)
  if (order) sale = { ...sale, meta: withPresentTable(sale, order) }
  const context = await saleContext(db, caller, sale, items, order?.settled ?? [])
  // Rounded before anything is checked or written, so that the price check, the invoice row and
  // the reply work with the same amounts.
  sale = await withPolicyNumbers(db, inWholeCoins(sale, context))
  await admitPeople(db, sale, context)
  const given = checkPrices(sale, items, context, objections)
  await tellOfOldSale(db, sale, context)
  // What payExchange answers beside the tenders overwrites fields of the sale, and the row, the
  // payment and the reply below use those. The prices were checked before that, with the amounts
  // as the till sent them.
  const { tenders, ...payer } = await payExchange(db, sale, context, objections.object)
  sale = { ...sale, ...payer }

  const goods = await checkGoods(db, sale, items, documents, context, objections)
  // From here on the steps get the context together with the day of the entries, the shift and the
  // status, which dayAndShift settles once for all of them.
  const booking = { ...context, ...(await dayAndShift(db, sale, context, objections)) }
  await handOver(db, sale, items, goods, booking, objections)
  await registerDrugs(db, sale, goods, documents)
  const onRecord = [
    ...(await closeDocuments(db, documents, sale, items, context)),
    ...raisedShare(sale, context.facts),
    ...waivedService(sale, items, context.facts),
  ]
  await spendApproval(db, sale, given, context, objections)
  await countCouponAndPoints(db, sale, context)
  const [loose] = await Promise.all([takePayment(db, sale, tenders, booking), forgetParked(db, sale)])
  const paid = order && (await payOrder(db, order, sale, context.facts.prices))
  // Asked only when this payment has closed the order and the order had a table. It has to come
  // before the warnings are written to the log below.
  const clock = paid?.status === 'closed' && paid.table_id && (await runningClock(db, paid.table_id, sale))
  if (clock) objections.warn(clock)

  const { warnings } = objections
  // The number is fetched late because the whole shop shares its counter, and because the log
  // entries that go with it need the complete warnings. What tellOfDeposits adds afterwards
  // reaches the reply but not these entries.
  const number = invoiceNumber(db, sale.id, [...activitiesOfSale(sale, warnings), ...onRecord, ...loose])
  if (paid) nameInvoiceOnOrder(db, paid.order_id, sale.id)
  const { status, shiftId } = booking
  // An own-account share waits only as long as the sale is pending: of a pending 100 with 30 on
  // the customer's account, 30 wait. For a completed sale, or a share that an insurer owes, it is
  // 0.
  const waits = booking.isPending && isOwnAccount(sale) ? sale.credit_party_amount : 0
  const deposits = await tellOfDeposits(db, documents, { decimals: context.decimals, waits })
  const told = [...warnings.map(({ reason }) => reason), ...deposits]
  return saleReply(sale, { number, status, shiftId, warnings: told, duplicate: false })
}

async function lockSale(db: Db, sale: SaleInput): Promise<void> {
  // The whole shop waits for the invoice counter, and need not wait for the disk as well.
  db.unlockEarly()
  // The last argument of set_config limits the setting to this transaction, so the connection
  // plans as usual for whoever uses it next.
  await Promise.all([
    lockDocument(db, sale.id),
    // Every statement of a sale finds its rows by their keys: planning each of them anew costs more than running it.
    db.row`select set_config('plan_cache_mode', 'force_generic_plan', true)`,
  ])
}

async function assertPostable(db: Db, sale: SaleInput, items: readonly SaleItemInput[]): Promise<void> {
  // Sales of the till are sent again until they are booked; the other half of an exchange never is.
  if (sale.exchange_refund_id) await assertNotRefused(db, sale.id)
  // Thrown rather than collected as an objection, so an empty cart is refused from a queue as
  // well: there is nothing that could be posted with a warning.
  if (items.length === 0) throw new Refusal('السلة فارغة — لا يوجد ما يُباع', { code: 'empty_cart' })
}

/** The till's own function: rounded in another way, a sum that lies on the half would differ from the receipt. */
function inWholeCoins(sale: SaleInput, { decimals }: SaleContext): SaleInput {
  // With two decimals 19.996 becomes 20. The subtotal, the discount and paid keep the digits they
  // came with.
  const money = (amount: number) => roundMoney(amount, decimals)
  return {
    ...sale,
    total: money(sale.total),
    tax: money(sale.tax),
    extra_fee: money(sale.extra_fee),
    credit_party_amount: money(sale.credit_party_amount),
  }
}

/** A customer whom a device has made comes after the sale when their own record is still under way. */
async function admitPeople(db: Db, sale: SaleInput, { cashier, missingParties }: SaleContext): Promise<void> {
  // Another store's invoice is refused even from a queue, unlike a missing customer, for whom a
  // placeholder can stand in.
  if (cashier === null) throw new Refusal('هذه الفاتورة تخص متجراً آخر', { status: 403, code: 'other_store' })
  for (const id of missingParties) {
    if (!sale.offline_synced) throw new Refusal('العميل غير موجود', { status: 409, code: '23503' })
    // The placeholder gives the sale a customer to refer to. If the real record arrives first, the
    // conflict clause leaves it untouched, so its name is never overwritten by this one.
    await db.query(
      `insert into customers (id, name, is_placeholder) values ($1, $2, true) on conflict (tenant_id, id) do nothing`,
      [id, 'عميل بانتظار المزامنة'],
    )
  }
}

/** Answers what the cashier has given away, for which somebody may have to answer. */
function checkPrices(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  { facts, served }: SaleContext,
  { object, warn }: Objections,
): number {
  for (const { reason, details } of saleObjections(sale, items, facts)) object(reason, undefined, details)
  const measured = measureSale(sale, items, facts)
  if (measured.objection) {
    const { reason, fault, code, details, due } = measured.objection
    if (!sale.offline_synced) throw new Refusal(reason, { code, details })
    // The two totals are named only when the sale asks too little: 90 where 100 is due reads as 90
    // instead of 100, followed by the fault. Otherwise the fault stands alone.
    warn(due > sale.total ? `الإجمالي ${sale.total} بدل ${due} — ${fault}` : fault, 'underpriced')
  }
  // A line without a product_id is treated like one whose product is gone. Lines already served
  // get a warning even online, since refusing them would not bring the goods back.
  for (const { id, product_id: product, product_name: name } of items) {
    if (product && facts.prices.products.has(product)) continue
    const complain = served.has(id) ? warn : object
    complain(`المنتج «${name}» لم يعد موجوداً`)
  }
  // Money left open counts as given away too: a discount of 5 with 3 unpaid makes 8. spendApproval
  // uses up an approval only when this is above zero.
  return measured.given + leftOpen(sale, facts.smallChange)
}

async function tellOfOldSale(db: Db, sale: SaleInput, { facts, cashier, day }: SaleContext): Promise<void> {
  // One day's difference passes without a word. A date ahead of the store's today makes daysOff
  // negative and returns here as well.
  if (!sale.offline_synced || facts.daysOff <= 1) return
  const text = `${cashier}: وصلت اليوم فواتير مؤرخة ${day} — إن لم يكن الجهاز بلا اتصال منذ ذلك اليوم فساعته خاطئة`
  await tellOfClock(db, 'فواتير بتاريخ قديم', text)
}

/** What leaves the shelf, and whether it may: by its stock, its prescription and its date. */
async function checkGoods(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  documents: readonly NamedDocument[],
  { facts, served, asksPrescription, checksExpiry, soldOn }: SaleContext,
  { object, warn }: Objections,
): Promise<Goods> {
  const isLate = sale.offline_synced || served.size > 0
  // Milder only if all the lines concerned were served. One line that is still to be handed over
  // is enough for a real objection.
  const objectTo = (lines: readonly string[]) => (lines.every((id) => served.has(id)) ? warn : object)
  const goods = await takeGoods(db, items, facts.prices, { isLate, soldOn }, objectTo)
  // Pieces are matched to products by object identity, here and in the filter below, so the pieces
  // of one product must share one object; otherwise an expired product would be reported more than
  // once.
  const products = new Set(goods.handedOver.map(({ product }) => product))
  if (asksPrescription && !documents.some(({ kind }) => kind === 'prescription')) {
    // All the names go into a single objection, so the cashier hears of every product that needs a
    // prescription at once.
    const names = [...products].flatMap((product) => (product.needs_prescription ? product.name : []))
    if (names.length > 0) object(rxBlockReason(names), 'needs_prescription')
  }
  if (checksExpiry) {
    for (const product of products) {
      const expired = expiryRefusal(product, soldOn)
      const lines = goods.handedOver.filter((piece) => piece.product === product).map(({ itemId }) => itemId)
      if (expired) objectTo(lines)(expired, 'expired_product')
    }
  }
  return goods
}

interface Booking extends SaleContext {
  /** The day of its entries: the first open one, where its own is closed. */
  bookingDay: string
  /** Whose drawer has its cash. */
  shiftId: string | null
  /**
   * Settled once by madeAtTill and given to both shiftFor and takeTender, so that the shift and
   * the payment rest on the same answer.
   */
  made: Made
  status: 'pending' | 'completed'
}

async function dayAndShift(
  db: Db,
  sale: SaleInput,
  { day, userId, rungAt, isClaimed, isAhead, isPending }: SaleContext,
  { object, warn }: Objections,
): Promise<Pick<Booking, 'bookingDay' | 'shiftId' | 'made' | 'status'>> {
  const bookingDay = await firstOpenDay(db, day)
  // Online a locked period stops the sale. From a queue it goes on, with its entries on the first
  // open day, while the invoice keeps its own.
  if (bookingDay !== day) object('الفترة المالية مقفلة — لا يمكن الترحيل بهذا التاريخ', 'period_locked')
  const made = madeAtTill(sale, rungAt, sale.offline_synced)
  const shiftId = isClaimed
    ? null
    : await shiftFor(db, { userId, at: rungAt, till: sale, made, isSale: true })
  if (isAhead) warn(clockAhead)
  // A claimed sale has no shift at all, so it gets this warning instead of one about a closed
  // shift. For the others, a different shift means the cash went to another open drawer, and null
  // means that no drawer has it.
  if (isClaimed) warn(unsigned)
  else if (sale.shift_id && shiftId !== sale.shift_id) warn(shiftId ? closedShift : noShift)
  return { bookingDay, shiftId, made, status: isPending ? 'pending' : 'completed' }
}

const clockAhead = 'ساعة الجهاز متقدمة — سُجّلت الفاتورة بوقت وصولها إلى الخادم'
const closedShift = 'الوردية التي على هذا الجهاز أُغلقت — احتُسبت الفاتورة في ورديتك المفتوحة'
const unsigned = 'أرسل هذه الفاتورة غير من باعها، وليس عليها توقيعه — لم يُحتسب نقدها في أي درج'
const noShift = 'الوردية التي على هذا الجهاز أُغلقت — افتح وردية جديدة، فنقد هذه الفاتورة لم يُحتسب في أي درج'

/** The goods leave, and the sale stands in the books with what they cost and are promised with. */
async function handOver(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  goods: Goods,
  { userId, branchId, at, served, ...booking }: Booking,
  { object, warn }: Objections,
): Promise<void> {
  const { draws, products } = goods
  if (sale.offline_synced) await correctCounts(db, at, branchId, draws)
  const source = {
    type: 'sale',
    sourceId: sale.id,
    userId,
    at,
    day: booking.bookingDay,
    alreadyHappened: sale.offline_synced,
    isLocked: true,
  }
  const stock = await moveSold(db, source, branchId, draws, served)
  // Counted from the day of the sale and not from that of its entries, so a locked period does not
  // lengthen a warranty.
  const warranties = warrantiesOf(sale, items, products, booking.day)
  // A pending sale has no booked_on yet. The values in stock are negative for goods that leave,
  // hence the minus sign in cogs: -30 and -12 become a cost of 42.
  const row = {
    ...sale,
    status: booking.status,
    user_id: userId,
    posted_by: booking.postedBy,
    shift_id: booking.shiftId,
    branch_id: branchId,
    coupon_id: booking.facts.coupon?.id ?? null,
    source_id: sale.source_document?.id ?? null,
    day: booking.day,
    booked_on: booking.isPending ? null : booking.bookingDay,
    created_at: at,
    rung_at: booking.rungAt,
    // What left the stock account, in whole coins.
    cogs: -stock.reduce((sum, product) => sum + product.value, 0),
    meta: withWarranties(sale, items, warranties),
  }
  await writeSale(db, row, items, goods, warranties)
  const ends = [...warranties.values()].map(({ until }) => until)
  countWarranties(db, ends, 1)
  // The goods are already drawn at this point, so stock below zero is a warning even for a sale
  // made online.
  for (const product of stock) {
    if (product.stock_qty >= 0) continue
    warn(`رصيد المنتج «${product.name}» أصبح سالباً: ${product.stock_qty}`, 'out_of_stock')
  }
  await sellSerials(db, sale, items, warranties, object)
}

async function spendApproval(
  db: Db,
  sale: SaleInput,
  given: number,
  { facts }: SaleContext,
  { object }: Objections,
): Promise<void> {
  if (facts.approved === null || given <= 0) return
  // The approval was read with the context but is used up only here. Null means that none could be
  // spent any more, which counts as if it had never been given.
  if ((await spendDiscountApproval(db, [sale.id])) === null) object(missingApproval)
}

async function countCouponAndPoints(db: Db, sale: SaleInput, { facts }: SaleContext): Promise<void> {
  // Added up by the database itself, so that two sales with the same coupon do not overwrite each
  // other's count. It stands before the return because a coupon also counts without a customer.
  if (facts.coupon)
    await db.query('update coupons set used_count = used_count + 1 where id = $1', [facts.coupon.id])
  if (!sale.customer_id) return
  // Redeemed points go out before earned ones come in. Redeeming 50 on a total of 200 at a rate of
  // 2 gives -50 and 4; zero entries are skipped.
  const points = [
    { kind: 'redeem', points: -sale.loyalty_redeem },
    { kind: 'earn', points: earnedPoints(sale, facts) },
  ]
  for (const entry of points) {
    if (entry.points !== 0) await movePoints(db, { ...entry, customerId: sale.customer_id, saleId: sale.id })
  }
}

/** The money and its entries. Answers what the log should say of cash that no drawer answers for. */
async function takePayment(
  db: Db,
  sale: SaleInput,
  tenders: readonly Tender[],
  { userId, isClaimed, isPending, shiftId, made, day, bookingDay, at }: Booking,
): Promise<Activity[]> {
  const cash = tenders.filter((tender) => tender.method === 'cash')
  await takeTender(
    db,
    {
      sourceType: 'sale',
      sourceId: sale.id,
      userId,
      shiftId,
      till: sale,
      made,
      day,
      at,
    },
    // The bank transfer counts when somebody has found it on the account; cash is in the drawer at once.
    isPending ? cash : tenders,
  )
  // A pending sale books what it has so far with bookDeposit and lists the rest as awaited;
  // bookSale is for a sale whose tenders have all been taken.
  if (isPending) {
    await awaitTransfer(db, sale, tenders, day)
    await bookDeposit(db, sale.id, bookingDay)
  } else await bookSale(db, sale.id, bookingDay)
  await correctClosedShift(db, shiftId)
  // With a customer the rest goes on their account, so nothing is unexplained. Without one, 98
  // paid of 100 leaves 2 for the log to account for.
  const unpaid = sale.customer_id ? 0 : round4(sale.total - sale.credit_party_amount - sumOf(tenders))
  return looseCashOfSale(db, { userId, isClaimed, shiftId, cash: sumOf(cash), unpaid })
}

/**
 * Rounding removes the traces of binary fractions: 0.1 and 0.2 would otherwise add up to slightly
 * more than 0.3.
 */
const sumOf = (tenders: readonly Tender[]) => round4(tenders.reduce((sum, tender) => sum + tender.amount, 0))

async function awaitTransfer(
  db: Db,
  sale: SaleInput,
  tenders: readonly Tender[],
  day: string,
): Promise<void> {
  // Exactly the tenders that takePayment held back. Of a split 100 with 40 in cash, one row waits
  // for the other 60.
  const awaited = tenders.filter((tender) => tender.method !== 'cash')
  await db.query(
    `insert into transfer_reconciliations (sale_id, payment_method, amount, trx_last4, day)
     values ($1, $2, round($3::numeric, 4), $4, $5)`,
    [
      sale.id,
      sale.payment_method === 'split' ? 'split_bankak' : 'bankak',
      sumOf(awaited),
      transferDigits(sale) ?? '',
      day,
    ],
  )
}
