import { roundMoney } from '#src/domain/cart/rounding.ts'
import type { Caller } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { notFound, Refusal } from '../refusal.ts'
import { account, postEntry, settle } from './ledger.ts'
import { nextNumber } from './numbers.ts'
import { correctClosedShift, shiftFor } from './shifts.ts'
import { moveStock } from './stock.ts'
import { type TenderMethod, takeTender } from './tenders.ts'

export interface RefundRequest {
  sale_id: string
  reason: string | null
  items: readonly { product_id: string; quantity: number }[]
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

export interface RefundLine {
  line: SoldLine
  quantity: number
  /** What the customer had paid for it: after its share of the invoice discount, before tax. */
  net: number
  tax: number
}

/**
 * Finds the sale's lines that the goods came from and what was paid for them. The till names products, not lines, so
 * the first line with something left takes them.
 */
export function planRefund(
  sale: { subtotal: number; discount: number },
  lines: readonly SoldLine[],
  wanted: RefundRequest['items'],
): RefundLine[] {
  const kept = sale.subtotal > 0 ? 1 - Math.min(1, sale.discount / sale.subtotal) : 1
  const left = new Map(lines.map((line) => [line.id, line.quantity - line.returned]))
  return wanted.flatMap(({ product_id, quantity }) => {
    let open = quantity
    const taken: RefundLine[] = []
    for (const line of lines) {
      const part = Math.min(open, line.product_id === product_id ? (left.get(line.id) ?? 0) : 0)
      if (part <= 1e-9) continue
      left.set(line.id, (left.get(line.id) ?? 0) - part)
      open -= part
      const share = part / line.quantity
      taken.push({ line, quantity: part, net: line.total * kept * share, tax: line.tax_amount * share })
    }
    if (open > 1e-6) {
      throw new Refusal('الكمية المرتجعة أكبر من المتبقي في الفاتورة', {
        status: 409,
        code: 'refund_exceeds_sale',
      })
    }
    return taken
  })
}

export async function postRefund(db: Db, caller: Caller, request: RefundRequest) {
  // The sale's row is the lock: two refunds of one sale wait for each other.
  const sale = await db.row<{
    invoice_number: string
    status: string
    subtotal: number
    discount: number
    total: number
    customer_id: string | null
    credit_party_id: string | null
    credit_party_amount: number
    branch_id: string | null
    decimals: number
  }>`
    select invoice_number, status, subtotal, discount, total, customer_id, credit_party_id, credit_party_amount, branch_id,
           app.decimals() as decimals
      from sales where id = ${request.sale_id} for update`
  if (!sale) throw notFound('الفاتورة غير موجودة')
  if (sale.status !== 'completed') {
    throw new Refusal('لا يمكن إرجاع فاتورة ملغاة أو غير مكتملة', {
      status: 409,
      code: 'sale_not_refundable',
    })
  }
  const lines = await db.rows<SoldLine>`
    select i.id, i.product_id, i.product_name, i.quantity, i.unit_price, i.cost_price, i.total, i.tax_amount,
           coalesce((select sum(quantity) from refund_items r where r.sale_item_id = i.id), 0) as returned
      from sale_items i where sale_id = ${request.sale_id} order by position`
  const plan = planRefund(
    sale,
    lines,
    request.items.filter((item) => item.quantity > 0),
  )
  if (plan.length === 0) throw new Refusal('لا توجد كميات للإرجاع', { code: 'empty_refund' })

  const tax = plan.reduce((sum, part) => sum + part.tax, 0)
  const total = roundMoney(plan.reduce((sum, part) => sum + part.net, 0) + tax, sale.decimals)
  const now = new Date().toISOString()
  const shiftId = await shiftFor(db, { shiftId: null, userId: caller.userId, at: now })
  const goods = await goodsComingBack(db, request.sale_id, plan)
  await moveStock(db, { type: 'refund', sourceId: request.sale_id, sourceLabel: sale.invoice_number }, goods)

  const number = await nextNumber(db, 'refund', 'RF')
  const cogs = plan.reduce((sum, part) => sum + part.quantity * part.line.cost_price, 0)
  const refund = await db.row<{ id: string; day: string }>`
    with refund as (
      insert into refunds (refund_number, sale_id, shift_id, branch_id, subtotal, tax, total, cogs, reason)
      values (${number}, ${request.sale_id}, ${shiftId}, ${sale.branch_id}, round(${total - tax}::numeric, 4),
              round(${tax}::numeric, 4), ${total}, round(${cogs}::numeric, 4), ${request.reason})
      returning id, day
    ), items as (
      insert into refund_items (refund_id, sale_item_id, product_id, product_name, quantity, unit_price, tax_amount, cost_price, total)
      select refund.id, i.sale_item_id, i.product_id, i.product_name, i.quantity, i.unit_price, i.tax, i.cost_price, i.total
        from jsonb_to_recordset(${JSON.stringify(
          plan.map(({ line, quantity, net, tax: lineTax }) => ({
            sale_item_id: line.id,
            product_id: line.product_id,
            product_name: line.product_name,
            quantity,
            unit_price: line.unit_price,
            cost_price: line.cost_price,
            tax: lineTax,
            total: net + lineTax,
          })),
        )}::jsonb) as i (sale_item_id uuid, product_id uuid, product_name text, quantity numeric, unit_price numeric,
                         cost_price numeric, tax numeric, total numeric) cross join refund
    )
    select * from refund`
  if (!refund) throw new Error('a refund was not written')
  await returnSerials(db, request.sale_id, refund.id)
  await payBack(
    db,
    caller,
    { ...sale, id: request.sale_id },
    { ...refund, number, total, tax, cogs, shiftId },
  )
  await correctClosedShift(db, shiftId)
  return { id: refund.id, refund_number: number, total }
}

/**
 * Takes off what is still owed for the sale first (by the customer and by the party that owes a share), then gives back
 * the money the way it came.
 */
async function payBack(
  db: Db,
  caller: Caller,
  sale: { id: string; invoice_number: string; customer_id: string | null },
  refund: {
    id: string
    day: string
    number: string
    total: number
    tax: number
    cogs: number
    shiftId: string | null
  },
): Promise<void> {
  const sources = await db.rows<{ party_id: string | null; open: number; entry_id: string }>`
    select l.party_id, l.amount_residual as open, l.entry_id
      from journal_entry_lines l join journal_entries e on e.id = l.entry_id
     where e.source_id = ${sale.id} and e.source_type = 'sale' and l.account_code = '1103' and l.amount_residual > 0
     order by l.sequence`
  const paid = await db.rows<{ method: TenderMethod; amount: number }>`
    select method, sum(amount) as amount from tenders
     where source_id = ${sale.id} or source_id in (select id from refunds where sale_id = ${sale.id})
     group by method having sum(amount) > 0 order by method = 'cash' desc, method`
  let open = refund.total
  const take = (most: number) => {
    const part = Math.min(open, most)
    open = Math.round((open - part) * 10_000) / 10_000
    return part
  }
  const onAccount = (partyId: string | null) => ({
    account: account.receivables,
    partyType: partyId ? ('customer' as const) : null,
    partyId,
  })
  const credits = sources.map((source) => ({ ...onAccount(source.party_id), credit: take(source.open) }))
  const tenders = paid.map(({ method, amount }) => ({ method, amount: -take(amount) }))
  // What a later payment had settled stays with the customer, as an advance for the next purchase.
  if (open > 0 && sale.customer_id) credits.push({ ...onAccount(sale.customer_id), credit: take(open) })
  else if (open > 0) tenders.push({ method: 'cash', amount: -take(open) })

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
  if (entry && sources[0]) await settle(db, entry.id, { first: sources[0].entry_id })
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
