import { randomUUID } from 'node:crypto'
import { round4 } from '#src/core/rounding.ts'
import {
  type GoodsHandedIn,
  planRefund,
  type RefundableSale,
  type RefundPart,
  type RefundPlan,
} from '#src/domain/sales/refund-plan.ts'
import { type Caller, momentOf } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { account, type EntryLine, lockParties, postEntry, settle } from '../books/ledger.ts'
import { countRefund, nextNumber } from '../books/numbers.ts'
import { type Taxed, vatLines } from '../books/vat.ts'
import { bookCostDifference, type Movement, moveStock } from '../goods/stock.ts'
import { lockDocument } from '../lock-document.ts'
import { releaseDeposit } from '../money/deposits.ts'
import { correctClosedShift, shiftFor } from '../money/shifts.ts'
import { madeNow, type TillShift, takeTender } from '../money/tenders.ts'
import { registerDrugsBack } from './controlled-drugs.ts'
import { returnPoints } from './loyalty.ts'
import { lockDocumentsOf, reopenRefunded } from './paid-documents.ts'
import { countSalePromotions } from './promotion-days.ts'
import { assertNotRefused } from './refused.ts'
import { endWarranties } from './warranties.ts'

export interface RefundRequest extends TillShift {
  /** Made by the device: a refund that comes again after a lost answer carries it again. */
  id: string | null
  sale_id: string
  reason: string | null
  /** Where the goods are handed in; the branch that sold them when absent. */
  branch_id: string | null
  items: readonly GoodsHandedIn[]
}

/** A sale with what of it can still come back, as the refund dialog shows it and `planRefund` takes it. */
export async function refundableSale(db: Db, saleId: string): Promise<RefundableSale> {
  const sale = await db.row<RefundableSale>`
    select s.id, invoice_number, status, customer_id, credit_party_id, branch_id, subtotal, discount, tax, extra_fee, total,
           case when jsonb_typeof(s.meta -> 'service_charge') = 'number'
             then least(extra_fee, (s.meta ->> 'service_charge')::numeric) else 0 end as service_charge,
           credit_party_amount, app.decimals() as decimals, refunded.*,
           exists (select from paid_documents where sale_id = s.id and kind = 'prescription') as has_prescription,
           -- Without a customer it is what nobody paid and no refund has taken back yet.
           (select coalesce(sum(case when s.customer_id is null then l.debit else l.amount_residual end), 0)
                   - case when s.customer_id is null then refunded_debt else 0 end
              from journal_entries e join journal_entry_lines l on l.entry_id = e.id
             where e.source_id = s.id and e.source_type = 'sale' and l.debit > 0
               and case when s.customer_id is null then l.account_code = '5201'
                        else l.account_code = '1103' and l.party_id = s.customer_id end) as owed,
           (select coalesce(jsonb_agg(line order by position), '[]') from (
              select position, id, product_id, product_name, unit_name, quantity, unit_price, total, tax_rate, tax_amount,
                     quantity - coalesce((select sum(quantity) from refund_items where sale_item_id = i.id), 0) as remaining_qty,
                     (select coalesce(jsonb_agg(serial order by ordinality), '[]')
                        from jsonb_array_elements_text(coalesce(serials_json, '[]')) with ordinality s (serial, ordinality)
                       where not exists (select from refund_items where sale_item_id = i.id and serials_json ? serial)
                     ) as serials
                from sale_items i where sale_id = s.id) line) as lines
      from sales s cross join lateral (
        select coalesce(sum(total), 0) as refunded_total, coalesce(sum(tax), 0) as refunded_tax,
               coalesce(sum(credit_party_amount), 0) as refunded_party_amount, coalesce(sum(debt_amount), 0) as refunded_debt
          from refunds where sale_id = s.id) refunded
     where s.id = ${saleId} and status <> 'held'`
  if (!sale) throw notFound('الفاتورة غير موجودة')
  return sale
}

interface PostedRefund {
  id: string
  refund_number: string
  total: number
  cash: number
  off_debt: number
  /** What is back on the customer's own account. */
  deposit: number
  is_exchange: boolean
}

/** A refund as its first answer said it. */
export const bookedRefund = (db: Db, id: string) =>
  db.row<PostedRefund & { sale_id: string; exchange_sale_id: string | null }>`
    select r.id, refund_number, r.total, r.total - r.credit_party_amount - debt_amount as cash, debt_amount as off_debt,
           case when s.credit_party_id = s.customer_id then r.credit_party_amount else 0 end as deposit, is_exchange, sale_id,
           exchange_sale_id
      from refunds r join sales s on s.id = r.sale_id where r.id = ${id}`

