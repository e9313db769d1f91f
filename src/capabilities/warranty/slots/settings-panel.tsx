/*
 * Edits the store's usual warranty length, the alert period and the certificate text. Stored texts
 * are read into the form, checked as numbers and written back in a plain form. The surrounding
 * settings component is given these three steps as functions, and the fields are bound by the same
 * names.
 */
import { parseNumber } from '#src/core/numbers.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { defaultCertificateText } from '../settings.ts'

/**
 * Rewrites a typed number in ordinary digits, so ٢٤ is stored as 24. Unreadable text becomes
 * empty.
 */
const plain = (text: string) => String(parseNumber(text) ?? '')

export default function WarrantySettingsPanel() {
  // The check below allows zero months, which means no warranty, but wants more than zero days.
  // Its fallbacks, -1 for months and 0 for days, are chosen to fail, so unreadable text is refused
  // too.
  const numeric = { ltr: true, inputMode: 'numeric' } as const
  return (
    <CapabilitySettings
      capability="warranty"
      icon="verified_user"
      title="الضمانات"
      tone="success"
      read={(settings) => ({
        months: settings.warranty_default_months ?? '12',
        days: settings.warranty_alert_days ?? '30',
        text: settings.warranty_certificate_text ?? defaultCertificateText,
      })}
      check={({ months, days }) => ({
        months: !((parseNumber(months) ?? -1) >= 0) && 'أدخل عدد أشهر صحيحاً',
        days: !((parseNumber(days) ?? 0) > 0) && 'أدخل عدد أيام أكبر من صفر',
      })}
      write={({ months, days, text }) => ({
        warranty_default_months: plain(months),
        warranty_alert_days: plain(days),
        warranty_certificate_text: text.trim(),
      })}
      saveLabel="حفظ إعدادات الضمان"
      saved="تم حفظ إعدادات الضمان"
    >
      {(form) => (
        <>
          <div className="grid gap-4 sm:grid-cols-2">
            <div className="flex flex-col gap-1">
              <TextField {...numeric} label="مدة الضمان الافتراضية (أشهر)" {...form.field('months')} />
              <p className="text-secondary text-xs">تُحفظ في الصنف حين يُترك حقل «مدة الضمان» فارغاً</p>
            </div>
            <TextField {...numeric} label="تنبيه «تنتهي قريباً» قبل (أيام)" {...form.field('days')} />
          </div>
          <TextAreaField rows={3} label="نصّ شهادة الضمان" {...form.field('text')} />
        </>
      )}
    </CapabilitySettings>
  )
}
