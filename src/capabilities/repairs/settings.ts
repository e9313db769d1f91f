import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'
import { parseVisibleStatuses } from './statuses.ts'

// untranslated: printed on the intake receipt, which is Arabic
export const defaultRepairTerms =
  'يُسلَّم الجهاز بعد سداد قيمة الإصلاح. المتجر غير مسؤول عن البيانات المخزّنة على الجهاز، ولا عن الأجهزة غير المستلَمة بعد 30 يوماً من موعد الجاهزية.'

/** What the workshop's settings say; each by its key in the store's settings. */
export function repairSettings(stored: StoredSettings) {
  const days = Number(stored.repairs_promise_days?.trim() || Number.NaN)
  return {
    /** From a ticket's arrival to the day that is promised, unless somebody says otherwise. */
    promiseDays: Number.isFinite(days) ? Math.max(0, Math.round(days)) : 3,
    terms: stored.repairs_terms_text?.trim() || defaultRepairTerms,
    visibleStatuses: parseVisibleStatuses(stored.repairs_visible_statuses),
  }
}
