import { roundMoney } from '#src/core/rounding.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import type { SaleInput, SaleItemInput } from '../sale-input.ts'
import { type PostedSale, saleReply } from './posted-sale.ts'

/**
 * The first number again, and nothing changes but a missing provisional number. Another sale under the same identifier is
 * none that is booked: its money would be in no book, so it is told what is.
 */
export async function postedBefore(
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
    ...saleReply(sale, { number, status, shiftId, warnings, duplicate: true }),
    total: booked.total,
    paid: booked.paid,
    change_amount: booked.change_amount,
    offline_ref: booked.offline_ref ?? sale.offline_ref,
  }
}

/** A sale as it stands in the books. */
interface BookedSale {
  invoice_number: string
  status: string
  shift_id: string | null
  total: number
  paid: number
  change_amount: number
  payment_method: string
  payment_details: Record<string, unknown> | null
  offline_ref: string | null
  decimals: number
}

const bookedSale = (db: Db, id: string) =>
  db.row<BookedSale>`
    select invoice_number, status, shift_id, total, paid, change_amount, payment_method, payment_details, offline_ref,
           app.decimals() as decimals
      from sales where id = ${id} and status <> 'held'`

/** What is booked, in words, where the same sale has come again as another one; null for a true repeat. */
async function otherThanBooked(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  booked: BookedSale,
): Promise<string | null> {
  const { decimals } = booked
  const isSame = (one: number, other: number) => Math.abs(one - other) <= 10 ** -decimals
  const cashPart = ({ payment_details: details }: Pick<SaleInput, 'payment_details'>) =>
    Number(details?.cash ?? 0) || 0
  const isPaidAlike =
    sale.payment_method === booked.payment_method &&
    (sale.payment_method !== 'split' || isSame(cashPart(sale), cashPart(booked))) &&
    // Of an exchange the difference alone was paid.
    (sale.exchange_refund_id !== null ||
      isSame(Math.min(sale.paid, sale.total), Math.min(booked.paid, booked.total)))
  const lines = await db.rows<SoldLine>`
    select product_id, product_name, quantity, free_qty from sale_items where sale_id = ${sale.id}`
  if (isSame(sale.total, booked.total) && isPaidAlike && areSameGoods(items, lines)) return null
  const goods = lines.map(({ product_name, quantity }) => `${quantity} × ${product_name}`)
  const some = goods.length > 5 ? [...goods.slice(0, 5), '…'] : goods
  const total = roundMoney(booked.total, decimals).toFixed(decimals)
  return `${booked.invoice_number} بمبلغ ${total} ${methodNames[booked.payment_method] ?? ''}: ${some.join('، ')}`
}

const methodNames: Readonly<Record<string, string>> = {
  cash: 'نقداً',
  card: 'بالشبكة',
  bankak: 'بتحويل بنكي',
  transfer: 'بتحويل بنكي',
  credit: 'آجلاً',
  split: 'بدفع مجزأ',
  wallet: 'بالمحفظة',
}

type SoldLine = Pick<SaleItemInput, 'product_id' | 'product_name' | 'quantity' | 'free_qty'>

function areSameGoods(sent: readonly SoldLine[], booked: readonly SoldLine[]): boolean {
  const known = new Set(booked.map((line) => line.product_id))
  // A product that was deleted by then stands in the books by its name alone.
  const counted = (lines: readonly SoldLine[]) => {
    const pieces = new Map<string, number>()
    for (const { product_id: id, product_name: name, quantity, free_qty: free } of lines) {
      const key = id && known.has(id) ? id : name
      pieces.set(key, (pieces.get(key) ?? 0) + quantity + free)
    }
    return pieces
  }
  const [one, other] = [counted(sent), counted(booked)]
  return (
    one.size === other.size &&
    [...one].every(([key, pieces]) => Math.abs(pieces - (other.get(key) ?? 0)) < 0.00005)
  )
}
