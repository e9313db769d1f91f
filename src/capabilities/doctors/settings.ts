/*
 * Defines the choices for a doctor's commission and turns loosely typed stored values into them.
 * Settings that can't be read fall back to net, all items, 0 percent and no warning, so callers
 * need no checks of their own.
 */
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'

/** What a doctor's percentage is taken of. */
export const commissionBases = [
  { value: 'net', label: 'الصافي (قبل الضريبة والرسوم)' },
  { value: 'gross', label: 'إجمالي الفاتورة' },
] as const
/**
 * Taken from the list above, so a choice added there widens the type too.
 */
export type CommissionBase = (typeof commissionBases)[number]['value']

export const commissionScopes = [
  { value: 'all', label: 'كل بنود الفاتورة' },
  { value: 'services', label: 'بنود الخدمة فقط' },
] as const
export type CommissionScope = (typeof commissionScopes)[number]['value']

/**
 * The match is exact: 'GROSS' gives net.
 */
export const normalizeCommissionBase = (text: unknown): CommissionBase => (text === 'gross' ? 'gross' : 'net')
export const normalizeCommissionScope = (text: unknown): CommissionScope =>
  text === 'services' ? 'services' : 'all'

export const commissionBaseLabel = (base: CommissionBase): string =>
  commissionBases.find(({ value }) => value === base)?.label ?? base

/** From 0 to 100; what comes after the number, as a sign, says nothing new. */
export function readPercent(text: string | null | undefined): number | null {
  // Missing text gives NaN, which fails both comparisons and so ends as null, as '150' does;
  // '12.5%' gives 12.5.
  const percent = Number.parseFloat(text ?? '')
  return percent >= 0 && percent <= 100 ? percent : null
}

/**
 * The warning is on for the text '1' and nothing else, not even 'yes' or 'true'.
 */
export const readDoctorSettings = (stored: StoredSettings) => ({
  defaultBase: normalizeCommissionBase(stored.doctors_default_base),
  defaultScope: normalizeCommissionScope(stored.doctors_default_scope),
  defaultPct: readPercent(stored.doctors_default_pct) ?? 0,
  warnAtCheckout: stored.doctors_require_at_checkout === '1',
})
