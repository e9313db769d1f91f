import type { LateNumber } from '../books/numbers.ts'
import type { SaleInput } from '../sale-input.ts'

export interface PostedSale {
  id: string
  sale_id: string
  invoice_number: string | LateNumber
  status: string
  reconciliation_status: string | null
  trx_last4: string | null
  total: number
  paid: number
  change_amount: number
  warnings: string[]
  duplicate: boolean
  offline_ref: string | null
  /** Where its cash counts. A till whose shift was closed elsewhere learns it from here. */
  shift_id: string | null
  /** Where its guests sit by now. */
  table_name: string | null
}

/** What a device hears of its sale, the first time and each time that it asks again. */
export function saleReply(
  sale: SaleInput,
  posted: {
    number: string | LateNumber
    status: string
    shiftId: string | null
    warnings: string[]
    duplicate: boolean
  },
): PostedSale {
  return {
    id: sale.id,
    sale_id: sale.id,
    invoice_number: posted.number,
    status: posted.status,
    reconciliation_status: posted.status === 'pending' ? 'pending' : null,
    trx_last4: transferDigits(sale),
    total: sale.total,
    paid: sale.paid,
    change_amount: sale.change_amount,
    warnings: posted.warnings,
    duplicate: posted.duplicate,
    offline_ref: sale.offline_ref,
    shift_id: posted.shiftId,
    table_name: typeof sale.meta?.table_name === 'string' ? sale.meta.table_name : null,
  }
}

export const transferDigits = (sale: SaleInput): string | null => {
  const digits = sale.meta?.trx_last4 ?? sale.payment_details?.trx_last4
  return typeof digits === 'string' ? digits : null
}
