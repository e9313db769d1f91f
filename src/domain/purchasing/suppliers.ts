/*
 * Reads and writes suppliers, their statement, purchase orders and payments through the
 * `ApiClient` that every call is handed. Rows are checked against the zod schemas here, from which
 * the exported types are derived, so schema and type change together. Plain table reads build
 * their filters in place, while the statement and the posting of a payment go through server
 * procedures. A supplier's `balance` is never computed or sent here: the forms carry only contact
 * fields, and a payment returns the new balance in `balance_after`. Nothing is kept between calls.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { saveChanges } from '#src/core/save-changes.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { insertOnce } from '#src/core/table-crud.ts'

/**
 * A missing `is_active` counts as true, but null is refused, since zod's `default` replaces only
 * undefined.
 */
const supplier = z.object({
  id: z.string(),
  name: z.string(),
  phone: optionalText,
  email: optionalText,
  address: optionalText,
  notes: optionalText,
  /** Above zero the store owes the supplier. */
  balance: numberOrZero,
  is_active: z.boolean().default(true),
  created_at: z.string(),
  updated_at: optionalText,
})
export type Supplier = z.output<typeof supplier>

/**
 * The fields that a form may change. `balance` is left out, so neither `create` nor `save` can
 * pass one by this type.
 */
export type SupplierInput = {
  name: string
  phone: string | null
  email: string | null
  address: string | null
  notes: string | null
}

export type SupplierPageQuery = { page: number; pageSize: number; search: string; date: DateRange }

const table = 'suppliers'
const parse = (rows: readonly unknown[]) => validateRows(supplier, rows)

export const suppliersApi = {
  table,

  /** Newest first; the search looks at name and phone. */
  async page(
    api: ApiClient,
    { page, pageSize, search, date }: SupplierPageQuery,
  ): Promise<{ rows: Supplier[]; total: number | null }> {
    // `page` counts from zero and both ends of the range are included: page 2 with 20 rows a page
    // asks for rows 40 to 59.
    const answer = await api.page(table, {
      filters: { ...dateRangeFilter(date), ...searchFilter(search, ['name', 'phone']) },
      order: 'created_at.desc',
      from: page * pageSize,
      to: (page + 1) * pageSize - 1,
    })
    return { rows: parse(answer.rows), total: answer.total }
  },

  async stats(
    api: ApiClient,
    date: DateRange,
  ): Promise<{ total: number; active: number; totalBalance: number }> {
    // Only the two columns that the sums need are read, for the suppliers that the date filter
    // lets through.
    const rows = (await api.select(table, {
      select: 'balance,is_active',
      filters: dateRangeFilter(date),
    })) as Pick<Supplier, 'balance' | 'is_active'>[]
    // All three figures come from the same rows, so they agree with each other. Negative balances
    // lower the sum: 100.5, 0 and -20 give 80.5. Rounding comes once, after the adding, to drop
    // floating-point remainders.
    return {
      total: rows.length,
      active: rows.filter((row) => row.is_active).length,
      totalBalance: round4(rows.reduce((sum, row) => sum + row.balance, 0)),
    }
  },

  /** By name. */
  async all(api: ApiClient, activeOnly = false): Promise<Supplier[]> {
    return parse(
      await api.select(table, { filters: activeOnly ? { is_active: 'is.true' } : {}, order: 'name.asc' }),
    )
  },

  async get(api: ApiClient, id: string): Promise<Supplier | null> {
    // An unknown id gives an empty list, whose first element is undefined; callers get null
    // instead.
    return parse(await api.select(table, { filters: { id: `eq.${id}` }, limit: 1 }))[0] ?? null
  },

  async create(api: ApiClient, input: SupplierInput, id?: string): Promise<Supplier> {
    // `is_active` stands after the spread, so a new supplier starts active whatever else the input
    // object carries.
    const [created] = parse(await insertOnce(api, table, { id, ...input, is_active: true }))
    // An empty answer leaves `created` undefined; throwing here keeps the promise that a
    // `Supplier` comes back.
    if (!created) throw new Error('لم يُرجِع الخادم المورد المُنشأ')
    return created
  },

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, opened: Supplier, fields: SupplierInput): Promise<Supplier> =>
    saveChanges(api, [table, supplier], opened, fields),

  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },
}

