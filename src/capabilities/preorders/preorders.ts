/*
 * Holds the rules and the server access for preorders. Rows of the `orders` table are parsed by
 * the `preorder` schema, and `preordersService.page` adds to each what is left of its deposit,
 * which gives the `Preorder` that the state checks and the screens work with. Changes go through
 * the service as well; those that move money pass through `inDrawer`, so that the shift's figures
 * are renewed after them. The hooks wrap the reads in queries, and `preorderQueries` lists what
 * must be read again after a change. The remaining functions are pure: they derive settings,
 * amounts and texts from their arguments.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { addDays } from '#src/core/date-presets.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { withDepositsLeft } from '#src/domain/customers/customer-payments.ts'
import { customerQueries } from '#src/domain/customers/use-customers.ts'
import { orderItem } from '#src/domain/orders/records.ts'
import { renewShiftFigures } from '#src/domain/shifts/shift-figures.ts'
import type { ConfirmRequest } from '#src/ui/confirm.tsx'
import { statusTable } from '#src/ui/status-table.ts'

/**
 * The amount has to be above zero, otherwise the whole refund is dropped by the `catch` in
 * `preorder`. A method or voucher number of the wrong type only becomes null, and the refund
 * itself is kept.
 */
const depositRefund = z.object({
  amount: z.number().positive(),
  method: z.string().nullable().catch(null),
  voucher_number: z.string().nullable().catch(null),
})

/**
 * Lenient where a row can still be shown: a malformed `meta` becomes null and missing items an
 * empty list. `id` and `created_at` have no fallback, so a row without them fails to parse.
 */
const preorder = z.object({
  id: z.string(),
  order_number: textOr(''),
  customer_id: optionalText,
  customer_name: optionalText,
  phone: optionalText,
  status: textOr('new'),
  notes: optionalText,
  /** When it is fetched. */
  due_at: optionalText,
  /** Paid in advance; the customer's account holds it until the sale. */
  deposit: numberOrZero,
  meta: z
    .object({ deposit_refund: depositRefund.optional().catch(undefined) })
    .nullish()
    .catch(null),
  created_at: z.string(),
  order_items: z.array(orderItem).default([]),
  sales: z.object({ invoice_number: optionalText }).nullish(),
})
/**
 * `held` is no column of the row. `page` adds it after parsing, so a row straight from the table
 * is not yet a `Preorder`.
 */
export type Preorder = z.output<typeof preorder> & {
  /** What is left of the deposit: a later purchase may have used it up. */
  held: number
}

export const preorderStatusLabels = statusTable([
  { key: 'new', label: 'جديد' },
  { key: 'in_production', label: 'قيد الإنتاج', tone: 'primary' },
  { key: 'ready', label: 'جاهز', tone: 'success' },
  { key: 'delivered', label: 'مُسلَّم', tone: 'success' },
  { key: 'cancelled', label: 'ملغى', tone: 'danger' },
])

/**
 * Used for the checks on a loaded order and also for the server filter in `filtersOf`, so both
 * agree on what is open.
 */
const openStates = ['new', 'in_production', 'ready']
export const isPreorderOpen = ({ status }: Pick<Preorder, 'status'>): boolean => openStates.includes(status)
/**
 * A ready order can still be late, since it waits to be fetched. Without a due time it never is,
 * and a time that can't be parsed gives NaN, which compares as false.
 */
export const isPreorderOverdue = (order: Pick<Preorder, 'status' | 'due_at'>, now: number): boolean =>
  isPreorderOpen(order) && order.due_at !== null && Date.parse(order.due_at) < now

/** One that isn't ready, so few days before it is fetched that somebody should look after it. */
export const isPreorderNear = (
  order: Pick<Preorder, 'status' | 'due_at'>,
  now: number,
  days: number,
): boolean =>
  isPreorderOpen(order) &&
  order.status !== 'ready' &&
  order.due_at !== null &&
  Date.parse(order.due_at) - now < days * 86_400_000

export type PreorderFilter = 'upcoming' | 'today' | 'overdue' | 'finished'

