/*
 * Decides whether a sale that arrives under an id already in the books is the booked one again.
 * Total, payment and goods are compared; a match gives null, a difference gives a short Arabic
 * description of the booked sale. The booked header has to be read first, since its number of
 * decimals sets the tolerance for money, while the booked lines are fetched during the comparison.
 */
import { roundMoney } from '#src/core/rounding.ts'
import type { Db } from '../database/connection.ts'
import type { SaleInput, SaleItemInput } from './sale-input.ts'

/** A sale as it stands in the books. */
export interface BookedSale {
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

/**
 * Held sales are left out, so for them, as for an unknown id, no row is found.
 */
export const bookedSale = (db: Db, id: string) =>
  db.row<BookedSale>`
    select invoice_number, status, shift_id, total, paid, change_amount, payment_method, payment_details, offline_ref,
           app.decimals() as decimals
      from sales where id = ${id} and status <> 'held'`

/** What is booked, in words, where the same sale has come again as another one; null for a true repeat. */
export async function otherThanBooked(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  booked: BookedSale,
): Promise<string | null> {
  const { decimals } = booked
  // One smallest unit of difference passes: 0.01 with two decimals, 0.001 with three.
  const isSame = (one: number, other: number) => Math.abs(one - other) <= 10 ** -decimals
  const cashPart = ({ payment_details: details }: Pick<SaleInput, 'payment_details'>) =>
    Number(details?.cash ?? 0) || 0
  // Change does not count: 20 handed over for a total of 18 equals 18 paid exactly.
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
      // Lines of one product add up, free pieces included: lines of 2 and 1 match a single line of
      // 3, or one of 2 with 1 free.
      pieces.set(key, (pieces.get(key) ?? 0) + quantity + free)
    }
    return pieces
  }
  const [one, other] = [counted(sent), counted(booked)]
  // The sizes must agree too, or a product that is booked but was not sent would go unnoticed, as
  // the loop walks the sent goods alone.
  return (
    one.size === other.size &&
    [...one].every(([key, pieces]) => Math.abs(pieces - (other.get(key) ?? 0)) < 0.00005)
  )
}
