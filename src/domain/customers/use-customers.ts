import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { DateRange } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { outboxStore } from '#src/offline/outbox-counts.ts'
import { customerPaymentsApi, fetchCustomerStatement, paidOnThisDevice } from './customer-payments.ts'
import { type CustomerPageQuery, customersApi, fetchCustomerStats } from './customers.ts'
import { customerPricesApi } from './special-prices.ts'

/** What `useAction` refreshes after a change of customers or a payment of one. */
export const customerQueries = [
  ['customers'],
  ['customer_payments'],
  ['customer_credit_status'],
  ['rpc', 'customer_statement'],
  ['rpc', 'held_advances'],
]

/** The same for prices of their own, which the till reads with the customer. */
export const customerPriceQueries = [['customer_prices'], ...customerQueries]

export function useCustomerStats(date: DateRange) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('customers', { light: true, date }),
    queryFn: () => fetchCustomerStats(api, date),
  })
}

/** The last page stays in sight while the next one is read. */
export function useCustomersPage(query: CustomerPageQuery) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('customers', query),
    queryFn: () => customersApi.page(api, query),
    placeholderData: keepPreviousData,
  })
}

export function useCustomer(id: string | undefined) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.one('customers', id ?? ''),
    queryFn: () => customersApi.get(api, id ?? ''),
    enabled: Boolean(id),
    staleTime: 0,
  })
}

export function useCustomerStatement(customerId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('customer_statement', customerId),
    queryFn: () => fetchCustomerStatement(api, customerId),
  })
}

export function useCustomerPayments(customerId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('customer_payments', { customer: customerId }),
    queryFn: () => customerPaymentsApi.byCustomer(api, customerId),
  })
}

export function useCustomerPrices(customerId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('customer_prices', { customer: customerId }),
    queryFn: () => customerPricesApi.listFor(api, customerId),
  })
}

/** What a customer has paid here and the server does not know yet: the balance that it tells is too high by so much. */
export function usePaidOnThisDevice(customerId: string): number {
  const waiting = useStore(outboxStore, ({ byKind }) => byKind.customer_payment)
  const paid = useQuery({
    queryKey: ['paid_on_this_device', customerId, waiting],
    queryFn: () => paidOnThisDevice(customerId),
    placeholderData: keepPreviousData,
    networkMode: 'always',
    staleTime: 0,
  })
  return paid.data ?? 0
}

/** Has customers read again once this device has sent new ones, or payments, to the server. */
export function useRefreshOnceSent(): void {
  const queries = useQueryClient()
  const waiting = useStore(outboxStore, ({ byKind }) => byKind.customer_create + byKind.customer_payment)
  const before = useRef(waiting)
  useEffect(() => {
    const isSent = waiting < before.current
    before.current = waiting
    if (isSent) for (const queryKey of customerQueries) void queries.invalidateQueries({ queryKey })
  }, [queries, waiting])
}
