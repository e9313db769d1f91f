/*
 * Turns cart lines into plain snake_case JSON and back, so that a parked cart can leave the till
 * and return. The writer copies nested lists and picks their fields by name, while the reader
 * passes stored values through the small coercing helpers at the end, because nothing guarantees
 * their types. Both directions spell out the fields by hand: one that is added to a single side
 * gets lost between parking and taking back.
 */
import { type CartLine, newLineId } from '../cart/line.ts'

type Json = Record<string, unknown>

/** A cart line as a held sale keeps it on the server. */
export function cartLineToJson(line: CartLine): Json {
  // `attrs` and `category_id` are left out when undefined, but a null category is written, so the
  // reader can tell "no category" from "not known".
  return {
    line_id: line.lineId,
    product_id: line.productId,
    product_name: line.productName,
    unit_price: line.unitPrice,
    quantity: line.quantity,
    discount: line.discount,
    stock_qty: line.stockQty,
    is_service: line.isService,
    base_price: line.basePrice,
    price_tiers: line.priceTiers.map(({ qty, price }) => ({ qty, price })),
    min_order_qty: line.minOrderQty,
    manual_price: line.manualPrice,
    unit_name: line.unitName,
    customer_price: line.customerPrice,
    free_qty: line.freeQty,
    serials: [...line.serials],
    tax_rate_id: line.taxRateId,
    tax_rate: line.taxRate,
    tax_amount: line.taxAmount,
    track_serial: line.trackSerial,
    track_batch: line.trackBatch,
    serial_ids: [...line.serialIds],
    batch_picks: line.batchPicks.map(({ batchId, batchNumber, qty, expiryDate }) => ({
      batch_id: batchId,
      batch_number: batchNumber,
      qty,
      expiry_date: expiryDate,
    })),
    price_label: line.priceLabel,
    meta: { ...line.meta },
    ...(line.attrs && { attrs: { ...line.attrs } }),
    ...(line.categoryId !== undefined && { category_id: line.categoryId }),
    note: line.note,
    rule_discounts: line.ruleDiscounts.map(({ ruleId, amount, label }) => ({
      rule_id: ruleId,
      amount,
      label,
    })),
  }
}

/** Reads a line that another version of the till may have held: what is missing takes a harmless value. */
export function cartLineFromJson(json: Json): CartLine {
  // A line without an id gets a new one, so reading the same JSON twice then gives different ids.
  // Flags count only when exactly `true`. `customerPrice` keeps null apart from 0, which is a real
  // price. Rule discounts without a rule id or with an amount of 0 or less are dropped.
  return {
    lineId: textOrNull(json.line_id) ?? newLineId(),
    productId: text(json.product_id),
    productName: text(json.product_name),
    unitPrice: number(json.unit_price),
    quantity: number(json.quantity, 1),
    discount: number(json.discount),
    stockQty: number(json.stock_qty),
    isService: json.is_service === true,
    basePrice: number(json.base_price),
    priceTiers: objects(json.price_tiers).map((tier) => ({
      qty: number(tier.qty, 1),
      price: number(tier.price),
    })),
    minOrderQty: number(json.min_order_qty),
    manualPrice: json.manual_price === true,
    unitName: textOrNull(json.unit_name),
    customerPrice: isMissing(json.customer_price) ? null : number(json.customer_price),
    freeQty: number(json.free_qty),
    serials: list(json.serials).map(String),
    taxRateId: textOrNull(json.tax_rate_id),
    taxRate: number(json.tax_rate),
    taxAmount: number(json.tax_amount),
    trackSerial: json.track_serial === true,
    trackBatch: json.track_batch === true,
    serialIds: list(json.serial_ids).map(String),
    batchPicks: objects(json.batch_picks).map((pick) => ({
      batchId: text(pick.batch_id),
      batchNumber: text(pick.batch_number),
      qty: number(pick.qty),
      expiryDate: textOrNull(pick.expiry_date),
    })),
    priceLabel: textOrNull(json.price_label),
    meta: isObject(json.meta) ? json.meta : {},
    ...(isObject(json.attrs) && { attrs: json.attrs }),
    ...('category_id' in json && { categoryId: textOrNull(json.category_id) }),
    note: textOrNull(json.note),
    ruleDiscounts: objects(json.rule_discounts)
      .map((rule) => ({ ruleId: text(rule.rule_id), amount: number(rule.amount), label: text(rule.label) }))
      .filter((rule) => rule.ruleId !== '' && rule.amount > 0),
  }
}

/** All of them; what is no line is left out. */
export const cartLinesFromJson = (items: unknown): CartLine[] => objects(items).map(cartLineFromJson)

const isMissing = (value: unknown) => value === null || value === undefined
/**
 * `typeof` says 'object' for null and for arrays too, hence the two further tests.
 */
const isObject = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Entries that are no objects are dropped, so callers can read properties without checking.
 */
const objects = (value: unknown): Json[] => list(value).filter(isObject)
const text = (value: unknown): string => (isMissing(value) ? '' : String(value))
/**
 * An empty string becomes null too, so a blank `line_id` is replaced like a missing one.
 */
const textOrNull = (value: unknown): string | null => text(value) || null
/**
 * A stored number stays as it is, so a quantity of 0 doesn't turn into the fallback 1. The text
 * '2.5' gives 2.5; 'abc' gives NaN and so the fallback.
 */
const number = (value: unknown, fallback = 0): number =>
  typeof value === 'number' ? value : Number(value ?? fallback) || fallback
