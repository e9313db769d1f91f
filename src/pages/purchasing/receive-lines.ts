/*
 * Turns ordered items into editable text lines, checks them and turns them into the lines of a
 * receipt. arrivingLines proposes, afterOthers adjusts the lines after somebody else's delivery,
 * validateReceiveLines finds the first fault, and toReceiveLines builds what is sent. None of
 * these functions changes the lines or items it is given.
 */
import { formatQtyCompact } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import type { PurchaseOrderItem, ReceiveLine } from '#src/domain/purchasing/purchase-orders.ts'
import { parseSerialList } from '#src/domain/stock/serials.ts'
import { figure, isFigure } from './order-lines.ts'

/** What arrives of an ordered item, as texts. */
export interface ArrivingLine {
  item: PurchaseOrderItem
  /** Free pieces that come alone, with the first delivery: nobody types their quantity. */
  isGift: boolean
  qty: string
  batch: string
  expiry: string
  serials: string
}

export const openQuantity = ({
  quantity,
  received_qty,
}: Pick<PurchaseOrderItem, 'quantity' | 'received_qty'>): number => round4(quantity - received_qty)

/**
 * An over-delivered item proposes 0 and not a negative figure: 5 ordered and 7 received gives "0".
 */
const openText = (item: PurchaseOrderItem) => String(Math.max(0, openQuantity(item)))

export const arrivingLines = (
  items: readonly PurchaseOrderItem[],
  isFirstDelivery: boolean,
): ArrivingLine[] =>
  items.map((item) => {
    const isGift = isFirstDelivery && item.quantity === 0 && item.free_qty > 0
    return {
      item,
      isGift,
      qty: isGift ? '' : openText(item),
      batch: item.batch_number ?? '',
      expiry: '',
      serials: '',
    }
  })

/** Somebody else has received goods: of those the quantity is asked for anew, what else was typed stays. */
export const afterOthers = (
  lines: readonly ArrivingLine[],
  items: readonly PurchaseOrderItem[],
): ArrivingLine[] =>
  lines.map((line) => {
    const item = items.find(({ id }) => id === line.item.id) ?? line.item
    // The fresh item is taken along with the blank, so the next receipt carries the new
    // received_qty.
    return item.received_qty === line.item.received_qty ? line : { ...line, item, qty: '' }
  })

export const allOpen = (line: ArrivingLine): ArrivingLine => ({
  ...line,
  qty: line.isGift ? '' : openText(line.item),
})

/**
 * A known batch number opens the field even where track_batch doesn't demand one.
 */
export const takesBatch = ({ item }: ArrivingLine): boolean => item.track_batch || Boolean(item.batch_number)

export interface ArrivalFault {
  field: 'qty' | 'batch' | 'serials'
  message: string
}

export function arrivalFault(line: ArrivingLine): ArrivalFault | null {
  const { item, isGift, qty, batch } = line
  const name = item.product_name
  if (qty.trim() !== '' && !isFigure(qty)) {
    return { field: 'qty', message: `أدخل كمية صحيحة للصنف «${name}»` }
  }
  const arriving = isGift ? item.free_qty : figure(qty)
  // Nothing arrives, so neither batch nor serials are demanded.
  if (arriving <= 0) return null
  if (item.track_batch && batch.trim() === '') {
    return { field: 'batch', message: `رقم الدفعة مطلوب للصنف «${name}»` }
  }
  if (!item.track_serial) return null
  const serials = parseSerialList(line.serials)
  // Serials are counted in whole pieces, so 2.6 wants 3.
  const wanted = Math.round(arriving)
  // Free pieces come with the last ordered one, and have numbers of their own.
  const withFree = wanted + (!isGift && arriving >= openQuantity(item) ? Math.round(item.free_qty) : 0)
  // Either count is accepted: with 3 open, 3 arriving and 1 free, both 3 and 4 serials pass; with
  // 2 arriving only 2 do.
  if (serials.length !== wanted && serials.length !== withFree) {
    return {
      field: 'serials',
      message: `عدد الأرقام التسلسلية للصنف «${name}» (${serials.length}) لا يساوي الكمية المستلمة (${formatQtyCompact(arriving)})`,
    }
  }
  if (new Set(serials).size === serials.length) return null
  return { field: 'serials', message: `يوجد رقم تسلسلي مكرر للصنف «${name}»` }
}

/** The first thing that is wrong with a delivery, or nothing. */
export function validateReceiveLines(lines: readonly ArrivingLine[]): string | null {
  for (const line of lines) {
    const fault = arrivalFault(line)
    if (fault) return fault.message
  }
  // Faultless lines may still all be blank, which would make an empty receipt.
  return toReceiveLines(lines).length > 0 ? null : 'أدخل كمية مستلمة لصنف واحد على الأقل'
}

/**
 * A gift is kept with qty 0, for its quantity is never typed. received_qty is the count that the
 * user's line was based on. Batch, expiry and serials are left out altogether when blank.
 */
export const toReceiveLines = (lines: readonly ArrivingLine[]): ReceiveLine[] =>
  lines
    .filter(({ isGift, qty }) => isGift || figure(qty) > 0)
    .map(({ item, qty, batch, expiry, serials }) => {
      const numbers = parseSerialList(serials)
      return {
        item_id: item.id,
        qty: figure(qty),
        received_qty: item.received_qty,
        ...(batch.trim() && { batch_number: batch.trim() }),
        ...(expiry && { expiry_date: expiry }),
        ...(numbers.length > 0 && { serials: numbers }),
      }
    })
