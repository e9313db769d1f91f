import { type QueryKey, useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const monthPay = z.object({
  user_id: z.string(),
  /** `YYYY-MM` */
  period: z.string(),
  /** Worked here on any day of the month. */
  is_employed: z.boolean(),
  base_salary: z.number(),
  commission_rate: z.number(),
  net_sales: z.number(),
  commission: z.number(),
  bonuses: z.number(),
  deductions: z.number(),
  advances: z.number(),
  /** Zero, or below it what the months before were paid too much. */
  carried: z.number(),
  paid: z.number(),
  due: z.number(),
  remaining: z.number(),
})
/** What somebody is owed for one month, as the server alone works it out. */
export type MonthPay = z.output<typeof monthPay>

const readPay = rpcFigures('month_pay', monthPay)

/** The month's pay of everybody, or of one person. */
export function useMonthPay(period: string, userId: string | null = null, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: ['rpc', 'month_pay', period, userId],
    queryFn: () => readPay(api, { p_period: period, p_user_id: userId }),
    // Money is paid on these figures.
    staleTime: 0,
    enabled,
  })
}

export type PaymentSource = 'cash' | 'card'

export interface SalaryPaymentInput {
  /** Made when the dialog opens: sent again after a lost answer, it pays nothing twice. */
  id: string
  employeeId: string
  amount: number
  /** `YYYY-MM` */
  period: string
  /** The month in words. */
  periodLabel: string
  paymentMethod?: PaymentSource
  /** What the dialog showed as paid and advanced; when more has gone out since, the server refuses. */
  seen: number
  /** Bonuses less deductions that it showed: the same holds for them. */
  seen_extras: number
}

export async function paySalary(api: ApiClient, input: SalaryPaymentInput): Promise<void> {
  const { employeeId, periodLabel, paymentMethod = 'cash', ...rest } = input
  await api.rpc('post_salary_payment', {
    p_pay: {
      ...rest,
      user_id: employeeId,
      employee_id: employeeId,
      period_label: periodLabel,
      payment_method: paymentMethod,
      shift_id: useAppStore.getState().shift?.id ?? null,
    },
  })
}

/** Whatever shows what people are owed and were paid. */
export const payQueries: readonly QueryKey[] = [
  ...['month_pay', 'employee_profile', 'hr_ledger', 'hr_dashboard_stats', 'hr_comprehensive_audit'].map(
    (name) => ['rpc', name],
  ),
  ['expenses'],
  ['shifts'],
]