/** Today's are fetched until midnight; what was due before is still waited for. */
function filtersOf(filter: PreorderFilter): Filters {
  // The table is shared with other kinds of orders, so this condition belongs in each filter.
  const ofType = { order_type: 'eq.preorder' }
  if (filter === 'finished') return { ...ofType, status: 'in.(delivered,cancelled,closed)' }
  // An upper bound only. On 1 May `today` ends where 2 May begins in local time, `overdue` ends at
  // the present moment, and `upcoming` has no end and so lists each open order, late ones
  // included. An order without a due time can't satisfy a bound and shows up under `upcoming`
  // alone.
  const end = { today: addDays(localMidnight(todayIso()), 1), overdue: presentTime(), upcoming: null }[filter]
  return {
    ...ofType,
    status: `in.(${openStates.join(',')})`,
    ...(end && { due_at: `lt.${end.toISOString()}` }),
  }
}

const orders = tableCrud('orders', preorder)
/**
 * The tax rate of each product is loaded along because the card's bill is worked out from the
 * items, and the invoice number because a delivered order shows it.
 */
const select = '*,order_items(*,products(tax_rate_id)),sales(invoice_number)'

const createOrder = rpcObject('preorder_create', z.object({ id: z.string(), order_number: textOr('') }))
const produceOrder = rpcObject('preorder_produce', z.object({ batches: numberOrZero }))

const cancelResult = z.object({
  id: z.string(),
  order_number: textOr(''),
  status: textOr('cancelled'),
  deposit_refunded: numberOrZero,
  refund_method: optionalText,
  voucher_number: optionalText,
  customer_balance: z.number().nullable().default(null),
  planned_batches_removed: numberOrZero,
})
export type PreorderCancelResult = z.output<typeof cancelResult>
const cancelOrder = rpcObject('preorder_cancel', cancelResult)

const dueDay = z.object({
  due_day: z.string(),
  orders: numberOrZero,
  total: numberOrZero,
  deposit: numberOrZero,
  ready: numberOrZero,
  in_production: numberOrZero,
  overdue: numberOrZero,
})
/** The open preorders that are fetched on one day. */
export type PreorderDueDay = z.output<typeof dueDay>
const fetchPreordersDue = rpcRows('preorders_due', dueDay)

/**
 * `create` supplies the two omitted fields itself, so a caller can't pass an id or a shift of its
 * own.
 */
export type NewPreorder = Omit<ProcedureArgs['preorder_create']['p_order'], 'id' | 'shift_id'>

/** The deposit went into this person's drawer, or came out of it. */
async function inDrawer<Answer>(api: ApiClient, answer: Promise<Answer>): Promise<Answer> {
  // A failed call throws here, so the figures are renewed only after money has really moved.
  const done = await answer
  // Not awaited: the caller gets its answer without waiting for the new figures.
  void renewShiftFigures(api, useAppStore.getState().shift?.id)
  return done
}

export const preordersService = {
  async page(
    api: ApiClient,
    { filter, ...page }: { filter: PreorderFilter; page: number; pageSize: number },
  ): Promise<{ rows: Preorder[]; total: number | null }> {
    // Finished orders come with the latest created first, open ones with the earliest due first.
    // The `id` settles ties; without it, orders due at the same minute could appear on two pages
    // or on none.
    const { rows, total } = await orders.page(api, {
      ...page,
      select,
      filters: filtersOf(filter),
      order: filter === 'finished' ? 'created_at.desc,id.asc' : 'due_at.asc,id.asc',
    })
    // Done for the rows of this page only. `total` is the count of the whole list and passes
    // through unchanged.
    return { rows: await withDepositsLeft(api, rows), total }
  },

  /** With its deposit, or not at all. `id` is the device's own: the same preorder sent again is there once. */
  create: (api: ApiClient, order: NewPreorder, id: string) =>
    inDrawer(
      api,
      createOrder(api, {
        p_order: { id, shift_id: useAppStore.getState().shift?.id ?? null, ...order },
      }),
    ),

  /** Only from the state that the screen shows: somebody else may have delivered or cancelled it since. */
  async setStatus(
    api: ApiClient,
    { id, status }: Pick<Preorder, 'id' | 'status'>,
    next: 'in_production' | 'ready',
  ): Promise<void> {
    // The expected status is part of the condition, so check and change are one step on the
    // server. If two devices both show 'new' and the first sets 'ready', the second one's update
    // matches no row.
    const changed = await api.update('orders', { status: next }, { id: `eq.${id}`, status: `eq.${status}` })
    // No changed row is not an error to the server, so it has to be turned into one here, or the
    // screen would report a success.
    if (changed.length === 0) throw new Error('تغيّرت حالة الطلب المسبق من جهاز آخر')
  },

  /** Plans a batch for each line, and answers how many. */
  startProduction: (api: ApiClient, id: string, key: string) =>
    produceOrder(api, { p_order_id: id }, { idempotencyKey: key }),

  /** Pays the deposit back as it came. */
  cancel: (api: ApiClient, id: string): Promise<PreorderCancelResult> =>
    inDrawer(api, cancelOrder(api, { p_order_id: id, p_refund_method: null, p_note: null })),
}

