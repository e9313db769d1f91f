import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { addDays } from '#src/core/date-presets.ts'
import { newId } from '#src/core/new-id.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { isUuid } from '../is-uuid.ts'
import type { defaultAccountCodes } from './account-codes.ts'

const openItem = z.object({
  /** The invoice's entry, or an opening one. */
  entry_id: z.string(),
  entry_number: textOr(''),
  entry_date: z.string(),
  description: textOr(''),
  party_id: optionalText,
  party_type: optionalText,
  party_name: optionalText,
  amount: numberOrZero,
  /** What is still open of the amount. */
  residual: numberOrZero,
  due_date: optionalText,
})
/** Something that a customer owes, or that is owed to a supplier. */
export type OpenItem = z.output<typeof openItem>

export type PartyAccountCode = (typeof defaultAccountCodes)['receivables' | 'payables']

export const paymentMethodOptions = [
  { value: 'cash', label: 'نقد' },
  { value: 'card', label: 'شبكة' },
  { value: 'bank', label: 'تحويل بنكي' },
] as const
export type PaymentMethod = (typeof paymentMethodOptions)[number]['value']

export interface PartyPaymentInput {
  partyId: string
  amount: number
  method: PaymentMethod
  notes: string | null
  /** The day it was paid on, as `YYYY-MM-DD`. */
  date: string
  /** More may be paid than is owed by now. */
  isAdvance: boolean
}

export interface RecordedPayment {
  id: string
  entryId: string | null
  /** What is on record: of a payment that was sent before, its first amount. */
  amount: number
}

export interface AllocationInput {
  invoiceEntryId: string
  accountCode: PartyAccountCode
  amount: number
  paymentEntryId: string
  partyId: string
  partyType: 'customer' | 'supplier'
  /** Without it the item takes the whole amount or nothing. */
  mayExceed: boolean
}

const posted = z.object({ id: optionalText, journal_entry_id: optionalText, amount: z.number().optional() })
const readOpenItems = rpcRows('open_items', openItem)
const postCustomerPayment = rpcObject('post_customer_payment', posted)
const postSupplierPayment = rpcObject('post_supplier_payment', posted)

export const paymentsService = {
  /** The oldest first; of one party, or of the whole account. */
  openItems: (api: ApiClient, accountCode: PartyAccountCode, partyId?: string | null): Promise<OpenItem[]> =>
    readOpenItems(api, { p_account_code: accountCode, p_party_id: isUuid(partyId) ? partyId : null }),

  async heldAdvances(api: ApiClient, accountCode: PartyAccountCode, partyId: string): Promise<number> {
    const args = { p_account_code: accountCode, p_party_id: partyId }
    return toNumber((await api.rpc('held_advances', args)) as NumberInput)
  },

  /** Settles what is owed longest. `id` is the dialog's own: sent again, the first payment is answered. */
  recordCustomerPayment: (api: ApiClient, input: PartyPaymentInput, id = newId()): Promise<RecordedPayment> =>
    recorded(input, id, () =>
      postCustomerPayment(api, {
        p_payment: { ...written(input, id), customer_id: input.partyId, type: 'payment' },
        p_up_to_debt: !input.isAdvance,
      }),
    ),

  recordSupplierPayment: (api: ApiClient, input: PartyPaymentInput, id = newId()): Promise<RecordedPayment> =>
    recorded(input, id, () =>
      postSupplierPayment(api, {
        p_payment: { ...written(input, id), supplier_id: input.partyId, is_advance: input.isAdvance },
      }),
    ),

  async paymentEntryId(api: ApiClient, paymentId: string): Promise<string | null> {
    const [entry] = (await api.select('journal_entries', {
      select: 'id',
      filters: { source_id: `eq.${paymentId}` },
      order: 'created_at.asc',
      limit: 1,
    })) as { id: string }[]
    return entry?.id ?? null
  },

  /** Opens again what the payment has paid, and answers how much that was. */
  async deallocate(api: ApiClient, paymentEntryId: string): Promise<number> {
    return toNumber(
      (await api.rpc('payment_deallocate', { p_payment_entry_id: paymentEntryId })) as NumberInput,
    )
  },

  /** Settles one chosen item in place of what the payment was settled with, and answers how much that has paid. */
  async allocate(api: ApiClient, input: AllocationInput): Promise<number> {
    const settled = await api.rpc('payment_allocate', {
      p_invoice_entry_id: input.invoiceEntryId,
      p_account_code: input.accountCode,
      p_amount: input.amount,
      p_payment_entry_id: input.paymentEntryId,
      p_party_id: input.partyId,
      p_party_type: input.partyType,
      p_may_exceed: input.mayExceed,
    })
    return toNumber(settled as NumberInput)
  },
}

const written = ({ amount, method, notes, date }: PartyPaymentInput, id: string) => ({
  id,
  amount,
  payment_method: method,
  notes: notes?.trim() || null,
  payment_date: date,
  shift_id: useAppStore.getState().shift?.id ?? null,
  // The drawer that is open now has the money, whatever day the payment is for.
  created_at: presentTime().toISOString(),
})

async function recorded(
  { amount }: PartyPaymentInput,
  id: string,
  post: () => Promise<z.output<typeof posted>>,
): Promise<RecordedPayment> {
  try {
    const reply = await post()
    return { id: reply.id ?? id, entryId: reply.journal_entry_id, amount: reply.amount ?? amount }
  } catch (failure) {
    // Each dialog offers its own way to pay more.
    if (!(failure instanceof ApiError) || failure.code !== 'more_than_due') throw failure
    throw new ApiError(
      'المبلغ أكبر من المستحق الآن — فعّل «السماح بتجاوز المتبقّي» لتسجيل الزائد دفعة مقدمة',
      failure.status,
      failure.code,
    )
  }
}

/** Whole calendar days since then; none for a day that is still to come. */
function daysSince(day: string, now: Date): number {
  const days = (addDays(now, 0).getTime() - addDays(day.slice(0, 10), 0).getTime()) / 86_400_000
  // Days of summer time are an hour shorter or longer.
  return Math.max(0, Math.round(days))
}

export const openItemAgeDays = (item: Pick<OpenItem, 'entry_date'>, now: Date = presentTime()): number =>
  daysSince(item.entry_date, now)

export const openItemOverdueDays = (item: Pick<OpenItem, 'due_date'>, now: Date = presentTime()): number =>
  item.due_date ? daysSince(item.due_date, now) : 0

export const residualOf = (items: readonly OpenItem[]): number =>
  round4(items.reduce((sum, { residual }) => sum + residual, 0))

export function useOpenItems(accountCode: PartyAccountCode) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('open_items', accountCode),
    queryFn: () => paymentsService.openItems(api, accountCode),
  })
}

/** What lies on a party's account for something else: open invoices come to so much more than the balance. */
export function useHeldAdvances(accountCode: PartyAccountCode, partyId: string): number {
  const api = useApi()
  const held = useQuery({
    queryKey: queryKeys.rpc('held_advances', partyId),
    queryFn: () => paymentsService.heldAdvances(api, accountCode, partyId),
    staleTime: 0,
  })
  return held.data ?? 0
}
