import { round4 } from '#src/core/rounding.ts'
import {
  type ImportedFields,
  type ImportedRow,
  type ImportRefusal,
  type ImportStockMode,
  importedChanges,
  importedFields,
  importedStock,
} from '#src/domain/catalogue/imported-product.ts'
import { placeRefusal } from '#src/domain/stock/place-rules.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { adjustStock } from './adjustments.ts'
import { placeOf } from './places.ts'
import { openStock, revalueStock } from './stock-value.ts'

export type SentRow = Omit<ImportedRow, 'fields'> & { fields: unknown }

interface KnownProduct {
  barcode: string | null
  is_service: boolean
  stock_qty: number
  /** Of that in the main branch, from where an import takes what a product has too much. */
  in_main: number
}

interface Known {
  products: Map<string, KnownProduct>
  /** Who has each barcode of the rows. */
  owners: Map<string, string>
  /** The products without a barcode that are called as the rows are. */
  named: Set<string>
  categories: Set<string>
}

/**
 * Writes rows of a file: new products with their opening stock, known ones with what the file says of them. A row that
 * can't be written is answered with its reason and holds up none of the others.
 */
export async function importProducts(
  db: Db,
  rows: readonly SentRow[],
  { stockMode, at }: { stockMode: ImportStockMode; at: string },
): Promise<{ created: number; updated: number; failed: ImportRefusal[] }> {
  // Two people may import the same list: the second one finds what the first has made.
  await db.row`select pg_advisory_xact_lock(hashtextextended('import ' || app.store_id(), 0))`
  const known = await whatIsKnown(db, rows)
  const failed: ImportRefusal[] = []
  const sound: ImportedRow[] = []
  const done = new Set<string>()
  for (const row of rows) {
    // Sent before, and its answer was lost.
    if (row.action === 'create' && known.products.has(row.id)) {
      done.add(row.id)
      continue
    }
    const parsed = (row.action === 'create' ? importedFields : importedChanges).safeParse(row.fields)
    const reason = parsed.success
      ? rowRefusal(row, parsed.data, known, stockMode)
      : (parsed.error.issues[0]?.message ?? 'البيانات غير صالحة')
    if (reason || !parsed.success) {
      failed.push({ id: row.id, reason: reason ?? '' })
      continue
    }
    const barcode = parsed.data.barcode?.trim() || null
    if (barcode) known.owners.set(barcode, row.id)
    else if (row.action === 'create') known.named.add(calledAs(parsed.data))
    sound.push({ ...row, fields: { ...parsed.data, ...('barcode' in parsed.data && { barcode }) } })
  }

  const created = sound.filter(({ action }) => action === 'create')
  const updated = sound.filter(({ action }) => action === 'update')
  await createProducts(db, created)
  await updateProducts(db, updated)
  await adjustToFile(db, updated, known, { stockMode, at })
  if (sound.length > 0) {
    await recordActivity(db, {
      action: 'products_imported',
      entityType: 'product',
      details: `جديد: ${created.length}، تحديث: ${updated.length}`,
    })
  }
  return { created: created.length + done.size, updated: updated.length, failed }
}

async function whatIsKnown(db: Db, rows: readonly SentRow[]): Promise<Known> {
  const ids = rows.map(({ id }) => id)
  const fields = rows.map((row) => (row.fields ?? {}) as Partial<ImportedFields>)
  const barcodes = fields.flatMap(({ barcode }) => (typeof barcode === 'string' ? barcode.trim() || [] : []))
  // Locked in the order of their ids, like everywhere: the stock difference is taken from what is there now.
  const products = await db.rows<KnownProduct & { id: string }>`
    select id, barcode, is_service, stock_qty, coalesce((select qty from branch_stock
             where product_id = p.id and branch_id = app.main_branch()), 0) as in_main
      from products p where id = any(${ids}::uuid[]) order by id for no key update`
  // The till looks for packs last: a product with the barcode of one would hide it.
  const owners = await db.rows<{ id: string; barcode: string }>`
    select p.id, pack ->> 'barcode' as barcode from products p cross join lateral jsonb_array_elements(p.units_json) pack
     where p.is_active and jsonb_typeof(p.units_json) = 'array' and pack ->> 'barcode' = any(${barcodes}::text[])
    union all select id, barcode from products where barcode = any(${barcodes}::text[])`
  const names = fields.flatMap(({ name }) => (typeof name === 'string' ? name.trim() : []))
  const uncoded = await db.rows<Called>`
    select name, color, size from products where coalesce(barcode, '') = '' and name = any(${names}::text[])`
  const categories = await db.rows<{ id: string }>`select id from categories`
  return {
    products: new Map(products.map((product) => [product.id, product])),
    owners: new Map(owners.map(({ id, barcode }) => [barcode, id])),
    named: new Set(uncoded.map(calledAs)),
    categories: new Set(categories.map(({ id }) => id)),
  }
}

type Called = Pick<Partial<ImportedFields>, 'name' | 'color' | 'size'>

const calledAs = ({ name, color, size }: Called) => JSON.stringify([name, color || null, size || null])