/** The answer again; null for a refund that has not come before. With other goods it is another one, and refused. */
export async function refundedBefore(db: Db, request: RefundRequest): Promise<PostedRefund | null> {
  if (!request.id) return null
  await lockDocument(db, request.id)
  const booked = await bookedRefund(db, request.id)
  if (!booked) {
    await assertNotRefused(db, request.id)
    return null
  }
  const { sale_id: saleId, exchange_sale_id: _, ...answer } = booked
  const sent = request.items.filter((item) => item.quantity > 0)
  const lines = await db.rows<{ sale_item_id: string; product_id: string | null; quantity: number }>`
    select sale_item_id, product_id, quantity from refund_items where refund_id = ${request.id}`
  const back = (of: readonly { quantity: number }[]) => round4(of.reduce((sum, one) => sum + one.quantity, 0))
  const isKnown = ({ sale_item_id: line, product_id: product }: GoodsHandedIn) =>
    lines.some((known) => (line ? known.sale_item_id === line : known.product_id === product))
  if (saleId !== request.sale_id || back(sent) !== back(lines) || !sent.every(isKnown)) {
    const reason = `هذا المرتجع مسجَّل بالرقم ${answer.refund_number} بمبلغ ${answer.total} وبأصناف أخرى — افتح مرتجعاً جديداً`
    throw new Refusal(reason, { status: 409, code: 'refund_changed' })
  }
  return answer
}

export async function postRefund(db: Db, caller: Caller, request: RefundRequest): Promise<PostedRefund> {
  // The sale's row is the lock: two refunds of one sale wait for each other.
  const parties = await db.row<{ customer_id: string | null; credit_party_id: string | null }>`
    select customer_id, credit_party_id from sales where id = ${request.sale_id} for update`
  await lockDocumentsOf(db, request.sale_id)
  await lockParties(db, [parties?.customer_id ?? null, parties?.credit_party_id ?? null])
  const sale = await refundableSale(db, request.sale_id)
  if (sale.status !== 'completed') {
    throw new Refusal('لا يمكن إرجاع فاتورة ملغاة أو غير مكتملة', {
      status: 409,
      code: 'sale_not_refundable',
    })
  }
  const plan = planRefund(
    sale,
    request.items.filter((item) => item.quantity > 0),
  )
  assertPossible(plan)

  const id = request.id ?? randomUUID()
  const goods = await goodsComingBack(db, sale.id, plan.parts, request.branch_id ?? sale.branch_id)
  const moved = await moveStock(
    db,
    { type: 'refund', sourceId: sale.id, sourceLabel: sale.invoice_number },
    goods,
  )
  const cogs = round4(moved.reduce((sum, product) => sum + product.value, 0))
  await returnSerials(db, sale.id, id, plan.parts)
  await returnPoints(db, sale.id, plan.share, `مرتجع من فاتورة ${sale.invoice_number}`)

  const at = momentOf(caller)
  const shiftId = await shiftFor(db, { userId: caller.userId, at, made: madeNow })
  const number = await nextNumber(db, 'refund', 'RF')
  const written = await writeRefund(db, plan, {
    id,
    refund_number: number,
    sale_id: sale.id,
    shift_id: shiftId,
    branch_id: request.branch_id ?? sale.branch_id,
    cogs,
    reason: request.reason,
  })
  await registerDrugsBack(db, sale.id, false)
  const isWhole = ({ line, quantity }: RefundPart) => line.remaining_qty - quantity < 0.00005
  await endWarranties(
    db,
    sale.id,
    plan.parts.filter(isWhole).map(({ line }) => line.id),
  )
  countRefund(db, id)
  await countSalePromotions(db, sale.id, {
    day: written.day,
    sign: -1,
    part: {
      pieces: new Map(plan.parts.map(({ line, quantity }) => [line.id, quantity])),
      total: plan.total,
      isLast: plan.share > 0.9999,
    },
  })
  await reopenRefunded(db, sale.id)
  const accounts = await takeTender(
    db,
    {
      sourceType: 'refund',
      sourceId: id,
      userId: caller.userId,
      shiftId,
      till: request,
      made: madeNow,
      day: written.day,
    },
    [{ method: 'cash', amount: -plan.cash }],
  )
  const cash = accounts.get('cash') ?? account.cash
  await bookRefund(db, sale, plan, { id, number, cogs, day: written.day, cash })
  await bookCostDifference(db, { sourceId: id }, moved)
  await correctClosedShift(db, shiftId)
  return {
    id,
    refund_number: number,
    total: plan.total,
    cash: plan.cash,
    off_debt: plan.offDebt,
    deposit: plan.deposit,
    is_exchange: written.is_exchange,
  }
}

