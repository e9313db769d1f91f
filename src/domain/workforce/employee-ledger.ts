import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { PaymentSource } from './pay.ts'

const text = z.string().nullish()

const employeeLedgerEntry = z.object({
  id: z.string(),
  user_id: z.string(),
  display_name: text,
  type: z.string(),
  amount: numberOrZero,
  /** The month, as `YYYY-MM`, whose pay it belongs to. */
  period: text,
  note: text,
  /** The shift whose shortage it charges. */
  shift_id: text,
  created_by: text,
  created_at: z.string(),
})
/** A salary that was paid, a bonus, a deduction or an advance. */
export type EmployeeLedgerEntry = z.output<typeof employeeLedgerEntry>

const labels: Readonly<Record<string, string>> = {
  salary: 'صرف راتب',
  bonus: 'مكافأة',
  deduction: 'خصم',
  advance: 'سلفة',
}

export const ledgerTypeLabel = (type: string): string =>
  Object.hasOwn(labels, type) ? (labels[type] as string) : type

/** For screens, which may be English: at a till the same word means a discount. */
export const shownLedgerType = (type: string): string =>
  type === 'deduction' ? withEnglish('خصم', 'Deduction') : ledgerTypeLabel(type)

const readLedger = rpcRows('hr_ledger', employeeLedgerEntry)

/** The movements of every month that the period touches. */
export function useHrLedger(range: DateRange) {
  const api = useApi()
  const params = dateRangeParams(range)
  return useQuery({
    queryKey: queryKeys.rpc('hr_ledger', params),
    queryFn: () => readLedger(api, { ...params, p_period: null }),
  })
}

export type EnteredType = 'bonus' | 'deduction' | 'advance'

export interface LedgerEntryInput {
  /** Made when the dialog opens: sent again after a lost answer, it is written once. */
  id: string
  userId: string
  type: EnteredType
  amount: number
  period: string
  note: string | null
  /** Of an advance: where its money comes from, and what the dialog knew of money that had left for the month. */
  paymentMethod: PaymentSource
  seen: number
}

export async function addLedgerEntry(api: ApiClient, input: LedgerEntryInput): Promise<void> {
  const { id, userId, type, amount, period, note, paymentMethod, seen } = input
  const row = { id, user_id: userId, amount, period, note }
  if (type === 'advance') {
    const shift_id = useAppStore.getState().shift?.id ?? null
    await api.rpc('post_employee_advance', {
      p_ledger: { ...row, employee_id: userId, payment_method: paymentMethod, seen, shift_id },
    })
    return
  }
  try {
    await api.insert('employee_ledger', { ...row, type })
  } catch (failure) {
    if (!(failure instanceof ApiError && failure.code === '23505')) throw failure
    const month = `${period}-01`
    const known = (await readLedger(api, { p_from: month, p_to: month })).find((entry) => entry.id === id)
    if (known?.amount === amount) return
    throw new ApiError(
      known
        ? `سُجّلت هذه الحركة من قبل بمبلغ ${known.amount} — راجع حركات الفترة`
        : 'سُجّلت هذه الحركة من قبل — راجع حركات الفترة',
      409,
      'already_booked',
    )
  }
}

export const deleteLedgerEntry = (api: ApiClient, id: string): Promise<unknown> =>
  api.rpc('delete_employee_ledger', { p_id: id })
