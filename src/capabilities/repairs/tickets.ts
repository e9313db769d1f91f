import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { listOf, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { saveChanges } from '#src/core/save-changes.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { insertOnce, tableCrud } from '#src/core/table-crud.ts'
import {
  type CustomerPaymentInput,
  customerPaymentsApi,
  withDepositsLeft,
} from '#src/domain/customers/customer-payments.ts'
import { createNumbered } from '#src/domain/documents/create-numbered.ts'
import {
  canMoveRepair,
  isOpenRepairStatus,
  openRepairStatuses,
  type RepairStatus,
  repairStatusInfo,
} from './statuses.ts'

const repairTicket = z.object({
  id: z.string(),
  ticket_number: textOr(''),
  customer_id: optionalText,
  /** Of a linked customer the present name and phone, otherwise those that were typed. */
  customer_name: optionalText,
  customer_phone: optionalText,
  /** Or the vehicle. */
  device: textOr(''),
  /** Or its IMEI. */
  serial: optionalText,
  /** As the customer told it. */
  problem: optionalText,
  accessories: optionalText,
  diagnosis: optionalText,
  status: textOr('received'),
  technician_user_id: optionalText,
  estimate: numberOrZero,
  /** The sum of its deposits, which lie on the customer's account. */
  deposit: numberOrZero,
  promised_at: optionalText,
  received_at: optionalText,
  delivered_at: optionalText,
  sale_id: optionalText,
  is_warranty: z.boolean().default(false),
  /** Where the device was bought. */
  source_sale_id: optionalText,
  source_invoice: optionalText,
  notes: optionalText,
  user_id: optionalText,
  created_at: z.string(),
  updated_at: optionalText,
})
export type RepairTicket = z.output<typeof repairTicket> & {
  /** What is left of the deposits of an open ticket: a later purchase may have used them up. */
  held?: number
}

/** What its dialog writes. */
export type RepairDraft = Pick<
  RepairTicket,
  | 'customer_id'
  | 'customer_name'
  | 'customer_phone'
  | 'device'
  | 'serial'
  | 'problem'
  | 'accessories'
  | 'diagnosis'
  | 'technician_user_id'
  | 'estimate'
  | 'promised_at'
  | 'is_warranty'
  | 'source_sale_id'
  | 'source_invoice'
  | 'notes'
>

const repairItem = z.object({
  id: z.string(),
  repair_id: z.string(),
  /** Without one the line is on no invoice. */
  product_id: optionalText,
  product_name: textOr(''),
  qty: z.number().default(1),
  unit_price: numberOrZero,
  /** Labour that was written down without a product. */
  is_service: z.boolean().default(false),
  products: z.object({ tax_rate_id: optionalText }).nullish(),
})
export type RepairItem = z.output<typeof repairItem>
export type RepairItemInput = Omit<RepairItem, 'id' | 'repair_id' | 'products'>

const soldSerial = z
  .object({ serial: z.string(), products: z.object({ name: textOr('') }).nullish() })
  .transform(({ serial, products }) => ({ serial, productName: products?.name ?? '' }))
const soldLine = z.object({
  product_name: textOr(''),
  serials_json: listOf(z.coerce.string()).transform((serials) => serials.filter(Boolean)),
})

const technician = z.object({ user_id: z.string(), display_name: textOr('') })
export type Technician = z.output<typeof technician>

export const repairLineTotal = ({ qty, unit_price }: Pick<RepairItem, 'qty' | 'unit_price'>): number =>
  qty * unit_price

export const repairItemsTotal = (items: readonly Pick<RepairItem, 'qty' | 'unit_price'>[]): number =>
  items.reduce((sum, item) => sum + repairLineTotal(item), 0)

export const heldOf = ({ held, deposit }: Pick<RepairTicket, 'held' | 'deposit'>): number => held ?? deposit

/** What the customer still brings along: a deposit is money, and so the tax is added before it is taken off. */
export const leftToPay = (
  ticket: Pick<RepairTicket, 'held' | 'deposit'>,
  total: number,
  tax: number,
): number => Math.max(0, total + tax - heldOf(ticket))

export type RepairFilter = {
  status: 'all' | 'open' | 'overdue' | RepairStatus
  search: string
  date: DateRange
  customerId: string | null
}

const inWorkshop = { status: `in.(${openRepairStatuses.join(',')})` }

function filtersOf({ status, search, date, customerId }: RepairFilter): Filters {
  const ofStatus =
    status === 'all'
      ? {}
      : status === 'open'
        ? inWorkshop
        : status === 'overdue'
          ? { ...inWorkshop, promised_at: `lt.${presentTime().toISOString()}` }
          : { status: `eq.${status}` }
  return {
    ...ofStatus,
    ...(customerId && { customer_id: `eq.${customerId}` }),
    ...dateRangeFilter(date),
    ...searchFilter(search, ['ticket_number', 'customer_name', 'customer_phone', 'device', 'serial']),
  }
}

// They are read by their view and written by their table.
const tickets = tableCrud('repair_tickets', repairTicket)
const table = 'repair_orders'
const items = tableCrud('repair_order_items', repairItem)
const newestFirst = 'created_at.desc,id.asc'

const count = z.object({
  open: numberOrZero,
  overdue: numberOrZero,
  ready: numberOrZero,
  /** Whether there is any ticket, open or closed. */
  has_tickets: z.boolean().default(false),
})
/** Of the tickets in the workshop, whatever a list is filtered by. */
export type RepairOpenSummary = z.output<typeof count>
const readCounts = rpcObject('repair_counts', count)

const summary = z.object({
  received: numberOrZero,
  open: numberOrZero,
  overdue: numberOrZero,
  delivered: numberOrZero,
  cancelled: numberOrZero,
  warranty: numberOrZero,
  avg_hours: numberOrZero,
  revenue: numberOrZero,
  deposits: numberOrZero,
})
const repairsReport = z.object({
  summary: summary.default(summary.parse({})),
  by_status: z.array(z.object({ status: z.string(), tickets: numberOrZero })).default([]),
  by_technician: z
    .array(
      z.object({
        technician_user_id: optionalText,
        technician: textOr(''),
        tickets: numberOrZero,
        delivered: numberOrZero,
        revenue: numberOrZero,
        avg_hours: numberOrZero,
      }),
    )
    .default([]),
})
export type RepairsReport = z.output<typeof repairsReport>
const readReport = rpcObject(
  'report_repairs',
  z.preprocess((reply) => reply ?? {}, repairsReport),
)

const trimmed = (text: string | null) => text?.trim() || null

/** The draft as it is stored; refuses one without a device. */
export function draftToRepairRow(draft: RepairDraft): RepairDraft {
  const device = draft.device.trim()
  if (!device) throw new Error('أدخل اسم الجهاز أو المركبة')
  return {
    ...draft,
    device,
    customer_name: trimmed(draft.customer_name),
    customer_phone: trimmed(draft.customer_phone),
    serial: trimmed(draft.serial),
    problem: trimmed(draft.problem),
    accessories: trimmed(draft.accessories),
    diagnosis: trimmed(draft.diagnosis),
    notes: trimmed(draft.notes),
  }
}

/** Changes a ticket only if it is still in the status that the screen shows: somebody else may have moved it on. */
async function move(api: ApiClient, { id, status }: RepairTicket, patch: object): Promise<void> {
  const moved = await api.update(table, patch, { id: `eq.${id}`, status: `eq.${status}` })
  if (moved.length === 0) throw new Error('تغيّرت حالة التذكرة من جهاز آخر — راجعها ثم أعد المحاولة')
}

export const repairsService = {
  page: (api: ApiClient, { page, pageSize, ...filter }: RepairFilter & { page: number; pageSize: number }) =>
    tickets.page(api, { page, pageSize, filters: filtersOf(filter), order: newestFirst }),

  async get(api: ApiClient, id: string): Promise<RepairTicket | null> {
    const ticket = await tickets.get(api, id)
    if (!ticket || !isOpenRepairStatus(ticket.status)) return ticket
    return (await withDepositsLeft(api, [ticket]))[0] ?? ticket
  },

  openSummary: (api: ApiClient, customerId: string | null = null): Promise<RepairOpenSummary> =>
    readCounts(api, { p_customer_id: customerId }),

  countOf: (api: ApiClient, customerId: string): Promise<number> =>
    api.count(table, { customer_id: `eq.${customerId}` }),

  items: (api: ApiClient, ticketId: string): Promise<RepairItem[]> =>
    items.list(api, {
      select: '*,products(tax_rate_id)',
      filters: { repair_id: `eq.${ticketId}` },
      order: 'created_at.asc',
    }),

  /** `id` is the device's own: the same ticket sent again is there once. */
  async create(api: ApiClient, draft: RepairDraft, id: string): Promise<RepairTicket> {
    const series = { table, kind: 'RPR', column: 'ticket_number' } as const
    await createNumbered(api, series, { id, ...draftToRepairRow(draft), status: 'received' })
    const ticket = await tickets.get(api, id)
    if (!ticket) throw new Error('لم يُرجِع الخادم التذكرة المُنشأة')
    return ticket
  },

  /** Writes what the form has changed, measured against the ticket that it was opened on. */
  async update(api: ApiClient, opened: RepairTicket, draft: RepairDraft): Promise<void> {
    await saveChanges(api, [table, repairTicket, tickets.table], opened, draftToRepairRow(draft))
  },

  async setStatus(api: ApiClient, ticket: RepairTicket, target: RepairStatus): Promise<void> {
    if (!canMoveRepair(ticket.status, target)) {
      const [from, to] = [ticket.status, target].map((status) => repairStatusInfo(status).label)
      throw new Error(`لا يمكن نقل التذكرة من «${from}» إلى «${to}»`)
    }
    await move(api, ticket, { status: target })
  },

  /** Handed back without an invoice; a sale closes its ticket itself. */
  deliver: (api: ApiClient, ticket: RepairTicket): Promise<void> =>
    move(api, ticket, { status: 'delivered', delivered_at: presentTime().toISOString() }),

  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },

  /** `id` as for a new ticket. */
  async addItem(api: ApiClient, ticketId: string, item: RepairItemInput, id: string): Promise<void> {
    if (!(item.qty > 0)) throw new Error('الكمية يجب أن تكون أكبر من صفر')
    await insertOnce(api, items.table, { id, repair_id: ticketId, ...item })
  },

  removeItem: items.remove,

  /** Money for the ticket that the customer's account holds until its invoice. */
  deposit(api: ApiClient, ticket: RepairTicket, payment: { amount: number; method: string }, id: string) {
    if (!ticket.customer_id) throw new Error('اربط التذكرة بعميل مسجَّل أولاً لتسجيل العربون على حسابه')
    const deposit: CustomerPaymentInput = {
      customerId: ticket.customer_id,
      amount: payment.amount,
      paymentMethod: payment.method,
      type: 'deposit',
      // untranslated: stored with the payment
      notes: `عربون تذكرة صيانة ${ticket.ticket_number}`,
      document: { kind: 'repair', id: ticket.id },
    }
    return customerPaymentsApi.record(api, deposit, id)
  },

  async technicians(api: ApiClient): Promise<Technician[]> {
    const rows = await api.select('staff', {
      select: 'user_id,display_name',
      filters: { is_active: 'is.true', user_id: 'not.is.null' },
      order: 'display_name.asc',
    })
    return validateRows(technician, rows)
  },

  /** What a sale's devices are known by, to begin a warranty claim with; a line without serials comes with its name alone. */
  async serialsOfSale(api: ApiClient, saleId: string): Promise<{ serial: string; productName: string }[]> {
    const ofSale = { sale_id: `eq.${saleId}` }
    // The sale's own lines know them too.
    const registered = await api
      .select('serial_numbers', { select: 'serial,products(name)', filters: ofSale })
      .then((rows) => validateRows(soldSerial, rows))
      .catch(() => [])
    if (registered.length > 0) return registered
    const lines = await api.select('sale_items', {
      select: 'product_name,serials_json',
      filters: ofSale,
      order: 'position.asc',
    })
    return validateRows(soldLine, lines).flatMap(({ product_name: productName, serials_json: serials }) =>
      (serials.length > 0 ? serials : ['']).map((serial) => ({ serial, productName })),
    )
  },

  report: (
    api: ApiClient,
    { from, to }: { from: string | null; to: string | null },
  ): Promise<RepairsReport> => readReport(api, { p_from: from, p_to: to }),
}
