import { type Caller, momentOf } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { lockParties, reverseEntry } from '../books/ledger.ts'
import { countSale } from '../books/numbers.ts'
import { bookCostDifference, type Movement, moveStock, type StockAfter } from '../goods/stock.ts'
import { correctClosedShift, shiftFor } from '../money/shifts.ts'
import { madeNow, type TenderMethod, type TillShift, takeTender } from '../money/tenders.ts'
import { unpayDishes } from '../orders/order-payment.ts'
import { registerDrugsBack } from './controlled-drugs.ts'
import { returnPoints } from './loyalty.ts'
import { reopenDocuments } from './paid-documents.ts'
import { countSalePromotions } from './promotion-days.ts'
import { endWarranties } from './warranties.ts'

/** Takes a sale back as a whole: goods, money, books, coupon, points. Everything is dated today. */
export async function voidSale(
  db: Db,
  caller: Caller,
  { saleId, reason, till }: { saleId: string; reason: string | null; till: TillShift },
): Promise<void> {
  const sale = await db.row<{
    invoice_number: string
    status: string
    shift_id: string | null
    customer_id: string | null
    credit_party_id: string | null
  }>`
    select invoice_number, status, shift_id, customer_id, credit_party_id from sales where id = ${saleId} for update`
  if (!sale || sale.status === 'held') throw notFound('الفاتورة غير موجودة')
  // Asked once the sale is locked: a refund may just have ended.
  const since = await db.row<{ signed: boolean; refunded: boolean }>`
    select exists (select from zatca_invoices where sale_id = ${saleId} and status <> 'rejected') as signed,
           exists (select from refunds where sale_id = ${saleId}) as refunded`
  const refusal =
    (sale.status === 'voided' && 'الفاتورة ملغاة مسبقاً') ||
    (sale.status === 'pending' && 'الفاتورة بانتظار مطابقة التحويل — اقبل التحويل أو ارفضه أولاً') ||
    (since?.signed && 'الفاتورة موقّعة لدى هيئة الزكاة والضريبة — استخدم المرتجع لإصدار إشعار دائن 381') ||
    (since?.refunded && 'للفاتورة مرتجعات مسجّلة — أرجع بقية البنود بدلاً من إلغائها')
  if (refusal) throw new Refusal(refusal, { status: 409, code: 'sale_not_voidable' })

  await reopenDocuments(db, saleId)
  await lockParties(db, [sale.customer_id, sale.credit_party_id])
  countSale(db, saleId, -1)
  await countSalePromotions(db, saleId, { day: null, sign: -1 })
  await undoCouponAndPoints(db, saleId)
  const goods = await returnGoods(db, saleId, sale.invoice_number)
  await db.query(
    `update sales set status = 'voided', voided_on = app.today(),
            meta = coalesce(meta, '{}') || jsonb_strip_nulls(jsonb_build_object('void_reason', $2::text, 'voided_by', $3::text))
      where id = $1`,
    [saleId, reason, caller.userId],
  )

  const shifts = await handBackMoney(db, caller, { id: saleId, shiftId: sale.shift_id }, till)
  await reverseSale(db, { id: saleId, invoice_number: sale.invoice_number })
  await bookCostDifference(db, { sourceId: saleId }, goods)
  await unpayDishes(db, saleId)
  for (const shift of shifts) await correctClosedShift(db, shift)
}

export async function reverseSale(db: Db, sale: { id: string; invoice_number: string }): Promise<void> {
  const entries = await db.rows<{ id: string }>`
    select id from journal_entries where source_id = ${sale.id} and source_type in ('sale', 'sale_cogs') order by created_at`
  for (const entry of entries) {
    await reverseEntry(db, entry.id, {
      sourceType: 'void',
      sourceId: sale.id,
      description: `إلغاء فاتورة ${sale.invoice_number}`,
    })
  }
}

/**
 * The money leaves the drawer that took it while that shift runs, else the drawer of whoever undoes the sale. Answers the
 * shifts whose figures this changes.
 */
export async function handBackMoney(
  db: Db,
  caller: Caller,
  sale: { id: string; shiftId: string | null },
  till: TillShift = {},
): Promise<ReadonlySet<string | null>> {
  const at = momentOf(caller)
  const running =
    await db.value<string>`select id from shifts where id = ${sale.shiftId} and status = 'open' for share`
  const shiftId = running ?? (await shiftFor(db, { userId: caller.userId, at, made: madeNow }))
  const taken = await db.rows<{ method: TenderMethod; account: string; amount: number }>`
    select method, account_code as account, sum(amount) as amount from tenders where source_id = ${sale.id} group by 1, 2`
  const today = await db.value<string>`select app.today()`
  await takeTender(
    db,
    {
      sourceType: 'void',
      sourceId: sale.id,
      userId: caller.userId,
      shiftId,
      till,
      made: madeNow,
      day: today as string,
    },
    taken.map((tender) => ({ ...tender, amount: -tender.amount })),
  )
  return new Set([shiftId, sale.shiftId])
}

/** Puts back what a sale took: into the same batches, at the same cost, its serials in stock again. */
export async function returnGoods(db: Db, saleId: string, label: string): Promise<StockAfter[]> {
  const goods = await db.rows<Movement>`
    select product_id as "productId", branch_id as "branchId", batch_id as "batchId", line_id as "lineId",
           unit_cost as "unitCost", -sum(quantity) as quantity, -sum(value) as value, true as "renewsCost"
      from stock_movements where source_id = ${saleId}
     group by product_id, branch_id, batch_id, line_id, unit_cost having sum(quantity) <> 0`
  const moved = await moveStock(db, { type: 'void', sourceId: saleId, sourceLabel: label }, goods)
  await db.query(
    `update serial_numbers set status = 'in_stock', sale_id = null, warranty_until = null where sale_id = $1 and status = 'sold'`,
    [saleId],
  )
  await endWarranties(db, saleId)
  await registerDrugsBack(db, saleId, true)
  return moved
}

export async function undoCouponAndPoints(db: Db, saleId: string): Promise<void> {
  await db.query(
    `update coupons set used_count = greatest(used_count - 1, 0) where id = (select coupon_id from sales where id = $1)`,
    [saleId],
  )
  await returnPoints(db, saleId, 1, 'إلغاء فاتورة')
}
