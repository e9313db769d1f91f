import { toNumber } from '#src/core/numbers.ts'
import { round2 } from '#src/core/rounding.ts'

/** What is added to a bill for being served, in percent, and to which bills: those of tables, or all. */
export type ServiceCharge = { pct: number; scope: 'dine_in' | 'all' }

export function serviceChargeConfig(settings: Readonly<Record<string, string>>): ServiceCharge {
  const pct = toNumber(settings.service_charge_pct)
  return {
    pct: pct > 0 ? Math.min(100, pct) : 0,
    scope: settings.service_charge_scope === 'all' ? 'all' : 'dine_in',
  }
}

/** What a bill of this kind of order is charged, unless the cashier exempts it. */
export const servicePercent = ({ pct, scope }: ServiceCharge, orderType: string | null): number =>
  scope === 'all' || orderType === 'dine_in' ? pct : 0

/** Of the dishes as they stand on the bill, before discounts and tax. */
export const serviceChargeAmount = (
  lines: readonly { quantity: number; unitPrice: number }[],
  pct: number,
): number =>
  pct > 0 ? round2((lines.reduce((sum, line) => sum + line.quantity * line.unitPrice, 0) * pct) / 100) : 0

export const serviceChargeLabel = (pct: number): string =>
  `رسوم خدمة ${Number.isInteger(pct) ? pct : pct.toFixed(1)}%`

/** What the driver gets, as it stands with the sale. */
// untranslated: the same
export const deliveryFeeLabel = 'رسوم توصيل'
