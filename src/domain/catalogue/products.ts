import type { ApiClient } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import { type PriceTier, type ProductRecord, productRecord, type UnitPack } from './records.ts'

/** What the back office writes of a product. `stock_qty` is its opening quantity; later only the stock moves it. */
export type ProductInput = {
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

const table = 'products'

const filled = <T>(list: readonly T[] | null | undefined) => (list && list.length > 0 ? list : null)

const toRow = (input: ProductInput) => ({
  ...input,
  image_url: input.image_path ?? null,
  price_tiers: filled(input.price_tiers),
  units_json: filled(input.units_json),
  alternatives_json: filled(input.alternatives_json),
})

export const productsApi = {
  table,

  /** Any product counts, also one that is no longer sold. */
  async barcodeExists(api: ApiClient, code: string, exceptId?: string | null): Promise<boolean> {
    const filters = { barcode: `eq.${code}`, ...(exceptId && { id: `neq.${exceptId}` }) }
    return (await api.count(table, filters)) > 0
  },

  async allBarcodes(api: ApiClient): Promise<Set<string>> {
    const rows = await api.select(table, { select: 'barcode', filters: { barcode: 'not.is.null' } })
    return new Set((rows as { barcode: string }[]).map((row) => row.barcode).filter(Boolean))
  },

  async create(api: ApiClient, input: ProductInput): Promise<ProductRecord> {
    const [created] = validateRows(productRecord, await api.insert(table, toRow(input)))
    if (!created) throw new Error('لم يُرجِع الخادم المنتج المُنشأ')
    return created
  },
}
