/*
 * Translates what an extension writes, keyed by column name, into a change of the product form. A
 * table maps each column that has a field to a function that turns the value into the text, flag
 * or lines the form holds. Keys outside the table are kept as attributes in the form's extra.
 * Values come in as unknown, so small converters bring them into shape first and a wrong type
 * doesn't throw here.
 */
import { defaultUnit } from '#src/domain/catalogue/records.ts'
import type { ExtensionValuesPatch } from '#src/extensions/slots.ts'
import { keyed, type ProductForm } from './product-form.ts'

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))
/**
 * Takes true, the text 'true' and the number 1; the text '1' counts as false.
 */
const flag = (value: unknown) => value === true || value === 'true' || value === 1
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Object(null) and Object(undefined) give an empty object, so a broken line can be destructured
 * and ends up with empty texts.
 */
const record = (value: unknown) => Object(value) as Record<string, unknown>

/** The columns that have a field, and what the field makes of a value. */
const fields: Record<string, (value: unknown) => Partial<ProductForm>> = {
  name: (value) => ({ name: text(value) }),
  barcode: (value) => ({ barcode: text(value) }),
  color: (value) => ({ color: text(value) }),
  size: (value) => ({ size: text(value) }),
  image_path: (value) => ({ imagePath: text(value) }),
  description: (value) => ({ description: text(value) }),
  scientific_name: (value) => ({ scientificName: text(value) }),
  tax_rate_id: (value) => ({ taxRateId: text(value) }),
  category_id: (value) => ({ categoryId: text(value) }),
  unit: (value) => ({ unit: text(value) || defaultUnit }),
  // Keeps the day of a full timestamp: '2026-01-31T00:00:00Z' becomes '2026-01-31'.
  expiry_date: (value) => ({ expiry: text(value).slice(0, 10) }),
  cost_price: (value) => ({ cost: text(value) }),
  sell_price: (value) => ({ sell: text(value) }),
  wholesale_price: (value) => ({ wholesale: text(value) }),
  stock_qty: (value) => ({ stock: text(value) }),
  min_stock: (value) => ({ minStock: text(value) }),
  max_stock: (value) => ({ maxStock: text(value) }),
  min_order_qty: (value) => ({ minOrder: text(value) }),
  warranty_months: (value) => ({ warranty: text(value) }),
  is_service: (value) => ({ isService: flag(value) }),
  track_serial: (value) => ({ trackSerial: flag(value) }),
  track_batch: (value) => ({ trackBatch: flag(value) }),
  alternatives_json: (value) => ({ alternatives: list(value).map(text) }),
  // Lines written by an extension have no row key; keyed gives them fresh ones.
  price_tiers: (value) => ({
    tiers: list(value)
      .map(record)
      .map(({ qty, price }) => keyed({ qty: text(qty), price: text(price) })),
  }),
  units_json: (value) => ({
    units: list(value)
      .map(record)
      .map(({ name, factor, price, barcode }) =>
        keyed({ name: text(name), factor: text(factor), price: text(price), barcode: text(barcode) }),
      ),
  }),
}

/** What an extension writes: columns change their fields, everything else is an attribute; nothing removes one. */
export function applyExtensionValues(form: ProductForm, values: ExtensionValuesPatch): Partial<ProductForm> {
  // A copy, since the deletions below must not reach into the form's current state.
  const extra = { ...form.extra }
  let patch: Partial<ProductForm> = {}
  for (const [key, value] of Object.entries(values)) {
    // Without the check for an own key, a name such as 'constructor' would find a function that
    // the table inherits.
    const field = Object.hasOwn(fields, key) ? fields[key] : undefined
    if (field) patch = { ...patch, ...field(value) }
    else if (value === null || value === undefined) delete extra[key]
    else extra[key] = value
  }
  return { ...patch, extra }
}
