import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { validateRows } from '#src/core/rows.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { enqueueOutboxOp } from '#src/offline/outbox.ts'
import { listPendingOutboxOps } from '#src/offline/outbox-counts.ts'
import type { OutboxOp } from '#src/offline/outbox-op.ts'
import { type DateRange, dateRangeFilter } from '#src/ui/date-presets.ts'
import { toast } from '#src/ui/toast.tsx'
import {
  type CustomerBalanceRow,
  type CustomerRecord,
  customerBalanceRow,
  customerRecord,
} from './records.ts'

export type CustomerInput = {
  name: string
  phone: string | null
  email: string | null
  address: string | null
  notes: string | null
  vat_number: string | null
  credit_limit: number
  customer_type: string
  price_list_id: string | null
  /** Fields that extensions add to the form. */
  attrs?: Record<string, unknown>
}

export type CustomerPageQuery = {
  /** Counted from 0. */
  page: number
  pageSize: number
  search: string
  date: DateRange
  filter: 'all' | 'debtors' | 'no_debt' | 'over_limit'
}

const table = 'customers'
const mostCustomers = 20_000
const byNameOrPhone = (text: string) => searchFilter(text, ['name', 'phone'])
const parse = (rows: readonly unknown[]) => validateRows(customerRecord, rows)

const balanceFilters: Partial<Record<CustomerPageQuery['filter'], Filters>> = {
  debtors: { balance: 'gt.0' },
  no_debt: { balance: 'lte.0' },
}

export const customersApi = {
  table,

  /** Balances and kinds of all customers, for figures over the whole list. */
  async light(api: ApiClient, date: DateRange): Promise<CustomerBalanceRow[]> {
    const rows = await api.select(table, {
      select: 'id,balance,credit_limit,customer_type',
      filters: dateRangeFilter(date),
      limit: mostCustomers,
    })
    return validateRows(customerBalanceRow, rows).map((row) => ({
      ...row,
      customer_type: row.customer_type ?? 'retail',
    }))
  },

  /** Who is over the limit is known from the light list, and comes as ids. */
  async page(
    api: ApiClient,
    { page, pageSize, search, date, filter }: CustomerPageQuery,
    overLimitIds: readonly string[] = [],
  ): Promise<{ rows: CustomerRecord[]; total: number | null }> {
    const from = page * pageSize
    const order = 'created_at.desc'
    const filters = { ...dateRangeFilter(date), ...byNameOrPhone(search) }
    if (filter === 'over_limit') {
      const ids = overLimitIds.slice(from, from + pageSize)
      if (ids.length === 0) return { rows: [], total: overLimitIds.length }
      const found = await api.select(table, { filters: { ...filters, id: `in.(${ids.join(',')})` }, order })
      const rows = parse(found)
      return { rows, total: search.trim() ? rows.length : overLimitIds.length }
    }
    const answer = await api.page(table, {
      filters: { ...filters, ...balanceFilters[filter] },
      order,
      from,
      to: from + pageSize - 1,
    })
    return { rows: parse(answer.rows), total: answer.total }
  },

  async all(api: ApiClient): Promise<CustomerRecord[]> {
    return parse(await api.select(table, { order: 'created_at.desc', limit: mostCustomers }))
  },

  async get(api: ApiClient, id: string): Promise<CustomerRecord | null> {
    return parse(await api.select(table, { filters: { id: `eq.${id}` }, limit: 1 }))[0] ?? null
  },

  /** Customers that were made offline come first, until the server knows them. */
  async search(api: ApiClient, text: string, limit = 30): Promise<CustomerRecord[]> {
    const wanted = text.trim().toLowerCase()
    const ops = await listPendingOutboxOps(useAppStore.getState().tenant?.id, 'customer_create')
    const queued = ops
      .map(queuedCustomer)
      .filter(({ name, phone }) => name.toLowerCase().includes(wanted) || (phone?.includes(wanted) ?? false))
    try {
      const found = parse(await api.select(table, { filters: byNameOrPhone(text), order: 'name.asc', limit }))
      return [...queued.filter(({ id }) => !found.some((known) => known.id === id)), ...found]
    } catch (error) {
      if (isConnectivityError(error)) return queued
      throw error
    }
  },

  /** Without a connection the customer is kept on the device, and can be sold to at once. */
  async create(api: ApiClient, input: CustomerInput): Promise<CustomerRecord> {
    const id = newId()
    try {
      // A browser sends a request again by itself when the line breaks: the customer may be there already.
      const [created] = parse(await api.insert(table, { id, ...input, is_active: true }, { upsert: true }))
      if (!created) throw new Error('لم يُرجِع الخادم العميل المُنشأ')
      return created
    } catch (error) {
      if (!isConnectivityError(error)) throw error
      const op = await enqueueOutboxOp({
        id,
        kind: 'customer_create',
        refPrefix: 'CUS',
        payload: { ...input },
      })
      toast.info(`تم حفظ العميل «${input.name}» محلياً بلا إنترنت — يمكنك التعامل معه فوراً وسيُزامَن تلقائياً`)
      return queuedCustomer(op)
    }
  },

  async update(api: ApiClient, id: string, patch: Partial<CustomerInput>): Promise<CustomerRecord> {
    const changes = { ...patch, updated_at: new Date().toISOString() }
    const [updated] = parse(await api.update(table, changes, { id: `eq.${id}` }))
    if (!updated) throw new Error('لم يُرجِع الخادم العميل المُحدَّث')
    return updated
  },

  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },
}

/** A customer as it will stand on the server once its document has been posted. */
function queuedCustomer({
  id,
  payload,
  createdAt,
}: Pick<OutboxOp, 'id' | 'payload' | 'createdAt'>): CustomerRecord {
  const text = (key: string) => String(payload[key] ?? '') || null
  return {
    id,
    name: text('name') ?? '',
    phone: text('phone'),
    email: text('email'),
    address: text('address'),
    balance: 0,
    credit_limit: Number(payload.credit_limit ?? 0) || 0,
    customer_type: text('customer_type') ?? 'retail',
    vat_number: text('vat_number'),
    loyalty_points: 0,
    notes: text('notes'),
    is_active: true,
    price_list_id: text('price_list_id'),
    attrs: (payload.attrs as Record<string, unknown> | undefined) ?? null,
    created_at: createdAt,
    updated_at: null,
  }
}
