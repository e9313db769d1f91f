/*
 * Asks the backend over RPC for insurance claims and their totals, and moves a claim from one
 * status to another. Row and total answers are parsed by the zod schemas here before a caller sees
 * them. One search object, a day range and a status, serves both kinds of read, so a screen can
 * ask for a list and its sums on the same terms. Reading a whole result goes through the paged
 * read, one page after another.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcFigures, rpcObject } from '#src/core/rpc.ts'
import type { ClaimStatus } from '#src/domain/customers/claim-statuses.ts'
import { allPages } from '#src/domain/sales/all-pages.ts'

/**
 * A claim is identified by its sale: the transform copies `sale_id` into `id`. `sale_id` and
 * `created_at` must arrive as strings, otherwise the row fails to parse.
 */
const claimRow = z
  .object({
    sale_id: z.string(),
    invoice_number: optionalText,
    created_at: z.string(),
    insurer_id: optionalText,
    insurer_name: optionalText,
    customer_name: optionalText,
    patient_name: optionalText,
    policy_no: optionalText,
    member_no: optionalText,
    /** Without what has come back. */
    total: numberOrZero,
    share: numberOrZero,
    copay: numberOrZero,
    status: textOr('pending'),
  })
  .transform((row) => ({ ...row, id: row.sale_id }))
export type InsuranceClaimRow = z.output<typeof claimRow>

const group = { claims: numberOrZero, share: numberOrZero }
const claimTotals = z.object({
  ...group,
  total: numberOrZero,
  copay: numberOrZero,
  /** The largest share first. */
  by_insurer: z.array(z.object({ ...group, insurer_id: z.string(), insurer_name: textOr('—') })),
  by_status: z.array(z.object({ ...group, status: z.string() })),
})
export type ClaimTotals = z.output<typeof claimTotals>

/** First and last day, both included. */
export type ClaimSearch = { p_from: string | null; p_to: string | null; p_status: ClaimStatus | null }

const readClaims = rpcFigures('insurance_claims', claimRow)
const readTotals = rpcObject('insurance_claim_totals', claimTotals)

export const claimsService = {
  // `page` counts from zero: page 2 with a size of 50 asks for offset 100.
  page: (api: ApiClient, search: ClaimSearch, page: number, pageSize: number): Promise<InsuranceClaimRow[]> =>
    readClaims(api, { ...search, p_limit: pageSize, p_offset: page * pageSize }),

  all: (api: ApiClient, search: ClaimSearch): Promise<InsuranceClaimRow[]> =>
    allPages((page, pageSize) => claimsService.page(api, search, page, pageSize)),

  // No limit or offset goes along, so the sums are asked for the whole search and not for one
  // page.
  totals: (api: ApiClient, search: ClaimSearch): Promise<ClaimTotals> => readTotals(api, search),

  /** None where nobody else pays a part of the sale. */
  ofSale: async (api: ApiClient, saleId: string): Promise<InsuranceClaimRow | null> =>
    (await readClaims(api, { p_sale_id: saleId }))[0] ?? null,

  // Nothing comes back from the change, so a caller that shows claims has to read them again.
  async setStatus(api: ApiClient, saleId: string, status: ClaimStatus): Promise<void> {
    await api.rpc('insurance_claim_set_status', { p_sale_id: saleId, p_status: status, p_note: null })
  },
}

/** Whom the claim is for: the patient of the sale, else its customer. */
export const patientOf = ({ patient_name, customer_name }: InsuranceClaimRow): string =>
  patient_name ?? customer_name ?? ''
