/*
 * Reads the ledger of loyalty points and changes balances by hand. Rows arrive with the customer
 * and the sale nested, and the schema flattens them into the entry that the screens and the export
 * use. Reading goes through the table crud, whereas an adjustment is a single remote call that
 * answers the new balance.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { type ListQuery, type PageQuery, tableCrud } from '#src/core/table-crud.ts'
import { type CustomerRecord, customerRecord } from '#src/domain/customers/records.ts'

/**
 * The nested customer and sale may be null or absent. The transform then sets the name and the
 * invoice number to null, so a reader has one empty case to handle.
 */
const loyaltyEntry = z
  .object({
    id: z.string(),
    customer_id: z.string(),
    sale_id: optionalText,
    kind: textOr('earn'),
    /** Below zero they were taken off. */
    points: numberOrZero,
    balance_after: numberOrZero,
    note: optionalText,
    created_at: z.string(),
    customers: z.object({ name: optionalText }).nullable().default(null),
    sales: z.object({ invoice_number: optionalText }).nullable().default(null),
  })
  .transform(({ customers, sales, ...entry }) => ({
    ...entry,
    customer_name: customers?.name ?? null,
    invoice_number: sales?.invoice_number ?? null,
  }))
export type LoyaltyEntry = z.output<typeof loyaltyEntry>

/** An unknown kind counts as earned. */
export function loyaltyKindLabel(kind: string): string {
  if (kind === 'redeem') return 'استبدال'
  if (kind === 'adjust') return 'تعديل يدوي'
  return kind === 'expire' ? 'انتهاء صلاحية' : 'كسب'
}

/** The same for screens, which may be English. */
export function shownLoyaltyKind(kind: string): string {
  // Two kinds get an English word beside the Arabic one; the rest fall through to the plain label.
  if (kind === 'redeem') return withEnglish('استبدال', 'Redeemed')
  return kind === 'adjust' ? withEnglish('تعديل يدوي', 'Adjusted') : loyaltyKindLabel(kind)
}

const crud = tableCrud('loyalty_point_entries', loyaltyEntry)
/**
 * The answer must be a number, or the call fails instead of passing on a wrong balance.
 */
const adjustPoints = rpcObject('loyalty_adjust', z.number())

/** Of one customer, or of all of them. Entries of one sale share their moment. */
const entriesOf = (customerId: string | null) => ({
  select: '*,customers(name),sales(invoice_number)',
  order: 'created_at.desc,id.asc',
  ...(customerId && { filters: { customer_id: `eq.${customerId}` } }),
})

export const loyaltyApi = {
  table: crud.table,

  // Uses the same select and order as the full list. The id settles ties between entries of one
  // moment, so that an entry does not shift between pages.
  page: (
    api: ApiClient,
    customerId: string | null,
    { page, pageSize }: Pick<PageQuery, 'page' | 'pageSize'>,
  ) => crud.page(api, { ...entriesOf(customerId), page, pageSize }),

  all: (api: ApiClient, customerId: string | null): Promise<LoyaltyEntry[]> =>
    crud.list(api, entriesOf(customerId) satisfies ListQuery),

  /** Who has most points. */
  async topCustomers(api: ApiClient, limit = 10): Promise<CustomerRecord[]> {
    // Customers at zero are left out, so fewer than the limit may come back, or none.
    const rows = await api.select('customers', {
      filters: { loyalty_points: 'gt.0' },
      order: 'loyalty_points.desc',
      limit,
    })
    return validateRows(customerRecord, rows)
  },

  /** Answers the new balance. Points below zero are taken off. */
  adjust: (
    api: ApiClient,
    { customerId, points, note }: { customerId: string; points: number; note: string },
    idempotencyKey?: string,
  ): Promise<number> =>
    adjustPoints(
      api,
      { p_customer_id: customerId, p_points: points, p_note: note, p_kind: 'adjust' },
      { idempotencyKey },
    ),
}
