import { z } from 'zod'
import { todayIso } from '#src/core/dates.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { roundMoney } from '#src/core/rounding.ts'
import type { ClaimStatus } from './claim-statuses.ts'

const text = z.string().nullish()

const insurancePolicy = z.object({
  insurer_id: z.string().min(1),
  /** As it was called when the policy was last edited. */
  insurer_name: text,
  policy_no: text,
  member_no: text,
  /** What the patient pays of each bill, in percent. */
  copay_pct: numberOrZero,
  /** The last day of cover, as `YYYY-MM-DD`. */
  expires_on: text,
  /** Class or plan. */
  plan: text,
})
export type InsurancePolicy = z.output<typeof insurancePolicy>

/** The policy among a customer's attributes; one that can't be read is none. */
export const parseInsurancePolicy = (
  attrs: Readonly<Record<string, unknown>> | null | undefined,
): InsurancePolicy | null => insurancePolicy.safeParse(attrs?.insurance).data ?? null

/** Until the end of its last day; without one it has no end, and one that can't be read is over. */
export function isPolicyActive(policy: InsurancePolicy | null, day: string = todayIso()): boolean {
  if (!policy) return false
  const last = policy.expires_on?.slice(0, 10)
  return !last || (!Number.isNaN(Date.parse(last)) && last >= day)
}

export type CopaySplit = {
  /** The patient's part, to which an odd coin goes. */
  copay: number
  share: number
  /** The percentage that was applied. */
  copayPct: number
}

export function splitCopay(total: number, percent: number, decimals: number): CopaySplit {
  const copayPct = Math.min(100, Math.max(0, Number.isFinite(percent) ? percent : 0))
  const whole = roundMoney(Math.max(0, total), decimals)
  const copay = roundMoney((whole * copayPct) / 100, decimals)
  return { copay, share: roundMoney(whole - copay, decimals), copayPct }
}

/** What a sale keeps in its `meta` of the part that an insurer takes over. */
export type InsuranceClaim = {
  insurer_id: string
  insurer_name: string
  share: number
  copay: number
  copay_pct: number
  policy_no: string | null
  member_no: string | null
  status: ClaimStatus
}

export const buildInsuranceClaim = (
  insurer: { id: string; name: string },
  policy: InsurancePolicy | null,
  { share, copay, copayPct }: CopaySplit,
): InsuranceClaim => ({
  insurer_id: insurer.id,
  insurer_name: insurer.name,
  share,
  copay,
  copay_pct: copayPct,
  policy_no: policy?.policy_no ?? null,
  member_no: policy?.member_no ?? null,
  status: 'pending',
})
