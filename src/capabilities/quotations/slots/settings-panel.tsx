/*
 * Shows and saves the store's defaults for quotations and, with the wholesale feature on, for
 * customer credit. `read` turns stored settings into form texts, `check` judges those texts and
 * `write` turns them back into setting strings. The wholesale flag steers the credit part in
 * checking, writing and drawing, and these must agree: a field that is checked but not drawn would
 * give an error nobody can see.
 */
import { useFeatures } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { defaultQuotationTerms } from '../settings.ts'

/**
 * True for a text that reads as a whole number of at least `least`. With 1 as the least, '0' and
 * '1.5' fail and '30' passes; a text without a number in it fails too.
 */
const isWhole = (text: string, least: number) => {
  const number = parseNumber(text)
  return number !== null && Number.isInteger(number) && number >= least
}
/**
 * Stores the number as it was parsed, not as it was typed. It is used on fields that `check` tests
 * under the same condition, so the empty result is only a fallback.
 */
const days = (text: string) => String(parseNumber(text) ?? '')

/**
 * The fallbacks in `read` stand in for null or undefined, so a text that was stored empty stays
 * empty. In `write`, spreading `false` adds no keys: without wholesale the two credit settings are
 * left out instead of being overwritten by fields that were not on the screen.
 */
export default function QuotationsSettingsPanel() {
  const { wholesale = false } = useFeatures()
  // `as const` keeps 'numeric' a literal type; as a plain string it would no longer fit a prop
  // that takes only certain input modes.
  const numeric = { ltr: true, inputMode: 'numeric' } as const
  return (
    <CapabilitySettings
      capability="quotations"
      icon="request_quote"
      title={wholesale ? 'عروض الأسعار وشروط الائتمان' : 'عروض الأسعار'}
      read={(settings) => ({
        validDays: settings.quotations_valid_days ?? '15',
        terms: settings.quotations_terms_text ?? defaultQuotationTerms,
        dueDays: settings.default_due_days ?? '30',
        holdDays: settings.credit_hold_days ?? '0',
      })}
      check={({ validDays, dueDays, holdDays }) => ({
        validDays: !isWhole(validDays, 0) && 'أدخل عدد أيام صحيحاً',
        dueDays: wholesale && !isWhole(dueDays, 1) && 'أدخل عدد أيام أكبر من صفر',
        holdDays: wholesale && !isWhole(holdDays, 0) && 'أدخل عدد أيام صحيحاً (0 = معطّل)',
      })}
      write={({ validDays, terms, dueDays, holdDays }) => ({
        quotations_valid_days: days(validDays),
        quotations_terms_text: terms.trim(),
        ...(wholesale && { default_due_days: days(dueDays), credit_hold_days: days(holdDays) }),
      })}
      saveLabel="حفظ"
      saved="تم حفظ إعدادات العروض والائتمان"
    >
      {(form) => (
        <>
          <TextField
            {...numeric}
            className="max-w-80"
            label="صلاحية العرض الافتراضية (أيام)"
            {...form.field('validDays')}
          />
          <TextAreaField rows={2} label="شروط العرض (تُطبع في ذيل عرض السعر)" {...form.field('terms')} />
          {wholesale && (
            <>
              <SectionTitle>الجملة — شروط الائتمان</SectionTitle>
              <div className="grid gap-4 sm:grid-cols-2">
                <TextField
                  {...numeric}
                  label="أيام الاستحقاق الافتراضية (لعميل بلا شروط)"
                  {...form.field('dueDays')}
                />
                <TextField
                  {...numeric}
                  label="حجز الائتمان بعد تأخّر (أيام) — 0 = معطّل"
                  {...form.field('holdDays')}
                />
              </div>
              <p className="text-secondary text-xs">
                عميل عليه فاتورة متأخّرة أكثر من هذا العدد يُحذَّر الكاشير عند بيع آجل جديد
              </p>
              <p className="text-secondary text-xs">
                شروط كل عميل (أيام) تُضبط في حوار العميل — «شروط الائتمان».
              </p>
            </>
          )}
        </>
      )}
    </CapabilitySettings>
  )
}
