import { round4, roundMoney } from '#src/domain/cart/rounding.ts'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { notFound, Refusal } from '../refusal.ts'
import { account, type EntryLine, lockParties, postEntry, settle } from './ledger.ts'
import { nextNumber } from './numbers.ts'
import { correctClosedShift, shiftFor } from './shifts.ts'
import { moveStock } from './stock.ts'
import { type TenderMethod, takeTender } from './tenders.ts'

export interface RefundRequest {
  sale_id: string
  reason: string | null
  items: readonly { product_id: string; quantity: number; unit_price?: number | null }[]
}

/** A line of the sale with what of it has come back before. */
export interface SoldLine {
  id: string
  product_id: string
  product_name: string
  quantity: number
  unit_price: number
  cost_price: number
  total: number
  tax_amount: number
  returned: number
}

export interface SoldSale {
  subtotal: number
  discount: number
  tax: number
  extra_fee: number
  total: number
  credit_party_amount: number
  decimals: number
}

export interface RefundLine {
  line: SoldLine
  quantity: number
  /** What had been paid for it: after its share of the invoice discount, before tax. */
  net: number
  tax: number
}

export interface RefundPlan {
  parts: RefundLine[]
  total: number
  tax: number
  /** What of the total the party gets back that had taken over a share of the sale. */
  partyShare: number
}

/**
 * Finds the sale's lines that the goods came from and what was paid for them. The till names products and prices, not
 * lines: of several with one product those at that price come first. `refunded` is what earlier refunds gave back.
 */
export function planRefund(
  sale: SoldSale,
  lines: readonly SoldLine[],
  wanted: RefundRequest['items'],
  refunded: number,
): RefundPlan {
  const worthOf = lineWorth(sale, lines)
  const left = new Map(lines.map((line) => [line.id, line.quantity - line.returned]))
  const parts = wanted.flatMap(({ product_id, quantity, unit_price }) => {
    let open = quantity
    const taken: RefundLine[] = []
    const isOther = (line: SoldLine) => Number(unit_price != null && line.unit_price !== unit_price)
    const own = lines.filter((line) => line.product_id === product_id)
    for (const line of own.sort((a, b) => isOther(a) - isOther(b))) {
      const part = Math.min(open, left.get(line.id) ?? 0)
      if (part <= 1e-9) continue
      left.set(line.id, (left.get(line.id) ?? 0) - part)
      open -= part
      taken.push({ line, quantity: part, ...worthOf(line, part) })
    }
    if (open > 1e-6) {
      throw new Refusal('الكمية المرتجعة أكبر من المتبقي في الفاتورة', {
        status: 409,
        code: 'refund_exceeds_sale',
      })
    }
    return taken
  })
  // Rounded over all that has come back by now: many small refunds together never give back more than was paid.
  const money = (amount: number) => roundMoney(amount, sale.decimals)
  const worth = lines.reduce((sum, line) => {
    const { net, tax } = worthOf(line, line.quantity - (left.get(line.id) ?? 0))
    return sum + net + tax
  }, 0)
  const isWhole = sale.extra_fee === 0 && lines.every((line) => (left.get(line.id) ?? 0) <= 1e-9)
  const returned = isWhole ? sale.total : money(worth)
  const shareOf = (amount: number) =>
    sale.total > 0 ? money((amount * sale.credit_party_amount) / sale.total) : 0
  return {
    parts,
    total: money(Math.max(0, returned - refunded)),
    tax: parts.reduce((sum, part) => sum + part.tax, 0),
    partyShare: money(Math.max(0, shareOf(returned) - shareOf(refunded))),
  }
}

/** What was paid for so much of a line: with its share of the invoice discount, and of tax that was rounded once. */
function lineWorth(sale: SoldSale, lines: readonly SoldLine[]) {
  const kept = sale.subtotal > 0 ? 1 - Math.min(1, sale.discount / sale.subtotal) : 1
  const lineTaxes = lines.reduce((sum, line) => sum + line.tax_amount, 0)
  // A fee may have been taxed too; then the lines' own figures have to do.
  const taxed = sale.extra_fee === 0 && lineTaxes > 0 ? sale.tax / lineTaxes : 1
  return (line: SoldLine, quantity: number) => {
    const share = line.quantity > 0 ? quantity / line.quantity : 0
    return { net: line.total * kept * share, tax: line.tax_amount * taxed * share }
  }
}

