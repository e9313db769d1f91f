import { roundMoney } from '#src/core/rounding.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { splitCopay } from '#src/domain/customers/insurance-policy.ts'
import { serviceChargeAmount } from '#src/domain/orders/service-charge.ts'
import type { Activity } from '../../activity.ts'
import { invoiceMark } from '../books/numbers.ts'
import { isOwnAccount, leftOpen, type SaleInput, type SaleItemInput } from '../sale-input.ts'
import type { SaleFacts, SaleObjection } from './sale-rules.ts'

/** What speaks against those who are to pay. `approved` is what a supervisor's word leaves beside the discounts. */
export function payerObjections(sale: SaleInput, facts: SaleFacts): SaleObjection[] {
  const open = leftOpen(sale, facts.smallChange)
  const mayAlone = facts.mayDiscount && !storeSetting('require_supervisor_pin', facts.settings)
  const mayLeaveOpen = facts.isAdmin || mayAlone || (facts.approved !== null && facts.approved > -0.005)
  return [
    ...(open > 0 && !mayLeaveOpen ? [{ reason: unpaid, details: { needs_approval: open } }] : []),
    // Anybody else's account would take a part of any sale, without a word from them.
    ...(sale.credit_party_id && !isOwnAccount(sale) && !facts.policy
      ? [{ reason: facts.isInsured ? uninsured : stranger }]
      : []),
  ]
}

/** The cashier may change what the patient pays: the log says so where the insurer then pays more than by the policy. */
export function raisedShare(
  { total, credit_party_amount: share }: SaleInput,
  { policy, prices: { decimals } }: SaleFacts,
): Activity[] {
  const byPolicy = policy ? splitCopay(total, policy.copay_pct, decimals).share : share
  if (share <= byPolicy + 1.1 * 10 ** -decimals) return []
  const told = `${share} على شركة التأمين بدل ${byPolicy} حسب البوليصة`
  return [{ action: 'insurance_share', details: `${invoiceMark}: ${told}` }]
}

/** The cashier may let guests off the service charge: the log says how much that was. */
export function waivedService(
  { meta }: SaleInput,
  items: readonly SaleItemInput[],
  { prices: { decimals } }: SaleFacts,
): Activity[] {
  if (meta?.service_exempt !== true) return []
  const lines = items.map(({ quantity, unit_price: unitPrice }) => ({ quantity, unitPrice }))
  const waived = roundMoney(serviceChargeAmount(lines, Number(meta.service_charge_pct) || 0), decimals)
  return [{ action: 'service_exempt', details: `${invoiceMark} — ${waived}` }]
}

const unpaid =
  'المدفوع أقل من إجمالي الفاتورة ولا عميل عليها — اختر العميل، وإلا فهي تحتاج صلاحية الخصم أو موافقة مشرف'
const uninsured =
  'لا بوليصة سارية للعميل لدى شركة التأمين هذه في يوم البيع — اختر المريض المؤمَّن عليه أو راجع بوليصته'
const stranger = 'لا يتحمل جزءاً من الفاتورة إلا شركة تأمين أو عميل الفاتورة نفسه'
