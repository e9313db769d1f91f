import type { ApiClient } from '#src/core/api-client.ts'
import { todayIso } from '#src/core/dates.ts'
import { validateRows } from '#src/core/rows.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { type SerialRecord, serialRecord } from '../catalogue/stock-records.ts'

export type SerialFilter = { productId: string | null; status: string | null; search: string }

export type SerialReceiveInput = {
  productId: string
  serials: readonly string[]
  /** 0 for none. */
  warrantyMonths: number
}

/** What a person typed or scanned, one number a line or parted by commas and semicolons. */
export const parseSerialList = (text: string): string[] =>
  text
    .split(/[,،;؛\r\n]/)
    .map((serial) => serial.trim())
    .filter(Boolean)

const table = 'serial_numbers'

export const serialNumbersApi = {
  table,

  /** Newest first. */
  async list(api: ApiClient, { productId, status, search }: SerialFilter): Promise<SerialRecord[]> {
    const rows = await api.select(table, {
      select: '*,products(name)',
      filters: {
        ...(productId && { product_id: `eq.${productId}` }),
        ...(status && { status: `eq.${status}` }),
        ...searchFilter(search, ['serial']),
      },
      order: 'created_at.desc',
      limit: 1000,
    })
    return validateRows(serialRecord, rows)
  },

  async statusCounts(api: ApiClient, productId: string | null): Promise<Map<string, number>> {
    const rows = await api.select(table, {
      select: 'status',
      filters: productId ? { product_id: `eq.${productId}` } : {},
    })
    const counts = new Map<string, number>()
    for (const { status } of rows as { status: string }[]) counts.set(status, (counts.get(status) ?? 0) + 1)
    return counts
  },

  /** Registers numbers of goods that are in stock already; answers how many. */
  async receive(api: ApiClient, { productId, serials, warrantyMonths }: SerialReceiveInput): Promise<number> {
    const wanted = [...new Set(serials.map((serial) => serial.trim()).filter(Boolean))]
    if (wanted.length === 0) throw new Error('أدخل رقماً تسلسلياً واحداً على الأقل')
    const known = await registered(api, productId, wanted)
    if (known.length > 0) throw new Error(`أرقام مسجَّلة مسبقاً: ${known.join('، ')}`)
    const warranty_until = warrantyEnd(warrantyMonths)
    const rows = wanted.map((serial) => ({
      product_id: productId,
      serial,
      status: 'in_stock',
      warranty_until,
    }))
    await api.insert(table, rows)
    return wanted.length
  },

  async markDefective(api: ApiClient, id: string, notes: string | null): Promise<void> {
    await api.update(table, { status: 'defective', ...(notes && { notes }) }, { id: `eq.${id}` })
  },

  async restore(api: ApiClient, id: string): Promise<void> {
    await api.update(table, { status: 'in_stock', sale_id: null, refund_id: null }, { id: `eq.${id}` })
  },
}

async function registered(api: ApiClient, productId: string, serials: readonly string[]): Promise<string[]> {
  const found: string[] = []
  // An address has an end.
  for (let first = 0; first < serials.length; first += 500) {
    const quoted = serials.slice(first, first + 500).map((serial) => `"${serial.replace(/["\\]/g, '\\$&')}"`)
    const filters = { product_id: `eq.${productId}`, serial: `in.(${quoted.join(',')})` }
    const rows = (await api.select(table, { select: 'serial', filters })) as { serial: string }[]
    found.push(...rows.map(({ serial }) => serial))
  }
  return found
}

/** The day so many months from today; a day that its month lacks carries into the next one. */
export function warrantyEnd(months: number, now: Date = new Date()): string | null {
  if (!(months > 0)) return null
  return todayIso(new Date(now.getFullYear(), now.getMonth() + Math.round(months), now.getDate()))
}
