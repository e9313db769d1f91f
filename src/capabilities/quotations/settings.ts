import { numberOrDefault, type StoredSettings } from '#src/core/settings/setting-kinds.ts'

// untranslated: printed on quotations, which are Arabic
export const defaultQuotationTerms = 'الأسعار صالحة حتى التاريخ المذكور. التسليم بعد تأكيد الطلب.'

/** What the store's settings say about its quotations. */
export const quotationSettings = (stored: StoredSettings) => ({
  /** From today to the last day that is proposed; 0 proposes none. */
  validDays: Math.max(0, Math.round(numberOrDefault(stored.quotations_valid_days ?? '', 15))),
  /** Whoever empties the field wants no terms. */
  terms: stored.quotations_terms_text ?? defaultQuotationTerms,
})
