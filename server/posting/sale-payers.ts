import { round4 } from '#src/core/rounding.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import type { SaleInput } from './sale-input.ts'
import type { SaleFacts, SaleObjection } from './sale-rules.ts'

/**
 * What nobody pays of a sale, and on whose account it can't go either. Less than one unit of the currency is change that
 * was missing.
 */
export function leftOpen(sale: SaleInput): number {
  if (sale.customer_id || sale.payment_method === 'split' || sale.payment_method === 'credit') return 0
  const open = round4(sale.total - sale.credit_party_amount - sale.paid)
  return open >= 1 ? open : 0
}

/** What speaks against those who are to pay. `approved` is what a supervisor's word leaves beside the discounts. */
export function payerObjections(sale: SaleInput, facts: SaleFacts): SaleObjection[] {
  const open = leftOpen(sale)
  const mayAlone = facts.mayDiscount && !storeSetting('require_supervisor_pin', facts.settings)
  const mayLeaveOpen = facts.isAdmin || mayAlone || (facts.approved !== null && facts.approved > -0.005)
  return [
    ...(open > 0 && !mayLeaveOpen ? [{ reason: unpaid, details: { needs_approval: open } }] : []),
    // Anybody else's account would take a part of any sale, without a word from them.
    ...(sale.credit_party_id && !isOwnAccount(sale) && !facts.isInsured ? [{ reason: stranger }] : []),
  ]
}

/** A part that goes on the customer's own account is a deposit that is used up, or else a sale on credit. */
export const isOwnAccount = (sale: SaleInput): boolean =>
  sale.credit_party_id !== null && sale.credit_party_id === sale.customer_id

const unpaid =
  'المدفوع أقل من إجمالي الفاتورة ولا عميل عليها — اختر العميل، وإلا فهي تحتاج صلاحية الخصم أو موافقة مشرف'
const stranger = 'لا يتحمل جزءاً من الفاتورة إلا شركة تأمين أو عميل الفاتورة نفسه'