const statementLine = z.object({
  entry_date: z.string().nullable(),
  description: textOr(''),
  /** Purchases: what the store owes more. */
  debit: numberOrZero,
  /** Payments and returns: what it owes less. */
  credit: numberOrZero,
  reference: optionalText,
})
export type SupplierStatementLine = z.output<typeof statementLine>

const readStatement = rpcRows('supplier_statement', statementLine)

/** Oldest first; debits less credits add up to the supplier's balance. */
export const fetchSupplierStatement = (
  api: ApiClient,
  supplierId: string,
): Promise<SupplierStatementLine[]> => readStatement(api, { p_supplier_id: supplierId })

/**
 * `status` becomes 'pending' only when it is missing; a null passes through as null.
 */
const orderSummary = z.object({
  id: z.string(),
  po_number: optionalText,
  total: numberOrZero,
  status: z.string().nullable().default('pending'),
  created_at: z.string(),
})
export type SupplierOrderSummary = z.output<typeof orderSummary>

/** Newest first. */
export async function fetchSupplierOrders(
  api: ApiClient,
  supplierId: string,
): Promise<SupplierOrderSummary[]> {
  // The column list repeats the fields of `orderSummary`. A field added there must be added here
  // too, or it never arrives.
  const rows = await api.select('purchase_orders', {
    select: 'id,po_number,total,status,created_at',
    filters: { supplier_id: `eq.${supplierId}` },
    order: 'created_at.desc',
  })
  return validateRows(orderSummary, rows)
}

const supplierPayment = z.object({
  id: z.string(),
  supplier_id: z.string(),
  user_id: optionalText,
  amount: numberOrZero,
  payment_method: textOr('cash'),
  notes: optionalText,
  created_at: z.string(),
})
export type SupplierPayment = z.output<typeof supplierPayment>

/**
 * Stored methods are plain text, so the keys go beyond what `SupplierPaymentInput` can write:
 * `transfer` and `bank` read the same as `bank_transfer`. A method that isn't listed gives
 * undefined.
 */
export const supplierPaymentMethodLabels: Readonly<Record<string, string>> = {
  cash: 'نقدي',
  bank_transfer: 'تحويل بنكي',
  check: 'شيك',
  card: 'شبكة',
  transfer: 'تحويل بنكي',
  bank: 'تحويل بنكي',
}

export type SupplierPaymentInput = {
  supplierId: string
  amount: number
  paymentMethod: 'cash' | 'bank_transfer' | 'check'
  notes: string | null
}

const postPayment = rpcObject(
  'post_supplier_payment',
  z.object({ id: textOr(''), balance_after: numberOrZero, entry_number: optionalText }),
)

export const supplierPaymentsApi = {
  table: 'supplier_payments',

  /** Newest first. */
  async bySupplier(api: ApiClient, supplierId: string): Promise<SupplierPayment[]> {
    const rows = await api.select('supplier_payments', {
      filters: { supplier_id: `eq.${supplierId}` },
      order: 'created_at.desc',
    })
    return validateRows(supplierPayment, rows)
  },

  async record(
    api: ApiClient,
    { supplierId, amount, paymentMethod, notes }: SupplierPaymentInput,
    idempotencyKey?: string,
  ): Promise<{ id: string; balance_after: number; entry_number: string | null }> {
    // Written as a negation so that NaN is refused along with zero and negatives; `amount <= 0`
    // would let NaN pass.
    if (!(amount > 0)) throw new Error('مبلغ الدفعة يجب أن يكون أكبر من صفر')
    // The shift is read from the store at the moment of the call, not when a screen was drawn.
    // Without an open shift the payment carries null.
    const payment = {
      supplier_id: supplierId,
      amount,
      payment_method: paymentMethod,
      notes,
      shift_id: useAppStore.getState().shift?.id ?? null,
      created_at: presentTime().toISOString(),
    }
    // The key travels beside the payment, not as one of its fields.
    return postPayment(api, { p_payment: payment }, { idempotencyKey })
  },
}
