import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { isOwnAccount, leftOpen, type SaleInput } from '../sale-input.ts'
import type { SaleFacts, SaleObjection } from './sale-rules.ts'

/** What speaks against those who are to pay. `approved` is what a supervisor's word leaves beside the discounts. */
export function payerObjections(sale: SaleInput, facts: SaleFacts): SaleObjection[] {
  const open = leftOpen(sale, facts.smallChange)
  const mayAlone = facts.mayDiscount && !storeSetting('require_supervisor_pin', facts.settings)
  const mayLeaveOpen = facts.isAdmin || mayAlone || (facts.approved !== null && facts.approved > -0.005)
  return [
    ...(open > 0 && !mayLeaveOpen ? [{ reason: unpaid, details: { needs_approval: open } }] : []),
    // Anybody else's account would take a part of any sale, without a word from them.
    ...(sale.credit_party_id && !isOwnAccount(sale) && !facts.isInsured ? [{ reason: stranger }] : []),
  ]
}

const unpaid =
  'المدفوع أقل من إجمالي الفاتورة ولا عميل عليها — اختر العميل، وإلا فهي تحتاج صلاحية الخصم أو موافقة مشرف'
const stranger = 'لا يتحمل جزءاً من الفاتورة إلا شركة تأمين أو عميل الفاتورة نفسه'