export async function postRefund(db: Db, caller: Caller, request: RefundRequest) {
  // The sale's row is the lock: two refunds of one sale wait for each other.
  const sale = await db.row<
    SoldSale & {
      id: string
      invoice_number: string
      status: string
      customer_id: string | null
      credit_party_id: string | null
      branch_id: string | null
    }
  >`
    select id, invoice_number, status, subtotal, discount, tax, extra_fee, total, customer_id, credit_party_id,
           credit_party_amount, branch_id, app.decimals() as decimals
      from sales where id = ${request.sale_id} for update`
  if (!sale) throw notFound('الفاتورة غير موجودة')
  if (sale.status !== 'completed') {
    throw new Refusal('لا يمكن إرجاع فاتورة ملغاة أو غير مكتملة', {
      status: 409,
      code: 'sale_not_refundable',
    })
  }
  await lockParties(db, [sale.customer_id, sale.credit_party_id])
  const refunded = await db.value<number>`
    select coalesce(sum(total), 0) from refunds where sale_id = ${sale.id}`
  const lines = await db.rows<SoldLine>`
    select i.id, i.product_id, i.product_name, i.quantity, i.unit_price, i.cost_price, i.total, i.tax_amount,
           coalesce((select sum(quantity) from refund_items r where r.sale_item_id = i.id), 0) as returned
      from sale_items i where sale_id = ${sale.id} order by position`
  const plan = planRefund(
    sale,
    lines,
    request.items.filter((item) => item.quantity > 0),
    refunded ?? 0,
  )
  if (plan.parts.length === 0) throw new Refusal('لا توجد كميات للإرجاع', { code: 'empty_refund' })

  const now = new Date().toISOString()
  const shiftId = await shiftFor(db, { shiftId: null, userId: caller.userId, at: now })
  const goods = await goodsComingBack(db, sale.id, plan.parts)
  const moved = await moveStock(
    db,
    { type: 'refund', sourceId: sale.id, sourceLabel: sale.invoice_number },
    goods,
  )
  const cogs = moved.reduce((sum, product) => sum + product.value, 0)

  const number = await nextNumber(db, 'refund', 'RF')
  const refund = await db.row<{ id: string; day: string; is_exchange: boolean }>`
    with refund as (
      insert into refunds (refund_number, sale_id, shift_id, branch_id, subtotal, tax, total, cogs, reason)
      values (${number}, ${sale.id}, ${shiftId}, ${sale.branch_id}, round(${plan.total - plan.tax}::numeric, 4),
              round(${plan.tax}::numeric, 4), ${plan.total}, round(${cogs}::numeric, 4), ${request.reason})
      returning id, day, is_exchange
    ), items as (
      insert into refund_items (refund_id, sale_item_id, product_id, product_name, quantity, unit_price, tax_amount, cost_price, total)
      select refund.id, i.sale_item_id, i.product_id, i.product_name, i.quantity, i.unit_price, round(i.tax, 4), i.cost_price,
             round(i.total, 4)
        from jsonb_to_recordset(${JSON.stringify(
          plan.parts.map(({ line, quantity, net, tax }) => ({
            sale_item_id: line.id,
            product_id: line.product_id,
            product_name: line.product_name,
            quantity,
            unit_price: line.unit_price,
            cost_price: line.cost_price,
            tax,
            total: net + tax,
          })),
        )}::jsonb) as i (sale_item_id uuid, product_id uuid, product_name text, quantity numeric, unit_price numeric,
                         cost_price numeric, tax numeric, total numeric) cross join refund
    )
    select * from refund`
  if (!refund) throw new Error('a refund was not written')
  await returnSerials(db, sale.id, refund.id)
  await payBack(db, caller, sale, { ...refund, ...plan, number, cogs, shiftId })
  await correctClosedShift(db, shiftId)
  return { id: refund.id, refund_number: number, total: plan.total, is_exchange: refund.is_exchange }
}

/**
 * Whoever took over a share of the sale gets the same share back. The rest comes off what the customer still owes for
 * the sale, then goes back as money, the way it came.
 */
