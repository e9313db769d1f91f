import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type DateRange, dateRangeParams, dayRangeFilter, inDateRange } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { presentTime } from '#src/core/server-clock.ts'
import type { OutboxOp } from '#src/offline/outbox-op.ts'
import { postOrKeep } from '#src/offline/post-or-keep.ts'
import { toast } from '#src/ui/toast.tsx'
import { renewShiftFigures } from '../shifts/shift-figures.ts'
import { defaultAccountCodes } from './account-codes.ts'
import { type Account, partyTypeOf, postableAccounts } from './accounts.ts'

const voucher = z.object({
  id: z.string(),
  /** The provisional one while the voucher waits on this device. */
  voucher_number: z.string(),
  type: z.enum(['receipt', 'payment']),
  voucher_date: z.string(),
  party_type: optionalText,
  party_id: optionalText,
  party_name: optionalText,
  /** What the money is for: credited by a receipt, debited by a payment. */
  account_code: optionalText,
  /** The cash box or bank account. */
  counter_account_code: textOr(''),
  amount: numberOrZero,
  method: textOr('cash'),
  cost_center_id: optionalText,
  /** None while the voucher waits on this device. */
  entry_id: optionalText,
  notes: optionalText,
  user_id: optionalText,
  created_at: z.string(),
})
export type Voucher = z.output<typeof voucher>
export type VoucherType = Voucher['type']

export type VoucherInput = {
  type: VoucherType
  amount: number
  accountCode: string
  method: 'cash' | 'bank'
  partyType: 'customer' | 'supplier' | null
  partyId: string | null
  partyName: string | null
  costCenterId: string | null
  notes: string | null
  /** `YYYY-MM-DD`; today without one. */
  date: string
}

export interface VoucherCreateResult {
  voucher: Voucher
  entryNumber: string | null
  /** What it has paid of invoices and bills that were open. */
  allocated: number
}

export interface VoucherFilter {
  type: VoucherType
  range: DateRange
}

/** One page of the vouchers that match, with the number and the sum of all of them. */
export interface VoucherPage {
  rows: Voucher[]
  count: number
  total: number
}

const posted = rpcObject(
  'post_voucher',
  voucher.extend({ entry_number: z.string().nullish(), allocated: numberOrZero }),
  'لم يُرجِع الخادم بيانات السند',
)
const totals = rpcObject('voucher_totals', z.object({ count: z.number(), total: z.number() }))
const table = 'vouchers'