/** Read again after each change; batches are planned, and money comes and goes. */
export const preorderQueries = [
  ['orders'],
  ['rpc', 'preorders_due'],
  ['production_batches'],
  ['vouchers'],
  ['payments_register'],
  ...customerQueries,
]

export function usePreorders(query: { filter: PreorderFilter; page: number; pageSize: number }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('orders', { preorders: query }),
    queryFn: () => preordersService.page(api, query),
    placeholderData: keepPreviousData,
    refetchInterval: query.filter === 'finished' ? false : 60_000,
  })
}

export function usePreordersDue(params: { p_from: string | null; p_to: string | null }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('preorders_due', params),
    queryFn: () => fetchPreordersDue(api, params),
    refetchInterval: 60_000,
  })
}

/**
 * Takes the raw stored texts and always returns usable numbers, so callers needn't check them
 * again.
 */
export function preorderSettings(settings: StoredSettings) {
  // Only a missing value becomes NaN here. An empty text gives 0, which is in range and means that
  // no deposit is suggested.
  const percent = Number(settings.preorder_deposit_pct ?? Number.NaN)
  // Unlike the percentage, an empty text counts as missing here and leads to 1 day. The text '0'
  // isn't empty and stays 0, which turns the marking ahead of time off.
  const days = Math.round(Number(settings.preorder_alert_days || Number.NaN))
  return {
    /** Suggested for a deposit. */
    depositPct: percent >= 0 && percent <= 100 ? percent : 50,
    /** So long before it is fetched, an order that isn't ready is marked. */
    alertDays: days >= 0 && Number.isFinite(days) ? days : 1,
  }
}

export function usePreorderSettings() {
  // The selector returns text because a fresh object would differ at each change of the store,
  // even with equal numbers. Equal texts don't cause a render. The parsed object is new on each
  // render, so depend on its fields and not on the object.
  const stored = useAppStore(({ settings }) => JSON.stringify(preorderSettings(settings)))
  return JSON.parse(stored) as ReturnType<typeof preorderSettings>
}

/**
 * 30 percent of 250 suggests 75. A negative total counts as 0, so the suggestion is never below
 * zero.
 */
export const suggestedDeposit = (total: number, percent: number, decimals: number): number =>
  roundMoney((Math.max(0, total) * percent) / 100, decimals)

/**
 * Rounded before it is compared, so that 0.3 less 0.1 gives 0.2 and no stray fraction. A deposit
 * above the total leaves 0 to pay, not a negative amount.
 */
export const remainingDue = (total: number, deposit: number, decimals: number): number =>
  Math.max(0, roundMoney(total - deposit, decimals))

/**
 * Goes by what is still held, not by what was once paid: if a later purchase used up the deposit,
 * nothing is promised back and the plain question is asked.
 */
export function preorderCancelPrompt({ held }: Pick<Preorder, 'held'>, money: MoneyFormatter) {
  const prompt: ConfirmRequest = {
    title: 'إلغاء الطلب المسبق',
    body: 'إلغاء الطلب؟',
    confirmLabel: 'إلغاء الطلب',
    cancelLabel: 'رجوع',
    danger: true,
  }
  if (held <= 0) return prompt
  return {
    ...prompt,
    body: `إلغاء الطلب وردّ العربون؟ سيُردّ العربون ${money.format(held)} للعميل بالطريقة التي قُبض بها (سند صرف).`,
    confirmLabel: 'إلغاء وردّ العربون',
  }
}

/**
 * Built from the server's answer. Nothing refunded gives the short message, and the voucher is
 * named only if there is one.
 */
export function preorderCancelMessage(
  { order_number: number, deposit_refunded: refunded, voucher_number: voucher }: PreorderCancelResult,
  money: MoneyFormatter,
): string {
  if (refunded <= 0) return `أُلغي الطلب المسبق ${number}`
  const amount = money.format(refunded)
  return voucher
    ? `أُلغي الطلب المسبق ${number} ورُدّ العربون ${amount} (سند ${voucher})`
    : `أُلغي الطلب المسبق ${number} ورُدّ العربون ${amount}`
}