function assertPossible(plan: RefundPlan): void {
  const [serial] = plan.wrongSerials
  if (serial) {
    throw new Refusal(`الرقم التسلسلي ${serial} ليس ضمن الكمية المرتجعة من هذه الفاتورة`, {
      status: 409,
      code: 'serial_not_sold',
    })
  }
  if (plan.isTooMuch) {
    throw new Refusal('الكمية المرتجعة أكبر من المتبقي في الفاتورة', {
      status: 409,
      code: 'refund_exceeds_sale',
    })
  }
  if (plan.parts.length === 0) throw new Refusal('لا توجد كميات للإرجاع', { code: 'empty_refund' })
}

async function writeRefund(
  db: Db,
  plan: RefundPlan,
  refund: { id: string; [column: string]: unknown },
): Promise<{ day: string; is_exchange: boolean }> {
  const header = JSON.stringify({
    ...refund,
    subtotal: round4(plan.total - plan.tax),
    tax: plan.tax,
    total: plan.total,
    credit_party_amount: plan.toParty,
    debt_amount: plan.offDebt,
  })
  const lines = JSON.stringify(
    plan.parts.map(({ line, quantity, serials, net, tax }) => ({
      sale_item_id: line.id,
      quantity,
      serials_json: serials.length > 0 ? serials : null,
      tax_amount: round4(tax),
      total: round4(net + tax),
    })),
  )
  const written = await db.row<{ day: string; is_exchange: boolean }>`
    with refund as (
      insert into refunds (id, refund_number, sale_id, shift_id, branch_id, subtotal, tax, total, credit_party_amount,
        debt_amount, cogs, reason)
      select id, refund_number, sale_id, shift_id, branch_id, subtotal, tax, total, credit_party_amount, debt_amount, cogs, reason
        from jsonb_populate_record(null::refunds, ${header}::jsonb)
      returning id, day, is_exchange
    ), items as (
      insert into refund_items (refund_id, sale_item_id, product_id, product_name, quantity, unit_price, cost_price,
        tax_amount, total, serials_json)
      select refund.id, sold.id, sold.product_id, sold.product_name, r.quantity, sold.unit_price, sold.cost_price, r.tax_amount,
             r.total, nullif(r.serials_json, 'null')
        from jsonb_populate_recordset(null::refund_items, ${lines}::jsonb) r
        join sale_items sold on sold.id = r.sale_item_id cross join refund
    )
    select day, is_exchange from refund`
  if (!written) throw new Error('a refund was not written')
  return written
}

async function bookRefund(
  db: Db,
  sale: RefundableSale,
  plan: RefundPlan,
  /** `cash` is the account that the money left. */
  refund: { id: string; number: string; cogs: number; day: string; cash: string },
): Promise<void> {
  const onAccount = (partyId: string | null, credit: number): EntryLine => ({
    account: account.receivables,
    partyType: partyId ? 'customer' : null,
    partyId,
    credit,
  })
  const sold = await db.value<string>`
    select id from journal_entries where source_id = ${sale.id} and source_type = 'sale' order by created_at desc limit 1`
  const entry = await postEntry(db, {
    sourceType: 'refund',
    sourceId: refund.id,
    date: refund.day,
    description: `مرتجع ${refund.number} من فاتورة ${sale.invoice_number}`,
    lines: [
      { account: account.salesReturns, balances: true },
      ...vatLines('debit', await taxedParts(db, plan.parts, sold), {
        net: plan.total - plan.tax,
        tax: plan.tax,
        decimals: sale.decimals,
      }),
      onAccount(sale.credit_party_id, plan.toParty),
      sale.customer_id
        ? onAccount(sale.customer_id, plan.offDebt)
        : { account: account.operatingExpenses, credit: plan.offDebt },
      { account: refund.cash, credit: plan.cash },
    ],
  })
  if (sold && plan.deposit > 0) await releaseDeposit(db, sale.id, sold, plan.deposit)
  if (entry) await settle(db, entry.id, { first: sold })
  await postEntry(db, {
    sourceType: 'refund_cogs',
    sourceId: refund.id,
    date: refund.day,
    description: `عكس تكلفة مرتجع ${refund.number}`,
    lines: [
      { account: account.inventory, debit: refund.cogs },
      { account: account.cogs, credit: refund.cogs },
    ],
  })
}