/** Why this row can't be written, or nothing. */
function rowRefusal(
  row: SentRow,
  fields: Partial<ImportedFields>,
  known: Known,
  stockMode: ImportStockMode,
): string | null {
  const product = known.products.get(row.id)
  if (row.action === 'update' && !product) return 'المنتج لم يعد موجوداً'
  const barcode = fields.barcode?.trim()
  const owner = barcode ? known.owners.get(barcode) : undefined
  if (owner && owner !== row.id) return 'الباركود مستخدم لمنتج آخر'
  if (owner && barcode !== product?.barcode) return 'الباركود لعبوة من هذا المنتج'
  // Somebody else has imported the same list meanwhile.
  if (row.action === 'create' && !barcode && known.named.has(calledAs(fields))) {
    return 'في المتجر منتج بهذا الاسم بلا باركود'
  }
  if (fields.category_id && !known.categories.has(fields.category_id)) return 'القسم غير موجود'
  const fault = importedStock.safeParse(row.stock_qty).error?.issues[0]?.message
  if (fault || !product) return fault ?? null
  const place = { inPlace: product.in_main, total: product.stock_qty, isMain: true }
  const taken = -stockDifference(row, product, stockMode)
  return taken > 0 ? placeRefusal(taken, place) : null
}

/** What the file adds to a known product. */
function stockDifference(
  { stock_qty }: Pick<SentRow, 'stock_qty'>,
  product: KnownProduct,
  stockMode: ImportStockMode,
): number {
  if (stock_qty == null || product.is_service) return 0
  return round4(stockMode === 'set' ? stock_qty - product.stock_qty : stock_qty)
}

async function createProducts(db: Db, rows: readonly ImportedRow[]): Promise<void> {
  if (rows.length === 0) return
  const products = rows.map(({ id, fields }) => ({ id, ...fields }))
  await db.rows`
    insert into products (id, name, barcode, category_id, cost_price, sell_price, wholesale_price, min_stock, unit,
      expiry_date, scientific_name, warranty_months, color, size, description, attrs)
    select id, name, barcode, category_id, coalesce(cost_price, 0), coalesce(sell_price, 0), wholesale_price,
           coalesce(min_stock, 0), coalesce(unit, 'قطعة'), expiry_date, scientific_name, coalesce(warranty_months, 0),
           color, size, description, attrs
      from jsonb_populate_recordset(null::products, ${JSON.stringify(products)}::jsonb)`
  await openStock(
    db,
    'استيراد CSV',
    rows.map(({ id, stock_qty }) => ({ productId: id, quantity: round4(stock_qty ?? 0) })),
  )
}

async function updateProducts(db: Db, rows: readonly ImportedRow[]): Promise<void> {
  if (rows.length === 0) return
  await db.rows`select set_config('vantu.logs_products', 'each', true)`
  // What a row does not name, the record that is populated keeps.
  await db.rows`
    update products p
       set name = n.name, barcode = n.barcode, category_id = n.category_id, cost_price = n.cost_price,
           sell_price = n.sell_price, wholesale_price = n.wholesale_price, min_stock = n.min_stock, unit = n.unit,
           expiry_date = n.expiry_date, scientific_name = n.scientific_name, warranty_months = n.warranty_months,
           color = n.color, size = n.size, description = n.description, attrs = n.attrs
      from jsonb_to_recordset(${JSON.stringify(rows)}::jsonb) as r (id uuid, fields jsonb)
      join products o on o.id = r.id
     cross join lateral jsonb_populate_record(o, r.fields || jsonb_build_object(
       'attrs', coalesce(o.attrs, '{}') || coalesce(r.fields -> 'attrs', '{}'))) n
     where p.tenant_id = app.store_id() and p.id = r.id`
  await db.rows`select set_config('vantu.logs_products', '', true)`
  const dearer = rows.filter(({ fields }) => 'cost_price' in fields)
  if (dearer.length > 0)
    await revalueStock(
      db,
      dearer.map(({ id }) => id),
    )
}

async function adjustToFile(
  db: Db,
  rows: readonly ImportedRow[],
  known: Known,
  { stockMode, at }: { stockMode: ImportStockMode; at: string },
): Promise<void> {
  const adjustments = rows.flatMap((row) => {
    const product = known.products.get(row.id)
    const difference = product ? stockDifference(row, product, stockMode) : 0
    if (difference === 0) return []
    return {
      productId: row.id,
      type: difference > 0 ? ('add' as const) : ('remove' as const),
      quantity: Math.abs(difference),
    }
  })
  const adjusted = await adjustStock(db, adjustments, {
    branchId: await placeOf(db, null),
    reason: 'استيراد CSV',
    at,
    description: 'استيراد CSV',
  })
  await db.rows`
    insert into activity_log (action, entity_type, entity_id, details)
    select 'stock_adjusted', 'product', product_id, name || ': ' || case when moved > 0 then '+' else '' end || moved
      from jsonb_to_recordset(${JSON.stringify(adjusted)}::jsonb) as a (product_id uuid, name text, moved numeric)`
}
