import type { ApiClient, Filters, SelectOptions } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { type DateRange, dateRangeFilter, localDayStartIso } from '#src/core/date-presets.ts'
import { validateRows } from '#src/core/rows.ts'
import { saveChanges } from '#src/core/save-changes.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { isBundleProduct } from './bundles.ts'
import { cleanCode, packWithBarcode } from './pos-catalogue.ts'
import {
  type PickerProduct,
  type PosProduct,
  type PriceTier,
  type ProductRecord,
  pickerProduct,
  productRecord,
  type UnitPack,
} from './records.ts'
import { variantBaseName } from './variants.ts'

/** What the back office writes of a product. `stock_qty` is its opening quantity; later only the stock moves it. */
export type ProductInput = {
  /** Made by the device that writes it, so that a repeat after a lost answer makes no second product. */
  id?: string
  name: string
  barcode: string | null
  category_id: string | null
  cost_price: number
  sell_price: number
  wholesale_price: number | null
  stock_qty: number
  min_stock: number
  max_stock: number
  min_order_qty: number
  unit: string
  color: string | null
  size: string | null
  expiry_date: string | null
  image_path: string | null
  description: string | null
  is_active: boolean
  price_tiers: readonly PriceTier[] | null
  units_json: readonly UnitPack[] | null
  alternatives_json: readonly string[] | null
  scientific_name: string | null
  warranty_months: number
  is_service: boolean
  tax_rate_id: string | null
  track_serial: boolean
  track_batch: boolean
  attrs?: Record<string, unknown>
}

/** A product as a file of products may name it. */
export type KnownProduct = Pick<
  ProductRecord,
  | 'id'
  | 'name'
  | 'barcode'
  | 'category_name'
  | 'cost_price'
  | 'sell_price'
  | 'wholesale_price'
  | 'stock_qty'
  | 'min_stock'
  | 'unit'
  | 'warranty_months'
  | 'is_service'
  | 'expiry_date'
  | 'tax_rate_id'
  | 'color'
  | 'size'
  | 'scientific_name'
  | 'description'
  | 'attrs'
>

export type StockFilter = 'all' | 'low' | 'out' | 'no_barcode'

export type ProductFilter = {
  stock: StockFilter
  search: string
  /** When the products were added. */
  date: DateRange
}
/** `page` counts from 0. */
export type ProductListQuery = ProductFilter & { page: number; pageSize: number }

const table = 'products'
const withCategory = '*,categories(name)'
const active = { is_active: 'is.true' }
const newestFirst = 'created_at.desc'

const records = async (api: ApiClient, options: SelectOptions) =>
  validateRows(productRecord, await api.select(table, { select: withCategory, ...options }))

const stockFilters: Record<StockFilter, Filters> = {
  all: {},
  low: { is_low: 'is.true' },
  out: { stock_qty: 'lte.0' },
  no_barcode: { barcode: 'is.null' },
}

const productSearchFilter = ({ stock, search, date }: ProductFilter): Filters => ({
  ...stockFilters[stock],
  ...dateRangeFilter(date),
  ...searchFilter(search, ['name', 'barcode', 'scientific_name']),
})

/** Quoted, since a name may hold a comma or a bracket. */
const anyOf = (values: readonly string[]) =>
  `in.(${values.map((value) => `"${value.replace(/["\\]/g, '\\$&')}"`).join(',')})`

const except = (id: string | null | undefined): Filters => (id ? { id: `neq.${id}` } : {})

async function taken(
  api: ApiClient,
  column: 'name' | 'barcode',
  values: readonly string[],
  exceptIds: readonly string[] = [],
): Promise<string[]> {
  const wanted = [...new Set(values.map((value) => value.trim()).filter(Boolean))]
  if (wanted.length === 0) return []
  const filters = { [column]: anyOf(wanted), ...(exceptIds.length > 0 && { id: `not.${anyOf(exceptIds)}` }) }
  const rows = await api.select(table, { select: column, filters })
  return [...new Set((rows as Record<typeof column, string>[]).map((row) => row[column]))]
}

const filled = <T>(list: readonly T[] | null | undefined) => (list && list.length > 0 ? list : null)

const lists = ['price_tiers', 'units_json', 'alternatives_json'] as const

function toRow(input: Partial<ProductInput>): Record<string, unknown> {
  const row: Record<string, unknown> = { ...input }
  if ('image_path' in input) row.image_url = input.image_path ?? null
  for (const key of lists) if (key in input) row[key] = filled<unknown>(input[key])
  return row
}

