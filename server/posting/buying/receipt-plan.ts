import { formatQtyCompact } from '#src/core/numbers.ts'
import { round4, roundMoney } from '#src/core/rounding.ts'
import { Refusal } from '../../refusal.ts'

export interface OrderedItem {
  id: string
  product_id: string
  product_name: string
  quantity: number
  unit_price: number
  received_qty: number
  free_qty: number
}

export interface ReceivedLine {
  item_id: string
  qty: number
  /** What had come of the item when its quantity was entered. */
  received_qty?: number | null
}

export interface OrderTax {
  amount: number
  /** The items' prices hold it already. */
  inclusive: boolean
}

export interface Amounts {
  tax: number
  total: number
}

/** What an order comes to, and the tax in that. */
export function orderAmounts(
  items: readonly Pick<OrderedItem, 'quantity' | 'unit_price'>[],
  tax: OrderTax,
  decimals: number,
): Amounts {
  const goods = items.reduce((sum, item) => sum + item.quantity * item.unit_price, 0)
  const amounts = {
    tax: roundMoney(tax.amount, decimals),
    total: roundMoney(tax.inclusive ? goods : goods + tax.amount, decimals),
  }
  if (amounts.tax <= amounts.total) return amounts
  throw new Refusal('الضريبة أكبر من إجمالي الأمر', { code: 'tax_too_high' })
}

export interface ReceiptPlan<Item, Line> {
  /** What the supplier gets for it, and the tax in that. */
  amounts: Amounts
  /** Of the whole order, by the present tax. */
  order: Amounts
  isComplete: boolean
  /** What each item has received by now. */
  received: { id: string; quantity: number }[]
  arrivals: Arrival<Item, Line>[]
}

export interface Arrival<Item, Line> {
  item: Item
  /** Missing where free pieces come without having been named. */
  line: Line | null
  /** Free pieces included. */
  quantity: number
  /** Without tax, spread over the free pieces too. */
  unitCost: number
}

/**
 * What a delivery brings and costs. Whatever part of the order has come by now, so much of its total and tax has been
 * booked by then: receipts add up to the order, also when its tax was changed between them.
 *
 * Free pieces come with the last ordered piece of their line, those of a line that has nothing else with the first
 * delivery.
 */
export function planReceipt<Item extends OrderedItem, Line extends ReceivedLine>(
  items: readonly Item[],
  lines: readonly Line[],
  tax: OrderTax,
  booked: Amounts & { isFirst: boolean },
  decimals: number,
): ReceiptPlan<Item, Line> {
  const money = (amount: number) => roundMoney(amount, decimals)
  const order = orderAmounts(items, tax, decimals)
  const goods = items.reduce((sum, item) => sum + item.quantity * item.unit_price, 0)

  const received = new Map(items.map((item) => [item.id, item.received_qty]))
  const gifts = new Set(booked.isFirst ? items.filter((item) => item.quantity === 0) : [])
  const pieces = lines.map((line): Piece<Item, Line> => {
    const item = items.find(({ id }) => id === line.item_id)
    if (!item) throw new Refusal('بند الاستلام ليس من هذا الأمر', { status: 409, code: 'not_ordered' })
    // Two people with one delivery note, or one after a lost answer: the same goods would come in once more.
    if ((line.received_qty ?? item.received_qty) !== item.received_qty) {
      throw new Refusal(`استُلمت كمية من الصنف «${item.product_name}» منذ فتح هذه النافذة — راجع المتبقي`, {
        status: 409,
        code: 'received_meanwhile',
      })
    }
    if (gifts.delete(item)) return { item, line, paid: 0, free: item.free_qty }
    const before = received.get(item.id) ?? 0
    const paid = Math.min(line.qty, openQuantity(item, before, line.qty))
    received.set(item.id, round4(before + paid))
    const completes = paid > 0 && round4(before + paid) >= item.quantity
    return { item, line, paid, free: completes ? item.free_qty : 0 }
  })
  for (const item of gifts) pieces.push({ item, line: null, paid: 0, free: item.free_qty })

  const isComplete = items.every((item) => (received.get(item.id) ?? 0) >= item.quantity)
  const arrived = items.reduce((sum, item) => sum + (received.get(item.id) ?? 0) * item.unit_price, 0)
  const part = isComplete ? 1 : goods > 0 ? arrived / goods : 0
  const amounts = {
    tax: money(money(order.tax * part) - booked.tax),
    total: money(money(order.total * part) - booked.total),
  }

  const withoutTax = goods > 0 ? (order.total - order.tax) / goods : 0
  const worth = pieces.reduce((sum, { item, paid }) => sum + paid * item.unit_price * withoutTax, 0)
  const net = amounts.total - amounts.tax
  // Rounding stays with the goods. A larger difference belongs to what came before the tax was changed.
  const isRounding = worth > 0 && Math.abs(net - worth) <= 2.5 / 10 ** decimals
  const scale = isRounding ? net / worth : 1
  return {
    amounts,
    order,
    isComplete,
    received: [...received].map(([id, quantity]) => ({ id, quantity })),
    arrivals: pieces
      .filter(({ paid, free }) => paid + free > 0)
      .map(({ line, item, paid, free }) => ({
        item,
        line,
        quantity: round4(paid + free),
        unitCost: (paid * item.unit_price * withoutTax * scale) / round4(paid + free),
      })),
  }
}

interface Piece<Item, Line> {
  item: Item
  line: Line | null
  paid: number
  free: number
}

function openQuantity(item: OrderedItem, received: number, wanted: number): number {
  const open = round4(item.quantity - received)
  if (wanted <= open + 0.0001) return open
  throw new Refusal(
    `الكمية المستلمة من الصنف «${item.product_name}» أكبر من المتبقي في الأمر (${formatQtyCompact(open)})`,
    { status: 409, code: 'more_than_ordered' },
  )
}