export const vouchersApi = {
  table,

  /** Newest first. */
  async list(api: ApiClient, { type, range }: VoucherFilter, page = 0, pageSize = 200): Promise<Voucher[]> {
    const rows = await api.select(table, {
      filters: { type: `eq.${type}`, ...dayRangeFilter(range, 'voucher_date') },
      order: 'voucher_date.desc,voucher_number.desc',
      limit: pageSize,
      offset: page * pageSize,
    })
    return validateRows(voucher, rows)
  },

  async page(api: ApiClient, filter: VoucherFilter, page: number, pageSize: number): Promise<VoucherPage> {
    const [rows, sums] = await Promise.all([
      vouchersApi.list(api, filter, page, pageSize),
      totals(api, { p_type: filter.type, ...dateRangeParams(filter.range) }),
    ])
    return { rows, ...sums }
  },

  /**
   * Posts a voucher. Without a connection it waits on the device. The identifier is the dialog's own, so that a second
   * press after a lost answer posts nothing twice.
   */
  async create(api: ApiClient, input: VoucherInput, id = newId()): Promise<VoucherCreateResult> {
    if (!(input.amount > 0)) {
      throw new ApiError('مبلغ السند يجب أن يكون موجباً', 400, 'validation')
    }
    const payload = {
      id,
      user_id: useAppStore.getState().session?.user.id ?? null,
      shift_id: useAppStore.getState().shift?.id ?? null,
      type: input.type,
      amount: input.amount,
      account_code: input.accountCode,
      method: input.method,
      party_type: input.partyType,
      party_id: input.partyId || null,
      party_name: input.partyName?.trim() || null,
      cost_center_id: input.costCenterId || null,
      notes: input.notes?.trim() || null,
      voucher_date: input.date || todayIso(),
      created_at: presentTime().toISOString(),
    }
    return postOrKeep({
      refersTo: input.partyId,
      async post() {
        const { entry_number, allocated, ...made } = await posted(api, {
          p_voucher: payload,
          p_may_move: false,
        })
        void renewShiftFigures(api, useAppStore.getState().shift?.id)
        return { voucher: made, entryNumber: entry_number ?? null, allocated }
      },
      document: {
        id,
        kind: 'voucher_create',
        refPrefix: input.type === 'payment' ? 'PV' : 'RV',
        payload,
        createdAt: payload.created_at,
      },
      kept(op) {
        toast.info(`تم إصدار وحفظ السند محلياً (${op.offlineRef}) — سيُرحَّل تلقائياً فور عودة الإنترنت`)
        const kept = { ...queuedVoucher(op), notes: payload.notes }
        return { voucher: kept, entryNumber: op.offlineRef, allocated: 0 }
      },
    })
  },

  /** Reverses the entry and removes the voucher. Only with a connection. */
  async cancel(api: ApiClient, id: string): Promise<void> {
    await api.rpc('cancel_voucher', { p_voucher_id: id })
    void renewShiftFigures(api, useAppStore.getState().shift?.id)
  },
}

/** Whether a voucher that is on this device belongs to the list. */
export const isAskedVoucher = ({ type, voucher_date }: Voucher, filter: VoucherFilter): boolean =>
  type === filter.type && inDateRange(filter.range, voucher_date)

export const waitingVoucherNote = 'سند محفوظ محلياً — بانتظار المزامنة'

/** A voucher as it is listed while it waits on this device. */
export function queuedVoucher(op: OutboxOp): Voucher {
  const { payload } = op
  const text = (field: string) => (payload[field] ? String(payload[field]) : null)
  const method = text('method') ?? 'cash'
  return {
    id: op.id,
    voucher_number: op.offlineRef,
    type: payload.type === 'payment' ? 'payment' : 'receipt',
    voucher_date: text('voucher_date') ?? todayIso(new Date(op.createdAt)),
    party_type: text('party_type'),
    party_id: text('party_id'),
    party_name: text('party_name'),
    account_code: text('account_code'),
    counter_account_code: method === 'bank' ? defaultAccountCodes.bank : defaultAccountCodes.cash,
    amount: toNumber(payload.amount as NumberInput),
    method,
    cost_center_id: text('cost_center_id'),
    entry_id: null,
    notes: text('notes') ?? waitingVoucherNote,
    user_id: op.userId ?? text('user_id'),
    created_at: op.createdAt,
  }
}

export const voucherTypeLabel = (type: string): string => (type === 'receipt' ? 'قبض' : 'صرف')

export const voucherMethodLabel = (method: string): string => (method === 'bank' ? 'بنك' : 'نقد')

const partyPrefix: Readonly<Record<string, string>> = { supplier: 'مورد: ', customer: 'عميل: ' }

export const voucherPartyText = ({
  party_name: name,
  party_type: type,
}: Pick<Voucher, 'party_name' | 'party_type'>): string =>
  name ? `${partyPrefix[type ?? ''] ?? ''}${name}` : '—'

/** Whether a voucher against the account settles what somebody owes. */
export const isPartyAccount = (code: string): boolean => partyTypeOf(code) !== null

/** What a voucher may be issued against: customers and suppliers, and revenues or expenses. */
export const voucherCounterAccounts = (accounts: readonly Account[], isReceipt: boolean): Account[] =>
  postableAccounts(accounts).filter(
    ({ code, type }) => isPartyAccount(code) || type === (isReceipt ? 'revenue' : 'expense'),
  )