/** The one way in which the back office reads and writes products. The till has look-ups of its own. */
export const productsApi = {
  table,

  /** Newest first, active or not. */
  async page(
    api: ApiClient,
    { page, pageSize, ...filter }: ProductListQuery,
  ): Promise<{ rows: ProductRecord[]; total: number | null }> {
    const { rows, total } = await api.page(table, {
      select: withCategory,
      filters: productSearchFilter(filter),
      order: newestFirst,
      from: page * pageSize,
      to: (page + 1) * pageSize - 1,
    })
    return { rows: validateRows(productRecord, rows), total }
  },

  /** All that a filter leaves, for exports. */
  matching: (api: ApiClient, filter: ProductFilter): Promise<ProductRecord[]> =>
    records(api, { filters: productSearchFilter(filter), order: newestFirst }),

  async get(api: ApiClient, id: string): Promise<ProductRecord | null> {
    return (await records(api, { filters: { id: `eq.${id}` }, limit: 1 }))[0] ?? null
  },

  /** By a part of the name or scientific name or the whole barcode; the first by name for an empty text. */
  search: (api: ApiClient, text: string, limit = 50): Promise<ProductRecord[]> =>
    records(api, {
      filters: { ...active, ...searchFilter(text, ['name', 'scientific_name'], ['barcode']) },
      order: 'name.asc',
      limit,
    }),

  all: (api: ApiClient, activeOnly = false): Promise<ProductRecord[]> =>
    records(api, { filters: activeOnly ? active : {}, order: 'name.asc' }),

  /** Every product that can be sold, with the little that lists to pick from show. */
  async listPickerProducts(api: ApiClient): Promise<PickerProduct[]> {
    const select =
      'id,name,barcode,sell_price,wholesale_price,stock_qty,unit,is_service,has_recipe,tax_rate_id,attrs'
    const rows = await api.select(table, { select, filters: active, order: 'name.asc' })
    return validateRows(
      pickerProduct,
      (rows as Pick<PosProduct, 'attrs'>[]).map((row) => ({ ...row, is_bundle: isBundleProduct(row) })),
    )
  },

  async byBarcode(api: ApiClient, code: string, exceptId?: string | null): Promise<ProductRecord | null> {
    const barcode = cleanCode(code)
    if (barcode === '') return null
    const filters = { ...active, barcode: `eq.${barcode}`, ...except(exceptId) }
    return (await records(api, { filters, limit: 1 }))[0] ?? null
  },

  /** The product that is sold in a pack with this barcode, and the pack. */
  async byUnitBarcode(
    api: ApiClient,
    code: string,
    exceptId?: string | null,
  ): Promise<{ product: ProductRecord; unit: UnitPack } | null> {
    const barcode = cleanCode(code)
    if (barcode === '') return null
    const filters = {
      ...active,
      units_json: `ilike.*${barcode}*`,
      ...(exceptId && { id: `neq.${exceptId}` }),
    }
    return packWithBarcode(await records(api, { filters }), barcode)
  },

  /** Any product counts, also one that is no longer sold. */
  async barcodeExists(api: ApiClient, code: string, exceptId?: string | null): Promise<boolean> {
    const filters = { barcode: `eq.${code}`, ...except(exceptId) }
    return (await api.count(table, filters)) > 0
  },

  /** Of all products, sold or not. */
  async idsByBarcode(api: ApiClient): Promise<Map<string, string>> {
    const rows = await api.select(table, { select: 'id,barcode', filters: { barcode: 'not.is.null' } })
    const owners = rows as { id: string; barcode: string }[]
    return new Map(owners.filter(({ barcode }) => barcode).map(({ id, barcode }) => [barcode, id]))
  },

  /** All products, sold or not, with what a file may name them by and put back. */
  async forImport(api: ApiClient): Promise<KnownProduct[]> {
    const select =
      'id,name,barcode,cost_price,sell_price,wholesale_price,stock_qty,min_stock,unit,warranty_months,' +
      'is_service,expiry_date,tax_rate_id,color,size,scientific_name,description,attrs,categories(name)'
    type Row = Omit<KnownProduct, 'category_name'> & { categories: { name: string } | null }
    const rows = (await api.select(table, { select })) as Row[]
    return rows.map(({ categories, ...product }) => ({
      ...product,
      attrs: product.attrs ?? {},
      category_name: categories?.name ?? null,
    }))
  },

  async allBarcodes(api: ApiClient): Promise<Set<string>> {
    return new Set((await this.idsByBarcode(api)).keys())
  },

  /** Which of the names products have already, letter by letter. */
  existingNames: (api: ApiClient, names: readonly string[], exceptIds?: readonly string[]) =>
    taken(api, 'name', names, exceptIds),

  /** Which of the barcodes products have already, sold or not, or packs that are sold: the till would no longer find those. */
  async takenBarcodes(api: ApiClient, codes: readonly string[], exceptIds: readonly string[] = []) {
    const byProducts = await taken(api, 'barcode', codes, exceptIds)
    const { or } = searchFilter(codes, ['units_json'])
    if (!or) return byProducts
    const others = await records(api, { filters: { ...active, or } })
    const packs = others.filter(({ id }) => !exceptIds.includes(id)).flatMap(({ units_json }) => units_json)
    const byPacks = new Set(packs.map(({ barcode }) => barcode))
    return codes.filter((code) => code !== '' && (byProducts.includes(code) || byPacks.has(code)))
  },

  async create(api: ApiClient, input: ProductInput): Promise<ProductRecord> {
    const [created] = await this.createMany(api, [input])
    if (!created) throw new Error('لم يُرجِع الخادم المنتج المُنشأ')
    return created
  },

  /** All or none. */
  async createMany(api: ApiClient, inputs: readonly ProductInput[]): Promise<ProductRecord[]> {
    if (inputs.length === 0) return []
    const repeatable = inputs.every(({ id }) => id !== undefined)
    return validateRows(productRecord, await api.insert(table, inputs.map(toRow), { upsert: repeatable }))
  },

  /** Writes what has changed since the form was opened, and never the stock. */
  save(api: ApiClient, opened: ProductRecord, patch: Partial<ProductInput>): Promise<ProductRecord> {
    const { stock_qty: _, ...row } = toRow(patch)
    return saveChanges(api, [table, productRecord], opened, row)
  },

  /** Writes only what the patch holds, and never the stock. */
  async update(api: ApiClient, id: string, patch: Partial<ProductInput>): Promise<ProductRecord> {
    const { stock_qty: _, ...row } = toRow(patch)
    const [updated] = validateRows(productRecord, await api.update(table, row, { id: `eq.${id}` }))
    if (!updated) throw new Error('لم يُرجِع الخادم المنتج المُحدَّث')
    return updated
  },

  /** What was sold, bought or moved keeps its product: that one is only taken out of sale. */
  async remove(api: ApiClient, id: string): Promise<'deleted' | 'deactivated'> {
    try {
      await api.delete(table, { id: `eq.${id}` })
      return 'deleted'
    } catch (failure) {
      if (!(failure instanceof ApiError) || failure.status !== 409) throw failure
      await this.update(api, id, { is_active: false })
      return 'deactivated'
    }
  },

  async namesOf(api: ApiClient, ids: readonly string[]): Promise<Map<string, string>> {
    if (ids.length === 0) return new Map()
    const rows = await api.select(table, { select: 'id,name', filters: { id: anyOf(ids) } })
    return new Map((rows as { id: string; name: string }[]).map(({ id, name }) => [id, name]))
  },

  /** Active or not. */
  async byIds(api: ApiClient, ids: readonly string[]): Promise<ProductRecord[]> {
    const wanted = [...new Set(ids.filter(Boolean))]
    return wanted.length > 0 ? records(api, { filters: { id: anyOf(wanted) } }) : []
  },

  /** Those whose label says something else since a day began, or is new; the last changed first. */
  changedSince(api: ApiClient, date: string, limit?: number): Promise<ProductRecord[]> {
    const from = localDayStartIso(date.slice(0, 10))
    return records(api, {
      filters: {
        ...active,
        barcode: 'not.is.null',
        label_changed_at: `gte.${from}`,
      },
      order: 'label_changed_at.desc,created_at.desc',
      limit,
    })
  },

  byCategoryWithBarcode: (api: ApiClient, categoryId: string, limit?: number): Promise<ProductRecord[]> =>
    records(api, {
      filters: { ...active, barcode: 'not.is.null', category_id: `eq.${categoryId}` },
      order: 'name.asc',
      limit,
    }),

  /** A few that have a price, of one category or of all: to show what a change would make of them. */
  priced: (api: ApiClient, categoryId: string, limit: number): Promise<ProductRecord[]> =>
    records(api, {
      filters: { ...active, sell_price: 'gt.0', ...(categoryId && { category_id: `eq.${categoryId}` }) },
      order: newestFirst,
      limit,
    }),

  /** The products that differ only in colour and size. */
  async variantFamily(api: ApiClient, baseName: string): Promise<ProductRecord[]> {
    const base = baseName.trim()
    if (base === '') return []
    const named = await records(api, { filters: { name: `like.${base}*` }, order: 'name.asc' })
    return named.filter((product) => (product.color || product.size) && variantBaseName(product) === base)
  },
}
