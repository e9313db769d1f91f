import type { ApiClient, SelectOptions } from '#src/core/api-client.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { validateRows } from '#src/core/rows.ts'
import { holdsTerm, searchFilter } from '#src/core/search-filter.ts'
import { directionMarks } from '#src/core/telephone.ts'
import {
  type Category,
  category,
  categoryOrder,
  type PosProduct,
  readPosProducts,
  type TaxRate,
  taxRate,
  type UnitPack,
} from './records.ts'

export type ProductPack = { product: PosProduct; unit: UnitPack }

/** The server leaves out products that cannot hold the code; whether a pack has exactly this one is decided here. */
export function packWithBarcode<Product extends { units_json: UnitPack[] }>(
  products: readonly Product[],
  barcode: string,
): { product: Product; unit: UnitPack } | null {
  for (const product of products) {
    const unit = product.units_json.find((pack) => pack.barcode === barcode)
    if (unit) return { product, unit }
  }
  return null
}

const active = { is_active: 'is.true' }

const products = async (api: ApiClient, options: SelectOptions) =>
  readPosProducts(await api.select('products', options))

/** What people and scanners type as a code. */
export const cleanCode = (code: string): string => normalizeDigits(code.replace(directionMarks, '').trim())

/** The till's look-ups on the server. `product-lookup.ts` also answers without a connection. */
export const posProductsApi = {
  active: (api: ApiClient) => products(api, { filters: active, order: 'name.asc' }),

  byCategory: (api: ApiClient, categoryId: string) =>
    products(api, { filters: { ...active, category_id: `eq.${categoryId}` }, order: 'name.asc' }),

  /** By a part of the name or generic name, the whole barcode, or a part number; every product for an empty text. */
  async search(api: ApiClient, text: string, limit = 50): Promise<PosProduct[]> {
    const code = cleanCode(text)
    if (code === '') return this.active(api)
    const { or } = searchFilter(text, ['name', 'scientific_name'], ['barcode'])
    const partNumber = code.replace(/[,()*%\\]/g, '').trim()
    const matches = or && partNumber ? `${or.slice(0, -1)},attrs->>oem_numbers.${holdsTerm(partNumber)})` : or
    return products(api, {
      filters: { ...active, ...(matches && { or: matches }) },
      order: 'name.asc',
      limit,
    })
  },

  async byBarcode(api: ApiClient, code: string): Promise<PosProduct | null> {
    const barcode = cleanCode(code)
    if (barcode === '') return null
    const found = await products(api, { filters: { barcode: `eq.${barcode}`, ...active }, limit: 1 })
    return found[0] ?? null
  },

  /** The product that is sold in a pack with this barcode, and the pack. */
  async byUnitBarcode(api: ApiClient, code: string): Promise<ProductPack | null> {
    const barcode = cleanCode(code)
    if (barcode === '') return null
    return packWithBarcode(
      await products(api, { filters: { ...active, units_json: `ilike.*${barcode}*` } }),
      barcode,
    )
  },

  /** Active or not. */
  async byId(api: ApiClient, id: string): Promise<PosProduct | null> {
    return (await products(api, { filters: { id: `eq.${id}` }, limit: 1 }))[0] ?? null
  },

  /** Active or not, in the server's order. */
  async byIds(api: ApiClient, ids: readonly string[]): Promise<PosProduct[]> {
    if (ids.length === 0) return []
    return products(api, { filters: { id: `in.(${ids.map((id) => `"${id}"`).join(',')})` } })
  },

  /** Substitutes: the same generic name, most stock first. */
  async byScientificName(api: ApiClient, name: string, exceptId?: string | null): Promise<PosProduct[]> {
    const wanted = name.trim()
    if (wanted === '') return []
    return products(api, {
      filters: { ...active, scientific_name: `eq.${wanted}`, ...(exceptId && { id: `neq.${exceptId}` }) },
      order: 'stock_qty.desc',
    })
  },
}

export const posCategoriesApi = {
  async active(api: ApiClient): Promise<Category[]> {
    return validateRows(category, await api.select('categories', { filters: active, order: categoryOrder }))
  },
}

export const posTaxRatesApi = {
  async all(api: ApiClient): Promise<TaxRate[]> {
    return validateRows(
      taxRate,
      await api.select('tax_rates', { order: 'is_default.desc,rate.desc,name.asc' }),
    )
  },
}