async function payBack(
  db: Db,
  caller: Caller,
  sale: { id: string; invoice_number: string; customer_id: string | null; credit_party_id: string | null },
  refund: Pick<RefundPlan, 'total' | 'tax' | 'partyShare'> & {
    id: string
    day: string
    number: string
    cogs: number
    shiftId: string | null
  },
): Promise<void> {
  const entries = await db.rows<{ id: string; owed: number }>`
    select e.id, coalesce((select sum(amount_residual) from journal_entry_lines l
                            where l.entry_id = e.id and account_code = '1103' and debit > 0
                              and party_id is not distinct from ${sale.customer_id}), 0) as owed
      from journal_entries e where source_id = ${sale.id} and source_type = 'sale'`
  const paid = await db.rows<{ method: TenderMethod; amount: number }>`
    select method, sum(amount) as amount from tenders
     where source_id in (select ${sale.id}::uuid union all select id from refunds where sale_id = ${sale.id})
     group by method having sum(amount) > 0 order by method = 'cash' desc, method`
  let open = refund.total
  const take = (most: number) => {
    const part = Math.min(open, most)
    open = round4(open - part)
    return part
  }
  const onAccount = (partyId: string | null, credit: number): EntryLine => ({
    account: account.receivables,
    partyType: partyId ? 'customer' : null,
    partyId,
    credit,
  })
  const credits = [
    onAccount(sale.credit_party_id, take(refund.partyShare)),
    onAccount(sale.customer_id, take(entries[0]?.owed ?? 0)),
  ]
  const tenders = paid.map(({ method, amount }) => ({ method, amount: -take(amount) }))
  // What a later payment had settled stays with the customer, as an advance for the next purchase.
  if (sale.customer_id) credits.push(onAccount(sale.customer_id, open))
  else tenders.push({ method: 'cash', amount: -open })

  const accounts = await takeTender(
    db,
    {
      sourceType: 'refund',
      sourceId: refund.id,
      userId: caller.userId,
      shiftId: refund.shiftId,
      day: refund.day,
    },
    tenders,
  )
  const entry = await postEntry(db, {
    sourceType: 'refund',
    sourceId: refund.id,
    date: refund.day,
    description: `مرتجع ${refund.number} من فاتورة ${sale.invoice_number}`,
    lines: [
      { account: account.salesReturns, balances: true },
      { account: account.vatPayable, debit: refund.tax },
      ...credits,
      ...tenders.map(({ method, amount }) => ({
        account: accounts.get(method) ?? account.cash,
        credit: -amount,
      })),
    ],
  })
  if (entry && entries[0]) await settle(db, entry.id, { first: entries[0].id })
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

/** The goods come back as they went: the same parts, into the same batches, at the cost they had. */
async function goodsComingBack(db: Db, saleId: string, plan: readonly RefundLine[]) {
  const moved = await db.rows<{
    line_id: string
    product_id: string
    branch_id: string
    batch_id: string | null
    unit_cost: number
    out: number
    left: number
  }>`
    select line_id, product_id, branch_id, batch_id, unit_cost, -sum(quantity) filter (where quantity < 0) as out,
           -sum(quantity) as left
      from stock_movements where source_id = ${saleId} and line_id = any(${plan.map((part) => part.line.id)}::uuid[])
     group by line_id, product_id, branch_id, batch_id, unit_cost having -sum(quantity) > 0
     order by max(sequence) desc`
  const units = await db.rows<{ id: string; units: number }>`
    select id, quantity + free_qty as units from sale_items where sale_id = ${saleId}`
  const unitsOf = new Map(units.map((row) => [row.id, row.units]))
  return plan.flatMap(({ line, quantity }) => {
    const own = moved.filter((row) => row.line_id === line.id)
    return [...Map.groupBy(own, (row) => row.product_id).values()].flatMap((rows) => {
      const out = rows.reduce((sum, row) => sum + row.out, 0)
      let open = (out * quantity) / (unitsOf.get(line.id) || line.quantity)
      return rows.flatMap((row) => {
        const part = Math.min(open, row.left)
        if (part <= 1e-9) return []
        open -= part
        row.left -= part
        return {
          productId: row.product_id,
          branchId: row.branch_id,
          batchId: row.batch_id,
          lineId: line.id,
          quantity: part,
          unitCost: row.unit_cost,
          renewsCost: true,
        }
      })
    })
  })
}

/**
 * A serial is back when the whole line is: the till does not say which of several pieces it took, and a wrong one would
 * put a sold device on the shelf.
 */
async function returnSerials(db: Db, saleId: string, refundId: string): Promise<void> {
  await db.query(
    `update serial_numbers s set status = 'returned', refund_id = $2, warranty_until = null
       from sale_items i
      where i.sale_id = $1 and s.sale_id = $1 and s.status = 'sold' and s.product_id = i.product_id
        and i.serials_json ? s.serial
        and i.quantity <= (select coalesce(sum(quantity), 0) + 0.00005 from refund_items r where r.sale_item_id = i.id)`,
    [saleId, refundId],
  )
}
