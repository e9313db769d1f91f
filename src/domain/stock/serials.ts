import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { todayIso } from '#src/core/dates.ts'
import { validateRows } from '#src/core/rows.ts'
import { saveChanges } from '#src/core/save-changes.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { type SerialRecord, serialRecord } from '../catalogue/stock-records.ts'
import { type ListPage, windowOf } from './list-page.ts'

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

  /** All that match, newest first. */
  async list(api: ApiClient, filter: SerialFilter): Promise<SerialRecord[]> {
    return validateRows(serialRecord, await api.select(table, newestOf(filter)))
  },

  async page(
    api: ApiClient,
    { page, pageSize, ...filter }: SerialFilter & ListPage,
  ): Promise<{ rows: SerialRecord[]; total: number | null }> {
    const { rows, total } = await api.page(table, { ...newestOf(filter), ...windowOf({ page, pageSize }) })
    return { rows: validateRows(serialRecord, rows), total }
  },

  /** Numbers of the invoices and orders that the serials came or went with, by the documents' identifiers. */
  async documents(api: ApiClient, serials: readonly SerialRecord[]): Promise<Map<string, string>> {
    const ids = (key: 'sale_id' | 'purchase_order_id') => [
      ...new Set(serials.flatMap((serial) => serial[key] ?? [])),
    ]
    const found = await Promise.all([
      numbersOf(api, 'sales', 'invoice_number', ids('sale_id')),
      numbersOf(api, 'purchase_orders', 'po_number', ids('purchase_order_id')),
    ])
    return new Map(found.flat())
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

  async markDefective(api: ApiClient, shown: SerialRecord, notes: string | null): Promise<void> {
    await changeShown(api, shown, { status: 'defective', ...(notes && { notes }) })
  },

  async restore(api: ApiClient, shown: SerialRecord): Promise<void> {
    await changeShown(api, shown, { status: 'in_stock', sale_id: null, refund_id: null })
  },
}

/** Writes only to the state that somebody has seen: a phone that was sold since is not in stock. */
const changeShown = (api: ApiClient, shown: SerialRecord, change: Partial<SerialRecord>) =>
  saveChanges(api, [table, serialRecord], shown, change, ['sale_id'])

const newestOf = ({ productId, status, search }: SerialFilter) => ({
  select: '*,products(name)',
  filters: {
    ...(productId && { product_id: `eq.${productId}` }),
    ...(status && { status: `eq.${status}` }),
    ...searchFilter(search, ['serial']),
  },
  // Numbers that are received together have one moment.
  order: 'created_at.desc,serial.asc,id.asc',
})

async function registered(api: ApiClient, productId: string, serials: readonly string[]): Promise<string[]> {
  const quoted = serials.map((serial) => `"${serial.replace(/["\\]/g, '\\$&')}"`)
  const rows = await selectAmong(api, table, 'serial', quoted, { product_id: `eq.${productId}` })
  return rows.map(({ serial }) => String(serial))
}

/** Whoever may not read these documents gets no numbers of theirs. */
async function numbersOf(
  api: ApiClient,
  documents: string,
  column: string,
  ids: readonly string[],
): Promise<[string, string][]> {
  try {
    const rows = await selectAmong(api, documents, 'id', ids, {}, `id,${column}`)
    return rows.map((row) => [String(row.id), String(row[column])])
  } catch (failure) {
    if (failure instanceof ApiError && failure.status === 403) return []
    throw failure
  }
}

async function selectAmong(
  api: ApiClient,
  from: string,
  column: string,
  values: readonly string[],
  filters: Filters,
  select = column,
): Promise<Record<string, unknown>[]> {
  const found: unknown[] = []
  // An address has an end.
  for (let first = 0; first < values.length; first += 500) {
    const among = `in.(${values.slice(first, first + 500).join(',')})`
    found.push(...(await api.select(from, { select, filters: { ...filters, [column]: among } })))
  }
  return found as Record<string, unknown>[]
}

/** The day so many months from today; a day that its month lacks carries into the next one. */
export function warrantyEnd(months: number, now: Date = new Date()): string | null {
  if (!(months > 0)) return null
  return todayIso(new Date(now.getFullYear(), now.getMonth() + Math.round(months), now.getDate()))
}
