import type { Db } from '../../database/connection.ts'
import type { SaleInput } from '../sale-input.ts'

/**
 * With the numbers that the insurer wants on its claim: a till that sells without a line knows who insures the customer
 * and on which terms, and no more.
 */
export async function withPolicyNumbers(db: Db, sale: SaleInput): Promise<SaleInput> {
  const claim = sale.meta?.claim as Record<string, unknown> | null | undefined
  if (!claim?.insurer_id || claim.policy_no || claim.member_no || !sale.customer_id) return sale
  const numbers = await db.row`
    select attrs #>> '{insurance,policy_no}' as policy_no, attrs #>> '{insurance,member_no}' as member_no
      from customers where id = ${sale.customer_id} and attrs #>> '{insurance,insurer_id}' = ${String(claim.insurer_id)}`
  return numbers ? { ...sale, meta: { ...sale.meta, claim: { ...claim, ...numbers } } } : sale
}
