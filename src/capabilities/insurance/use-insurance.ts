/*
 * Gives screens their React Query hooks for insurers, claims and an insurer's statement, and the
 * action that changes a claim's status. Most reads go through the two services; the statement
 * comes from an RPC whose rows are checked and reworded here. The query keys tie reads to changes:
 * each list is filed under the kind of record whose change should make it stale.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type ClaimStatus, claimStatuses } from '#src/domain/customers/claim-statuses.ts'
import { customerQueries } from '#src/domain/customers/use-customers.ts'
import { useAction } from '#src/ui/use-action.ts'
import { type ClaimSearch, claimsService } from './claims.ts'
import { insurersService } from './insurers.ts'

const claims = 'insurance_claims'

/** What `useAction` refreshes after a change of insurers, or a payment of one. */
export const insurerQueries = [...customerQueries, [claims]]

/** `renewed`: where the figures stay on the screen. */
export function useInsurers(search = '', { renewed = false, enabled = true } = {}) {
  const api = useApi()
  // The former list stays on the screen while a new search loads. `renewed && 60_000` is either
  // false, which means no polling, or one reading a minute.
  return useQuery({
    queryKey: queryKeys.list('customers', { insurers: search }),
    queryFn: () => insurersService.list(api, search),
    refetchInterval: renewed && 60_000,
    placeholderData: keepPreviousData,
    enabled,
  })
}

export function useClaimsPage(search: ClaimSearch, page: number, pageSize: number) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list(claims, { ...search, page, pageSize }),
    queryFn: () => claimsService.page(api, search, page, pageSize),
    placeholderData: keepPreviousData,
  })
}

/**
 * Takes the same search as the page of claims but no page number, so turning pages does not fetch
 * the totals again.
 */
export function useClaimTotals(search: ClaimSearch, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list(claims, { totals: search }),
    queryFn: () => claimsService.totals(api, search),
    placeholderData: keepPreviousData,
    enabled,
  })
}

export function useClaimOfSale(saleId: string, enabled: boolean) {
  const api = useApi()
  return useQuery({
    // With the sale: a refund makes the claim smaller.
    queryKey: queryKeys.list('sales', { claim: saleId }),
    queryFn: () => claimsService.ofSale(api, saleId),
    enabled,
  })
}

/**
 * The sales are refreshed too, because the claim of a single sale is cached under 'sales', not
 * with the claims.
 */
export function useSetClaimStatus() {
  const api = useApi()
  return useAction({
    call: ({ saleId, status }: { saleId: string; status: ClaimStatus }) =>
      claimsService.setStatus(api, saleId, status),
    success: (_done, { status }) => `مطالبة التأمين ⇒ ${claimStatuses.label(status)}`,
    refresh: [['sales'], [claims]],
  })
}

/**
 * The transform runs once the fields are read, so `wordsOf` gets the defaults already filled in;
 * its text replaces the raw `description`.
 */
const statementRow = z
  .object({
    entry_date: z.string(),
    source_type: z.string(),
    description: textOr(''),
    debit: numberOrZero,
    credit: numberOrZero,
    payment_type: optionalText,
    invoice_number: optionalText,
    patient_name: optionalText,
  })
  .transform((row) => ({ ...row, description: wordsOf(row) }))

type LedgerWords = {
  source_type: string
  description: string
  payment_type: string | null
  invoice_number: string | null
  patient_name: string | null
}

/** What the insurer reads: each share with its invoice and patient, and payments in its own terms. */
function wordsOf({
  source_type,
  description,
  payment_type,
  invoice_number,
  patient_name,
}: LedgerWords): string {
  // Payments come first: any non-empty `payment_type` settles the wording, and every kind but
  // 'deposit' reads as a settlement.
  if (payment_type) return payment_type === 'deposit' ? 'أمانة / دفعة مقدمة' : 'سداد من الشركة'
  // A sale needs its invoice number to be worded as a share. With number '17' and no patient it
  // reads 'حصة التأمين — فاتورة 17'; without the number it keeps its own description.
  const isShare = source_type === 'sale' && invoice_number
  if (isShare && patient_name) return `حصة التأمين — فاتورة ${invoice_number} (${patient_name})`
  if (isShare) return `حصة التأمين — فاتورة ${invoice_number}`
  return patient_name ? `${description} (${patient_name})` : description
}

const readStatement = rpcFigures('insurer_statement', statementRow)

export const insurerStatement = (api: ApiClient, insurerId: string) =>
  readStatement(api, { p_insurer_id: insurerId })

export function useInsurerStatement(insurerId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('customer_payments', { insurerStatement: insurerId }),
    queryFn: () => insurerStatement(api, insurerId),
  })
}