/** The goods at their rates, and what was asked for serving them at the one that their sale's entry has for it. */
async function taxedParts(
  db: Db,
  parts: readonly RefundPart[],
  saleEntry: string | undefined,
): Promise<Taxed[]> {
  const goods = parts.map(({ line, net, service }) => ({ rate: line.tax_rate, net: net - service.net }))
  const net = parts.reduce((sum, part) => sum + part.service.net, 0)
  if (net <= 0) return goods
  const tax = parts.reduce((sum, part) => sum + part.service.tax, 0)
  const booked = await db.rows<{ rate: number }>`
    select tax_rate as rate from journal_entry_lines where entry_id = ${saleEntry ?? null} and tax_rate > 0`
  // Its tax is what that of the goods leaves over, which is some coins off.
  const gap = (rate: number) => Math.abs(rate - (100 * tax) / net)
  const [rate = 0] = [0, ...booked.map((line) => line.rate)].sort((a, b) => gap(a) - gap(b))
  return [...goods, { rate, net }]
}

/**
 * The goods come back as they went: the same parts, into the same batches, at the cost they had. What a dish was made of
 * is used up, and of a line that was made in part the pieces from the shelf come back first.
 */
async function goodsComingBack(
  db: Db,
  saleId: string,
  parts: readonly RefundPart[],
  branchId: string | null,
): Promise<Movement[]> {
  const moved = await db.rows<{
    line_id: string
    product_id: string
    batch_id: string | null
    unit_cost: number
    out: number
    left: number
    worth: number
    units: number
  }>`
    select m.line_id, m.product_id, m.batch_id, max(m.unit_cost) filter (where m.quantity < 0) as unit_cost,
           -sum(m.quantity) filter (where m.quantity < 0) as out, -sum(m.quantity) as left, -sum(m.value) as worth, i.quantity + i.free_qty as units
      from stock_movements m join sale_items i on i.id = m.line_id
     where m.source_id = ${saleId} and m.line_id = any(${parts.map((part) => part.line.id)}::uuid[]) and m.type <> 'production'
     group by m.line_id, m.product_id, m.batch_id, i.quantity, i.free_qty order by max(m.sequence) desc`
  return parts.flatMap(({ line, quantity }) => {
    const own = moved.filter((row) => row.line_id === line.id)
    return [...Map.groupBy(own, (row) => row.product_id)].flatMap(([productId, rows]) => {
      const out = rows.reduce((sum, row) => sum + row.out, 0)
      const left = rows.reduce((sum, row) => sum + row.left, 0)
      // Counted over all that has come back, so that thirds of a part leave nothing behind.
      const returned = line.quantity - line.remaining_qty + quantity
      const back =
        productId === line.product_id ? Math.min(out, returned) : (out * returned) / (rows[0]?.units || 1)
      let open = round4(back - (out - left))
      return rows.flatMap((row) => {
        const part = round4(Math.min(open, row.left))
        if (part <= 0) return []
        open = round4(open - part)
        return {
          productId: row.product_id,
          branchId,
          batchId: row.batch_id,
          lineId: line.id,
          quantity: part,
          unitCost: row.unit_cost,
          // The last of it brings the rest of what had left.
          value: part === row.left ? row.worth : null,
          renewsCost: true,
        }
      })
    })
  })
}

async function returnSerials(
  db: Db,
  saleId: string,
  refundId: string,
  parts: readonly RefundPart[],
): Promise<void> {
  const back = parts.flatMap(({ line, serials }) =>
    serials.map((serial) => ({ serial, product_id: line.product_id })),
  )
  if (back.length === 0) return
  await db.query(
    `update serial_numbers s set status = 'returned', refund_id = $2, warranty_until = null
       from jsonb_to_recordset($3::jsonb) as back (serial text, product_id uuid)
      where s.sale_id = $1 and s.status = 'sold' and s.product_id = back.product_id and s.serial = back.serial`,
    [saleId, refundId, JSON.stringify(back)],
  )
}
