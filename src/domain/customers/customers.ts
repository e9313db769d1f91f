import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { newId } from '#src/core/new-id.ts'
import { validateRows } from '#src/core/rows.ts'
import { saveChanges } from '#src/core/save-changes.ts'
import { searched, searchFilter } from '#src/core/search-filter.ts'
import { isConnectivityError } from '#src/offline/failures.ts'
import { enqueueOutboxOp } from '#src/offline/outbox.ts'
import { listPendingOutboxOps } from '#src/offline/outbox-counts.ts'
import type { OutboxOp } from '#src/offline/outbox-op.ts'
import { toast } from '#src/ui/toast.tsx'
import {
  type CustomerBalanceRow,
  type CustomerFilter,
  type CustomerRecord,
  customerBalanceRow,
  customerRecord,
  customerStats,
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

export type CustomerPageQuery = CustomerFilter & {
  /** Counted from 0. */
  page: number
  pageSize: number
}

const table = 'customers'
const mostOnDevice = 20_000
const byNameOrPhone = (text: string) => searchFilter(text, ['name', 'phone'])
const parse = (rows: readonly unknown[]) => validateRows(customerRecord, rows)

// Imported customers share their moment: without a second order they would change places between the pages.
const newestFirst = 'created_at.desc,id.asc'

const balanceFilters: Partial<Record<CustomerFilter['filter'], Filters>> = {
  debtors: { balance: 'gt.0' },
  over_limit: { is_over_limit: 'is.true' },
  no_debt: { balance: 'lte.0' },
}

const filtersOf = ({ search, date, filter }: CustomerFilter): Filters => ({
  ...dateRangeFilter(date),
  ...byNameOrPhone(search),
  ...balanceFilters[filter],
})

export const customersApi = {
  table,

  /** Balances and kinds of all customers, for figures over the whole list. */
  async light(api: ApiClient, date: DateRange): Promise<CustomerBalanceRow[]> {
    const rows = await api.select(table, {
      select: 'id,balance,credit_limit,customer_type',
      filters: dateRangeFilter(date),
    })
    return validateRows(customerBalanceRow, rows).map((row) => ({
      ...row,
      customer_type: row.customer_type ?? 'retail',
    }))
  },

  async page(
    api: ApiClient,
    { page, pageSize, ...filter }: CustomerPageQuery,
  ): Promise<{ rows: CustomerRecord[]; total: number | null }> {
    const { rows, total } = await api.page(table, {
      filters: filtersOf(filter),
      order: newestFirst,
      from: page * pageSize,
      to: (page + 1) * pageSize - 1,
    })
    return { rows: parse(rows), total }
  },

  /** All that a filter leaves, for exports. */
  async matching(api: ApiClient, filter: CustomerFilter): Promise<CustomerRecord[]> {
    return parse(await api.select(table, { filters: filtersOf(filter), order: newestFirst }))
  },

  /** The newest ones, for a device without a connection. */
  async all(api: ApiClient): Promise<CustomerRecord[]> {
    return parse(await api.select(table, { order: 'created_at.desc', limit: mostOnDevice }))
  },

  async get(api: ApiClient, id: string): Promise<CustomerRecord | null> {
    return parse(await api.select(table, { filters: { id: `eq.${id}` }, limit: 1 }))[0] ?? null
  },

  /** Customers that were made offline come first, until the server knows them. */
  async search(api: ApiClient, text: string, limit = 30): Promise<CustomerRecord[]> {
    const isFound = searched(text)
    const ops = await listPendingOutboxOps(useAppStore.getState().tenant?.id, 'customer_create')
    const queued = ops.map(queuedCustomer).filter(({ name, phone }) => isFound(name, phone))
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

  /** Writes what has changed since the form was opened; of `attrs` it takes the keys that did. */
  save: (api: ApiClient, opened: CustomerRecord, fields: Partial<CustomerInput>): Promise<CustomerRecord> =>
    saveChanges(api, [table, customerRecord], opened, fields),

  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },
}

/** The figures over all customers who were registered in the period. */
export const fetchCustomerStats = async (api: ApiClient, date: DateRange) =>
  customerStats(await customersApi.light(api, date))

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
